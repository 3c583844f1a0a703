/*
 * Lets an MPEG audio analyzer handle the sound of a Wave file. This class keeps the outer
 * interface and hands scheme, durations and metadata to the inner analyzer, which reads its first
 * frame during construction.
 */
#include <Quorvel/GenericContainer/Wave/MPEGForwarder.h>

#include <Quorvel/Essence/MPEG/SystemStartCode.h>
#include <Quorvel/GenericContainer/Wave/WaveEssenceAnalyzer.h>

#include <utility>

namespace Quorvel::GenericContainer::Wave {

namespace {

constexpr unsigned char MPEG_CUSTOM_WRAPPING = 0x7F;

} // namespace

MPEGForwarder::MPEGForwarder(EssenceAnalyzer& owner, Templates::SharedPtr<DataIO::SliceSource> sound)
    : EssenceAnalyzer_impl(owner, std::move(sound)),
      mpeg_(reader(), /*constantFrameSize*/ false, Essence::MPEG::FIRST_AUDIO_STREAM)
{
    mpeg_.preload();
}

void MPEGForwarder::wrappingScheme(unsigned char scheme)
{
    // The inner analyzer has its own number for custom wrapping. Other schemes are passed on
    // unchanged.
    mpeg_.wrappingScheme(scheme == WaveEssenceAnalyzer::CUSTOM_WRAPPING ? MPEG_CUSTOM_WRAPPING : scheme);
}

bool MPEGForwarder::setMetadataImpl(Metadata::PartitionMetadata& metadata, Metadata::Structural::SourcePackage* package,
    Metadata::Structural::MultipleDescriptor*, unsigned int trackNumber, unsigned int trackID)
{
    // The durations are set on this outer analyzer, so the inner one must receive them before it
    // writes its metadata.
    mpeg_.setDuration(getDuration());
    mpeg_.setPreChargeDuration(getPreChargeDuration());
    if (!mpeg_.setMetadata(metadata, package, trackNumber, trackID))
        return false;
    customizeDescriptor(); // The inner analyzer has just described the frame that it read ahead.
    return true;
}

} // namespace Quorvel::GenericContainer::Wave
