#pragma once

#include <Quorvel/DataIO/SliceSource.h>
#include <Quorvel/GenericContainer/AnalyzerFacade.h>
#include <Quorvel/GenericContainer/MPEG/VideoWrappingKind.h>

#include <cstdint>

namespace Quorvel::GenericContainer::MPEG::MPEG2Video {

class UserDataListener;

/// Cuts an MPEG-1 or MPEG-2 video elementary stream into edit units (SMPTE ST 381), or a D-10 stream (SMPTE 356M and
/// 386M). An edit unit is one coded picture with the headers in front of it, so a field picture is a unit of its own.
/// That lasts half a frame, or a whole one if the other field of the frame is missing. The first unit begins at a
/// sequence header. The edit rate is always that of the sequence header, also when frames are shown several times;
/// setting it has no effect.
///
/// Without `validate(true)` the essence ends quietly at an invalid or changed frame rate, and in D-10 at another bit
/// rate than 30, 40 or 50 Mbit/s, at a picture that is too large and at one that is no I picture. With it these throw
/// InvalidFormat, as does a change of the picture's geometry, sampling or profile. Headers without a picture always end
/// the essence quietly.
class MPEG2VideoEssenceAnalyzer : public AnalyzerFacade<PictureAnalyzer> {
public:
    using WrappingKind = VideoWrappingKind;

    /// `streamId` is the stream_id that the essence container label names, usually 0xE0.
    MPEG2VideoEssenceAnalyzer(Templates::SharedPtr<DataIO::SliceSource> source, bool d10, std::uint8_t streamId);

    unsigned char itemTypeIdentifier() const override;
    unsigned char essenceElementType() const override;

    /// Returns the bits per second of the latest sequence header, in D-10 rounded to the nominal rate. The result is 0
    /// before the first header, and has all bits set for a variable bit rate.
    std::uint64_t bitrate() const;

    /// The scheme is 1 for frame wrapping, which is the default, and 2 for clip wrapping.
    void wrappingScheme(std::uint8_t scheme);
    void wrappingKind(WrappingKind kind);

    /// The listener is not owned, and null removes it.
    void userDataListener(UserDataListener* listener);
    /// Makes the time code follow the GOP headers alone, and not the SMPTE 328M user data.
    void ignoreS328timecodes(bool ignore);

    /// Takes one frame off the duration when the stream was cut before the last B picture that belongs in front of its
    /// last I or P picture. This option must be set before `setMetadata`.
    void checkLastGopContinuity(bool check);
    /// Makes a second sequence header throw InvalidFormat. This option must be set before `setMetadata`.
    void forceSingleSequence(bool force);
    bool forceSingleSequence() const;
    /// This option is only stored: a sequence end code is always accepted.
    void forceNoSequenceEndCode(bool force);
    bool forceNoSequenceEndCode() const;

    /// Throttling takes the bulk of each D-10 picture without searching it for start codes. It is meant for streams
    /// that are padded to a constant size, because it joins a picture that is shorter than the jump to the next one.
    void enableThrottling(bool enable);
    bool throttling() const;
    /// The size is in bytes. The default, 0, stands for a little less than the nominal size of a picture.
    void throttlingJumpSize(std::uint64_t size);
    std::uint64_t throttlingJumpSize() const;

private:
    class Impl;
};

} // namespace Quorvel::GenericContainer::MPEG::MPEG2Video
