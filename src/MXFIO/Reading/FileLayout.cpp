/*
 * Measures the bodies of partitions against the data that the source holds, and walks through the
 * partitions of a file. A Body ends at the next partition or, without one, at the current end of
 * the data, so for a growing source it describes only the moment at which it was made. Checking
 * for a body and moving the source both change the read position that is shared through the
 * reader.
 */
#include "FileLayout.h"

#include "Lookup.h"

#include <Quorvel/DataIO/StreamingDataSource.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Utils/Hexadecimal.h>

#include <algorithm>

namespace Quorvel::MXFIO {

namespace {

bool hasBody(Reader& reader, Partition const& partition)
{
    // The search needs to start from the beginning of the partition, wherever earlier reads have
    // left it.
    partition.rewind();
    try {
        while (std::optional<KLV::PacketHeader> const header = partition.nextBodyHeader(reader.maximumToSkip())) {
            if (!KLV::isFillItem(header->key))
                return true;
            // The value must be skipped to reach the next header. Data that end before anything
            // but fill is found count as no body.
            reader.klvReader().skipValue(*header);
        }
    } catch (Exceptions::NotEnoughData const&) {
    }
    return false;
}

} // namespace

// The sum does not depend on the read position: 300 bytes read and 700 remaining give 1000, and so
// do 900 and 100.
std::uint64_t dataEnd(Reader const& reader) { return reader.source().absoluteOffset() + reader.source().remaining(); }

bool mayGrow(Reader const& reader)
{
    auto* const growing = dynamic_cast<DataIO::StreamingDataSource*>(&reader.source());
    return growing && !growing->complete();
}

bool moveSource(Reader const& reader, std::uint64_t absoluteOffset)
{
    DataIO::RandomAccessDataSource& source = reader.source();
    if (source.absoluteOffset() == absoluteOffset)
        return true;
    source.seek(absoluteOffset);
    // A seek may stop short of the target. If it reaches 4200 of 5000, the missing 800 bytes are
    // read and dropped, and the position is compared once more because the data may end during
    // that.
    if (std::uint64_t const reached = source.absoluteOffset(); reached < absoluteOffset)
        KLV::Value(reader.klvReader().source(), absoluteOffset - reached).discard();
    return source.absoluteOffset() == absoluteOffset;
}

Body::Body(Reader& reader, Partition& partition)
    : partition(partition),
      next(reader.nextPartition(&partition)),
      begin(partition.settledBodyAbsoluteOffset()),
      end(next ? next->partitionAbsoluteOffset() : dataEnd(reader))
{
}

std::uint64_t Body::checkedSize() const
{
    // Without a next partition, a body that begins behind the end of the data is merely cut short,
    // and its size is 0.
    if (next && end < begin)
        QUORVEL_THROW(InvalidFormat, L"Expected body absolute offset of last body partition 0x" +
                                         Utils::hexadecimal(partition.partitionPack().thisPartition()) +
                                         L"is higher than begin of footer/next partition (0x" +
                                         Utils::hexadecimal(next->partitionPack().thisPartition()) + L").");
    return size();
}

bool Body::holds(std::uint64_t relativeOffset) const
{
    std::uint64_t const bodyOffset = partition.partitionPack().bodyOffset();
    // Subtracting after the comparison can neither wrap below zero nor overflow as a sum could. A
    // body of 500 bytes at offset 1000 holds 1499, but not 1500.
    return relativeOffset >= bodyOffset && relativeOffset - bodyOffset < size();
}

std::vector<Partition*> partitionsBehind(Reader& reader, Partition const* known, Partition* last)
{
    // This must live through the whole walk, since moving the source would otherwise wait for data
    // that have yet to arrive.
    Lookup const lookup(reader);
    std::vector<Partition*> partitions;
    // With `known` at 1000 and partitions at 3000 and 5000, the walk collects 5000 and 3000 and
    // stops at 1000.
    for (; last && (!known || last->partitionAbsoluteOffset() > known->partitionAbsoluteOffset());
         last = reader.previousPartition(last))
        partitions.push_back(last);
    std::reverse(partitions.begin(), partitions.end());
    return partitions;
}

Partition* firstPartitionOf(Reader& reader, std::uint32_t bodySID)
{
    Partition* const header = reader.headerPartition();
    return !header || header->partitionPack().bodySID() == bodySID ? header : reader.nextPartition(header, bodySID);
}

Partition* skipEmptyBodies(Reader& reader, Partition* partition, std::uint32_t bodySID)
{
    while (partition && !hasBody(reader, *partition))
        partition = reader.nextPartition(partition, bodySID);
    return partition;
}

} // namespace Quorvel::MXFIO
