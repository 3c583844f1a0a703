#pragma once

#include <Quorvel/DataIO/Chain.h>

// An AVC-Intra frame may begin with a header of a fixed size, which holds a delimiter, the SPS, the PPS and padding.

namespace Quorvel::GenericContainer::MPEG::AVC {

inline constexpr int PARAMETER_SET_HEADER_SIZE = 512;

/// Tells whether a frame begins with the delimiter of an intra picture that an SPS directly follows.
bool beginsWithDelimiterAndSPS(DataIO::Chain const& frame);

/// Tells whether a frame begins in that way, and the header can be cut off without harm to the rest: a start code
/// stands right behind it, and no slice begins in it.
bool hasParameterSetHeader(DataIO::Chain const& frame);

} // namespace Quorvel::GenericContainer::MPEG::AVC
