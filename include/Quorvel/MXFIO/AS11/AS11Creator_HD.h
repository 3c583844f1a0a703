#pragma once

#include <Quorvel/MXFIO/AS11/AS11Creator.h>

namespace Quorvel::GenericContainer::MPEG::AVC {
class AVCEssenceAnalyzer;
}

namespace Quorvel::GenericContainer::Wave {
class WaveEssenceAnalyzer;
}

namespace Quorvel::MXFIO::AS11 {

/// Writes an AS-11 HD file from AVC-Intra pictures and WAVE sound. Every frame of the file gets the parameter sets.
/// Essence that cannot be read throws InvalidFormat.
class AS11Creator_HD : public AS11Creator {
public:
    /// Takes an H.264 byte stream, and checks that it is AVC-Intra (SMPTE RP 2027). The file has no system items, and
    /// separate partitions for its index.
    AS11Creator_HD(Templates::SharedPtr<DataIO::SliceSource> video,
        Templates::SharedPtr<DataIO::RandomAccessDataSink> sink,
        Templates::SharedPtr<MetaMetadata::Dictionary> dictionary);

    /// The analyzer keeps its options, and the writer the defaults of AS11Creator. A host first calls
    /// `rp2027_2007_Constraints(true, false)` on the analyzer, or the file is not labelled as AVC-Intra. With
    /// `generateSystemItem(false)` and `separatePartitionsForIndex(true)` on the writer, the file is that of the other
    /// constructor. `writeUnit` throws InvalidFormat for frames that have parameter sets but are not laid out as those
    /// of AVC-Intra.
    AS11Creator_HD(Templates::SharedPtr<GenericContainer::MPEG::AVC::AVCEssenceAnalyzer> video,
        Templates::SharedPtr<DataIO::RandomAccessDataSink> sink,
        Templates::SharedPtr<MetaMetadata::Dictionary> dictionary);

    /// These add a sound track with all channels of the WAVE stream. AS-11 HD wants one channel in each track, so a
    /// host first splits what has more, as `examples/jobs/Delivering.cpp` does. The order counts from 1 and becomes the
    /// TrackNumber in the material package. A host gives an order for all tracks or for none.
    void addAudioTrack(Templates::SharedPtr<DataIO::SliceSource> wave);
    void addAudioTrack(Templates::SharedPtr<DataIO::SliceSource> wave, unsigned int order);
    void addAudioWaveEssenceAnalyzer(Templates::SharedPtr<GenericContainer::Wave::WaveEssenceAnalyzer> analyzer);
    void addAudioWaveEssenceAnalyzer(
        Templates::SharedPtr<GenericContainer::Wave::WaveEssenceAnalyzer> analyzer, unsigned int order);

private:
    void addSound(Templates::SharedPtr<GenericContainer::Wave::WaveEssenceAnalyzer> const& analyzer);
};

} // namespace Quorvel::MXFIO::AS11
