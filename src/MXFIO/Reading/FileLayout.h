#pragma once

#include <Quorvel/MXFIO/Reader.h>

/// These functions tell the reading classes where the data and the bodies of partitions end.
namespace Quorvel::MXFIO {

/// Returns the size of the data that the source holds just now.
std::uint64_t dataEnd(Reader const& reader);
/// Tells whether the source is one that grows, and has not stopped.
bool mayGrow(Reader const& reader);
/// Moves the source to a position, and returns false when the data end before it. Outside a Lookup it waits for a
/// source that grows.
bool moveSource(Reader const& reader, std::uint64_t absoluteOffset);

inline bool isFooter(Partition const* partition)
{
    return partition && partition->partitionPack().partitionKind() == Packs::PartitionPack::FOOTER_PARTITION;
}

/// Tells whether the data hold all header metadata and index table segments of the partition.
inline bool hasArrivedUpToBody(Reader const& reader, Partition const& partition)
{
    return partition.formalBodyAbsoluteOffset() <= dataEnd(reader);
}

/// This is where the body of a partition lies in the source. In a damaged file it may end before it begins.
struct Body {
    Body(Reader& reader, Partition& partition);

    std::uint64_t size() const { return Templates::saturatingDifference(end, begin); }
    /// Returns the size, and throws InvalidFormat when the next partition starts before the body.
    std::uint64_t checkedSize() const;
    /// Tells whether the body holds this offset of the essence container.
    bool holds(std::uint64_t relativeOffset) const;

    Partition& partition;
    /// This is null when the body reaches to the end of the data.
    Partition* next;
    std::uint64_t begin;
    std::uint64_t end;
};

/// Returns the partitions behind `known`, or all when that is null, up to and including `last`. They are found from
/// `last` backwards, but come in the order of the file.
std::vector<Partition*> partitionsBehind(Reader& reader, Partition const* known, Partition* last);
/// Returns the first partition with the BodySID, which may be the header, or null.
Partition* firstPartitionOf(Reader& reader, std::uint32_t bodySID);
/// Returns the first partition with the BodySID whose body holds more than fill, starting with `partition`, or null.
Partition* skipEmptyBodies(Reader& reader, Partition* partition, std::uint32_t bodySID);

} // namespace Quorvel::MXFIO
