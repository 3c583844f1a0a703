#pragma once

#include <Quorvel/DataIO/SliceSource.h>
#include <Quorvel/GenericContainer/AnalyzerFacade.h>

#include <cstdint>

namespace Quorvel::GenericContainer::MPEG::AVC {

/// Wraps an H.264 byte stream (Annex B) as SMPTE ST 381-3 maps it, with one edit unit for each access unit. Two fields
/// with nothing between them are one edit unit; fields that come as units of their own last half a frame each,
/// unless the next frame comes in place of the second field.
///
/// The stream must begin with 00 00 00 01 and an SPS, or with a delimiter and an SPS, unless `maximumToSkip` allows
/// other bytes before them. The edit rate is the stream's frame rate. A stream without timing information needs
/// `editRate(rate)`, and a rate that contradicts the stream makes the next read throw EditRateMismatch.
///
/// To know the display order the analyzer reads up to the next IDR frame, but usually no further ahead than 16 frames
/// and as many more as there are B pictures in a row. The other streams of a live recording must be able to wait that
/// long.
/// Options are set before the first read and before `setMetadata`.
class AVCEssenceAnalyzer : public AnalyzerFacade<PictureAnalyzer> {
public:
    /// The kind of stream that the essence container label names. The bytes of the essence stay as they are.
    enum WrappingKind : std::int32_t { ProgramStream, TransportStream, NALUnitStream, ByteStream };

    /// The low 7 bits of `streamId` go into the essence container label. With `useAVCSubDescriptor` the essence gets a
    /// CDCI or RGBA descriptor with an AVC sub-descriptor, and without it an MPEG-2 video descriptor.
    AVCEssenceAnalyzer(
        Templates::SharedPtr<DataIO::SliceSource> source, unsigned char streamId, bool useAVCSubDescriptor);

    unsigned char itemTypeIdentifier() const override;
    unsigned char essenceElementType() const override;

    /// With `enforce` the stream must be AVC-Intra (SMPTE RP 2027), or reading throws InvalidFormat. It then has a
    /// bounded edit unit size, no temporal dependencies and the label of its class. With `forceRP2027SampledHeight`
    /// too, a picture of 1088 coded lines is described with 1080, even if the stream does not crop it.
    virtual void rp2027_2007_Constraints(bool enforce, bool forceRP2027SampledHeight);
    virtual bool rp2027_2007_Constraints() const;

    /// Sets the version byte of the essence container label, which is 0x0A by default.
    virtual void essenceContainerVersionNumber(unsigned char version);
    /// Chooses frame wrapping (1, the default) or clip wrapping (2). Any other value throws NotImplemented.
    virtual void wrappingScheme(unsigned char scheme);
    /// The default is ByteStream.
    virtual void wrappingKind(WrappingKind kind);

    /// With throttling, the first `throttlingJumpSize` bytes of each frame are not searched for the next one. The size
    /// is trusted, so one that is too large joins frames. While it is 0, an AVC-Intra stream sets it from its class.
    virtual bool throttling() const;
    virtual void enableThrottling(bool enable);
    virtual void throttlingJumpSize(unsigned long long byteCount);
    virtual unsigned long long throttlingJumpSize() const;

    /// With this only the very first SPS and PPS are parsed, and SEI messages only in the first access unit.
    virtual void processParameterSetsOnce(bool once);
    virtual bool processParameterSetsOnce() const;
    /// With this the 512-byte parameter-set header of AVC-Intra is dropped from all frames but the first. A frame that
    /// has no such header, or whose header changes a parameter set, stays whole.
    virtual void stripMultipleSPSPPSHeaderData(bool strip);
    /// With this an intra picture without an SPS and a PPS of its own makes reading throw InvalidFormat.
    void checkForParameterSetsPresenceAtIFrames(bool check);
    virtual bool checkForParameterSetsPresenceAtIFrames() const;

    /// Asks for an RGBA descriptor for a 4:4:4 stream that does not say itself that it is RGB. This has an effect only
    /// with the AVC sub-descriptor.
    void applicationSignalledRGBADescriptor(bool rgba);
    bool applicationSignalledRGBADescriptor() const;

private:
    class Impl;
};

using AVCEssenceAnalyzerBase = AVCEssenceAnalyzer;

} // namespace Quorvel::GenericContainer::MPEG::AVC
