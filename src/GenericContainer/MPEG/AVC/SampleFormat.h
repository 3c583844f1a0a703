#pragma once

#include "SequenceProperties.h"
#include <Quorvel/GenericContainer/DescriptorValues.h>
#include <Quorvel/Types/RGBALayout.h>

namespace Quorvel::GenericContainer::MPEG::AVC {

/// Tells whether the samples are red, green and blue, as the stream says or the host has `signalled`. Throws
/// InvalidFormat when the host's signal contradicts the stream.
bool isRGB(SequenceParameterSet const& sps, bool signalled);

/// Returns the depth and the subsampling. Throws InvalidFormat for a monochrome stream.
CDCIValues cdciFormatOf(SequenceProperties const& sequence);
Types::RGBALayout pixelLayoutOf(SequenceProperties const& sequence);

} // namespace Quorvel::GenericContainer::MPEG::AVC
