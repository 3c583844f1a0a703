#pragma once

#include "AVCCodedPictureData.h"
#include <Quorvel/Templates/Rational.h>

#include <cstdint>

// These are the rules of SMPTE RP 2027 for AVC-Intra. A stream that breaks one is refused with InvalidFormat.

namespace Quorvel::GenericContainer::MPEG::AVC {

enum RP2027_Class : std::uint32_t { RP2027_UNDETERMINED, RP2027_CLASS_50, RP2027_CLASS_100, RP2027_CLASS_200 };

/// These are the values of pic_height_in_map_units_minus1 that AVC-Intra allows.
enum RP2027Raster : std::uint16_t { RASTER_1080I = 33, RASTER_720P = 44, RASTER_1080P = 67 };

/// Checks profile, level, raster and chroma format.
void enforceRP2027(SequenceParameterSet const& sps);
/// Checks that no picture of the unit is predicted.
void enforceRP2027(AVCCodedPictureData const& picture);

/// Returns the frame rate of an SPS that has passed `enforceRP2027`, and checks that it is one of the allowed rates.
Templates::Rational<int> rp2027FrameRate(SequenceParameterSet const& sps);
/// Tells whether the rate is one of those that are 1000/1001 of a whole number.
bool hasFractionalRate(SequenceParameterSet const& sps);

/// Returns the class of a stream whose first frame has that many bytes. Throws Assertion when no class has this size.
RP2027_Class rp2027Class(SequenceParameterSet const& sps, std::uint64_t firstFrameSize);
/// Returns the constant size of a frame without its parameter-set header, or 0 while the class is not determined.
int rp2027FrameSize(RP2027_Class avcClass, SequenceParameterSet const& sps);

} // namespace Quorvel::GenericContainer::MPEG::AVC
