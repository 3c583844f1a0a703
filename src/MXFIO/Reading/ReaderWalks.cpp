/*
 * Walks from partition to partition in both directions. Forwards, nextPartition() first asks the
 * partitions already loaded, then the offset known from the random index pack or an earlier walk,
 * and last reads through the body, noting how far it got and where the successor starts.
 * Backwards, previousPartition() follows the PreviousPartition value and throws if that does not
 * lead to an earlier place. The searches for a SID, a status or final metadata repeat one of these
 * two steps until a partition fits.
 */
#include <Quorvel/MXFIO/Reader.h>

#include "FileLayout.h"

#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>

namespace Quorvel::MXFIO {

namespace {

using Packs::PartitionPack;
using Templates::saturatingSum;

using Step = Partition* (Reader::*)(Partition*);

/// Repeats a step, forwards or backwards, until it reaches a partition whose pack is wanted.
template <typename Predicate>
Partition* walkUntil(Reader& reader, Step step, Partition* partition, Predicate isWanted)
{
    // The step comes before the test, so the partition passed in is not returned for its own pack,
    // even if that is wanted. A null start makes the step throw.
    do
        partition = (reader.*step)(partition);
    while (partition && !isWanted(partition->partitionPack()));
    return partition;
}

auto hasBodySID(std::uint32_t sid)
{
    return [sid](PartitionPack const& pack) { return pack.bodySID() == sid; };
}

auto hasIndexSID(std::uint32_t sid)
{
    return [sid](PartitionPack const& pack) { return pack.indexSID() == sid; };
}

/// Tells whether `next` lies behind `current` and names no partition between them.
bool mayFollow(Partition const& current, Partition const* next)
{
    // A smaller PreviousPartition is let through, as 0 may only mean that it was not filled in.
    // Without a run-in and with `current` at 1000, a `next` at 5000 may name 1000 or 0, but 3000
    // would mean a partition between them.
    return next && next->partitionAbsoluteOffset() > current.partitionAbsoluteOffset() &&
           next->partitionPack().previousPartition() <= current.partitionPack().thisPartition();
}

} // namespace

Partition* Reader::nextPartition(Partition* current)
{
    QUORVEL_ENFORCE(InvalidValue, current, "current != 0", "Unexpected NULL pointer received on nextPartition call.");
    if (isFooter(current))
        return nullptr;
    // The argument may belong to another reader of the same file.
    std::uint64_t const offset = current->partitionAbsoluteOffset();
    current = cachedAt(offset);
    if (!current && !(current = readPartitionAt(offset)))
        return nullptr;

    if (Partition* const next = cachedSuccessor(*current))
        return next;
    if (std::optional<std::uint64_t> const knownOffset = knownSuccessorOffset(*current)) {
        Search search{static_cast<long long>(maximumToSkip_), true};
        // A wrong offset from the random index pack is no failure here: what mayFollow() rejects
        // is dropped, and the body is walked instead.
        if (Partition* const next = searchSuccessorFrom(*knownOffset, search); mayFollow(*current, next))
            return next;
    }
    return walkBodyToSuccessor(*current);
}

Partition* Reader::cachedSuccessor(Partition const& current) const
{
    // The next loaded partition need not be the next one in the file, since those between may not
    // be loaded yet. The tests below decide that.
    auto const later = partitions_.upper_bound(current.partitionAbsoluteOffset());
    if (later == partitions_.end())
        return nullptr;
    Partition* const next = later->second.get();
    // Some writers leave PreviousPartition at 0, so it is believed only when nothing else tells.
    if (std::optional<std::uint64_t> const end =
            current.endOffset_ ? current.endOffset_ : knownSuccessorOffset(current))
        return later->first == *end && mayFollow(current, next) ? next : nullptr;
    // Without essence the way to the next partition is short, so a PreviousPartition of 0 need not be believed.
    if (next->partitionPack().previousPartition() == 0 && current.partitionPack().bodySID() == 0 &&
        later->first != current.bodyAbsoluteOffset())
        return nullptr;
    std::uint64_t const linkedOffset = saturatingSum(runInLength(), next->partitionPack().previousPartition());
    return linkedOffset == current.partitionAbsoluteOffset() ? next : nullptr;
}

std::optional<std::uint64_t> Reader::knownSuccessorOffset(Partition const& partition) const
{
    if (rip_) {
        // The entries are ordered by offset, so the one behind this partition's own is its
        // successor. With entries at 0, 2000 and 9000, the partition at 2000 gets 9000 plus the
        // run-in, and the one at 9000 falls back on endOffset_.
        auto entry = rip_->offsetIndexedMap().find(partition.partitionPack().thisPartition());
        if (entry != rip_->offsetIndexedEnd() && ++entry != rip_->offsetIndexedEnd())
            return saturatingSum(runInLength(), entry->first);
    }
    return partition.endOffset_;
}

Partition* Reader::searchSuccessorFrom(std::uint64_t offset, Search& search)
{
    return moveSource(*this, offset) ? runSearch(search) : nullptr;
}

Partition* Reader::walkBodyToSuccessor(Partition& current)
{
    Search search{static_cast<long long>(maximumToSkip_), true};
    Partition* const next =
        searchSuccessorFrom(std::max(current.settledBodyAbsoluteOffset(), current.searchedUpTo_), search);
    // The last body of a file that grows is walked only once, however often its successor is asked for.
    current.searchedUpTo_ = std::max(current.searchedUpTo_, search.lastPacketOffset);
    // The successor may only not have arrived yet. endOffset_ is left as it was, and a later call
    // goes on from searchedUpTo_.
    if (!next)
        return nullptr;
    QUORVEL_ENFORCE(InvalidFormat, mayFollow(current, next),
        "next == 0 || next->partitionPack().previousPartition() <= current->partitionPack().thisPartition()",
        "The Partition Pack has an invalid PreviousPartition value");
    current.endOffset_ = next->partitionAbsoluteOffset();
    return next;
}

void Reader::positionSource(Partition* partition)
{
    std::optional<std::uint64_t> const knownOffset = knownSuccessorOffset(*partition);
    moveSource(*this, knownOffset ? *knownOffset : partition->settledBodyAbsoluteOffset());
}

Partition* Reader::previousPartition(Partition* current)
{
    QUORVEL_ENFORCE(
        InvalidValue, current, "current != 0", "Unexpected NULL pointer received on previousPartition call.");
    PartitionPack const& pack = current->partitionPack();
    if (pack.partitionKind() == PartitionPack::HEADER_PARTITION)
        return nullptr;

    std::uint64_t const offset = saturatingSum(runInLength(), pack.previousPartition());
    Partition* previous = cachedAt(offset);
    bool const wasCached = previous;
    if (!wasCached) {
        source_.seek(offset);
        Search search{static_cast<long long>(maximumToSkip_), false};
        previous = runSearch(search);
    }
    // The place in the file must fall with each step, or a walk backwards would not end: a pack at
    // 5000 that names 5000 would lead to itself again and again. A partition found by the search
    // must also have a smaller ThisPartition, while for a cached one its place is enough.
    QUORVEL_ENFORCE(InvalidFormat,
        previous && previous->partitionAbsoluteOffset() != current->partitionAbsoluteOffset(),
        "previous != current && previous != 0", "A Partition has an invalid PreviousPartition value");
    QUORVEL_ENFORCE(InvalidFormat,
        previous->partitionAbsoluteOffset() < current->partitionAbsoluteOffset() &&
            (wasCached || previous->partitionPack().thisPartition() < pack.thisPartition()),
        "previous->partitionPack().thisPartition() < current->partitionPack().thisPartition()",
        "Partitions have inconsistent ThisPartition values");
    return previous;
}

Partition* Reader::nextPartition(Partition* current, std::uint32_t bodySID)
{
    // The type Step picks the overload that takes only a partition, so this does not call itself.
    return walkUntil(*this, &Reader::nextPartition, current, hasBodySID(bodySID));
}

Partition* Reader::nextIndexPartition(Partition* current, std::uint32_t indexSID)
{
    return walkUntil(*this, &Reader::nextPartition, current, hasIndexSID(indexSID));
}

Partition* Reader::nextCompletePartition(Partition* current)
{
    return walkUntil(*this, &Reader::nextPartition, current, [](auto const& pack) { return pack.isComplete(); });
}

Partition* Reader::nextClosedPartition(Partition* current)
{
    return walkUntil(*this, &Reader::nextPartition, current, [](auto const& pack) { return !pack.isOpen(); });
}

Partition* Reader::previousPartition(Partition* current, std::uint32_t bodySID)
{
    return walkUntil(*this, &Reader::previousPartition, current, hasBodySID(bodySID));
}

Partition* Reader::previousIndexPartition(Partition* current, std::uint32_t indexSID)
{
    return walkUntil(*this, &Reader::previousPartition, current, hasIndexSID(indexSID));
}

bool Reader::hasFinalMetadata(Partition const& partition)
{
    return partition.partitionPack().headerByteCount() != 0 && !partition.partitionPack().isOpen();
}

bool Reader::hasWholeMetadata(Partition const& partition) const
{
    // Header metadata have arrived in full once the data reach the start of the index table. If
    // that is at 70000 and the data end at 50000, the metadata count as whole only if the file may
    // still grow.
    return partition.partitionPack().headerByteCount() != 0 &&
           (partition.indexTableAbsoluteOffset() <= dataEnd(*this) || mayGrow(*this));
}

Partition* Reader::firstPartitionWithFinalMetadata()
{
    Partition* best = &requiredHeaderPartition();
    for (Partition* partition = best; partition; partition = nextPartition(partition)) {
        // `best` moves on to later partitions with whole metadata until it is closed as well. If
        // that does not happen, the last one with whole metadata is returned, or else the header
        // partition, but not null.
        if (hasWholeMetadata(*partition))
            best = partition;
        if (hasFinalMetadata(*best))
            break;
    }
    return best;
}

} // namespace Quorvel::MXFIO
