#pragma once

#include "ColourSignal.h"
#include "PictureGeometry.h"
#include "RP2027.h"
#include "StreamStatistics.h"
#include <Quorvel/GenericContainer/MetadataBuilder.h>

#include <optional>

namespace Quorvel::Metadata::Structural {
class AVCSubDescriptor;
class MPEG2VideoDescriptor;
} // namespace Quorvel::Metadata::Structural

namespace Quorvel::GenericContainer::MPEG::AVC {

/// Describes an AVC stream in the header metadata. The first edit unit makes the track and the descriptors. The
/// statistics, the colour properties and the coding label are brought up to date after each unit, because body
/// partitions repeat the header metadata; a property is written only when its value changes.
class AVCVideoMetadataCollector : public MetadataBuilder {
public:
    /// These are the options of the analyzer at the time at which it makes the collector.
    struct Options {
        Types::UniversalLabel containerLabel;
        GeometryOptions geometry;
        /// With this the stream gets a CDCI or RGBA descriptor with an AVC sub-descriptor, else an MPEG-2 descriptor.
        bool useAVCSubDescriptor;
        bool applicationSignalledRGBADescriptor;
        bool validate;
    };

    AVCVideoMetadataCollector(Setup const& setup, Options const& options) : MetadataBuilder(setup), options_(options) {}

    /// Takes the next edit unit. Throws InvalidFormat when the descriptor cannot describe it.
    void receiveHeaders(
        AVCCodedPictureData const& picture, Templates::Rational<int> const& editRate, unsigned long long byteCount);
    /// These two values reach the descriptors with the next unit.
    void setDecodingDelay(unsigned char frames) { statistics_.decodingDelay(frames); }
    void setRP2027Class(RP2027_Class avcClass) { avcClass_ = avcClass; }

    void finish() override;
    /// Returns the number of frames, of which each may have come as two units.
    long long currentSampleCount() const override { return static_cast<long long>(statistics_.frameCount()); }

private:
    void createDescriptors(AVCCodedPictureData const& picture, Templates::Rational<int> const& editRate);
    void createSubDescriptor();
    void confirmSequence(AVCCodedPictureData const& picture);
    void updateStatistics();
    void updatePictureCoding();

    Options options_;
    RP2027_Class avcClass_ = RP2027_UNDETERMINED;
    StreamStatistics statistics_;
    ColourSignal colour_;

    // The first unit sets what follows. Of the last two descriptors only one exists.
    Templates::SharedPtr<SequenceParameterSet> firstSPS_;
    std::optional<SequenceProperties> sequence_;
    PictureValues geometry_;
    Metadata::Structural::GenericPictureEssenceDescriptor* descriptor_ = nullptr;
    Metadata::Structural::AVCSubDescriptor* avcSubDescriptor_ = nullptr;
    Metadata::Structural::MPEG2VideoDescriptor* mpeg2VideoDescriptor_ = nullptr;

    std::optional<StatisticalProperties> writtenStatistics_;
    std::optional<Types::UniversalLabel> writtenCoding_;
};

} // namespace Quorvel::GenericContainer::MPEG::AVC
