#pragma once

// Makes the analyzers of all kinds of essence that the library knows.

#include "Common.h"

#include <string>

namespace Jobs {

inline constexpr unsigned char FRAME_WRAPPING = 1;
inline constexpr unsigned char CLIP_WRAPPING = 2;

/// Makes the analyzer for a kind of essence:
/// - m2v, d10: MPEG-1 and MPEG-2 video. The second kind throws where a stream is not D-10, and labels it so.
/// - h264, avc-intra: H.264 byte streams. The second kind throws where a stream is not AVC-Intra, and labels it so.
/// - m4v: MPEG-4 visual
/// - vc3: VC-3, also known as DNxHD
/// - prores: ProRes, for frame wrapping only
/// - j2c: JPEG 2000, one picture behind the other, also in JP2 files. A cinema profile makes it XYZ, and equal sampling
///   of all components RGB; any other is Y'CbCr.
/// - j2c-ycbcr, j2c-rgb, j2c-xyz: JPEG 2000 whose components are known
/// - exr: ACES
/// - dv: DV, whose sound stays within the pictures
/// - wav, mp2, aac: sound
/// - anc, vbi: ANC data, such as captions, and VBI data, in elements of SMPTE ST 436
///
/// `rate` is that of the pictures, which many streams do not tell. One that contradicts the stream throws, or has no
/// effect. With 0 the stream has to tell it.
Analyzer analyzerOf(
    std::wstring const& kind, Bytes const& essence, Rate const& rate, unsigned char scheme = FRAME_WRAPPING);

/// Lets `wrap` know what an analyzer of your own reads. The stream must have nothing but essence, or be null. One
/// that is watched already stays as it is.
Analyzer watch(Analyzer const& analyzer, Bytes const& stream = nullptr);

} // namespace Jobs
