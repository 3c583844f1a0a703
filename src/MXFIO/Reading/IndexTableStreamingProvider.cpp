/*
 * Finds index segments in a file that may still be growing. Partitions with the IndexSID are
 * listed as they become known, and their segments are loaded when a request reaches them. A
 * request first extends the list, then guesses a partition from the edit units that an earlier one
 * held, and bisects from there. One mutex guards the list and the estimates.
 */
#include <Quorvel/MXFIO/IndexTableStreamingProvider.h>

#include "FileLayout.h"
#include "GuessThenBisect.h"
#include "Lookup.h"
#include "ProfileOptions.h"
#include "SegmentCoverage.h"

#include <Quorvel/MXFIO/Reader2.h>

#include <mutex>

namespace Quorvel::MXFIO {

IndexTableStreamingProvider::IndexTableStreamingProvider(Templates::SharedPtr<IndexTableCache> cache, Reader2& reader,
    std::uint32_t indexSID, ContentStorageProfile const* profile)
    : IndexTableProviderBase(std::move(cache), indexSID),
      reader_(reader),
      lastPartition_(reader.headerPartition())
{
    QUORVEL_ENFORCE(
        InvalidFormat, lastPartition_, "headerPartition != 0", "Cannot stream MXF file without header partition!");
    if (profile)
        setProfile(*profile);
    if (lastPartition_->partitionPack().indexSID() == indexSID) {
        loadPartitionIndexes(partitions_.emplace_back(PartitionInfo{lastPartition_}));
        SharedIndexSegment const first = segmentCache().indexSegment(0);
        // When the segment for edit unit 0 is endless, no later partition can add to the index,
        // and searchForLastPartition() returns at once.
        completeIndex_ = first && isEndless(*first);
    }
    searchForLastPartition();
}

void IndexTableStreamingProvider::setProfile(ContentStorageProfile const& profile)
{
    minimumSearchInterval_ =
        std::chrono::milliseconds(optionOr(&profile, &ContentStorageProfile::lastPartitionSearchInterval,
            static_cast<std::uint32_t>(minimumSearchInterval_.count())));
    searchWindow_ = optionOr(&profile, &ContentStorageProfile::lastPartitionSearchWindow, searchWindow_);
}

SharedIndexSegment IndexTableStreamingProvider::lookForSegment(long long editUnit)
{
    std::lock_guard const lock(mutex_);
    searchForLastPartition();
    SharedIndexSegment segment;
    // With 250 edit units per partition, edit unit 1000 is first looked for at index 4.
    std::size_t const guess = editUnitsPerPartition_ > 0 ? editUnit / editUnitsPerPartition_ : 0;
    guessThenBisect(0, partitions_.size(), guess, [&](std::size_t index) {
        loadPartitionIndexes(partitions_[index]);
        segment = segmentCache().indexSegment(editUnit);
        return segment ? Whereabouts::HERE : seenFrom(partitions_[index].firstEditUnit, editUnit);
    });
    return segment;
}

SharedIndexSegment IndexTableStreamingProvider::lastAvailableSegment()
{
    std::lock_guard const lock(mutex_);
    searchForLastPartition();
    for (auto info = partitions_.rbegin(); info != partitions_.rend(); ++info) {
        loadPartitionIndexes(*info);
        // A first edit unit below 0 marks a partition without a known run, so the walk goes on to
        // the one before it.
        if (info->firstEditUnit >= 0)
            break;
    }
    return segmentCache().lastAvailableSegment();
}

void IndexTableStreamingProvider::searchForLastPartition()
{
    // The two request methods already hold this mutex when they call, so it must allow the same
    // thread to lock it again.
    std::lock_guard const lock(mutex_);
    if (completeIndex_)
        return;
    if (isSearchDue()) {
        lastSearchTime_ = Clock::now();
        reader_.findNewPartitions(searchWindow_);
    }
    // The reading of essence also meets new partitions, and those cost no search.
    addPartitionsUpTo(reader_.lastLoadedPartition());
}

bool IndexTableStreamingProvider::isSearchDue() const
{
    // In a growing file with an interval of 500 ms, a request 200 ms after the last search does
    // not search again.
    return !lastSearchTime_ || !mayGrow(reader_) || Clock::now() - *lastSearchTime_ >= minimumSearchInterval_;
}

void IndexTableStreamingProvider::addPartitionsUpTo(Partition* last)
{
    for (Partition* const partition : partitionsBehind(reader_, lastPartition_, last)) {
        if (partition->partitionPack().indexSID() == indexSID())
            partitions_.push_back({partition});
    }
    lastPartition_ = last;
}

// An index that has only partly arrived is read again when there is more of the file.
void IndexTableStreamingProvider::loadPartitionIndexes(PartitionInfo& info)
{
    std::uint64_t const end = dataEnd(reader_);
    // If the body starts at 1000 and the data ended at 800, a request at 900 reads again, as does
    // one at 1200. After that, 1200 is past 1000 and the partition is done.
    if (info.loadedUpTo >= std::min(end, info.partition->formalBodyAbsoluteOffset()))
        return;
    Lookup const lookup(reader_);
    CoveredRun const run(MXFIO::loadPartitionSegments(info.partition, indexSID(), segmentCache()));
    // The end was taken before the reading, so data that arrived meanwhile are not counted as
    // read.
    info.loadedUpTo = end;
    info.firstEditUnit = run.first;
    if (run.count > 0)
        editUnitsPerPartition_ = run.count;
}

} // namespace Quorvel::MXFIO
