#pragma once

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/Types/Concrete.h>

namespace Quorvel::Types {

/// Timestamp is a date and time in steps of 4 milliseconds. Month and day may be 0. A value that was read holds
/// whatever it was read from; all others are checked and throw InvalidValue.
class Timestamp final : public Detail::Concrete<Timestamp, Detail::FixedBytes<8>> {
public:
    explicit Timestamp(KLV::Value& value) : Concrete(value) {}
    // The type of the last argument tells milliseconds from steps of 4 milliseconds.
    Timestamp(std::uint16_t year, std::uint8_t month, std::uint8_t day, std::uint8_t hour, std::uint8_t minute,
        std::uint8_t second, std::uint16_t milliSecond);
    Timestamp(std::uint16_t year, std::uint8_t month, std::uint8_t day, std::uint8_t hour, std::uint8_t minute,
        std::uint8_t second, std::uint8_t mSec4);

    std::uint16_t year() const { return ByteCoders::loadBigEndian<std::uint16_t>(wire_.bytes.data()); }
    std::uint8_t month() const { return wire_.bytes[2]; }
    std::uint8_t day() const { return wire_.bytes[3]; }
    std::uint8_t hour() const { return wire_.bytes[4]; }
    std::uint8_t minute() const { return wire_.bytes[5]; }
    std::uint8_t second() const { return wire_.bytes[6]; }
    /// Returns the steps of 4 milliseconds.
    std::uint8_t mSec4() const { return wire_.bytes[7]; }
    std::uint16_t milliSecond() const { return static_cast<std::uint16_t>(mSec4() * 4); }

    /// Takes the fields of a text like "2003-01-01 01:00:00.0", the last of which counts steps of 4 milliseconds.
    /// Returns false when there are fewer than seven.
    bool setFromString(wchar_t const* text);

private:
    void set(std::uint32_t year, std::uint32_t month, std::uint32_t day, std::uint32_t hour, std::uint32_t minute,
        std::uint32_t second, std::uint32_t mSec4);
};

} // namespace Quorvel::Types
