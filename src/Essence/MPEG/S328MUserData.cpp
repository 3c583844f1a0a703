/*
 * Fills S328MUserData from the bytes of a user data block. After a 16-bit identifier comes a list
 * of elements, each a tag byte followed by its content. loadElement() stores the line number and
 * the time codes, steps over other known elements and stops the loop at an unknown tag. Elements
 * that are absent leave their members untouched.
 */
#include <Quorvel/Essence/MPEG/S328MUserData.h>

#include <Quorvel/DataIO/MemoryBitReader.h>
#include <Quorvel/Utils/BitField.h>

namespace Quorvel::Essence::MPEG {

namespace {

constexpr unsigned int IDENTIFIER = 0x0001;
constexpr unsigned int IDENTIFIER_BITS = 16;

enum Tag : std::uint8_t {
    LINE_NUMBER = 0x01,
    ONE_BYTE_ELEMENT = 0x02,
    FIRST_TIME_CODE = 0x03,
    SECOND_TIME_CODE = 0x04,
    ONE_OR_TWO_BYTE_ELEMENT = 0x05,
    OTHER_ONE_BYTE_ELEMENT = 0x80,
};

S328M_TIME_CODE readTimeCode(DataIO::MemoryBitReader& reader)
{
    S328M_TIME_CODE record;
    for (std::uint8_t& byte : record.bytes)
        byte = Utils::readBits<std::uint8_t>(reader, 8);
    return record;
}

/// Reads one element, and answers false for a tag that ends the list.
bool loadElement(S328MUserData& data, DataIO::MemoryBitReader& reader)
{
    switch (Utils::readBits(reader, 8)) {
    case LINE_NUMBER:
        data.lineNumber = Utils::readBits<std::uint16_t>(reader, 16);
        return true;
    case FIRST_TIME_CODE:
        // The assignment follows the complete read, so a record that is cut short leaves the
        // member as it was.
        data.firstTimeCode = readTimeCode(reader);
        return true;
    case SECOND_TIME_CODE:
        data.secondTimeCode = readTimeCode(reader);
        return true;
    case ONE_OR_TWO_BYTE_ELEMENT: {
        bool const hasSecondByte = Utils::readFlag(reader);
        // The flag has used one bit: 7 more finish the first byte, and 8 more pass the second.
        reader.skipBits(hasSecondByte ? 7 + 8 : 7);
        return true;
    }
    case ONE_BYTE_ELEMENT:
    case OTHER_ONE_BYTE_ELEMENT:
        reader.skipBits(8);
        return true;
    // An element does not state its length, so nothing after an unknown tag can be located.
    default:
        return false;
    }
}

} // namespace

bool S328MUserData::load(std::span<std::uint8_t const> userData)
{
    DataIO::MemoryBitReader reader(userData);
    // The length is tested first so that very short data answers false instead of throwing.
    if (reader.bitsLeft() < IDENTIFIER_BITS || Utils::readBits(reader, IDENTIFIER_BITS) != IDENTIFIER)
        return false;
    try {
        while (reader.bitsLeft() > 0 && loadElement(*this, reader)) {
        }
    } catch (Exceptions::NotEnoughData const&) {
        // The next start code cuts the last element short. Those before it hold.
    }
    return true;
}

} // namespace Quorvel::Essence::MPEG
