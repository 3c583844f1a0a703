#include "EssenceTracks.h"

#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>

#include <algorithm>
#include <limits>

namespace Jobs {

using namespace Quorvel;
using namespace Quorvel::Metadata::Structural;

namespace {

constexpr KLV::Constant<Types::UniversalLabel, "80.7d.00.60.08.14.3e.6f.6f.3c.8c.e1.6c.ef.11.d2"> AAF_PICTURE;
constexpr KLV::Constant<Types::UniversalLabel, "80.7d.00.60.08.14.3e.6f.78.e1.eb.e1.6c.ef.11.d2"> AAF_SOUND;

bool isAAFEssence(Types::UniversalLabel const& label) { return label == AAF_PICTURE() || label == AAF_SOUND(); }

} // namespace

EditorProfile::Answer EditorProfile::isEssenceDataDefinition(Types::UniversalLabel const& label, bool* isEssence) const
{
    *isEssence = isAAFEssence(label);
    return ANSWERED;
}

Types::UniversalLabel mxfDefinitionOf(Types::UniversalLabel const& dataDefinition)
{
    if (dataDefinition == AAF_PICTURE())
        return DataDefinitionULs::picture();
    return dataDefinition == AAF_SOUND() ? DataDefinitionULs::audio() : dataDefinition;
}

std::list<TimelineTrack*> essenceTracksOf(GenericPackage const& package)
{
    std::list<TimelineTrack*> tracks;
    getAllTimelineTracks(package, tracks);
    tracks.remove_if([](TimelineTrack const* track) {
        auto const* const definition = track->sequence() ? track->sequence()->dataDefinition() : nullptr;
        return !definition || !(isEssenceDataDefinition(*definition) || isAAFEssence(*definition));
    });
    return tracks;
}

TimelineTrack* timecodeTrackOf(GenericPackage const& package)
{
    std::list<TimelineTrack*> tracks;
    getAllTimelineTracks(package, tracks);
    auto const hasTimecode = [](TimelineTrack const* track) {
        Sequence const* const sequence = track->sequence();
        return sequence && sequence->structuralComponentsCount() > 0 &&
               dynamic_cast<TimecodeComponent const*>(sequence->structuralComponent(0));
    };
    auto const found = std::find_if(tracks.begin(), tracks.end(), hasTimecode);
    return found == tracks.end() ? nullptr : *found;
}

Utils::TimeCode startTimecodeOf(GenericPackage const& package)
{
    if (Utils::TimeCode const start = startTimecode(package); start.isDefined())
        return start;
    TimelineTrack const* const track = timecodeTrackOf(package);
    auto const* const timecode =
        track ? dynamic_cast<TimecodeComponent const*>(track->sequence()->structuralComponent(0)) : nullptr;
    if (!timecode || !timecode->startTimecode() || !timecode->roundedTimecodeBase() || !timecode->dropFrame())
        return {};
    return {static_cast<std::uint8_t>(timecode->roundedTimecodeBase()->value()), timecode->startTimecode()->value(),
        timecode->dropFrame()->value()};
}

std::optional<Seconds> startTimeOf(GenericPackage const& package)
{
    Utils::TimeCode const start = startTimecodeOf(package);
    if (!start.isDefined())
        return std::nullopt;
    Types::Rational const* const editRate = timecodeTrackOf(package)->editRate();
    Seconds const rate = editRate && !editRate->isUndefined() ? Seconds(editRate->value()) : 0;
    bool const countsFrames = roundedUp(rate) == start.frameRate(); // Otherwise the track counts samples.
    return Seconds(start.toFrameCounter()) / (countsFrames ? rate : start.frameRate());
}

SourceClip const* sourceClipOf(TimelineTrack const& track)
{
    Sequence const* const clips = track.sequence();
    for (unsigned int i = 0; clips && i < clips->structuralComponentsCount(); ++i) {
        auto const* const clip = dynamic_cast<SourceClip const*>(clips->structuralComponent(i));
        if (clip && clip->sourceTrack() && dynamic_cast<SourcePackage const*>(clip->sourcePackage()))
            return clip;
    }
    return nullptr;
}

GenericContainer::RP224UniversalLabels::EssenceContainerInfo containerInfoOf(FileDescriptor const* descriptor)
{
    Types::UniversalLabel const* const label = descriptor ? descriptor->essenceContainer() : nullptr;
    try {
        return label ? GenericContainer::RP224UniversalLabels::essenceContainerInfo(*label)
                     : GenericContainer::RP224UniversalLabels::EssenceContainerInfo();
    } catch (Exceptions::InvalidValue const&) {
        return {}; // The label names a wrapping that its mapping does not have.
    }
}

bool isMPEG4(FileDescriptor const* descriptor)
{
    constexpr int CODING = 13, MPEG4 = 0x20;
    auto const* const pictures = dynamic_cast<GenericPictureEssenceDescriptor const*>(descriptor);
    auto const* const coding = pictures ? pictures->pictureEssenceCoding() : nullptr;
    return coding && (*coding)[CODING] == MPEG4;
}

PCMFormat pcmFormatOf(FileDescriptor const* descriptor)
{
    constexpr int CODING = 11, COMPRESSED = 2; // Such labels begin with 06.0E.2B.34.04.01.01.xx.04.02.02.02.
    auto const* const sound = dynamic_cast<WAVEAudioEssenceDescriptor const*>(descriptor);
    Types::UniversalLabel const* const coding = sound ? sound->soundEssenceCompression() : nullptr;
    bool const isCompressed = coding && (*coding)[CODING] == COMPRESSED;
    Types::Rational const* const samplingRate = sound ? sound->audioSamplingRate() : nullptr;
    if (isCompressed || !samplingRate || samplingRate->isUndefined() || !sound->blockAlign())
        return {};
    return {sound->blockAlign()->value(), Seconds(samplingRate->value())};
}

std::uint8_t silentByteOf(FileDescriptor const* descriptor)
{
    constexpr std::uint8_t A_LAW_SILENCE = 0xD5, UNSIGNED_SILENCE = 0x80;
    if (containerInfoOf(descriptor).essenceKind == GenericContainer::RP224UniversalLabels::ESSENCE_ALAW)
        return A_LAW_SILENCE;
    auto const* const sound = dynamic_cast<GenericSoundEssenceDescriptor const*>(descriptor);
    Types::UInt32 const* const bits = sound ? sound->quantizationBits() : nullptr;
    return bits && bits->value() <= 8 ? UNSIGNED_SILENCE : 0;
}

PlayedBytes playedBytes(MXFIO::EssenceReader::ElementEditUnit const& unit, bool playsRollout)
{
    MXFIO::ElementReader::EditUnit const& counts = unit.editUnit;
    std::uint64_t const size = counts.packet->length();
    PCMFormat const format = counts.trimmed ? pcmFormatOf(unit.descriptor) : PCMFormat();
    if (format.sampleSize == 0)
        return {0, size};
    if (unit.duration == 0)
        return {0, 0};

    // An edit unit may be a sample or a frame. The time that the played ones take tells how many samples one has.
    std::uint32_t const rollout = playsRollout ? 0 : counts.rollout;
    Seconds const played = Seconds(counts.duration) - counts.precharge - rollout - counts.excess;
    Seconds const samplesPerEditUnit = unit.duration * format.samplingRate / played;
    auto const bytesOf = [&](Seconds const& editUnits) -> std::uint64_t {
        Seconds const samples = editUnits * samplesPerEditUnit + Seconds(1, 2);
        return wholePart(samples) * format.sampleSize;
    };
    std::uint64_t const end = rollout == 0 ? size : std::min(bytesOf(counts.precharge + played), size);
    // The precharge counts whole edit units. Where the packet begins within one, only the time that it plays is exact.
    std::uint64_t const begin = counts.excess == 0 ? bytesOf(counts.precharge) : end - std::min(bytesOf(played), end);
    return {std::min(begin, end), end};
}

bool readNext(MXFIO::EssenceReader& essence, MXFIO::EssenceReader::ElementEditUnit& unit, bool& isDamaged)
{
    try {
        essence.nextElementEditUnit(0, unit);
    } catch (Exceptions::KeyNotFound const&) {
        isDamaged = true;
        essence.nextElementEditUnit(std::numeric_limits<std::uint64_t>::max(), unit);
    }
    return unit.editUnit.packet != nullptr;
}

} // namespace Jobs
