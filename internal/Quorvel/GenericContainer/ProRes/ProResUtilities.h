#pragma once

#include <Quorvel/Essence/ProRes/ProResTypes.h>
#include <Quorvel/Templates/Rational.h>

#include <cstdint>

/// What follows from a ProRes frame header.
namespace Quorvel::ProResUtilities {

/// The profiles, in the order of their picture coding labels.
enum Profile : std::uint8_t {
    PRORES_422_PROXY,
    PRORES_422_LT,
    PRORES_422,
    PRORES_422_HQ,
    PRORES_4444,
    PRORES_4444_XQ,
};

/// Guesses the profile, which a frame does not state, from how coarse its quantization matrices are.
Profile determineProResProfile(Essence::ProRes::FrameHeader const& header);

/// Returns 0 when the header states no aspect ratio.
Templates::Rational<int> computeAspectRatio(Essence::ProRes::FrameHeader const& header);

bool hasAlpha(Essence::ProRes::FrameHeader const& header);

} // namespace Quorvel::ProResUtilities
