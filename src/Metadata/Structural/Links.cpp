/*
 * Resolves and sets links between structural sets that are made by generation UIDs, package UIDs,
 * track IDs and MCA link IDs. The getters read the identifier from this set and, where they return
 * a set, search for one that carries the same identifier; the setters copy the identifier out of
 * the target. A target therefore needs its identifier before it is linked.
 */
#include <Quorvel/Metadata/Accessors.h>
#include <Quorvel/Metadata/Structural/DistiguishedValue.h>
#include <Quorvel/Metadata/Structural/MCALabels.h>
#include <Quorvel/Metadata/Structural/Sets.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataULs.h>
#include <Quorvel/Templates/Enforcement.h>

// What the table of the structural sets cannot say: links that go by other identifiers than the InstanceUID.

namespace Quorvel::Metadata::Structural {

namespace ULs = StructuralMetadataULs;

// Generations

Identification* TrackableMetadataSet::generation() const
{
    // Null has two causes: this set names no generation, or no identification has that UID.
    auto const* const uid = getValue<Types::UUID>(*this, ULs::generationUID());
    return uid ? findSet<Identification>(*this, ULs::thisGenerationUID(), *uid) : nullptr;
}

void TrackableMetadataSet::generation(Identification const* identification)
{
    setValue(*this, ULs::generationUID(), identification ? identification->thisGenerationUID() : nullptr);
}

// Packages

GenericPackage* ContentStorage::package(Types::UMID32 const& packageUID) const
{
    return findSet<GenericPackage>(*this, ULs::packageUID(), packageUID);
}

EssenceContainerData* ContentStorage::essenceContainerData(Types::UMID32 const& packageUID) const
{
    // Goes the other way round than linkedPackage: it searches for the data that names the
    // package, not for the package.
    return findSet<EssenceContainerData>(*this, ULs::linkedPackageUID(), packageUID);
}

GenericPackage* EssenceContainerData::linkedPackage() const
{
    auto const* const uid = linkedPackageUID();
    return uid ? findSet<GenericPackage>(*this, ULs::packageUID(), *uid) : nullptr;
}

void EssenceContainerData::linkedPackage(GenericPackage const* package)
{
    linkedPackageUID(package ? package->packageUID() : nullptr);
}

GenericPackage* SourceClip::sourcePackage() const
{
    auto const* const uid = sourcePackageUID();
    // The null UMID is a value that says there is no source package, so it ends the lookup just as
    // a missing one does.
    if (!uid || *uid == DistiguishedValue::nullUMID32())
        return nullptr;
    return findSet<GenericPackage>(*this, ULs::packageUID(), *uid);
}

void SourceClip::sourcePackage(GenericPackage const* package)
{
    // Without a package the null UMID is written, which sourcePackage reads back as null. A
    // package that has no UID of its own passes on a null pointer instead.
    sourcePackageUID(package ? package->packageUID() : &DistiguishedValue::nullUMID32());
}

// Tracks

Track* GenericPackage::track(Types::UInt32 const& trackID) const
{
    // The overload called here takes a place from 0, not a track ID. Empty places and tracks
    // without an ID are passed over, and the first match wins.
    for (unsigned int i = 0; i < tracksCount(); ++i) {
        Track* const candidate = track(i);
        auto const* const id = candidate ? candidate->trackID() : nullptr;
        if (id && *id == trackID)
            return candidate;
    }
    return nullptr;
}

Types::UInt32 const* SourceReference::sourceTrack() const
{
    return getValue<Types::UInt32>(*this, ULs::sourceTrackID());
}

void SourceReference::sourceTrackID(Types::UInt32 const* value) { setValue(*this, ULs::sourceTrackID(), value); }

void SourceClip::sourceTrack(Track const* track)
{
    // Track ID 0 stands for no track, as a companion to the null UMID of sourcePackage. A track
    // without an ID passes on null and not 0.
    Types::UInt32 const noTrack(0);
    sourceTrackID(track ? track->trackID() : &noTrack);
}

Types::UInt32 const* FileDescriptor::linkedTrack() const
{
    return getValue<Types::UInt32>(*this, ULs::linkedTrackID());
}

void FileDescriptor::linkedTrack(Track const* track)
{
    // Unlike a source clip, a descriptor without a track gets null here and not the ID 0.
    setValue(*this, ULs::linkedTrackID(), track ? track->trackID() : nullptr);
}

void DMSegment::appendTrack(Track const& track)
{
    // A track without an ID can't be referred to, so the list stays as it is.
    if (auto const* const id = track.trackID())
        appendItem(*this, ULs::dmSegmentTrackIDs(), *id);
}

void DMSourceClip::appendTracks(Track const& track)
{
    if (auto const* const id = track.trackID())
        appendItem(*this, ULs::dmSourceClipTrackIDs(), *id);
}

namespace {

/// The identifier by which a label refers to a group that it belongs to.
Types::UUID const& linkIDOf(MCALabelSubDescriptor const& group, MCALabelSubDescriptor const& label, char const* failure)
{
    // The link is only an identifier, and it can be resolved only among sets of one owner.
    QUORVEL_ENFORCE(InvalidState, label.owner() == group.owner(), "this -> owner () == toSet.owner ()",
        "Both metadata sets must have the same owner");
    auto const* const linkID = group.mcaLinkID();
    // The caller supplies the message, as only it knows which kind of group lacks the ID. The
    // returned reference leads into the group, so the group must stay unchanged until it has been
    // used.
    QUORVEL_ENFORCE(InvalidValue, linkID, "uuid != 0", failure);
    return *linkID;
}

} // namespace

Types::UUID const* AudioChannelLabelSubDescriptor::soundfieldGroupLinkID() const
{
    return getValue<Types::UUID>(*this, MCALabels::soundfieldGroupLinkID());
}

void AudioChannelLabelSubDescriptor::soundfieldGroupLinkID(SoundfieldGroupLabelSubDescriptor const& group)
{
    auto const& linkID = linkIDOf(group, *this, "MCA Link ID of the Soundfield Group doesn't set");
    // A channel holds a single link of this kind.
    setValue(*this, MCALabels::soundfieldGroupLinkID(), &linkID);
}

void SoundfieldGroupLabelSubDescriptor::addGroupOfSoundfieldGroupsLinkID(
    unsigned int index, GroupOfSoundfieldGroupsLabelSubDescriptor const& group)
{
    auto const& linkID = linkIDOf(group, *this, "MCA Link ID of the Group of Soundfield Groups doesn't set");
    // A soundfield group can belong to several groups, so this is a list and the caller chooses
    // the place in it.
    insertItem(*this, MCALabels::groupOfSoundfieldGroupsLinkID(), index, linkID);
}

} // namespace Quorvel::Metadata::Structural
