/*
 * Reads the boxes inside a packed frame and appends their bytes unchanged to the frame's chain. A
 * box begins with its size, which includes this header, and its type, both in little-endian order.
 * readSinfBody continues behind a header that the caller has read, while readSdat reads its own.
 * Boxes that break the rules throw InvalidFormat, with an offset counted back from where the
 * reader stands.
 */
#include <Quorvel/GenericContainer/PelluxPacked/Boxes.h>

#include <Quorvel/DataIO/ReadFields.h>
#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/Templates/Enforcement.h>

namespace Quorvel::GenericContainer::PelluxPacked {

using ByteCoders::loadLittleEndian;

namespace {

/// Returns the end of a message that names the offset of a field, which the reader has passed by so many bytes.
std::wstring atOffset(DataIO::SliceReader const& reader, std::uint32_t bytesBack)
{
    return L" at offset " + std::to_wstring(reader.absoluteOffset() - bytesBack) + L".";
}

/// Returns the characters of any code up to the first zero, each byte as one character.
std::wstring textOf(std::uint32_t code)
{
    std::wstring text;
    // The lowest byte was first in the stream, so the characters come out in stream order:
    // 0x3231564E gives NV12. Zeros move in from the top, which ends the loop after four characters
    // at the latest.
    for (; (code & 0xFF) != 0; code >>= 8)
        text += static_cast<wchar_t>(code & 0xFF);
    return text;
}

} // namespace

BoxHeader::BoxHeader(std::uint8_t const* bytes)
    : size(loadLittleEndian<std::uint32_t>(bytes)),
      type(loadLittleEndian<std::uint32_t>(bytes + BOX_FIELD_SIZE))
{
}

BoxHeader readBoxHeader(DataIO::SliceReader& reader, DataIO::Chain& frame)
{
    return BoxHeader(DataIO::readBytes(reader, BOX_HEADER_SIZE, frame).data());
}

PlaneInfo readSinfBody(DataIO::SliceReader* reader, std::uint32_t boxSize, std::uint32_t boxType, DataIO::Chain& frame)
{
    QUORVEL_ENFORCE(InvalidFormat, boxType == SINF, "boxType == BoxType::SINF",
        L"'SINF' box expected" + atOffset(*reader, BOX_FIELD_SIZE));
    // This has to come before the body is read, since a smaller size would make the unsigned
    // subtraction below wrap round.
    QUORVEL_ENFORCE(InvalidFormat, boxSize >= SINF_MIN_BOX_SIZE, "boxSize >= SINF_MIN_BOX_SIZE",
        L"'SINF' box size expected to be at least " + std::to_wstring(SINF_MIN_BOX_SIZE) + L" bytes" +
            atOffset(*reader, BOX_HEADER_SIZE));

    auto const body = DataIO::readBytes(*reader, boxSize - BOX_HEADER_SIZE, frame);
    auto const width = loadLittleEndian<std::uint32_t>(&body[0]);
    auto const height = loadLittleEndian<std::uint32_t>(&body[4]);
    auto const packed_type = loadLittleEndian<std::uint32_t>(&body[8]);
    // The layout byte is optional, and a box of the minimum size counts as layout 0.
    std::uint8_t const frameLayout = boxSize > SINF_MIN_BOX_SIZE ? body[12] : 0;

    PlaneType const type = IntToPlaneType(packed_type);
    // The characters of the unknown code go into the message, because they say more than its
    // number.
    QUORVEL_ENFORCE(InvalidFormat, type != Undefined, "metadata.type != Undefined",
        L"Undefined packed_type: " + textOf(packed_type) + atOffset(*reader, sizeof packed_type));
    return {type, width, height, frameLayout};
}

void readSdat(DataIO::SliceReader* reader, DataIO::Chain& frame, PlaneDataReceiver const& receiver)
{
    BoxHeader const box = readBoxHeader(*reader, frame);
    QUORVEL_ENFORCE(InvalidFormat, box.type == SDAT, "boxType == BoxType::SDAT",
        L"'SDAT' box was expected" + atOffset(*reader, BOX_FIELD_SIZE));
    // A box without samples is refused too, so at least one byte is left to read after the
    // subtraction.
    QUORVEL_ENFORCE(InvalidFormat, box.size > BOX_HEADER_SIZE, "boxSize > BOX_HEADER_SIZE",
        L"'SDAT' box size was expected to be at least " + std::to_wstring(BOX_HEADER_SIZE + 1) +
            atOffset(*reader, BOX_HEADER_SIZE));

    // The samples are collected apart from the frame, so the receiver gets them alone and in one
    // piece, without the header. An empty receiver spares that step.
    DataIO::Chain data;
    DataIO::readExactly(*reader, box.size - BOX_HEADER_SIZE, data);
    if (receiver)
        receiver(*data.makeSlice(0, data.size()));
    frame.push_back(data);
}

} // namespace Quorvel::GenericContainer::PelluxPacked
