#pragma once

// Wraps uncompressed pictures as SMPTE ST 384 has them, which most programs show.

#include "Wrapping.h" // has `wrap`, which takes these analyzers

#include <Quorvel/Metadata/Structural/GenericPictureEssenceDescriptor.h>

#include <cstdint>

namespace Jobs {

struct PictureFormat {
    std::uint32_t bits; // 8 for UYVY, 10 for v210
    std::uint32_t width, height;
    Rate rate;
    Rate aspectRatio = {16, 9};
    /// MixedFields stands for interlaced pictures.
    Quorvel::Metadata::Structural::FrameLayoutModes layout = Quorvel::Metadata::Structural::FrameLayoutModes::FullFrame;
    /// These are the first lines of both fields in the video signal: {42, 0} for 1080p, {26, 0} for 720p, {21, 584} for
    /// 1080i, {23, 336} for 576i, {23, 286} for 480i, and else {0, 0}.
    int firstLines[2] = {0, 0};
};

/// Makes an analyzer of frames that follow one another. `scheme` is FRAME_WRAPPING or CLIP_WRAPPING.
Analyzer analyzerOf(PictureFormat const& format, Bytes const& frames, unsigned char scheme = FRAME_WRAPPING);

} // namespace Jobs
