#pragma once

#include <array>
#include <cstdint>

namespace Quorvel::GenericContainer {

/// The values of a picture descriptor's SignalStandard (SMPTE ST 377-1).
namespace SignalStandards {
inline constexpr std::uint8_t NONE = 0;
inline constexpr std::uint8_t ITU_601 = 1;
inline constexpr std::uint8_t ITU_1358 = 2;
inline constexpr std::uint8_t SMPTE_274 = 4;
inline constexpr std::uint8_t SMPTE_296 = 5;
inline constexpr std::uint8_t SMPTE_428 = 7;
} // namespace SignalStandards

/// The values of a CDCI descriptor's ColorSiting (SMPTE ST 377-1).
namespace ColorSitings {
inline constexpr std::uint8_t CO_SITED = 0;
inline constexpr std::uint8_t HORIZONTAL_MID_POINT = 1;
inline constexpr std::uint8_t QUINCUNX = 3;
inline constexpr std::uint8_t REC_601 = 4;
inline constexpr std::uint8_t VERTICAL_MID_POINT = 6;
inline constexpr std::uint8_t UNKNOWN = 0xFF;
} // namespace ColorSitings

/// The values of a picture descriptor's FieldDominance: the number of the field that is shown first.
namespace FieldDominances {
inline constexpr std::uint8_t TOP_FIELD = 1;
inline constexpr std::uint8_t BOTTOM_FIELD = 2;
} // namespace FieldDominances

/// A picture descriptor has this FrameLayout when the essence does not tell.
inline constexpr std::uint8_t UNKNOWN_FRAME_LAYOUT = 0xFF;

/// The video signal that pictures come from.
struct VideoRaster {
    std::uint8_t signalStandard = SignalStandards::NONE;
    std::array<std::int32_t, 2> videoLineMap{};
};

/// Guesses the signal from the height of a stored picture, which is a field when `interlaced` is set. A height that no
/// signal has gives zeros.
VideoRaster videoRasterOf(std::uint32_t storedHeight, bool interlaced);

} // namespace Quorvel::GenericContainer
