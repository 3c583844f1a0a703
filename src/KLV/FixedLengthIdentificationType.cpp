/*
 * Converts identifier bytes to text and back, as dotted, grouped or plain hexadecimal digits or as
 * an OID. The hexadecimal readers check the exact text length first, and only then walk through
 * the text without looking for its end. Plain hexadecimal is the grouped form without separators
 * behind a fixed start. Readers write straight into the caller's buffer, so a failure midway
 * leaves it partly filled.
 */
#include <Quorvel/KLV/FixedLengthIdentificationType.h>

#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/Templates/Enforcement.h>

#include <cwchar>
#include <string_view>

namespace Quorvel::KLV {

namespace {

/// The value of a hexadecimal digit, -1 for any other character.
constexpr int digitValue(wchar_t character)
{
    if (character >= L'0' && character <= L'9')
        return character - L'0';
    if (character >= L'a' && character <= L'f')
        return character - L'a' + 10;
    if (character >= L'A' && character <= L'F')
        return character - L'A' + 10;
    return -1;
}

// Reads two characters without checking for the end of the text, so callers must have checked the
// length. "2B" gives 2 and 11, hence 0x2B.
std::uint8_t readByte(wchar_t const* text)
{
    int const high = digitValue(text[0]);
    int const low = digitValue(text[1]);
    if (high < 0 || low < 0)
        QUORVEL_THROW(InvalidLabel, "Label contains non Hexadecimal characters");
    return static_cast<std::uint8_t>(high << 4 | low);
}

void appendByte(std::wstring& text, std::uint8_t byte)
{
    constexpr wchar_t DIGITS[] = L"0123456789abcdef";
    text += DIGITS[byte >> 4];
    text += DIGITS[byte & 0x0F];
}

// The match must be exact: text that is too long is refused just like text that is too short.
void checkLength(wchar_t const* text, std::size_t expected)
{
    if (std::wcslen(text) != expected)
        QUORVEL_THROW(InvalidLength, "Not enough data");
}

} // namespace

void FixedLengthIdentificationTypeBase::init(wchar_t const* text, std::uint8_t* bytes, std::uint32_t size)
{
    // Two digits for each byte and one character between neighbours: 16 bytes need 47 characters.
    // The loop steps over the characters between without examining them.
    checkLength(text, std::size_t{3} * size - 1);
    for (std::uint32_t i = 0; i < size; ++i)
        bytes[i] = readByte(text + 3 * i);
}

std::wstring toStringDotted(std::uint8_t const* bytes, std::uint16_t size)
{
    std::wstring text;
    text.reserve(std::size_t{3} * size);
    for (std::uint16_t i = 0; i < size; ++i) {
        if (i > 0)
            text += L'.';
        appendByte(text, bytes[i]);
    }
    return text;
}

// Steps to the next separator position and gives -1 after the last one, which keeps the callers
// from reading beyond the positions: 4 of them give 0, 1, 2, 3, -1.
void updateSeparatorIndex(int& index, std::uint16_t positionCount)
{
    index = index + 1 < positionCount ? index + 1 : -1;
}

// Each position is the index of the byte after which a separator follows, in ascending order,
// because only the next one is compared. Positions 3, 5, 7 and 9 split 16 bytes into groups of 8,
// 4, 4, 4 and 12 digits.
std::wstring toStringRFC4122(std::uint8_t const* bytes, std::uint16_t size, std::uint8_t const* positions,
    std::uint16_t positionCount, wchar_t separator)
{
    std::wstring text;
    text.reserve(std::size_t{2} * size + positionCount);
    int next = positionCount > 0 ? 0 : -1;
    for (std::uint16_t i = 0; i < size; ++i) {
        appendByte(text, bytes[i]);
        if (next >= 0 && i == positions[next]) {
            text += separator;
            updateSeparatorIndex(next, positionCount);
        }
    }
    return text;
}

void loadFromStringRFC4122(wchar_t const* text, std::uint8_t* bytes, std::uint16_t size, std::uint8_t const* positions,
    std::uint16_t positionCount)
{
    checkLength(text, std::size_t{2} * size + positionCount);
    int next = positionCount > 0 ? 0 : -1;
    for (std::uint16_t i = 0; i < size; ++i) {
        bytes[i] = readByte(text);
        text += 2;
        if (next >= 0 && i == positions[next]) {
            // Whatever is not a hexadecimal digit passes as a separator. A digit here means that
            // the groups are not where the positions put them.
            if (digitValue(*text) >= 0)
                QUORVEL_THROW(InvalidLabel, "Expected a separator that is not an hexadecimal character");
            ++text;
            updateSeparatorIndex(next, positionCount);
        }
    }
}

std::wstring toStringHexadecimal(std::uint8_t const* bytes, std::uint16_t size)
{
    // With no positions the separator is not used, and the null pointer is not read.
    return PLAIN_HEXADECIMAL_REPRESENTATION_INITIAL_STRING + toStringRFC4122(bytes, size, nullptr, 0, L'\0');
}

void loadFromStringHexadecimal(wchar_t const* text, std::uint8_t* bytes, std::uint16_t size)
{
    // This check must precede the view of two characters below, which would otherwise reach past
    // the end of a shorter text. For 16 bytes it asks for 34 characters.
    checkLength(text, std::size_t{2} * size + 2);
    if (std::wstring_view(text, 2) != PLAIN_HEXADECIMAL_REPRESENTATION_INITIAL_STRING)
        QUORVEL_THROW(InvalidLabel, "Expecting 0x in the start of the plain hexadecimal string representation");
    loadFromStringRFC4122(text + 2, bytes, size, nullptr, 0);
}

std::wstring toStringOID(
    std::uint8_t const* bytes, std::uint8_t const* arcs, std::uint16_t arcCount, std::uint16_t first, std::uint16_t end)
{
    // Zeros at the end are left out, since loadFromStringOID() fills them in again, while zeros
    // between other values stay. If the bytes from first on are 1, 5, 0, 2, 0, 0, the text ends in
    // ".1.5.0.2".
    while (end > first && bytes[end - 1] == 0)
        --end;
    std::wstring text;
    for (std::uint16_t i = 0; i < arcCount; ++i)
        text += (i == 0 ? L"" : L".") + std::to_wstring(arcs[i]);
    for (std::uint16_t i = first; i < end; ++i)
        text += L"." + std::to_wstring(bytes[i]);
    return text;
}

// Takes one number off the front of rest and returns true if it was the last. "52.2" gives 52,
// leaves "2" and returns false; the next call gives 2, empties rest and returns true.
bool readNextValueInOID(std::wstring& rest, std::uint8_t& value)
{
    // wcstol stops at the point and saturates, so that a number of any length is refused for its value
    int const number = static_cast<int>(std::clamp(std::wcstol(rest.c_str(), nullptr, 10), -1L, 256L));
    if (number < 0 || !isValidOIDElement(number))
        QUORVEL_THROW(InvalidLabel, "OID contains values not in [0 - 255].");
    value = static_cast<std::uint8_t>(number);

    std::size_t const point = rest.find(L'.');
    if (point == std::wstring::npos) {
        rest.clear();
        return true;
    }
    rest.erase(0, point + 1);
    return false;
}

void loadFromStringOID(wchar_t const* text, std::uint8_t* bytes, std::uint16_t size, std::uint8_t const* arcs,
    std::uint16_t arcCount, std::uint8_t const* fixedBytes, std::uint16_t fixedByteCount)
{
    std::wstring rest = text;
    for (std::uint16_t i = 0; i < arcCount; ++i) {
        std::uint8_t arc = 0;
        // The text must go on after the arcs, so a last value here is an error even if it matches.
        if (readNextValueInOID(rest, arc))
            QUORVEL_THROW(InvalidLength, "Not enough data");
        if (arc != arcs[i])
            QUORVEL_THROW(InvalidLabel, "OID contains initial values not according to type");
    }
    // The arcs have been compared by now and stand for these bytes, which the text does not spell
    // out. fixedByteCount must not exceed size.
    std::copy_n(fixedBytes, fixedByteCount, bytes);
    bool last = false;
    for (std::uint16_t i = fixedByteCount; i < size; ++i) {
        bytes[i] = 0;
        if (!last)
            last = readNextValueInOID(rest, bytes[i]);
    }
    // The buffer is full but numbers are left over. With 16 bytes, 5 of them fixed, the text may
    // hold up to 11 values after the arcs.
    if (!last)
        QUORVEL_THROW(InvalidLength, "OID contains more elements than expected");
}

} // namespace Quorvel::KLV
