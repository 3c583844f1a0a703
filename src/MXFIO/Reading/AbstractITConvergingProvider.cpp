/*
 * Finds the index segment for an edit unit by loading partitions until one holds it. The
 * constructor first lists the partitions of the random index pack, then estimates how many edit
 * units each body partition covers, which needs that list. A lookup uses the estimate as its first
 * guess and narrows the range from there.
 */
#include <Quorvel/MXFIO/AbstractITConvergingProvider.h>

#include "GuessThenBisect.h"

#include <Quorvel/MXFIO/Reader2.h>

#include <limits>

namespace Quorvel::MXFIO {

AbstractITConvergingProvider::AbstractITConvergingProvider(Templates::SharedPtr<IndexTableCache> cache, Reader2& reader,
    Packs::RandomIndexPack const& rip, std::uint32_t indexSID, std::uint32_t, Partition* partition,
    long long firstEditUnit, long long editUnitCount)
    : IndexTableProviderBase(std::move(cache), indexSID),
      runInSize_(reader.runInLength())
{
    loadRIPInfo(rip, partition, firstEditUnit, editUnitCount);
    calculateAverage();
}

void AbstractITConvergingProvider::loadRIPInfo(
    Packs::RandomIndexPack const& rip, Partition* partition, long long firstEditUnit, long long editUnitCount)
{
    // The run-in is subtracted so that the offset can be compared with those of the pack.
    PartitionInfo const given{
        partition, partition->partitionAbsoluteOffset() - runInSize_, firstEditUnit, editUnitCount};
    bool isListed = false;
    partitions_.clear();
    for (auto const& [byteOffset, bodySID] : rip.offsetIndexedMap()) {
        bool const isGiven = firstEditUnit >= 0 && byteOffset == given.byteOffset;
        partitions_.push_back(isGiven ? given : PartitionInfo{nullptr, byteOffset});
        isListed |= isGiven;
    }
    // This also happens when the first edit unit is negative, as no entry matches then. The list
    // is thus never empty, which lookForSegment needs for its size() - 1.
    if (!isListed)
        partitions_.push_back(given);

    endOfIndex_.reset();
    // The last test keeps the sum from overflowing. Without an end, lookups have no upper limit.
    if (firstEditUnit >= 0 && editUnitCount > 0 &&
        editUnitCount < std::numeric_limits<long long>::max() - firstEditUnit)
        endOfIndex_ = firstEditUnit + editUnitCount;
}

std::uint64_t AbstractITConvergingProvider::calculateAverage()
{
    auto const last = std::find_if(
        partitions_.rbegin(), partitions_.rend(), [](PartitionInfo const& info) { return info.firstEditUnit >= 0; });
    if (last == partitions_.rend())
        return average_ = 0;
    // If the last partition with a known position starts at zero, its index counts as complete and
    // lookForSegment does not search at all.
    completeIndex_ = last->firstEditUnit == 0;
    if (completeIndex_)
        return average_ = last->editUnitCount;
    // Neither the header nor this last partition counts as a body partition.
    std::ptrdiff_t const bodyPartitions = partitions_.rend() - last - 2;
    // With six entries of which the last starts at edit unit 1000, four body partitions remain and
    // the average is 250.
    return average_ = bodyPartitions > 0 ? last->firstEditUnit / bodyPartitions : 0;
}

SharedIndexSegment AbstractITConvergingProvider::lookForSegment(long long editUnit)
{
    if (completeIndex_ || editUnit < 0 || (endOfIndex_ && editUnit >= *endOfIndex_))
        return nullptr;
    return converge(editUnit, 0, partitions_.size() - 1, 0);
}

SharedIndexSegment AbstractITConvergingProvider::converge(long long editUnit, std::size_t low, std::size_t high, int)
{
    SharedIndexSegment segment;
    // Entry 0 is the header, hence the 1. With an average of 250, edit unit 600 is first sought at
    // index 3.
    std::size_t const guess = 1 + (average_ > 0 ? static_cast<std::uint64_t>(editUnit) / average_ : 0);
    guessThenBisect(low, std::min(high, partitions_.size() - 1) + 1, guess, [&](std::size_t index) {
        PartitionInfo& info = partitions_[index];
        // A partition that is already loaded is not loaded again but only steers the search by its
        // first edit unit.
        if (!info.partition && (segment = loadPartition(info, editUnit)))
            return Whereabouts::HERE;
        return seenFrom(info.firstEditUnit, editUnit);
    });
    return segment;
}

} // namespace Quorvel::MXFIO
