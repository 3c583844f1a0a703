#pragma once

#include <Quorvel/Utils/ClassAllocation.h>

#include <cstdint>

namespace Quorvel::MXFIO {

class Partition;

/// A partition provider tells which partition holds a byte of one essence container. It borrows a reader, which owns
/// the partitions.
class PartitionProvider {
public:
    QUORVEL_CLASS_ALLOCATION;

    virtual ~PartitionProvider() = default;

    /// Returns the partition whose body holds this offset of the container, or null. The edit unit that lies there
    /// serves as a hint.
    virtual Partition* partition(std::uint64_t streamOffset, std::uint64_t editUnit) = 0;
};

} // namespace Quorvel::MXFIO
