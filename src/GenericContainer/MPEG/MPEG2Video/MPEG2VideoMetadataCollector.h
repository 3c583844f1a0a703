#pragma once

#include "GOPStatistics.h"
#include "PictureParams.h"

#include <Quorvel/GenericContainer/MetadataBuilder.h>
#include <Quorvel/Types/UniversalLabel.h>

namespace Quorvel::Metadata::Structural {
class MPEG2VideoDescriptor;
}

namespace Quorvel::GenericContainer::MPEG::MPEG2Video {

/// Describes MPEG video by its first picture and, at the end, by the statistics of its groups of pictures. D-10 gets a
/// CDCI descriptor, and all else an MPEG-2 video descriptor.
class MPEG2VideoMetadataCollector : public MetadataBuilder {
public:
    /// The analyzer describes these.
    struct Options {
        bool checkLastGopContinuity;
        bool validate;
        bool forceSingleSequence;
    };

    MPEG2VideoMetadataCollector(Setup const& setup, Types::UniversalLabel const& containerLabel, Options options);

    /// Takes the headers of the next edit unit.
    void receiveHeaders(MPEGHeaders const& headers);

    void finish() override;
    long long currentSampleCount() const override;

private:
    void createDescriptors(MPEGHeaders const& headers);
    void describeMPEG2(MPEGHeaders const& headers);
    void updatePictureEssenceCodingUL(bool final);
    void countRepeatedFields(int shownFields);
    void countSequenceHeader();

    void validateHeaders(MPEGHeaders const& headers);
    void validateGeometry(GenericPictureDescriptorParams const& now) const;
    void validateFieldOrder();

    Types::UniversalLabel containerLabel_;
    Options options_;
    Metadata::Structural::MPEG2VideoDescriptor* descriptor_ = nullptr; // This stays null for D-10.

    // Later pictures are compared with these values of the first.
    GenericPictureDescriptorParams geometry_;
    ChromaSampling sampling_;
    std::optional<std::uint8_t> profileAndLevel_;

    /// This comes from the last sequence header.
    struct FieldOrder {
        std::int32_t secondLine;
        std::uint8_t fieldDominance;
        long long frame;
    };
    std::optional<FieldOrder> uncheckedFieldOrder_;

    GOPStatistics statistics_;
    long long sequenceCounter_ = 0;
    long long extraFields_ = 0;
};

} // namespace Quorvel::GenericContainer::MPEG::MPEG2Video
