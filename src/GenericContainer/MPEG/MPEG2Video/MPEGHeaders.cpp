/*
 * Derives frame rate, bit rate, field pairing and display duration from the headers of one coded
 * picture. The object is reused from picture to picture: startPicture clears what belongs to one
 * picture, while the sequence extension and the learned field order stay. For a first field, the
 * result of pairWith goes into secondFieldFollows, and the next startPicture turns it into the
 * mark of a second field. shownFields uses both marks, so its count is final only after that look
 * ahead.
 */
#include "MPEGHeaders.h"

#include <iterator>
#include <utility>

namespace Quorvel::GenericContainer::MPEG::MPEG2Video {

using namespace Essence::MPEG;
using Templates::Rational;

namespace {

struct FrameRate {
    Rational<int> rate;
    bool sixtyHertzFamily;
};

/// The index is frame_rate_code, of which 0 is forbidden.
constexpr FrameRate FRAME_RATES[] = {{0, false}, {{24000, 1001}, false}, {24, false}, {25, false},
    {{30000, 1001}, true}, {30, true}, {50, false}, {{60000, 1001}, true}, {60, true}};

constexpr std::uint32_t VARIABLE_BIT_RATE_VALUE = 0x3FFFF;
constexpr int BIT_RATE_VALUE_BITS = 18;
constexpr std::uint64_t BIT_RATE_UNIT = 400;

constexpr std::uint8_t NO_FIELD = 0; // This picture_structure is reserved.

} // namespace

void MPEGHeaders::startPicture()
{
    // The look ahead from the previous picture becomes the state of this one. Clearing it at once
    // keeps a third field from passing for a second.
    isSecondField_ = std::exchange(secondFieldFollows, false);
    bytes.clear();
    sequence.reset();
    displayExtension.reset();
    gop.reset();
    picture.reset();
    pictureExtension.reset();
    s328m.firstTimeCode.reset();
    s328m.secondTimeCode.reset();
}

// Needs a sequence header in this picture, as hasSixtyHertzCode and codedBitRate do.
std::optional<Rational<int>> MPEGHeaders::frameRate() const
{
    std::size_t const code = sequence->frame_rate_code;
    if (code == 0 || code >= std::size(FRAME_RATES))
        return std::nullopt;
    if (!sequenceExtension)
        return FRAME_RATES[code].rate;
    // Code 8, 60 per second, with n = 1 and d = 2 gives 60 * 2 / 3 = 40.
    return FRAME_RATES[code].rate *
           Rational<int>(sequenceExtension->frame_rate_extension_n + 1, sequenceExtension->frame_rate_extension_d + 1);
}

bool MPEGHeaders::hasSixtyHertzCode() const
{
    std::size_t const code = sequence->frame_rate_code;
    return code < std::size(FRAME_RATES) && FRAME_RATES[code].sixtyHertzFamily;
}

std::uint64_t MPEGHeaders::codedBitRate() const
{
    if (sequence->bit_rate_value == VARIABLE_BIT_RATE_VALUE)
        return VARIABLE_BIT_RATE;
    std::uint64_t const extension = sequenceExtension ? sequenceExtension->bit_rate_extension.data() : 0;
    // The extension supplies the bits above the lower 18. Together they can fill 30 bits, which
    // times 400 needs the 64-bit type. A value of 125000 without extension gives 50,000,000.
    return (extension << BIT_RATE_VALUE_BITS | sequence->bit_rate_value) * BIT_RATE_UNIT;
}

bool MPEGHeaders::isFieldPicture() const
{
    return pictureExtension &&
           (pictureExtension->picture_structure == TOP_FIELD || pictureExtension->picture_structure == BOTTOM_FIELD);
}

bool MPEGHeaders::pairWith(MPEGHeaders const& next)
{
    // No sequence or GOP header stands between the two fields of a frame.
    std::uint8_t const field = pictureExtension->picture_structure;
    if (!next.isFieldPicture() || next.sequence || next.gop || next.pictureExtension->picture_structure == field)
        return false;

    // They have one temporal_reference, but some devices write two. The I frame that begins a sequence shows it, and
    // then only a field that comes where the other one should has lost its partner.
    bool const areAlike = next.picture->temporal_reference == picture->temporal_reference;
    // A stored NO_FIELD counts as learned, so without a sequence header only the empty state is
    // filled.
    if (picture->picture_coding_type == I_PICTURE && (sequence || !firstOfUnlikeFields_))
        firstOfUnlikeFields_ = areAlike ? NO_FIELD : field;
    return areAlike || field == firstOfUnlikeFields_;
}

int MPEGHeaders::shownFields() const
{
    if (!pictureExtension || !pictureExtension->repeat_first_field)
        return isSecondField_ || secondFieldFollows ? 1 : FIELDS_PER_FRAME;

    constexpr char const* ONLY_IN_FRAMES = "Repeat first field is applicable only in a frame picture.";
    QUORVEL_ENFORCE(InvalidFormat, !isFieldPicture(), "mpegHeader_.pictureExtension.body -> repeat_first_field == 0",
        ONLY_IN_FRAMES);
    QUORVEL_ENFORCE(InvalidFormat, pictureExtension->picture_structure == FRAME_PICTURE,
        "mpegHeader_.pictureExtension.body -> picture_structure == 0x03", ONLY_IN_FRAMES);
    if (isProgressiveSequence()) {
        // Here the two flags repeat the whole frame, once or twice.
        if (!pictureExtension->progressive_frame)
            return FIELDS_PER_FRAME;
        return (pictureExtension->top_field_first ? 3 : 2) * FIELDS_PER_FRAME;
    }
    QUORVEL_ENFORCE(InvalidFormat, pictureExtension->progressive_frame,
        "(mpegHeader_.sequenceExtensionBody.second != false && mpegHeader_.sequenceExtensionBody.first."
        "progressive_sequence != 0) || mpegHeader_.pictureExtension.body -> progressive_frm != 0",
        "Repeat first field must be zero if progressive sequence is equal to zero and progressive frame is equal to "
        "zero.");
    // The first field is shown again after the second, which makes three.
    return FIELDS_PER_FRAME + 1;
}

} // namespace Quorvel::GenericContainer::MPEG::MPEG2Video
