#pragma once

#include <Quorvel/DataIO/SliceSource.h>
#include <Quorvel/GenericContainer/AnalyzerFacade.h>

#include <cstdint>

namespace Quorvel::DataIO {
class SliceReader;
}

namespace Quorvel::GenericContainer::MPEG::ESAudio {

/// Cuts an MPEG-1 or MPEG-2 audio elementary stream of Layer I, II or III into edit units of one frame each (SMPTE ST
/// 381). The edit rate is the rate of the frames unless another one is set.
///
/// The essence ends quietly at a change of the sampling frequency, at a last frame that is cut, and where no frame
/// begins within the maximum to skip. A frame in free format counts as none. With `validate(true)` it throws
/// InvalidFormat there if more frames follow. The maximum to skip starts at 0. A stream with an ID3 tag in front needs
/// a larger one, and so does one that was cut within a frame, or that shall go on where bytes were lost.
class ESAudioEssenceAnalyzer : public AnalyzerFacade<SoundAnalyzer> {
public:
    /// The kind of stream that the essence container label names. With any other value the label throws Assertion.
    enum class WrappingKind : int {
        ElementaryStream = 4,
        PacketizedElementaryStream = 7,
        ProgramStream = 8,
        AVCNALUnitStream = 15,
        AVCByteStream = 16,
    };

    /// With `constantFrameSize` the host vouches that the bit rate does not change, which bounds the size of the edit
    /// units. That works only in a container that has the rate of the frames, since at any other one some edit units
    /// have more frames than others. `streamId` is the stream_id that the essence container label names, usually 0xC0.
    ESAudioEssenceAnalyzer(
        Templates::SharedPtr<DataIO::SliceSource> source, bool constantFrameSize, std::uint8_t streamId);
    /// Reads from the caller's reader, which must outlive the analyzer.
    ESAudioEssenceAnalyzer(DataIO::SliceReader& reader, bool constantFrameSize, std::uint8_t streamId);

    unsigned char itemTypeIdentifier() const override;
    unsigned char essenceElementType() const override;
    /// Throws InvalidState before the first frame has been read.
    Templates::Rational<int> audioSamplingRate() const override;
    /// Does nothing, as an edit unit is always one frame.
    void groupEditUnits(unsigned int count) override;

    /// The scheme is 1 for frame wrapping, which is the default, and 2 for clip wrapping.
    virtual void wrappingScheme(std::uint8_t scheme);
    void wrappingKind(WrappingKind kind);

private:
    class Impl;
};

} // namespace Quorvel::GenericContainer::MPEG::ESAudio
