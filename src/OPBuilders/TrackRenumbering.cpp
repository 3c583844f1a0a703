/*
 * Works in two halves: the constructor plans and checks, and apply() writes. The constructor takes
 * the first material package and the source packages with a file descriptor, and records in
 * changes_ what each affected track was and will be called, so a refusal leaves the packages
 * untouched. apply() then mends clips by the old IDs in changes_ before it renumbers the tracks.
 * It may run only once, as a mended clip can carry a number that is the old ID of another track.
 */
#include "TrackRenumbering.h"

#include <Quorvel/Metadata/SetProperty.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/FileDescriptor.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>

namespace Quorvel::OPBuilders {

using namespace Structural;

namespace {

constexpr unsigned int TIMECODE_TRACK_ID = 0;

bool isPictureOrSound(Track const& track)
{
    return isEssenceTrack(&track) && dataDefinitionOf(track) != DataDefinitionULs::data();
}

void moveToFront(GenericPackage& package, Track const& track)
{
    // Starts at 1, as a track at 0 is in place already. For a track at index 2, the insertion
    // shifts it to 3, which is why i + 1 is removed.
    for (unsigned int i = 1; i < package.tracksCount(); ++i) {
        if (package.track(i) == &track) {
            // The track is inserted first, since a listener may delete a set that nothing refers to.
            package.addTrack(0, &track);
            package.removeTrack(i + 1);
            return;
        }
    }
}

} // namespace

TrackRenumbering::TrackRenumbering(BasicOPBuilder_impl const& builder, unsigned int number, unsigned int fileCount)
    : builder_(builder),
      number_(number)
{
    auto const materialPackages = builder.packages<MaterialPackage>();
    if (materialPackages.empty())
        QUORVEL_THROW(OperationNotAllowed, "Can only aggregate an OPAtomBuilder that has a material package.");
    materialPackage_ = materialPackages.front();

    // File 2 of 3 gets {1, 3} here, so a material track that keeps the ID 3 is refused in plan().
    std::set<unsigned int> otherFiles;
    for (unsigned int other = 1; other <= fileCount; ++other)
        if (other != number)
            otherFiles.insert(other);
    plan(*materialPackage_, otherFiles);
    if (!essenceTrack_)
        QUORVEL_THROW(OperationNotAllowed, "Can only aggregate a material package that has a picture or sound track.");

    for (SourcePackage* const package : builder.packages<SourcePackage>())
        if (dynamic_cast<FileDescriptor const*>(package->descriptor()))
            plan(*package, {});
}

void TrackRenumbering::plan(GenericPackage& package, std::set<unsigned int> takenIDs)
{
    for (unsigned int i = 0; i < package.tracksCount(); ++i) {
        Track* const track = package.track(i);
        if (!track)
            continue;
        // A track without an ID counts as 0 and so collides with a timecode track, unless it is
        // renumbered itself.
        unsigned int const oldID = track->trackID() ? track->trackID()->value() : 0;
        unsigned int newID = oldID;
        if (isPictureOrSound(*track) || isTimeCodeTrack(track)) {
            newID = isTimeCodeTrack(track) ? TIMECODE_TRACK_ID : number_;
            // Recorded even if both IDs are equal, because renumber() also moves timecode tracks
            // and links descriptors.
            changes_.push_back({&package, track, oldID, newID});
        }
        // The set grows with each track, so this also refuses a second picture or sound track,
        // which would get number_ again. Hence essenceTrack_ is set at most once.
        if (!takenIDs.insert(newID).second)
            QUORVEL_THROW(OperationNotAllowed,
                L"Two tracks of one package would have the TrackID " + std::to_wstring(newID) + L".");
        if (&package == materialPackage_ && isPictureOrSound(*track))
            essenceTrack_ = track;
    }
}

void TrackRenumbering::apply()
{
    // Goes through all packages, since a clip in a package that keeps its IDs may still play a
    // renumbered track.
    for (GenericPackage const* const package : builder_.packages<GenericPackage>())
        for (unsigned int i = 0; i < package->tracksCount(); ++i)
            if (Track const* const track = package->track(i); track && track->sequence())
                mendClipsOf(*track->sequence());

    // Comes before the renumbering, which puts timecode tracks at the front: data, sound, timecode
    // turns into sound, data, timecode and then timecode, sound, data.
    moveToFront(*materialPackage_, *essenceTrack_);
    for (Change const& change : changes_)
        renumber(change);
}

void TrackRenumbering::mendClipsOf(Sequence const& sequence) const
{
    for (unsigned int i = 0; i < sequence.structuralComponentsCount(); ++i) {
        auto* const clip = dynamic_cast<SourceClip*>(sequence.structuralComponent(i));
        if (!clip || !clip->sourceTrack())
            continue;
        // The package must match as well as the ID, since different packages may use the same
        // TrackIDs.
        auto const change = std::find_if(changes_.begin(), changes_.end(), [clip](Change const& candidate) {
            return candidate.package == clip->sourcePackage() && candidate.oldID == clip->sourceTrack()->value();
        });
        if (change != changes_.end())
            setProperty(*clip, &SourceClip::sourceTrackID, change->newID);
    }
}

void TrackRenumbering::renumber(Change const& change)
{
    setProperty(*change.track, &Track::trackID, change.newID);
    if (isTimeCodeTrack(change.track))
        return moveToFront(*change.package, *change.track);

    if (auto const* const package = dynamic_cast<SourcePackage const*>(change.package)) {
        // Searched by the old ID, as the descriptor is only linked anew below. The cast to a
        // reference in the fallback holds because the constructor plans only source packages that
        // have a file descriptor.
        FileDescriptor* descriptor = fileDescriptorForTrack(*package, change.oldID);
        if (!descriptor)
            descriptor = &dynamic_cast<FileDescriptor&>(*package->descriptor());
        descriptor->linkedTrack(change.track);
        descriptor->containerDuration(sequenceOf(*change.track).duration());
    }
}

} // namespace Quorvel::OPBuilders
