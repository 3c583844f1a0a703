#pragma once

#include "AVCCodedPictureData.h"
#include <Quorvel/Templates/Rational.h>

#include <cstdint>
#include <optional>

namespace Quorvel::GenericContainer::MPEG::AVC {

/// The values of an SPS that one descriptor states for the whole stream, so that they must not change.
struct SequenceProperties {
    /// Throws InvalidFormat for samples of more than 16 bits. Under RP 2027 an Extended_SAR is taken as height over
    /// width.
    SequenceProperties(SequenceParameterSet const& sps, bool rp2027);

    /// Throws InvalidFormat when a later SPS has other values. It adopts a sample aspect ratio if there was none so
    /// far.
    void confirm(SequenceProperties const& later);

    std::uint8_t profile;
    /// This holds constraint_set0_flag to constraint_set5_flag from the top bit down.
    std::uint8_t profileConstraint;
    std::uint8_t level;
    std::uint32_t storedWidth;
    /// This is the height of a field if the stream may have field pictures.
    std::uint32_t storedHeight;
    std::uint32_t lumaBitDepth;
    std::uint32_t chromaBitDepth;
    std::uint8_t chromaFormat;
    std::optional<Templates::Rational<int>> sampleAspectRatio;
};

/// The samples that a macroblock has in each direction.
inline constexpr std::uint32_t MACROBLOCK_SIZE = 16;

} // namespace Quorvel::GenericContainer::MPEG::AVC
