#pragma once

#include <Quorvel/Essence/ProRes/ProResTypes.h>

namespace Quorvel::GenericContainer::ProRes {

/// Throws one InvalidFormat that lists every rule of SMPTE RDD 36 that the header breaks.
void validateFrameHeader(Essence::ProRes::FrameHeader const& header);

/// Throws InvalidFormat for the first coding parameter that differs between the two headers.
void validateBitstreamConsistency(
    Essence::ProRes::FrameHeader const& previousHeader, Essence::ProRes::FrameHeader const& currentHeader);

} // namespace Quorvel::GenericContainer::ProRes
