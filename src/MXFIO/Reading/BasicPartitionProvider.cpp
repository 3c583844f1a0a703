/*
 * Looks up the partition for a stream offset without using the edit unit, and hands on the
 * streaming setting only when the reader is a Reader2.
 */
#include <Quorvel/MXFIO/BasicPartitionProvider.h>

#include <Quorvel/MXFIO/EssenceUtils.h>
#include <Quorvel/MXFIO/Reader2.h>

namespace Quorvel::MXFIO {

Partition* BasicPartitionProvider::partition(std::uint64_t streamOffset, std::uint64_t)
{
    if (auto* const reader2 = dynamic_cast<Reader2*>(&reader_))
        return partitionContainingRelativeOffset(*reader2, bodySID_, streamOffset, streaming_);
    return partitionContainingRelativeOffset(reader_, bodySID_, streamOffset);
}

} // namespace Quorvel::MXFIO
