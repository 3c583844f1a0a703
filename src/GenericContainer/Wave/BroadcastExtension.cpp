/*
 * Converts the text fields of a Wave broadcast extension for use as metadata: date and time become
 * a timestamp, and other text becomes a wide string that fits into a property.
 */
#include <Quorvel/GenericContainer/Wave/BroadcastExtension.h>

#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/GenericContainer/Wave/WaveExtendedReader.h>
#include <Quorvel/Platform/UTF8.h>

#include <algorithm>
#include <charconv>
#include <cstring>

namespace Quorvel::GenericContainer::Wave {

namespace {

/// A property has at most 65,535 bytes, and a text ends with a zero unit.
constexpr std::size_t MOST_UTF16_UNITS = 32'766;

/// Reads the decimal number of a field of `width` characters, behind any spaces.
template <typename T>
T readNumber(char const* field, std::size_t width)
{
    char const* const end = field + width;
    T number = 0;
    // Parsing stops at the first character that is no digit. Without digits, or with a number too
    // large for T, the result stays 0. " 7" gives 7.
    std::from_chars(std::find_if(field, end, [](char c) { return c != ' '; }), end, number);
    return number;
}

std::uint8_t readTwoDigits(char const* field) { return readNumber<std::uint8_t>(field, 2); }

void cutToPropertySize(std::wstring& text)
{
    std::size_t units = 0;
    // Characters beyond 0xFFFF need a surrogate pair in UTF-16 and count as two units. Cutting at
    // whole characters keeps a pair together.
    auto const doesNotFit = [&](wchar_t character) { return (units += character > 0xFFFF ? 2 : 1) > MOST_UTF16_UNITS; };
    text.erase(std::find_if(text.begin(), text.end(), doesNotFit), text.end());
}

} // namespace

std::optional<Types::Timestamp> originationOf(WaveExtendedReader const& reader)
{
    char const* const date = reader.bextOriginationDate();
    char const* const time = reader.bextOriginationTime();
    try {
        // Offsets 5 and 8 of the date, and 3 and 6 of the time, step over separators without
        // checking them.
        return Types::Timestamp(readNumber<std::uint16_t>(date, 4), readTwoDigits(date + 5), readTwoDigits(date + 8),
            readTwoDigits(time), readTwoDigits(time + 3), readTwoDigits(time + 6), std::uint16_t{0});
    } catch (Exceptions::InvalidValue const&) {
        return std::nullopt;
    }
}

std::wstring widenedText(char const* text)
{
    std::wstring wide;
    for (char const* rest = text; *rest;) {
        wchar_t character = 0;
        std::size_t const size = Platform::decodeUTF8(rest, character);
        if (size == 0) {
            // One invalid sequence makes the whole text count as Latin-1, including what was
            // already decoded. The unsigned type matters: byte 0xE9 must become U+00E9 and not a
            // negative value.
            auto const* const bytes = reinterpret_cast<unsigned char const*>(text);
            wide.assign(bytes, bytes + std::strlen(text));
            break;
        }
        wide += character;
        rest += size;
    }
    cutToPropertySize(wide);
    return wide;
}

} // namespace Quorvel::GenericContainer::Wave
