/*
 * Completes the label of an MPEG essence container from the kind of stream and the way it is
 * wrapped, and tells how wrapping and rates fit together. videoLabel goes through streamLabel for
 * the kinds it knows and otherwise changes the wrapping byte alone.
 */
#include <Quorvel/GenericContainer/MPEG/Mapping.h>

#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/Templates/Fractions.h>

namespace Quorvel::GenericContainer::MPEG {

namespace {

constexpr std::uint8_t FRAME_WRAPPED_ELEMENT = 0x05;
constexpr std::uint8_t CLIP_WRAPPED_ELEMENT = 0x06;
constexpr std::uint8_t CUSTOM_WRAPPED_ELEMENT = 0x07;

constexpr int STREAM_KIND_BYTE = 13;
constexpr int WRAPPING_SCHEME_BYTE = 15;
constexpr std::uint8_t ELEMENTARY_STREAM = 0x04;
constexpr std::uint8_t PROGRAM_STREAM = 0x08;
constexpr std::uint8_t TRANSPORT_STREAM = 0x09;
constexpr std::uint8_t LABEL_BYTE_MASK = 0x7F; // No byte of a label may have its top bit set.

} // namespace

std::uint8_t elementTypeOf(std::uint8_t wrappingScheme)
{
    // A scheme that is neither frame nor clip falls through to the custom element.
    if (wrappingScheme == WrappingSchemes::FRAME)
        return FRAME_WRAPPED_ELEMENT;
    return wrappingScheme == WrappingSchemes::CLIP ? CLIP_WRAPPED_ELEMENT : CUSTOM_WRAPPED_ELEMENT;
}

Types::UniversalLabel streamLabel(
    Types::UniversalLabel const& label, std::uint8_t streamKind, std::uint8_t streamId, std::uint8_t wrappingScheme)
{
    // The three values land on bytes 13, 14 and 15, so their order must not change. The mask turns
    // a stream ID of 0xE0 into 0x60.
    return withBytes(
        label, STREAM_KIND_BYTE, {streamKind, static_cast<std::uint8_t>(streamId & LABEL_BYTE_MASK), wrappingScheme});
}

Types::UniversalLabel videoLabel(
    Types::UniversalLabel const& label, VideoWrappingKind kind, std::uint8_t streamId, std::uint8_t wrappingScheme)
{
    switch (kind) {
    case VideoWrappingKind::ElementaryStream:
        return streamLabel(label, ELEMENTARY_STREAM, streamId, wrappingScheme);
    case VideoWrappingKind::ProgramStream:
        // A multiplex has no single stream ID, so the kind is repeated in its place and streamId
        // is ignored.
        return streamLabel(label, PROGRAM_STREAM, PROGRAM_STREAM, wrappingScheme);
    case VideoWrappingKind::TransportStream:
        return streamLabel(label, TRANSPORT_STREAM, TRANSPORT_STREAM, wrappingScheme);
    }
    return withBytes(label, WRAPPING_SCHEME_BYTE, {wrappingScheme});
}

bool isClipWrappedMultiplex(VideoWrappingKind kind, std::uint8_t wrappingScheme)
{
    return wrappingScheme == WrappingSchemes::CLIP &&
           (kind == VideoWrappingKind::ProgramStream || kind == VideoWrappingKind::TransportStream);
}

bool framesStraddleEditUnits(Templates::Rational<int> const& editRate, Templates::Rational<int> const& frameRate)
{
    if (editRate == 0 || frameRate == 0)
        return false;
    // This relies on the ratio being in lowest terms. Rates of 25 and 50 give 1/2, so frames and
    // edit units line up; 25 and 30000/1001 give 1001/1200, so they do not.
    auto const ratio = widened(editRate) / widened(frameRate);
    return ratio.numerator() != 1 && ratio.denominator() != 1;
}

} // namespace Quorvel::GenericContainer::MPEG
