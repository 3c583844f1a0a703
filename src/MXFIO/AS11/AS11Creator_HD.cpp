/*
 * Sets up the AS-11 writer for AVC pictures and WAVE sound. Each constructor wraps the video in an
 * analyzer that replicates headers, reads its first edit unit and only then registers it, so
 * unusable video fails at construction. Sound goes through addSound, whose callers then settle the
 * track order, either by reOrderTrack or with the number given.
 */
#include <Quorvel/MXFIO/AS11/AS11Creator_HD.h>

#include "Checks.h"

#include <Quorvel/Essence/MPEG/SystemStartCode.h>
#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/GenericContainer/MPEG/AVC/AVCEssence_Analyzer_ReplicatedHeader.h>
#include <Quorvel/GenericContainer/Wave/WaveEssenceAnalyzer.h>

namespace Quorvel::MXFIO::AS11 {

using GenericContainer::MPEG::AVC::AVCEssenceAnalyzer;
using GenericContainer::Wave::WaveEssenceAnalyzer;
using ReplicatingAnalyzer = GenericContainer::MPEG::AVC::AVCEssence_Analyzer_ReplicatedHeader;
using Templates::SharedPtr;

namespace {

// Does not check for null, because one constructor passes no source and sets an inner analyzer
// instead.
SharedPtr<ReplicatingAnalyzer> replicatingAnalyzerOf(SharedPtr<DataIO::SliceSource> video)
{
    return SharedPtr<ReplicatingAnalyzer>(
        new ReplicatingAnalyzer(std::move(video), Essence::MPEG::FIRST_VIDEO_STREAM, false));
}

SharedPtr<WaveEssenceAnalyzer> analyzerOf(SharedPtr<DataIO::SliceSource> wave)
{
    return SharedPtr<WaveEssenceAnalyzer>(new WaveEssenceAnalyzer(given(std::move(wave))));
}

} // namespace

AS11Creator_HD::AS11Creator_HD(SharedPtr<DataIO::SliceSource> video, SharedPtr<DataIO::RandomAccessDataSink> sink,
    SharedPtr<MetaMetadata::Dictionary> dictionary)
    : AS11Creator(std::move(sink), std::move(dictionary))
{
    auto const analyzer = replicatingAnalyzerOf(given(std::move(video)));
    // The wrapping and the constraints are set before the preload, which already analyzes the
    // first edit unit.
    analyzer->wrappingScheme(GenericContainer::WrappingSchemes::FRAME);
    analyzer->rp2027_2007_Constraints(true, false);
    preloadOrThrow(*analyzer, 0);
    separatePartitionsForIndex(true);
    generateSystemItem(false);
    videoEssenceAnalyzer(analyzer);
}

AS11Creator_HD::AS11Creator_HD(SharedPtr<AVCEssenceAnalyzer> video, SharedPtr<DataIO::RandomAccessDataSink> sink,
    SharedPtr<MetaMetadata::Dictionary> dictionary)
    : AS11Creator(std::move(sink), std::move(dictionary))
{
    auto const analyzer = replicatingAnalyzerOf(nullptr);
    analyzer->setInternalEssenceAnalyzer(given(std::move(video)));
    preloadOrThrow(*analyzer, 0);
    videoEssenceAnalyzer(analyzer);
}

void AS11Creator_HD::addAudioTrack(SharedPtr<DataIO::SliceSource> wave)
{
    addAudioWaveEssenceAnalyzer(analyzerOf(std::move(wave)));
}

void AS11Creator_HD::addAudioTrack(SharedPtr<DataIO::SliceSource> wave, unsigned int order)
{
    addAudioWaveEssenceAnalyzer(analyzerOf(std::move(wave)), order);
}

void AS11Creator_HD::addAudioWaveEssenceAnalyzer(SharedPtr<WaveEssenceAnalyzer> analyzer)
{
    addSound(analyzer);
    reOrderTrack();
}

void AS11Creator_HD::addAudioWaveEssenceAnalyzer(SharedPtr<WaveEssenceAnalyzer> analyzer, unsigned int order)
{
    addSound(analyzer);
    // The track must have been added by now, since the order goes to the last sound track counted.
    orderLastSoundTrack(order);
}

void AS11Creator_HD::addSound(SharedPtr<WaveEssenceAnalyzer> const& analyzer)
{
    // Checked before the preload, so that a call that comes too late does not read from the
    // analyzer.
    checkEssenceMayChange();
    // The count is taken before the track is added, so error texts number sound elements from 0.
    preloadOrThrow(*given(analyzer), soundTrackCount());
    addAudioEssenceAnalyzer(analyzer);
}

} // namespace Quorvel::MXFIO::AS11
