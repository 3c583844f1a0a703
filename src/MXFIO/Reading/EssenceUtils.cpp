/*
 * Locates the data of an essence container that is spread over several partitions, and converts
 * between track numbers and element keys. The functions that take a Reader walk forwards from the
 * first partition with the BodySID and measure the bodies on the way. Those that take a Reader2
 * start at the end of the file, or at the last loaded partition, and go backwards, relying on the
 * body offsets in the partition packs.
 */
#include <Quorvel/MXFIO/EssenceUtils.h>

#include "FileLayout.h"
#include "TrackNumbers.h"

#include <Quorvel/KLV/Constant.h>
#include <Quorvel/MXFIO/Reader2.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Utils/Hexadecimal.h>

namespace Quorvel::MXFIO {

namespace {

using Utils::hexadecimal;

constexpr KLV::Bytes SYSTEM_ITEM_KEY("06.0e.2b.34.02.05.01.01.0d.01.03.01.00.00.00.00");
constexpr KLV::Bytes ESSENCE_ELEMENT_KEY("06.0e.2b.34.01.02.01.01.0d.01.03.01.00.00.00.00");
// The track number takes bytes 12 to 15, the last four of the 16-byte key, which are zero in the
// templates above.
constexpr int TRACK_NUMBER_OFFSET = 12;

[[noreturn]] void throwEndsBeforeItBegins(Body const& body)
{
    std::wstring const end =
        body.next ? L"begin of next partition (0x" + hexadecimal(body.next->partitionPack().thisPartition())
                  : L"the total file size (0x" + hexadecimal(body.end);
    QUORVEL_THROW(InvalidFormat, L"Expected body offset of partition 0x" +
                                     hexadecimal(body.partition.partitionPack().thisPartition()) + L"is higher than " +
                                     end + L").");
}

// The footer lies at the end of the file, which a stream may not have delivered yet, so streaming
// starts from the last partition loaded so far. A file without a footer falls back to the same.
Partition* startOfBackwardSearch(Reader2& reader, bool streaming)
{
    Partition* const footer = streaming ? nullptr : reader.footerPartition();
    return footer ? footer : reader.lastLoadedPartition();
}

Partition* atOrBefore(Reader2& reader, Partition* partition, std::uint32_t bodySID)
{
    if (!partition || partition->partitionPack().bodySID() == bodySID)
        return partition;
    return reader.previousPartition(partition, bodySID);
}

} // namespace

std::uint64_t containerSize(Reader& reader, std::uint32_t bodySID)
{
    std::uint64_t size = 0;
    Partition* partition = partitionContainingRelativeOffset(reader, bodySID, 0);
    for (; partition; partition = reader.nextPartition(partition, bodySID)) {
        // An end before the beginning is accepted only in the last partition of the file, and only
        // when earlier bodies have given some bytes. That body then adds 0.
        Body const body(reader, *partition);
        // A file that is cut short may end before the body of its last partition.
        if (body.end < body.begin && (body.next || size == 0))
            throwEndsBeforeItBegins(body);
        size += body.size();
    }
    return size;
}

std::uint64_t containerSize(Reader2& reader, std::uint32_t bodySID, bool streaming)
{
    Partition* const start = startOfBackwardSearch(reader, streaming);
    Partition* const last = atOrBefore(reader, start, bodySID);
    QUORVEL_ENFORCE(
        InvalidFormat, last, "lastBodyPartition != 0", "Unable to find a partition with the requested BodySID.");
    // The body offset already accounts for everything before the last partition, so an offset of
    // 5000 and a body of 300 bytes give 5300. The starting partition is measured up to the end of
    // the data, without looking for a next one.
    std::uint64_t const bodySize =
        last == start ? Templates::saturatingDifference(dataEnd(reader), last->settledBodyAbsoluteOffset())
                      : Body(reader, *last).checkedSize();
    return Templates::saturatingSum(last->partitionPack().bodyOffset(), bodySize);
}

Partition* partitionContainingRelativeOffset(Reader& reader, std::uint32_t bodySID, std::uint64_t offset)
{
    QUORVEL_ENFORCE(
        InvalidFormat, reader.headerPartition(), "currentPartition != 0", "Could not find header partition.");
    Partition* partition = firstPartitionOf(reader, bodySID);
    // An exact match on the first partition is returned even when its body is empty, which lets
    // containerSize begin there.
    if (partition && partition->partitionPack().bodyOffset() == offset)
        return partition;

    for (; partition; partition = reader.nextPartition(partition, bodySID)) {
        Body const body(reader, *partition);
        // Only the upper end is compared, so this depends on body offsets that rise through the
        // file. A body of 500 bytes at offset 1000 ends at 1500.
        std::uint64_t const relativeEnd =
            Templates::saturatingSum(partition->partitionPack().bodyOffset(), body.size());
        // The last partition also holds the offset at which a growing file will go on.
        if (body.size() > 0 && (offset < relativeEnd || (offset == relativeEnd && !body.next)))
            return partition;
    }
    return nullptr;
}

Partition* partitionContainingRelativeOffset(
    Reader2& reader, std::uint32_t bodySID, std::uint64_t offset, bool streaming)
{
    Partition* const start = startOfBackwardSearch(reader, streaming);
    QUORVEL_ENFORCE(InvalidFormat, start, "currentPartition != 0", "Could not find footer partition.");

    Partition* partition = atOrBefore(reader, start, bodySID);
    for (; partition; partition = reader.previousPartition(partition, bodySID)) {
        // Partitions that begin behind the offset cannot hold it.
        if (partition->partitionPack().bodyOffset() > offset)
            continue;
        // The starting partition is accepted without measuring its body, so an offset beyond the
        // data that it holds now also leads to it.
        if (partition == start)
            return partition;
        // Empty bodies are passed over, and the first one with data decides. If it covers 0 to 799
        // and the next begins at 1000, offset 900 gives null.
        Body const body(reader, *partition);
        if (body.size() > 0)
            return body.holds(offset) ? partition : nullptr;
    }
    return nullptr;
}

KLV::Key trackNumber2Key(Types::UInt32 const& trackNumber)
{
    KLV::Bytes<16> key = itemTypeOf(trackNumber.value()) == ItemType::CP_SYSTEM ? SYSTEM_ITEM_KEY : ESSENCE_ELEMENT_KEY;
    // key2TrackNumber reads the same four bytes in the same byte order, so the two must change
    // together.
    ByteCoders::storeBigEndian(trackNumber.value(), key.values + TRACK_NUMBER_OFFSET);
    return KLV::Key(key.values);
}

std::uint32_t key2TrackNumber(KLV::Key const& key)
{
    return ByteCoders::loadBigEndian<std::uint32_t>(key.rawBuffer() + TRACK_NUMBER_OFFSET);
}

bool isDataDefinitionEssence(Types::UniversalLabel const& label)
{
    return Metadata::Structural::isEssenceDataDefinition(label);
}

} // namespace Quorvel::MXFIO
