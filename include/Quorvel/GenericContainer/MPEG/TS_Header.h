#pragma once

#include <cstdint>

namespace Quorvel::GenericContainer::MPEG {

/// The first four bytes of a transport packet (ISO/IEC 13818-1), as they stand in the stream.
struct TS_Header {
    std::uint8_t bytes[4];

    bool payload_unit_start_indicator() const { return (bytes[1] & 0x40) != 0; }
    std::uint16_t PID() const { return static_cast<std::uint16_t>((bytes[1] & 0x1F) << 8 | bytes[2]); }
    /// The upper bit announces an adaptation field, and the lower one payload.
    std::uint8_t adaptation_field_control() const { return bytes[3] >> 4 & 0x03; }
};

} // namespace Quorvel::GenericContainer::MPEG
