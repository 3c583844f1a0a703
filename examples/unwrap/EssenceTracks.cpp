/*
 * Extends the library's test for essence data definitions by two AAF labels, both in a profile
 * that answers for single labels and in a filter over a package's timeline tracks.
 */
#include "EssenceTracks.h"

#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>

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
    // A label that is neither of the two also gets this, with false.
    return ANSWERED;
}

std::list<TimelineTrack*> essenceTracksOf(GenericPackage const& package)
{
    std::list<TimelineTrack*> tracks;
    getAllTimelineTracks(package, tracks);
    tracks.remove_if([](TimelineTrack const* track) {
        // Tracks without a sequence or data definition are dropped too, so sequence() of those
        // returned is not null.
        auto const* const definition = track->sequence() ? track->sequence()->dataDefinition() : nullptr;
        return !definition || !(isEssenceDataDefinition(*definition) || isAAFEssence(*definition));
    });
    return tracks;
}
