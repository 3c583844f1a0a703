#pragma once

#include <Quorvel/Templates/Rational.h>

#include <array>
#include <cstdint>
#include <optional>

namespace Quorvel::GenericContainer::MPEG::MPEG2Video {

struct MPEGHeaders;

/// The geometry of the pictures of a sequence. The heights of interlaced pictures are those of one field.
struct GenericPictureDescriptorParams {
    std::uint8_t signalStandard = 0;
    bool interlaced = false;
    /// Only interlaced pictures have this.
    std::optional<std::uint8_t> fieldDominance;
    Templates::Rational<int> aspectRatio;
    std::uint32_t storedWidth = 0;
    std::uint32_t storedHeight = 0;
    std::uint32_t displayWidth = 0;
    std::uint32_t displayHeight = 0;
    std::int32_t displayYOffset = 0;
    std::array<std::int32_t, 2> videoLineMap{};
};

struct ChromaSampling {
    std::uint32_t horizontalSubsampling = 0;
    std::uint32_t verticalSubsampling = 0;
    std::uint8_t colorSiting = 0;
};

/// Throws InvalidFormat without a sequence header, and Assertion for D-10 at a rate that it does not have.
GenericPictureDescriptorParams computeGenericPictureParams(MPEGHeaders const& headers);
ChromaSampling computeChromaSampling(MPEGHeaders const& headers);

} // namespace Quorvel::GenericContainer::MPEG::MPEG2Video
