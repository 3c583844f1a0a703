#pragma once

#include <Quorvel/KLV/PacketHeader.h>
#include <Quorvel/MXFIO/IndexTableCache.h>

#include <vector>

namespace Quorvel::MXFIO {

/// This holds the index table segments of one partition as bytes, and parses them into a cache as they are needed.
class DelayedPartition {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// Parses the first useful segment, and copies the bytes of those behind it. The cache is borrowed.
    DelayedPartition(Partition const& partition, IndexTableCache& cache);

    /// Returns the first useful segment, or null.
    SharedIndexSegment const& firstSegment() const { return first_; }
    /// Parses and returns the last useful segment.
    SharedIndexSegment lastSegment();
    /// Parses as few segments as it takes to find the one that covers the edit unit. Returns null when there is none.
    SharedIndexSegment findSegment(long long editUnit);

private:
    struct KeptSegment {
        KLV::PacketHeader header;
        /// The value is here until it is parsed.
        std::vector<std::uint8_t> bytes;
        SharedIndexSegment segment;
    };

    void load(Partition const& partition);
    SharedIndexSegment parseIfUseful(KLV::Packet& packet);
    SharedIndexSegment const& parsed(KeptSegment& kept);

    IndexTableCache& cache_;
    SharedIndexSegment first_;
    std::vector<KeptSegment> later_;
};

} // namespace Quorvel::MXFIO
