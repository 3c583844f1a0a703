#pragma once

#include <Quorvel/Metadata/Structural/GenericSoundEssenceDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// WAVEAudioEssenceDescriptor describes uncompressed sound as in wave files.
class WAVEAudioEssenceDescriptor : public GenericSoundEssenceDescriptor {
public:
    using GenericSoundEssenceDescriptor::GenericSoundEssenceDescriptor;
    WAVEAudioEssenceDescriptor(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// Returns the number of bytes that one sample of all channels takes.
    Types::UInt16 const* blockAlign() const;
    void blockAlign(Types::UInt16 const* value);

    /// Returns at which frame of the sequence of sample counts the essence begins, where frames have different numbers
    /// of samples.
    Types::UInt8 const* sequenceOffset() const;
    void sequenceOffset(Types::UInt8 const* value);

    /// Returns the average number of bytes per second.
    Types::UInt32 const* avgBps() const;
    void avgBps(Types::UInt32 const* value);

    /// Returns the label that says what each channel carries.
    Types::UniversalLabel const* channelAssignment() const;
    void channelAssignment(Types::UniversalLabel const* value);

    /// These properties hold the peak envelope, as the levl chunk of a broadcast wave file does.
    Types::UInt32 const* peakEnvelopeVersion() const;
    void peakEnvelopeVersion(Types::UInt32 const* value);
    Types::UInt32 const* peakEnvelopeFormat() const;
    void peakEnvelopeFormat(Types::UInt32 const* value);
    Types::UInt32 const* pointsPerPeakValue() const;
    void pointsPerPeakValue(Types::UInt32 const* value);
    Types::UInt32 const* peakEnvelopeBlockSize() const;
    void peakEnvelopeBlockSize(Types::UInt32 const* value);
    Types::UInt32 const* peakChannels() const;
    void peakChannels(Types::UInt32 const* value);
    Types::UInt32 const* peakFrames() const;
    void peakFrames(Types::UInt32 const* value);
    Types::Position const* peakOfPeaksPosition() const;
    void peakOfPeaksPosition(Types::Position const* value);
    Types::Timestamp const* peakEnvelopeTimestamp() const;
    void peakEnvelopeTimestamp(Types::Timestamp const* value);
    Types::DataStream const* peakEnvelopeData() const;
    void peakEnvelopeData(Types::DataStream const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
