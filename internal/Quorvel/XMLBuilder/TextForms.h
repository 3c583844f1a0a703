#pragma once

#include <algorithm>
#include <concepts>
#include <cstdint>
#include <limits>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// The texts that stand for numbers, bytes and strings in RegXML and in the library's own form, written and read. None
// of them depends on the locale.
namespace Quorvel::XMLBuilder {

using Bytes = std::vector<std::uint8_t>;
using ByteView = std::span<std::uint8_t const>;

/// Returns the bytes of a value or an identifier.
template <typename Value>
ByteView bytesOf(Value const& value)
{
    return {value.rawBuffer(), static_cast<std::size_t>(value.serializedSize())};
}

std::u16string utf16Of(std::wstring_view text);
std::wstring wideOf(std::u16string const& text);

inline constexpr std::u16string_view WHITE_SPACE = u" \t\r\n";
std::u16string_view trimmed(std::u16string_view text);

// Numbers

template <std::integral Number>
std::u16string decimalText(Number number)
{
    std::string const digits = std::to_string(number);
    return {digits.begin(), digits.end()};
}

/// The decimal number at the start of a text.
struct LeadingNumber {
    explicit LeadingNumber(std::u16string_view text);

    bool isNegative = false;
    bool isTooLarge = false; ///< The magnitude does not fit into 64 bits.
    std::uint64_t magnitude = 0;
};

/// Reads a number as streams do: a text that does not begin with one gives 0, a number out of range gives the nearest
/// limit, and a negative number wraps round in an unsigned type.
template <std::integral Number>
Number readDecimal(std::u16string_view text)
{
    using Limits = std::numeric_limits<Number>;
    LeadingNumber const number(text);
    if (number.isTooLarge || number.magnitude > std::uint64_t{Limits::max()})
        return number.isNegative && Limits::is_signed ? Limits::min() : Limits::max();
    return static_cast<Number>(number.isNegative ? 0 - number.magnitude : number.magnitude);
}

// Bytes

enum class LetterCase { LOWER, UPPER };

/// Returns two digits for each byte, without separators.
std::u16string hexadecimalText(ByteView bytes, LetterCase letterCase);

/// Reads two digits of either case for each byte. Any other text throws InvalidFormat, whose message begins with
/// `subject`.
Bytes readHexadecimal(std::u16string_view text, std::wstring const& subject);

// Strings

/// A string as XML can hold it. In an escaped one, each `$` and each character that XML forbids stands as its number in
/// the manner of SMPTE ST 2001-1: `$#x1;`.
struct XMLText {
    std::u16string text;
    bool isEscaped = false;
};

/// Returns the 16-bit units that big-endian bytes stand for.
std::u16string unitsOf(ByteView bytes);

/// Tells the two kinds of UTF8String apart: the library's own have 16-bit units and end in a zero one, while other
/// writers store real UTF-8.
bool endsInZeroUnit(ByteView bytes);

/// Escapes the text only when it has a character that XML forbids.
XMLText textOfUnits(std::u16string_view units);

/// Takes the bytes as UTF-8. When they are not, each byte from 0x80 on is escaped.
XMLText textOfBytes(ByteView bytes);

/// Returns the escape that stands for one character.
XMLText escapedCharacter(char16_t character);

// These two undo `textOfUnits` and `textOfBytes`. They throw InvalidFormat for a malformed escape.
std::u16string readUnits(XMLText const& text);
Bytes readBytes(XMLText const& text);

} // namespace Quorvel::XMLBuilder
