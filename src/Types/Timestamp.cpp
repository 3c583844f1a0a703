/*
 * Packs a date and time into eight bytes: a big-endian year, then one byte each for month, day,
 * hour, minute, second and milliseconds in steps of 4. Both constructors and the text parser end
 * in set(), which checks the ranges before it writes, so a rejected value leaves the stored bytes
 * alone.
 */
#include <Quorvel/Types/Timestamp.h>

#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>
#include <string_view>

namespace Quorvel::Types {

namespace {

/// The number that the text begins with. Numbers too large for any field come out as one that is too large as well.
std::uint32_t leadingNumber(std::wstring_view text)
{
    std::uint32_t number = 0;
    for (wchar_t const character : text) {
        if (character < L'0' || character > L'9')
            break;
        // Capping after each digit keeps the intermediate value at 1,000,009 or less, so long
        // digit runs cannot wrap around to a valid number.
        number = std::min<std::uint32_t>(number * 10 + (character - L'0'), 100'000);
    }
    return number;
}

std::uint16_t stepsOf4(std::uint16_t milliSecond)
{
    // Checked before the division, so that the error refers to the caller's unit. 999 gives 249,
    // the largest step that set() accepts.
    QUORVEL_ENFORCE(
        InvalidValue, milliSecond < 1000, "milliSecond < 1000", "Invalid Time: Millisecond must be smaller than 1000");
    return milliSecond / 4;
}

} // namespace

Timestamp::Timestamp(std::uint16_t year, std::uint8_t month, std::uint8_t day, std::uint8_t hour, std::uint8_t minute,
    std::uint8_t second, std::uint16_t milliSecond)
{
    set(year, month, day, hour, minute, second, stepsOf4(milliSecond));
}

// The type of the last argument selects the constructor: std::uint8_t means steps of 4 ms,
// std::uint16_t means milliseconds.
Timestamp::Timestamp(std::uint16_t year, std::uint8_t month, std::uint8_t day, std::uint8_t hour, std::uint8_t minute,
    std::uint8_t second, std::uint8_t mSec4)
{
    set(year, month, day, hour, minute, second, mSec4);
}

// Expects seven numbers, the last one in steps of 4 ms. Returns false when there are fewer than
// six delimiters, but throws when a number is out of range.
bool Timestamp::setFromString(wchar_t const* text)
{
    std::wstring_view rest(text);
    std::uint32_t fields[6];
    for (std::uint32_t& field : fields) {
        // The delimiters are interchangeable. Two in a row enclose an empty field, which counts as
        // 0.
        std::size_t const delimiter = rest.find_first_of(L": .,;-/\\|");
        if (delimiter == std::wstring_view::npos)
            return false;
        field = leadingNumber(rest.substr(0, delimiter));
        rest.remove_prefix(delimiter + 1);
    }
    set(fields[0], fields[1], fields[2], fields[3], fields[4], fields[5], leadingNumber(rest));
    return true;
}

void Timestamp::set(std::uint32_t year, std::uint32_t month, std::uint32_t day, std::uint32_t hour,
    std::uint32_t minute, std::uint32_t second, std::uint32_t mSec4)
{
    // Takes 32-bit parameters so that parsed numbers are checked before they are narrowed: a month
    // of 257 is refused and does not turn into 1. Month 0 and day 0 pass, and the day is not
    // checked against the month.
    QUORVEL_ENFORCE(InvalidValue, mSec4 < 250, "mSec4 < 250", "Invalid Time: Millisecond must be smaller than 250");
    QUORVEL_ENFORCE(InvalidValue, second < 60, "second < 60", "Invalid Time: Second must be smaller than 60");
    QUORVEL_ENFORCE(InvalidValue, minute < 60, "minute < 60", "Invalid Time: Minute must be smaller than 60");
    QUORVEL_ENFORCE(InvalidValue, hour < 24, "hour < 24", "Invalid Time: Hour must be smaller than 24");
    QUORVEL_ENFORCE(InvalidValue, day < 32, "day < 32", "Invalid Date: Day must be smaller than 32");
    QUORVEL_ENFORCE(InvalidValue, month < 13, "month < 13", "Invalid Date: Month must be smaller than 13");
    QUORVEL_ENFORCE(InvalidValue, year < 65536, "year < 65536", "Invalid Date: Year must be smaller than 65536");
    ByteCoders::storeBigEndian(static_cast<std::uint16_t>(year), wire_.bytes.data());
    auto* out = &wire_.bytes[2];
    for (std::uint32_t const field : {month, day, hour, minute, second, mSec4})
        *out++ = static_cast<std::uint8_t>(field);
}

} // namespace Quorvel::Types
