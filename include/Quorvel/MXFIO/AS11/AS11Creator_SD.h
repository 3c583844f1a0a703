#pragma once

#include <Quorvel/MXFIO/AS11/AS11Creator.h>

namespace Quorvel::Essence::Converters {
class S331MMux;
}

namespace Quorvel::GenericContainer::AES3 {
class AES3EssenceAnalyzer;
}

namespace Quorvel::GenericContainer::MPEG::MPEG2Video {
class MPEG2VideoEssenceAnalyzer;
}

namespace Quorvel::MXFIO::AS11 {

/// Writes an AS-11 SD file from D-10 pictures and AES3 sound (SMPTE 331M), on a grid of 512 bytes. Essence that cannot
/// be read throws InvalidFormat.
class AS11Creator_SD : public AS11Creator {
public:
    /// Takes an MPEG-2 video elementary stream. A picture that is no D-10 (SMPTE 356M) throws InvalidFormat, here or
    /// when its unit is written.
    AS11Creator_SD(Templates::SharedPtr<DataIO::SliceSource> video,
        Templates::SharedPtr<DataIO::RandomAccessDataSink> sink,
        Templates::SharedPtr<MetaMetadata::Dictionary> dictionary);

    /// The analyzer keeps its options. A host makes it for D-10, or the file is not labelled as such, and calls
    /// `validate(true)` on it, or the file ends without an exception at a picture that is not D-10.
    AS11Creator_SD(Templates::SharedPtr<GenericContainer::MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer> video,
        Templates::SharedPtr<DataIO::RandomAccessDataSink> sink,
        Templates::SharedPtr<MetaMetadata::Dictionary> dictionary);

    ~AS11Creator_SD() override;

    /// Adds a sound track from AES3 elements. Throws InvalidValue for pictures above 50 Mbit/s or of a variable rate.
    void addAudioTrack(Templates::SharedPtr<DataIO::SliceSource> aes3);
    void addAudioTrackEssenceAnalyzer(Templates::SharedPtr<GenericContainer::AES3::AES3EssenceAnalyzer> analyzer);

    /// Adds a WAVE stream to those that `generateS331Track` will join. Together they have at most eight channels of
    /// 48 kHz and one bit depth, and mono streams come in pairs.
    void addWavTrackToAESTrack(Templates::SharedPtr<DataIO::SliceSource> wave);
    /// Makes one sound track of the WAVE streams that were added since the last call. Throws OperationNotAllowed when
    /// there are none.
    void generateS331Track();

    /// Throws OperationNotAllowed while WAVE streams wait for `generateS331Track`.
    Templates::SharedPtr<Metadata::PartitionMetadata> createStructuralMetadata() override;

private:
    Templates::SharedPtr<GenericContainer::MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer> video_;
    std::unique_ptr<Essence::Converters::S331MMux> pendingSound_;
};

} // namespace Quorvel::MXFIO::AS11
