/*
 * Collects the packets of generic stream partitions into memory, and offers them as sources that a
 * writer can draw from. `copyDocuments` walks through the partitions in file order and gathers the
 * packets by BodySID. Each packet is kept with its key and length, and `Document` then gives the
 * packets away in the same order, once.
 */
#include "Documents.h"

#include "Slices.h"

#include <Quorvel/DataIO/Chain.h>
#include <Quorvel/KLV/KeyPatterns.h>
#include <Quorvel/MXFIO/Reader2.h>

#include <deque>
#include <map>
#include <utility>

namespace Jobs {

using namespace Quorvel;

namespace {

/// Hands out packets as they stood in another file.
class Document final : public GenericStream::Source {
public:
    explicit Document(unsigned int kagSize) : kagSize_(kagSize) {}

    void add(std::unique_ptr<DataIO::Slice> packet) { packets_.push_back(std::move(packet)); }

    bool next(DataIO::Chain& output, bool& unitBoundary, Templates::SharedPtr<MXFIO::FutureUpdater>& updater,
        Templates::Rational<long long>& duration) override
    {
        if (packets_.empty())
            return false;
        // The packet is moved out and not copied, so a document can be read only once.
        output.push_back(std::move(packets_.front()));
        packets_.pop_front();
        unitBoundary = true;
        updater.reset();
        duration = 0;
        return true;
    }
    bool done() const override { return packets_.empty(); }
    unsigned int kagSize() const override { return kagSize_; }

private:
    std::deque<std::unique_ptr<DataIO::Slice>> packets_;
    unsigned int kagSize_;
};

/// Reads a packet with its key and length. Throws when the file ends within it.
std::unique_ptr<DataIO::Slice> readWhole(DataIO::RandomAccessDataSource& file, std::uint64_t offset, std::uint64_t size)
{
    // The range starts at the key, so key and length are read as plain bytes along with the value,
    // and the packet can be passed on unchanged.
    auto packet = newSlice(size);
    file.seek(offset);
    KLV::Value(file, size).readValue(packet->data(), size);
    return packet;
}

} // namespace

std::vector<std::unique_ptr<GenericStream::Source>> copyDocuments(MXFIO::Reader2& reader)
{
    // Without an index of the partitions, all essence would have to be passed over.
    if (!reader.loadRIP() && !reader.loadRipFromFooter())
        return {};
    std::map<std::uint32_t, std::unique_ptr<Document>> documents; // by BodySID
    for (auto* partition = reader.headerPartition(); partition; partition = reader.nextPartition(partition)) {
        Packs::PartitionPack const& pack = partition->partitionPack();
        if (!pack.isGenericStreamsPartition())
            continue;
        // A stream may be spread over several partitions. Those with the same BodySID go into one
        // document, which keeps the KAG size of the first.
        auto& document = documents[pack.bodySID()];
        if (!document)
            document = std::make_unique<Document>(pack.kagSize());
        partition->gotoBodyRelativePosition(pack.bodyOffset());
        while (auto const packet = partition->nextBodyKLV(0)) {
            // Fill items carry no content, so they are not copied.
            if (KLV::isFillItem(packet->key()))
                continue;
            document->add(readWhole(reader.source(), packet->keyAbsoluteOffset(), packet->klvLength()));
        }
    }
    std::vector<std::unique_ptr<GenericStream::Source>> sources;
    // The map is sorted, so the documents come in the order of their BodySIDs.
    for (auto& [bodySID, document] : documents)
        sources.push_back(std::move(document));
    return sources;
}

} // namespace Jobs
