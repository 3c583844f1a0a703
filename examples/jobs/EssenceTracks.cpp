#include "EssenceTracks.h"

#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>

#include <algorithm>

namespace Jobs {

using namespace Quorvel;
using namespace Quorvel::Metadata::Structural;

namespace {

constexpr KLV::Constant<Types::UniversalLabel, "80.7d.00.60.08.14.3e.6f.6f.3c.8c.e1.6c.ef.11.d2"> AAF_PICTURE;
constexpr KLV::Constant<Types::UniversalLabel, "80.7d.00.60.08.14.3e.6f.78.e1.eb.e1.6c.ef.11.d2"> AAF_SOUND;

bool isAAFEssence(Types::UniversalLabel const& label) { return label == AAF_PICTURE() || label == AAF_SOUND(); }

/// Returns the size of one sample of all channels, or 0 when the descriptor is not that of PCM.
std::uint64_t sampleSizeOf(WAVEAudioEssenceDescriptor const& sound)
{
    constexpr int CODING = 11, COMPRESSED = 2; // Such labels begin with 06.0E.2B.34.04.01.01.xx.04.02.02.02.
    Types::UniversalLabel const* const coding = sound.soundEssenceCompression();
    bool const isPCM = !coding || (*coding)[CODING] != COMPRESSED;
    return isPCM && sound.blockAlign() ? sound.blockAlign()->value() : 0;
}

} // namespace

EditorProfile::Answer EditorProfile::isEssenceDataDefinition(Types::UniversalLabel const& label, bool* isEssence) const
{
    *isEssence = isAAFEssence(label);
    return ANSWERED;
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

PlayedBytes playedBytes(MXFIO::EssenceReader::ElementEditUnit const& unit, bool playsRollout)
{
    MXFIO::ElementReader::EditUnit const& counts = unit.editUnit;
    std::uint64_t const size = counts.packet->length();
    auto const* const pcm = dynamic_cast<WAVEAudioEssenceDescriptor const*>(unit.descriptor);
    std::uint64_t const sampleSize = pcm ? sampleSizeOf(*pcm) : 0;
    bool const isTimed = pcm && pcm->audioSamplingRate() && !pcm->audioSamplingRate()->isUndefined();
    if (!counts.trimmed || sampleSize == 0 || !isTimed)
        return {0, size};
    if (unit.duration == 0)
        return {0, 0};

    // An edit unit may be a sample or a frame. The time that the played ones take tells how many samples one has.
    std::uint32_t const rollout = playsRollout ? 0 : counts.rollout;
    Seconds const played = Seconds(counts.duration) - counts.precharge - rollout - counts.excess;
    Seconds const samplesPerEditUnit = unit.duration * Seconds(pcm->audioSamplingRate()->value()) / played;
    auto const bytesOf = [&](Seconds const& editUnits) -> std::uint64_t {
        Seconds const samples = editUnits * samplesPerEditUnit + Seconds(1, 2);
        return samples.numerator() / samples.denominator() * sampleSize;
    };
    std::uint64_t const end = rollout == 0 ? size : std::min(bytesOf(counts.precharge + played), size);
    // The precharge counts whole edit units. Where the packet begins within one, only the time that it plays is exact.
    std::uint64_t const begin = counts.excess == 0 ? bytesOf(counts.precharge) : end - std::min(bytesOf(played), end);
    return {std::min(begin, end), end};
}

} // namespace Jobs
