/*
 * Sets up the AS-11 writer for D-10 pictures and AES3 sound. The picture analyzer is kept in
 * video_, because its bit rate selects the sound constraints and its edit rate paces the WAVE mux.
 * Sound arrives either as a ready AES3 source or as WAVE streams, which addWavTrackToAESTrack
 * collects in pendingSound_ until generateS331Track makes one track of them.
 */
#include <Quorvel/MXFIO/AS11/AS11Creator_SD.h>

#include "Checks.h"

#include <Quorvel/Essence/Converters/S331MMux.h>
#include <Quorvel/Essence/MPEG/SystemStartCode.h>
#include <Quorvel/GenericContainer/AES3/AES3EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/D10/Mapping.h>
#include <Quorvel/GenericContainer/MPEG/MPEG2Video/MPEG2VideoEssenceAnalyzer.h>

namespace Quorvel::MXFIO::AS11 {

using Essence::Converters::S331MMux;
using GenericContainer::AES3::AES3EssenceAnalyzer;
using GenericContainer::MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer;
using Templates::SharedPtr;

namespace {

SharedPtr<MPEG2VideoEssenceAnalyzer> d10AnalyzerOf(SharedPtr<DataIO::SliceSource> video)
{
    SharedPtr<MPEG2VideoEssenceAnalyzer> analyzer(
        new MPEG2VideoEssenceAnalyzer(given(std::move(video)), true, Essence::MPEG::FIRST_VIDEO_STREAM));
    analyzer->validate(true); // Without that, the programme would end quietly at a picture that is no D-10.
    return analyzer;
}

// Picks the smallest class that holds the rate: 30,000,000 gives the 30 Mbps one, 30,000,001
// already the 40 Mbps one, and anything above 50,000,000 throws.
AES3EssenceAnalyzer::S356MConstraints constraintsFor(std::uint64_t bitsPerSecond)
{
    if (bitsPerSecond <= 30'000'000)
        return AES3EssenceAnalyzer::BITRATE_30_MBPS;
    if (bitsPerSecond <= 40'000'000)
        return AES3EssenceAnalyzer::BITRATE_40_MBPS;
    if (bitsPerSecond <= 50'000'000)
        return AES3EssenceAnalyzer::BITRATE_50_MBPS;
    QUORVEL_THROW(InvalidValue, "Video bitrate higher than allowed");
}

} // namespace

AS11Creator_SD::AS11Creator_SD(SharedPtr<DataIO::SliceSource> video, SharedPtr<DataIO::RandomAccessDataSink> sink,
    SharedPtr<MetaMetadata::Dictionary> dictionary)
    : AS11Creator_SD(d10AnalyzerOf(std::move(video)), std::move(sink), std::move(dictionary))
{
}

AS11Creator_SD::AS11Creator_SD(SharedPtr<MPEG2VideoEssenceAnalyzer> video, SharedPtr<DataIO::RandomAccessDataSink> sink,
    SharedPtr<MetaMetadata::Dictionary> dictionary)
    : AS11Creator(std::move(sink), std::move(dictionary)),
      video_(given(std::move(video)))
{
    // The preload precedes the registration, so an analyzer without a readable first edit unit
    // never reaches the base class.
    preloadOrThrow(*video_, 0);
    setKagSize(GenericContainer::D10::KAG_SIZE);
    videoEssenceAnalyzer(video_);
}

AS11Creator_SD::~AS11Creator_SD() = default;

void AS11Creator_SD::addAudioTrack(SharedPtr<DataIO::SliceSource> aes3)
{
    auto const constraints = constraintsFor(video_->bitrate());
    addAudioTrackEssenceAnalyzer(
        SharedPtr<AES3EssenceAnalyzer>(new AES3EssenceAnalyzer(given(std::move(aes3)), constraints, false)));
}

void AS11Creator_SD::addAudioTrackEssenceAnalyzer(SharedPtr<AES3EssenceAnalyzer> analyzer)
{
    checkEssenceMayChange();
    preloadOrThrow(*given(analyzer), soundTrackCount(), L"The file does not contain valid AES3 essence");
    addAudioEssenceAnalyzer(std::move(analyzer));
}

void AS11Creator_SD::addWavTrackToAESTrack(SharedPtr<DataIO::SliceSource> wave)
{
    checkEssenceMayChange();
    auto input = given(std::move(wave));
    // The first stream creates the mux, and later ones join it until generateS331Track takes it
    // away.
    if (!pendingSound_)
        pendingSound_ = std::make_unique<S331MMux>(video_->editRate());
    pendingSound_->addWaveStream(std::move(input));
}

void AS11Creator_SD::generateS331Track()
{
    if (!pendingSound_)
        QUORVEL_THROW(OperationNotAllowed, "No WAVE stream has been added with addWavTrackToAESTrack.");
    // The release empties pendingSound_, so the next WAVE stream starts another track and
    // createStructuralMetadata no longer refuses to build.
    addAudioTrack(SharedPtr<DataIO::SliceSource>(pendingSound_.release()));
}

SharedPtr<Metadata::PartitionMetadata> AS11Creator_SD::createStructuralMetadata()
{
    // Without this check, the collected streams would be missing from the file without notice, as
    // no sound can be added after the build.
    if (pendingSound_)
        QUORVEL_THROW(OperationNotAllowed, "The WAVE streams must be made a track with generateS331Track first.");
    return AS11Creator::createStructuralMetadata();
}

} // namespace Quorvel::MXFIO::AS11
