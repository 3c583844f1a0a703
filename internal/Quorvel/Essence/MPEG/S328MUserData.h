#pragma once

#include <Quorvel/Essence/MPEG/S328MHelpers.h>

#include <cstdint>
#include <optional>
#include <span>

namespace Quorvel::Essence::MPEG {

/// The editing information of SMPTE 328M that an MPEG-2 video stream carries as user data.
struct S328MUserData {
    /// The number of the first coded line in the video signal.
    std::optional<std::uint16_t> lineNumber;
    std::optional<S328M_TIME_CODE> firstTimeCode;
    std::optional<S328M_TIME_CODE> secondTimeCode;

    /// Takes the elements from the bytes between a user_data_start_code and the next start code. Members for which
    /// there is no whole element keep their values. The result is false for user data of any other kind.
    bool load(std::span<std::uint8_t const> userData);
};

} // namespace Quorvel::Essence::MPEG
