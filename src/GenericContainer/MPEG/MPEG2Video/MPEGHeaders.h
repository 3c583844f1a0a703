#pragma once

#include <Quorvel/DataIO/Chain.h>
#include <Quorvel/Essence/MPEG/S328MUserData.h>
#include <Quorvel/Essence/MPEG/VideoSyntax.h>
#include <Quorvel/Templates/Rational.h>

#include <cstdint>
#include <limits>
#include <optional>

namespace Quorvel::GenericContainer::MPEG::MPEG2Video {

inline constexpr std::uint64_t VARIABLE_BIT_RATE = std::numeric_limits<std::uint64_t>::max();
inline constexpr int FIELDS_PER_FRAME = 2;

/// The headers in front of one coded picture, and what still holds of those before them.
struct MPEGHeaders {
    explicit MPEGHeaders(bool isD10) : d10(isD10) {}

    /// Forgets what belongs to one picture only.
    void startPicture();

    /// Returns the frames per second of this picture's sequence header, or nothing for a reserved frame_rate_code.
    std::optional<Templates::Rational<int>> frameRate() const;
    /// Tells whether that header has one of the codes of 30000/1001, 30, 60000/1001 and 60 frames per second.
    bool hasSixtyHertzCode() const;
    /// Returns the bits per second of that header, or VARIABLE_BIT_RATE.
    std::uint64_t codedBitRate() const;

    bool isProgressiveSequence() const { return sequenceExtension && sequenceExtension->progressive_sequence; }
    bool isFieldPicture() const;
    bool isSecondField() const { return isSecondField_; }
    /// Tells whether the next picture is the second field of the frame that this one, a first field, begins. Learns
    /// from I frames whether the two differ in temporal_reference.
    bool pairWith(MPEGHeaders const& next);
    /// Returns for how many fields the picture is shown. A field whose partner is lost stands for its frame. A
    /// misplaced repeat_first_field throws InvalidFormat.
    int shownFields() const;

    /// These are all bytes from the first start code to the first slice.
    DataIO::Chain bytes;
    std::optional<Essence::MPEG::header_SEQUENCE> sequence;
    /// The extension holds until the next sequence header. MPEG-1 has none.
    std::optional<Essence::MPEG::SequenceExtension> sequenceExtension;
    std::optional<Essence::MPEG::SequenceDisplayExtension> displayExtension;
    std::optional<Essence::MPEG::GroupOfPicturesHeader> gop;
    std::optional<Essence::MPEG::PictureHeader> picture;
    std::optional<Essence::MPEG::PictureCodingExtension> pictureExtension;
    /// The time codes belong to this picture, while the line number holds until the next one comes.
    Essence::MPEG::S328MUserData s328m;
    /// This is known only when the slices of the picture have been read.
    bool secondFieldFollows = false;

    // The analyzer sets these three when it accepts a sequence header. In D-10 the bit rate is the nominal one.
    Templates::Rational<int> editRate;
    bool sixtyHertzFamily = false;
    std::uint64_t bitRate = 0;
    bool d10;

private:
    bool isSecondField_ = false;
    /// This is the picture_structure of first fields where the two of a frame differ in temporal_reference, and 0 where
    /// they do not. It is empty until an I frame has shown which.
    std::optional<std::uint8_t> firstOfUnlikeFields_;
};

} // namespace Quorvel::GenericContainer::MPEG::MPEG2Video
