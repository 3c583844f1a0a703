/*
 * Finds partitions in a source and keeps them in a map ordered by absolute offset. A search walks
 * from packet to packet, with a budget for the bytes it may pass over, until it meets a partition
 * pack. The pack is then parsed, a fill item behind it is skipped to find the metadata, and the
 * partition enters the map. During a lookup, a bounded reader replaces the normal one, so a pack
 * that has not fully arrived yields no partition. The random index pack is read separately, from
 * the end of the file.
 */
#include <Quorvel/MXFIO/Reader.h>

#include "AvailabilityBoundedDataSource.h"
#include "FileLayout.h"
#include "Lookup.h"

#include <Quorvel/DataIO/BorrowedDataSource.h>
#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/Templates/Enforcement.h>

#include <iterator>
#include <utility>

namespace Quorvel::MXFIO {

namespace {

using Packs::PartitionPack;

constexpr std::uint64_t RIP_LENGTH_SIZE = 4;
constexpr std::uint64_t MIN_RIP_SIZE = 21; // It has a key, a length of one byte and its own overall length.

/// Returns what is left of a budget, which is negative when the bytes exceed it.
long long spend(long long budget, std::uint64_t bytes)
{
    // From a budget of 100, 40 bytes leave 60 and 100 bytes leave 0, which still allows a search
    // to go on. With 101 bytes the result is -1, which ends it.
    return std::cmp_greater(bytes, budget) ? -1 : budget - static_cast<long long>(bytes);
}

} // namespace

/// This counts the wrong IndexByteCounts that one partition tolerates.
class Reader::IbcListener final : public PartitionListener {
public:
    QUORVEL_CLASS_ALLOCATION;

    IbcListener(Reader& reader, Partition const& partition) : reader_(reader), partition_(partition) {}

    void createdPrimer(Packs::PrimerPack&) override {}
    void createdPartitionMetadata(Metadata::PartitionMetadata*) override {}
    void nonMetadataKLVFound(KLV::Packet&) override {}
    void wrongIbcTolerated() override
    {
        ++reader_.toleratedWrongIbcCount_;
        // The count is already raised when this hook runs, so an override sees the new total.
        reader_.indexByteCountErrorConcealed(&partition_);
    }

private:
    Reader& reader_;
    Partition const& partition_;
};

Reader::Reader(DataIO::RandomAccessDataSource& source, Templates::SharedPtr<MetaMetadata::Dictionary> dictionary,
    std::uint64_t maximumToSkip, Partition::Flags flags)
    : source_(source),
      dictionary_(std::move(dictionary)),
      maximumToSkip_(maximumToSkip),
      flags_(flags),
      klvReader_(source),
      availableData_(std::make_unique<AvailabilityBoundedDataSource>(source)),
      availableDataReader_(*availableData_)
{
}

Reader::Reader(Reader const& other, DataIO::RandomAccessDataSource& source)
    : Reader(source, other.dictionary_, other.maximumToSkip_, other.flags_)
{
    runInBytes_ = other.runInBytes_;
    rip_ = other.rip_;
    toleratedWrongIbcCount_ = other.toleratedWrongIbcCount_;
    // Each partition is built anew from its pack and bound to this reader. Loaded metadata and
    // corrected body offsets are not taken over.
    for (auto const& [offset, partition] : other.partitions_)
        addPartition(std::make_unique<PartitionPack>(partition->partitionPack()), offset,
            partition->metadataAbsoluteOffset(), maximumToSkip_);
}

Reader::~Reader() = default;

std::unique_ptr<PartitionPack> Reader::loadPartitionPack(KLV::Packet& packet)
{
    return std::make_unique<PartitionPack>(packet);
}

void Reader::indexByteCountErrorConcealed(Partition const*) const {}

Partition* Reader::headerPartition()
{
    if (Partition* const header = find(runInLength()))
        return header;
    source_.seek(0);
    // Packets before the header count against the budget with their full length, as do bytes that
    // belong to no packet.
    Search search{static_cast<long long>(maximumToSkip_), false};
    Partition* const header = runSearch(search);
    if (header && search.skipped > 0) {
        std::vector<std::uint8_t> bytes(search.skipped);
        source_.seek(0);
        KLV::Value(source_, bytes.size()).readValue(bytes.data(), bytes.size());
        // The bytes are stored once they have all been read, so a failed read does not leave a
        // partial run-in.
        runInBytes_ = std::move(bytes);
    }
    return header;
}

Partition& Reader::requiredHeaderPartition()
{
    Partition* const header = headerPartition();
    QUORVEL_ENFORCE(InvalidFormat, header, "header != 0", "No header partition found");
    return *header;
}

KLV::Value* Reader::runIn() const
{
    // The value is created at the first call and kept. Without a run-in, the result is null.
    if (!runIn_ && !runInBytes_.empty()) {
        runInSource_ = std::make_unique<DataIO::BorrowedDataSource>(runInBytes_);
        runIn_ = std::make_unique<KLV::Value>(*runInSource_, runInBytes_.size());
    }
    return runIn_.get();
}

Partition* Reader::readPartition(
    std::uint64_t maximumToSkip, bool klvLengthsFree, std::uint64_t& skipped, bool& essenceFound)
{
    Search search{static_cast<long long>(maximumToSkip), klvLengthsFree};
    Partition* const partition = runSearch(search);
    skipped = search.skipped;
    // The flag is set but never cleared, so a caller can collect it over several calls and has to
    // initialise it.
    if (search.essenceFound)
        essenceFound = true;
    return partition;
}

Partition* Reader::readPartitionAt(std::uint64_t absoluteOffset)
{
    // No stray bytes may be skipped, but whole packets cost nothing. The result is therefore the
    // partition at the offset or the next one that an unbroken chain of packets leads to.
    Search search{0, true};
    return moveSource(*this, absoluteOffset) ? runSearch(search) : nullptr;
}

Partition* Reader::runSearch(Search& search)
{
    try {
        while (search.budget >= 0 && !klvReader().source().endOfStream()) {
            std::uint64_t skipped = 0;
            KLV::PacketHeader const header = klvReader().nextHeader(skipped, search.budget);
            search.skipped += skipped;
            search.budget = spend(search.budget, skipped);
            search.lastPacketOffset = header.keyOffset;
            // A pack that yields no partition ends this search with null. The search does not go
            // on to a later pack.
            if (Packs::isPartitionPack(header.key))
                return loadPartition(header, search.budget);

            search.essenceFound |= KLV::isEssence(header.key);
            search.skipped = Templates::saturatingSum(search.skipped, header.klvLength());
            // If lengths count and the budget is 100, a packet of 60 bytes leaves 40, and a second
            // one ends the search.
            if (!search.klvLengthsFree)
                search.budget = spend(search.budget, header.klvLength());
            klvReader().skipValue(header);
            // A source that grows in the meantime must not be read on from the middle of a value.
            if (source_.absoluteOffset() < header.endOffset())
                break;
        }
    } catch (Exceptions::NotEnoughData const&) {
    } catch (Exceptions::KeyNotFound const&) {
    } catch (Exceptions::InvalidFormat const&) {
    }
    // Missing data, a missing key and a format error all count as no partition found. Exceptions
    // of other kinds reach the caller.
    return nullptr;
}

Partition* Reader::loadPartition(KLV::PacketHeader const& header, std::uint64_t budget)
{
    // A search through essence may meet many false packs that all claim the rest of the file.
    if (isLookingUp() && header.endOffset() > dataEnd(*this)) {
        klvReader().skipValue(header);
        return nullptr;
    }
    std::unique_ptr<PartitionPack> pack;
    try {
        pack = loadPartitionPack(*klvReader().openValue(header));
    } catch (Exceptions::InvalidLength const&) {
        // A source that stopped before the end of the packet shows that data are missing. If the
        // packet was read to its end, the length itself is wrong and the exception goes on.
        if (source_.absoluteOffset() < header.endOffset())
            return nullptr; // A pack that is cut short is no partition.
        throw;
    }
    QUORVEL_ENFORCE(InvalidState, pack, "partitionPack.get () != nullptr",
        "When overloading Reader::loadPartitionPack, implementations must never return a nullptr.");

    std::optional<std::uint64_t> const metadataOffset = skipFillBehind(*pack, budget);
    // While the metadata offset is unknown, nothing enters the map, so a later search can load the
    // same pack afresh.
    return metadataOffset ? addPartition(std::move(pack), header.keyOffset, *metadataOffset, budget) : nullptr;
}

// Returns where the header metadata starts. That is unknown while a fill item may still arrive behind the pack.
std::optional<std::uint64_t> Reader::skipFillBehind(PartitionPack const& pack, std::uint64_t budget)
{
    std::uint64_t offset = source_.absoluteOffset();
    // An empty footer declares neither metadata nor index, so there is no need to wait for what
    // follows it.
    bool const isEmptyFooter = pack.partitionKind() == PartitionPack::FOOTER_PARTITION && pack.headerByteCount() == 0 &&
                               pack.indexByteCount() == 0;
    bool const mayStillArrive = isLookingUp() && mayGrow(*this) && !isEmptyFooter;
    try {
        std::uint64_t skipped = 0;
        // If the pack ends at 140 and a fill item behind it ends at 512, the metadata start at
        // 512. Without a fill item they start at 140.
        if (KLV::isFillItem(klvReader().peekNextKey(skipped, budget)))
            offset = klvReader().nextHeader(skipped, budget).endOffset();
    } catch (Exceptions::NotEnoughData const&) {
        if (mayStillArrive)
            return std::nullopt;
    }
    // The peek may have left the source behind a key, so it is set to the offset that is returned.
    moveSource(*this, offset);
    return offset;
}

Partition* Reader::addPartition(std::unique_ptr<PartitionPack> pack, std::uint64_t offset, std::uint64_t metadataOffset,
    std::uint64_t maximumToSkip)
{
    // Callers hold plain pointers to partitions, so a known one is kept with its state and the new
    // pack is dropped.
    if (Partition* const known = cachedAt(offset))
        return known;
    auto partition = std::make_unique<Partition>(*this, std::move(pack), offset, metadataOffset, maximumToSkip, flags_);
    // The listener refers to the partition itself. That reference stays good in the map, which
    // takes over the pointer and does not move the object.
    partition->setPartitionListener(Templates::SharedPtr<PartitionListener>(new IbcListener(*this, *partition)));
    return partitions_.emplace(offset, std::move(partition)).first->second.get();
}

Partition* Reader::cachedAt(std::uint64_t absoluteOffset) const
{
    auto const found = partitions_.find(absoluteOffset);
    return found == partitions_.end() ? nullptr : found->second.get();
}

Partition* Reader::find(std::uint64_t absoluteOffset) const
{
    // With partitions at 0, 1000 and 5000, offset 1200 or 1000 finds the one at 1000, and 999
    // finds the one at 0.
    auto const later = partitions_.upper_bound(absoluteOffset);
    return later == partitions_.begin() ? nullptr : std::prev(later)->second.get();
}

// This is the partition with the highest offset, which need not be the one loaded most recently.
Partition* Reader::lastLoadedPartition() { return partitions_.empty() ? nullptr : partitions_.rbegin()->second.get(); }

bool Reader::loadRIP()
{
    Lookup const lookup(*this);
    std::uint64_t const fileSize = dataEnd(*this);
    if (fileSize < RIP_LENGTH_SIZE)
        return false;
    try {
        std::uint8_t field[RIP_LENGTH_SIZE];
        source_.seek(fileSize - RIP_LENGTH_SIZE);
        KLV::Value(source_, RIP_LENGTH_SIZE, nullptr).readValue(field, RIP_LENGTH_SIZE);
        auto const ripSize = ByteCoders::loadBigEndian<std::uint32_t>(field);
        // The size comes from the file. One that reaches the file size would leave no room for a
        // partition or make the subtraction below wrap round.
        if (ripSize >= fileSize || ripSize < MIN_RIP_SIZE)
            return false;

        source_.seek(fileSize - ripSize);
        std::uint64_t skipped = 0;
        // In a file of 10000 bytes with a size field of 60, the key must stand exactly at 9940, as
        // nothing may be skipped. If parsing throws, rip_ keeps what it held.
        rip_.reset(new Packs::RandomIndexPack(*KLV::Reader(*availableData_).nextKLV(skipped, 0)));
        return true;
    } catch (Exceptions::NotEnoughData const&) {
    } catch (Exceptions::InvalidFormat const&) {
    } catch (Exceptions::KeyNotFound const&) {
    } catch (Exceptions::InvalidKey const&) {
    } catch (Exceptions::InvalidLength const&) {
    }
    return false;
}

bool Reader::loadRIP(std::unique_ptr<Packs::RandomIndexPack> rip)
{
    // A pack that is already there wins, and the one passed in is destroyed on return.
    if (rip_ || !rip)
        return false;
    rip_.reset(rip.release());
    return true;
}

} // namespace Quorvel::MXFIO
