#pragma once

// Makes MXF files from files of pictures and sound.

#include "Common.h"

#include <string>

namespace Jobs {

inline constexpr unsigned char FRAME_WRAPPING = 1;
inline constexpr unsigned char CLIP_WRAPPING = 2;

/// Makes the analyzer for a kind of essence:
///
/// | Kind | Essence |
/// |---|---|
/// | m2v | MPEG-1 and MPEG-2 video |
/// | h264, avc-intra | H.264 byte streams. The second kind throws where a stream is not AVC-Intra, and labels it so. |
/// | m4v | MPEG-4 visual |
/// | vc3 | VC-3, also known as DNxHD |
/// | prores | ProRes, for frame wrapping only |
/// | j2c | JPEG 2000, one picture behind the other, also in JP2 files. A cinema profile makes it XYZ, and equal
/// sampling | |     | of all components RGB; any other is Y'CbCr. j2c-ycbcr, j2c-rgb and j2c-xyz say what it is. | |
/// exr | ACES | | dv | DV, whose sound stays within the pictures | | wav, mp2, aac | sound |
///
/// `rate` is that of the pictures, which many streams do not tell. One that contradicts the stream throws, or has no
/// effect. With 0 the stream has to tell it.
Analyzer analyzerOf(
    std::wstring const& kind, Bytes const& essence, Rate const& rate, unsigned char scheme = FRAME_WRAPPING);

} // namespace Jobs
