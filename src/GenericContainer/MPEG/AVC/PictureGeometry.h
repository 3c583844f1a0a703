#pragma once

#include "SequenceProperties.h"
#include <Quorvel/GenericContainer/DescriptorValues.h>

#include <cstdint>

namespace Quorvel::GenericContainer::MPEG::AVC {

/// These are the options of the analyzer that concern the geometry.
struct GeometryOptions {
    bool rp2027 = false;
    /// With this and `rp2027`, a picture of 1088 coded lines has 1080 sampled lines, however it is cropped.
    bool forceRP2027SampledHeight = false;
};

/// Returns the rectangles, the aspect ratio and the field structure of a picture. Throws InvalidFormat when cropping
/// leaves no picture, or the aspect ratio does not fit its type.
PictureValues geometryOf(
    AVCCodedPictureData const& picture, SequenceProperties const& sequence, GeometryOptions const& options);

/// Throws InvalidFormat when a later picture, which has that number counted from 1, has another geometry than `first`.
void validateGeometry(PictureValues const& first, AVCCodedPictureData const& picture,
    SequenceProperties const& sequence, GeometryOptions const& options, std::uint64_t pictureNumber);

} // namespace Quorvel::GenericContainer::MPEG::AVC
