#pragma once

#include <Quorvel/DataIO/SliceSource.h>
#include <Quorvel/GenericContainer/AnalyzerFacade.h>

#include <cstdint>

namespace Quorvel::GenericContainer::DV {

class DVListener;
class DVSoundListener;

/// Cuts a DV stream (IEC 61834, SMPTE 314M, SMPTE 370M) into edit units of one picture with its sound (SMPTE ST 383).
/// Channel frames before the first whole picture are skipped; later, a picture with too many or too few of them throws
/// InvalidFormat. `universalLabel` and `boundedEditUnitSize` throw until a picture has been read.
///
/// The stream decides the edit rate. That of the host counts only when a native-mode pack leaves the rate to it.
///
/// When the first picture has sound, a sound track gets the track ID after that of the picture track. A multiplexer
/// does not reserve it, so that its track ID step must be at least 2.
///
/// With validation, which is on by default, InvalidFormat is thrown for wrong block IDs after the first picture, for
/// more than `maximumToSkip` bytes in place of a channel frame, and for a change of the raster, the sampling or the
/// line system. Without it, such bytes throw only when they stand between a picture and further channel frames.
///
/// Options are set before the first read, and `preload` reads the first picture.
class DVEssenceAnalyzer : public AnalyzerFacade<CompoundAnalyzer> {
public:
    enum Aspect_Ratio { ASPECT_16_9, ASPECT_4_3, ASPECT_FROM_STREAM };

    /// The listener may be null. It is not owned, and must outlive the reading.
    DVEssenceAnalyzer(Templates::SharedPtr<DataIO::SliceSource> source, DVListener* listener);

    unsigned char itemTypeIdentifier() const override;
    unsigned char essenceElementType() const override;

    /// Writes the aspect ratio into the descriptor and into the first DIF sequence of each channel frame handed out.
    virtual void forceAspectRatio(Aspect_Ratio aspectRatio);
    /// Returns what `forceAspectRatio` has set, not the aspect ratio of the stream.
    virtual Aspect_Ratio aspect_ratio() const;
    /// Chooses frame wrapping with 1, which is the default, or clip wrapping with 2.
    virtual void wrappingScheme(std::uint8_t scheme);
    void dontValidate(bool dont) { validate(!dont); }

    /// Treats the stream as one without sound. Its bytes stay as they are.
    void ignoreAudio(bool ignore);
    /// Sets TF1, which marks the audio as not valid, in the first header block of each channel frame handed out. Only
    /// with this option does the source's own TF1 decide whether a channel frame has sound.
    void markAudioAsInvalid(bool mark);
    bool markAudioAsInvalid() const;
    /// The listener may be null, and is not owned. With one, any sound but two channels of 16 bits in a channel frame
    /// throws InvalidFormat.
    void setSoundListener(DVSoundListener* listener);
    /// Returns the number of channel pairs that the format has room for, 1, 2 or 4, or 0 before a picture is read.
    unsigned int audioPairCount() const;
    /// Tells whether TF1 is clear in the bytes of a header block.
    static bool isAudioSectionValid(std::uint8_t const* header);

private:
    class Impl;
};

} // namespace Quorvel::GenericContainer::DV
