/*
 * Finds the partition for a stream offset and corrects for key and length bytes that the file's
 * BodyOffsets leave out. The number of these bytes is worked out on demand by comparing bodies of
 * the container, and is kept in customWrapping_ with a mark that tells whether it is final. Until
 * it is, an offset beyond the range examined so far makes the analysis due again.
 */
#include <Quorvel/MXFIO/Seeker.h>

#include "FileLayout.h"
#include "Lookup.h"

namespace Quorvel::MXFIO {

namespace {

using Templates::saturatingDifference;
using Templates::saturatingSum;

// Returns the first packet if it reaches the end of the body, so that nothing can follow it. The
// partition is rewound first, which moves its read position.
std::optional<KLV::PacketHeader> onlyPacketOf(Body const& body)
{
    body.partition.rewind();
    std::optional<KLV::PacketHeader> const header = body.partition.nextBodyHeader(0);
    return header && header->endOffset() >= body.end ? header : std::nullopt;
}

} // namespace

Partition* Seeker::partitionContainingRelativeOffset(std::uint64_t offset, std::uint64_t editUnit, bool addIgnoredKL)
{
    Lookup const lookup(reader_);
    if (addIgnoredKL) {
        // The flag must be set before the sum below, which runs the analysis when it is due.
        if (!customWrapping_.isFinal && offset > customWrapping_.validUpTo)
            customWrapping_.analysisDue = true;
        offset = saturatingSum(offset, ignoredKLByteSizeInBodyOffset());
    }
    return partitionProvider_->partition(offset, editUnit);
}

bool Seeker::partitionBodyOffsetIncludesKL() { return ignoredKLByteSizeInBodyOffset() == 0; }

std::uint64_t Seeker::ignoredKLByteSizeInBodyOffset()
{
    if (customWrapping_.analysisDue)
        analyseCustomWrapping();
    return customWrapping_.ignoredKL;
}

// The BodyOffset of the container's second body tells how much of the first it counts.
void Seeker::analyseCustomWrapping()
{
    Lookup const lookup(reader_);
    Partition* const first = skipEmptyBodies(reader_, firstPartitionOf(reader_, bodySID_), bodySID_);
    // Without a body the analysis stays due, so the next call tries again.
    if (!first)
        return;
    Body const body(reader_, *first);
    Partition const* const second = skipEmptyBodies(reader_, reader_.nextPartition(first, bodySID_), bodySID_);
    if (second) {
        // If the first body has 5020 bytes and the second starts at BodyOffset 5000, 20 bytes were
        // not counted.
        customWrapping_.ignoredKL = saturatingDifference(body.size(), second->partitionPack().bodyOffset());
        customWrapping_.isFinal = true;
    } else if (std::optional<KLV::PacketHeader> const only = onlyPacketOf(body); only && !mayGrow(reader_)) {
        customWrapping_.ignoredKL = only->size();
        customWrapping_.isFinal = true;
    } else {
        // Nothing can be decided yet, so the earlier value stays in use for offsets up to this
        // size.
        customWrapping_.validUpTo = body.size();
    }
    customWrapping_.analysisDue = false;
}

} // namespace Quorvel::MXFIO
