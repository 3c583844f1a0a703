#pragma once

#include <Quorvel/GenericContainer/MPEG/VideoWrappingKind.h>
#include <Quorvel/Templates/Rational.h>
#include <Quorvel/Types/UniversalLabel.h>

#include <cstdint>

// What the mappings of MPEG pictures and sound into the generic container (SMPTE ST 381) have in common.

namespace Quorvel::GenericContainer::MPEG {

/// The mappings of pictures give the picture type in the two lowest bits of the index flags.
inline constexpr unsigned char P_PICTURE_FLAGS = 0x02;
inline constexpr unsigned char B_PICTURE_FLAGS = 0x03;

/// Returns byte 14 of the element key. A scheme that is neither frame nor clip wrapping is a custom wrapping.
std::uint8_t elementTypeOf(std::uint8_t wrappingScheme);

/// Completes an essence container label with the kind of stream, the stream_id and the wrapping scheme.
Types::UniversalLabel streamLabel(
    Types::UniversalLabel const& label, std::uint8_t streamKind, std::uint8_t streamId, std::uint8_t wrappingScheme);
/// Does the same for pictures. A kind that has no name leaves its two bytes as they are.
Types::UniversalLabel videoLabel(
    Types::UniversalLabel const& label, VideoWrappingKind kind, std::uint8_t streamId, std::uint8_t wrappingScheme);

/// Tells whether the essence goes into a data item, as a whole program or transport stream does.
bool isClipWrappedMultiplex(VideoWrappingKind kind, std::uint8_t wrappingScheme);

/// Tells whether frames of sound begin in the midst of edit units, which they do unless one rate is a whole multiple of
/// the other. The result is false while one of the rates is 0.
bool framesStraddleEditUnits(Templates::Rational<int> const& editRate, Templates::Rational<int> const& frameRate);

} // namespace Quorvel::GenericContainer::MPEG
