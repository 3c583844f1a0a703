/*
 * Goes once through a file's packets and gathers its partition packs, its fullest header metadata
 * and its faults. A partition pack ends the metadata of the partition before it, a primer pack
 * begins new metadata, and the sets that follow load into that; essence and index tables are
 * passed over. When the packets are through, the ends of the file are checked against the first
 * partition pack.
 */
#include "Contents.h"

#include "Names.h"
#include "Packets.h"
#include "Text.h"

#include <Quorvel/Packs/PrimerPack.h>
#include <Quorvel/Packs/RandomIndexPack.h>

#include <cstdio>

using namespace Quorvel;
using Metadata::PartitionDictionary;
using Metadata::PartitionMetadata;

namespace {

bool mayBeMetadata(KLV::Key const& key)
{
    return !isFillItem(key) && !isEssence(key) && !isIndexTableKlvSegment(key) && !Packs::isRandomIndexPack(key);
}

class ContentsReader {
public:
    Contents read(DataIO::RandomAccessDataSource& source)
    {
        // Taken before the run-in is skipped, as remaining() counts from the source's present
        // position.
        contents_.size = source.remaining();
        contents_.runIn = skipRunIn(source);
        forEachPacket(
            source, [this](KLV::Packet& packet) { add(packet); },
            [this](std::uint64_t offset, std::string const& fault) {
                contents_.faults.push_back({offset, fault});
            });
        // No partition pack follows the last partition to end its metadata.
        endMetadata();
        checkEnds();
        return std::move(contents_);
    }

private:
    void add(KLV::Packet& packet)
    {
        if (Packs::isPartitionPack(packet.key())) {
            endMetadata();
            contents_.partitions.push_back({packet.keyAbsoluteOffset(), Packs::PartitionPack(packet)});
        } else if (Packs::isPrimerPack(packet.key())) {
            auto primer = std::make_unique<Packs::PrimerPack>(packet);
            metadata_ = std::make_unique<PartitionMetadata>(
                std::make_unique<PartitionDictionary>(dictionary(), std::move(primer)));
        } else if (metadata_ && mayBeMetadata(packet.key())) {
            metadata_->load(packet);
        }
    }

    void endMetadata()
    {
        // With >= a later partition wins a tie: of two with 40 sets each, the second is kept. A
        // partition without a primer pack leaves metadata_ null and changes nothing.
        if (metadata_ && (!contents_.metadata || metadata_->size() >= contents_.metadata->size()))
            contents_.metadata = std::move(metadata_);
        metadata_.reset();
    }

    /// What is missing at the ends of the file shows in no packet.
    void checkEnds()
    {
        auto const& partitions = contents_.partitions;
        if (partitions.empty() || partitions.front().pack.partitionKind() != Packs::PartitionPack::HEADER_PARTITION)
            contents_.faults.insert(contents_.faults.begin(), {contents_.runIn, "no header partition"});
        if (partitions.empty())
            return;
        // Partition packs count offsets from the header partition, so the run-in is added. A
        // footer given as 0 yields the run-in itself, which lies within the file, and reports
        // nothing.
        std::uint64_t const footer = contents_.runIn + partitions.front().pack.footerPartition();
        if (footer >= contents_.size)
            contents_.faults.push_back({contents_.size, "no footer partition, which belongs at " + grouped(footer)});
    }

    Contents contents_;
    std::unique_ptr<PartitionMetadata> metadata_; // of the present partition
};

} // namespace

Contents readContents(DataIO::RandomAccessDataSource& source) { return ContentsReader().read(source); }

void printFaults(Contents const& contents)
{
    if (!contents.faults.empty())
        std::printf("\nFaults\n");
    for (auto const& [offset, text] : contents.faults)
        printRow("  at " + grouped(offset), 21, text);
}
