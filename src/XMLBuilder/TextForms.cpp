/*
 * Converts between characters, UTF-16 units, bytes and the text that an XML document can hold. On
 * the way out, units or bytes become code points, and textOf replaces those that XML forbids by
 * escapes such as $#x1; and reports whether it did. On the way in, scan takes such a text apart
 * again for readUnits and readBytes. Escapes are only recognised in a text whose isEscaped flag is
 * set, so the flag has to travel with the text. A malformed escape ends in an InvalidFormat
 * exception.
 */
#include <Quorvel/XMLBuilder/TextForms.h>

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/ByteCoders/Surrogates.h>
#include <Quorvel/Platform/UTF8.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/XMLUtils/UnicodeString.h>

namespace Quorvel::XMLBuilder {

namespace {

constexpr std::u16string_view LOWER_DIGITS = u"0123456789abcdef";
constexpr std::u16string_view UPPER_DIGITS = u"0123456789ABCDEF";

constexpr std::u16string_view ESCAPE_START = u"$#x";
constexpr char16_t ESCAPE_END = u';';

constexpr char32_t LAST_ASCII = 0x7F;
constexpr char32_t LAST_BYTE = 0xFF;
constexpr char32_t LAST_CHARACTER = 0x10FFFF;

constexpr bool isSurrogate(char32_t character) { return character >= 0xD800 && character <= 0xDFFF; }

/// Follows the production Char of XML 1.0.
constexpr bool isAllowedInXML(char32_t character)
{
    if (character < U' ')
        return character == U'\t' || character == U'\n' || character == U'\r';
    return !isSurrogate(character) && character != 0xFFFE && character != 0xFFFF;
}

// Accepts both letter cases. The result is optional because zero is itself the value of a digit.
std::optional<unsigned int> digitValue(char16_t digit)
{
    if (digit >= u'0' && digit <= u'9')
        return digit - u'0';
    if (digit >= u'a' && digit <= u'f')
        return digit - u'a' + 10;
    if (digit >= u'A' && digit <= u'F')
        return digit - u'A' + 10;
    return std::nullopt;
}

void appendCharacter(char32_t character, std::u16string& text)
{
    auto const wide = static_cast<wchar_t>(character);
    ByteCoders::forEachUnit({&wide, 1}, [&](char16_t unit) { text += unit; });
}

void appendEscape(char32_t character, std::u16string& text)
{
    text += ESCAPE_START;
    std::size_t const start = text.size();
    // Each digit goes in at the same place, in front of the one before it, so the lowest digit
    // ends up last: 0x1F inserts F and then 1. The test stands at the end so that the number zero
    // still gets one digit, as $#x0;.
    do
        text.insert(start, 1, UPPER_DIGITS[character % 16]);
    while (character /= 16);
    text += ESCAPE_END;
}

template <typename NeedsEscape>
XMLText textOf(std::u32string_view characters, NeedsEscape needsEscape)
{
    // All characters are tested before the first is written, because a single forbidden one
    // changes how each dollar sign must look. "$5" alone stays as it is, but followed by U+0001 it
    // becomes "$#x24;5$#x1;", as a plain dollar sign would now be read as the start of an escape.
    XMLText result{{}, std::any_of(characters.begin(), characters.end(), needsEscape)};
    result.text.reserve(characters.size());
    for (char32_t const character : characters) {
        if (result.isEscaped && (character == U'$' || needsEscape(character)))
            appendEscape(character, result.text);
        else
            appendCharacter(character, result.text);
    }
    return result;
}

bool isForbiddenInXML(char32_t character) { return !isAllowedInXML(character); }

// Gives up on the whole value at the first sequence that does not decode, so that textOfBytes
// never mixes decoded characters with raw bytes.
std::optional<std::u32string> decodedUTF8(ByteView bytes)
{
    // The decoder is given a pointer but no length. The copy guarantees a zero character right
    // behind the last byte, which the original view does not.
    std::string const text(bytes.begin(), bytes.end());
    std::u32string characters;
    for (std::size_t at = 0; at < text.size();) {
        wchar_t character = 0;
        std::size_t const size = Platform::decodeUTF8(&text[at], character);
        // A size of zero also has to end the loop because `at` would no longer move.
        if (size == 0)
            return std::nullopt;
        characters += static_cast<char32_t>(character);
        at += size;
    }
    return characters;
}

[[noreturn]] void refuseEscape() { QUORVEL_THROW(InvalidFormat, "Value contains a malformed escape"); }

/// Takes the escape off the start of the text and returns its number.
char32_t takeEscape(std::u16string_view& text)
{
    // An escape needs at least one digit: in "$#x;" the end mark directly follows the start, which
    // is refused.
    std::size_t const end = text.find(ESCAPE_END);
    if (!text.starts_with(ESCAPE_START) || end == text.npos || end == ESCAPE_START.size())
        refuseEscape();
    char32_t number = 0;
    for (char16_t const digit : text.substr(ESCAPE_START.size(), end - ESCAPE_START.size())) {
        auto const value = digitValue(digit);
        number = number * 16 + value.value_or(0);
        // Testing after each digit keeps the number within its 32 bits however long the escape is:
        // it is at most 0x10FFFF before the multiplication and so at most 0x10FFFFF after it.
        if (!value || number > LAST_CHARACTER)
            refuseEscape();
    }
    text.remove_prefix(end + 1);
    return number;
}

/// Calls `onCharacter` with each character that stands for itself and `onEscape` with the number of each escape.
template <typename OnCharacter, typename OnEscape>
void scan(XMLText const& text, OnCharacter onCharacter, OnEscape onEscape)
{
    for (std::u16string_view rest = text.text; !rest.empty();) {
        // Both branches take what they read off the front of `rest`, which is what brings the loop
        // to its end.
        if (text.isEscaped && rest.front() == u'$')
            onEscape(takeEscape(rest));
        else
            onCharacter(ByteCoders::takeCharacter(rest));
    }
}

} // namespace

std::u16string utf16Of(std::wstring_view text)
{
    std::u16string units;
    units.reserve(text.size());
    ByteCoders::forEachUnit(text, [&](char16_t unit) { units += unit; });
    return units;
}

std::wstring wideOf(std::u16string const& text)
{
    std::wstring wide;
    wide.reserve(text.size());
    XMLUtils::utf16ToWstring(text.c_str(), wide);
    return wide;
}

std::u16string_view trimmed(std::u16string_view text)
{
    std::size_t const start = text.find_first_not_of(WHITE_SPACE);
    // Text of white space alone has no start, and substr would throw for npos. Otherwise the
    // length runs up to and including the last other character: "  ab " has start 2 and last 3, so
    // 3 + 1 - 2 = 2 units remain.
    return start == text.npos ? u"" : text.substr(start, text.find_last_not_of(WHITE_SPACE) + 1 - start);
}

// Reads an optional sign and the digits after it, and ignores everything from the first other
// character on: "-12px" gives a negative number of magnitude 12.
LeadingNumber::LeadingNumber(std::u16string_view text)
{
    text = trimmed(text);
    isNegative = text.starts_with(u'-');
    if (isNegative || text.starts_with(u'+'))
        text.remove_prefix(1);
    for (char16_t const character : text) {
        if (character < u'0' || character > u'9')
            break;
        unsigned int const digit = character - u'0';
        // Tests before multiplying, since unsigned arithmetic wraps silently. With magnitude
        // 1844674407370955161 the digit 5 still fits, but for 6 the limit drops to
        // 1844674407370955160 and the flag is set. It stays set, and the magnitude means nothing
        // from then on.
        isTooLarge = isTooLarge || magnitude > (std::numeric_limits<std::uint64_t>::max() - digit) / 10;
        magnitude = magnitude * 10 + digit;
    }
}

std::u16string hexadecimalText(ByteView bytes, LetterCase letterCase)
{
    std::u16string_view const digits = letterCase == LetterCase::UPPER ? UPPER_DIGITS : LOWER_DIGITS;
    std::u16string text(2 * bytes.size(), u'0');
    for (std::size_t i = 0; i < bytes.size(); ++i) {
        text[2 * i] = digits[bytes[i] / 16];
        text[2 * i + 1] = digits[bytes[i] % 16];
    }
    return text;
}

// The subject opens the messages of the exceptions. Empty text is valid and gives no bytes.
Bytes readHexadecimal(std::u16string_view text, std::wstring const& subject)
{
    if (text.size() % 2 != 0)
        QUORVEL_THROW(InvalidFormat, subject + L" has invalid Length");
    Bytes bytes(text.size() / 2);
    for (std::size_t i = 0; i < bytes.size(); ++i) {
        auto const high = digitValue(text[2 * i]);
        auto const low = digitValue(text[2 * i + 1]);
        if (!high || !low)
            QUORVEL_THROW(InvalidFormat, subject + L" contains non Hexadecimal characters");
        bytes[i] = static_cast<std::uint8_t>(*high * 16 + *low);
    }
    return bytes;
}

std::u16string unitsOf(ByteView bytes)
{
    std::u16string units(bytes.size() / 2, u'\0');
    for (std::size_t i = 0; i < units.size(); ++i)
        units[i] = ByteCoders::loadBigEndian<std::uint16_t>(&bytes[2 * i]);
    return units;
}

bool endsInZeroUnit(ByteView bytes)
{
    // The test for emptiness is needed as zero is even too, and last(2) requires two bytes. Only
    // the final pair counts: 00 41 00 00 qualifies, 41 00 does not, because its unit is 0x4100.
    return !bytes.empty() && bytes.size() % 2 == 0 && unitsOf(bytes.last(2)).front() == 0;
}

XMLText textOfUnits(std::u16string_view units)
{
    std::u32string characters;
    characters.reserve(units.size());
    while (!units.empty())
        characters += ByteCoders::takeCharacter(units);
    return textOf(characters, isForbiddenInXML);
}

XMLText textOfBytes(ByteView bytes)
{
    if (auto const characters = decodedUTF8(bytes))
        return textOf(*characters, isForbiddenInXML);
    // Bytes that are not UTF-8 stand for one character each. Those above 0x7F are escaped, so that
    // 0xE9 is written as $#xE9; and readBytes restores that single byte instead of the UTF-8 code
    // of U+00E9.
    return textOf(std::u32string(bytes.begin(), bytes.end()),
        [](char32_t byte) { return byte > LAST_ASCII || isForbiddenInXML(byte); });
}

XMLText escapedCharacter(char16_t character)
{
    XMLText result{{}, true};
    appendEscape(character, result.text);
    return result;
}

std::u16string readUnits(XMLText const& text)
{
    std::u16string units;
    units.reserve(text.text.size());
    auto const append = [&](char32_t character) { appendCharacter(character, units); };
    // Escapes and plain characters are treated alike, so an escaped lone surrogate comes back as
    // the unit that it was.
    scan(text, append, append);
    return units;
}

Bytes readBytes(XMLText const& text)
{
    Bytes bytes;
    auto const appendUTF8 = [&](char32_t character) {
        char code[Platform::LONGEST_UTF8_CODE];
        bytes.insert(bytes.end(), code, code + Platform::encodeUTF8(character, code));
    };
    // An escape up to 0xFF stands for one raw byte, a larger one for the UTF-8 code of its
    // character. Surrogates are refused because UTF-8 has no code for them.
    scan(text, appendUTF8, [&](char32_t number) {
        if (isSurrogate(number))
            refuseEscape();
        if (number <= LAST_BYTE)
            bytes.push_back(static_cast<std::uint8_t>(number));
        else
            appendUTF8(number);
    });
    return bytes;
}

} // namespace Quorvel::XMLBuilder
