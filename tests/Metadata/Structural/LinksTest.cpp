/*
 * Checks how metadata sets point at one another: through generation UIDs, package UIDs, track IDs
 * and link IDs of audio labels. A setter takes the target set and stores its identifier, and a
 * getter searches the same metadata for a set with that identifier or hands back the stored value.
 * A target without an identifier therefore gives a link that cannot be followed, and the tests pin
 * down whether the setter then clears the link, ignores the call or fails. The fixture supplies a
 * package with a UID, a track numbered 7 and a track without a number.
 */
#include "Sets.h"

#include <Support/Failure.h>

#include <gtest/gtest.h>

using namespace Quorvel;
using namespace Quorvel::Metadata;
using namespace Quorvel::Metadata::Structural;
using Tests::add;
using Tests::exceptionOf;
using Tests::failureOf;
using Types::UInt32;

namespace {

class Links : public testing::Test {
protected:
    Links()
    {
        package_.packageUID(&UID);
        track_.trackID(&ID);
    }

    static inline std::uint8_t const BYTES[32] = {1, 2, 3};
    static inline Types::UMID32 const UID{BYTES};
    static inline UInt32 const ID{7};

    // Must stay the first of the non-static members: the references below are initialised from it
    // in the order of declaration.
    std::unique_ptr<PartitionMetadata> metadata_ = Tests::newHeader();
    SourcePackage& package_ = add<SourcePackage>(*metadata_);
    TimelineTrack& track_ = add<TimelineTrack>(*metadata_);
    StaticTrack& unnumbered_ = add<StaticTrack>(*metadata_);
};

TEST_F(Links, LeadToGenerations)
{
    auto& identification = add<Identification>(*metadata_);
    track_.generation(&identification);
    EXPECT_EQ(track_.generation(), nullptr) << "The identification has no ThisGenerationUID.";
    // The set's own instance UID serves as a ready-made UUID. The link has to be set again
    // afterwards, since the earlier call found nothing to store.
    identification.thisGenerationUID(identification.instanceUID());
    track_.generation(&identification);
    EXPECT_EQ(track_.generation(), &identification);
    track_.generation(nullptr);
    EXPECT_EQ(track_.generation(), nullptr);
}

TEST_F(Links, LeadToPackagesThatNobodyLists)
{
    auto& storage = add<ContentStorage>(*metadata_);
    auto& data = add<EssenceContainerData>(*metadata_);
    EXPECT_EQ(storage.package(UID), &package_);
    EXPECT_EQ(storage.essenceContainerData(UID), nullptr);
    data.linkedPackage(&package_);
    EXPECT_EQ(data.linkedPackage(), &package_);
    EXPECT_EQ(storage.essenceContainerData(UID), &data);
    // This link is mandatory. The refused change must leave the earlier one in place, which the
    // next check confirms.
    EXPECT_EQ(exceptionOf([&] { data.linkedPackage(nullptr); }), L"InvalidChange");
    EXPECT_EQ(data.linkedPackage(), &package_);
}

TEST_F(Links, OfClipsMayLeadNowhere)
{
    auto& clip = add<SourceClip>(*metadata_);
    clip.sourcePackage(&package_);
    clip.sourceTrack(&track_);
    EXPECT_EQ(clip.sourcePackage(), &package_);
    EXPECT_EQ(clip.sourceTrack()->value(), 7u);

    // Null does not remove these two properties. They stay present and hold zeros, so the clip
    // still has a package UID and its track ID reads 0.
    clip.sourcePackage(nullptr);
    clip.sourceTrack(nullptr);
    ASSERT_TRUE(clip.sourcePackageUID());
    // Gives the package the same UID as the emptied clip. A plain comparison of UIDs would now
    // find it, but the getter must still return null.
    package_.packageUID(clip.sourcePackageUID());
    EXPECT_EQ(clip.sourcePackage(), nullptr) << "All zeros never mean a package.";
    EXPECT_EQ(clip.sourceTrack()->value(), 0u);
}

TEST_F(Links, LeadToTheFirstTrackOfThePackageWithThatID)
{
    auto& missing = add<StaticTrack>(*metadata_);
    auto& second = add<EventTrack>(*metadata_);
    second.trackID(&ID);
    EXPECT_EQ(package_.track(ID), nullptr) << "The track is not one of the package's.";
    // The casts give the list one element type. The package ends up with a track that is removed
    // below, one without an ID and two with the ID 7, so a search for 7 must step over two entries
    // and stop at the third.
    for (Track const* track : {static_cast<Track const*>(&missing), static_cast<Track const*>(&unnumbered_),
             static_cast<Track const*>(&track_), static_cast<Track const*>(&second)})
        package_.addTrack(package_.tracksCount(), track);
    metadata_->removeMetadataSet(*missing.instanceUID());
    EXPECT_EQ(package_.track(ID), &track_);
    // A plain number is an index from 0, not an ID: index 2 holds the track whose ID is 7. The
    // dangling reference at index 0 still counts.
    EXPECT_EQ(package_.track(2), &track_);
}

TEST_F(Links, HoldTheIDsOfTracks)
{
    auto& descriptor = add<CDCIEssenceDescriptor>(*metadata_);
    descriptor.linkedTrack(&track_);
    EXPECT_EQ(descriptor.linkedTrack()->value(), 7u);
    // There is no ID to store, so the old 7 must disappear instead of still naming the former
    // track.
    descriptor.linkedTrack(&unnumbered_);
    EXPECT_EQ(descriptor.linkedTrack(), nullptr);

    auto& segment = add<DMSegment>(*metadata_);
    segment.appendTrack(track_);
    // Appending a track without an ID adds no entry, so the count stays at 1.
    segment.appendTrack(unnumbered_);
    ASSERT_EQ(segment.tracksCount(), 1u);
    EXPECT_EQ(segment.tracks(0)->value(), 7u);
    auto& clip = add<DMSourceClip>(*metadata_);
    clip.appendTracks(track_);
    clip.appendTracks(unnumbered_);
    EXPECT_EQ(clip.tracksCount(), 1u);
}

TEST_F(Links, OfAudioLabelsAreCopies)
{
    auto& channel = add<AudioChannelLabelSubDescriptor>(*metadata_);
    auto& field = add<SoundfieldGroupLabelSubDescriptor>(*metadata_);
    auto& group = add<GroupOfSoundfieldGroupsLabelSubDescriptor>(*metadata_);
    // A second header gives the label a different owner, which is checked before its link ID: that
    // label has none either, yet the failure is about the owner.
    auto const elsewhere = Tests::newHeader();
    EXPECT_EQ(failureOf([&] { channel.soundfieldGroupLinkID(add<SoundfieldGroupLabelSubDescriptor>(*elsewhere)); }),
        L"InvalidState: this -> owner () == toSet.owner (): Both metadata sets must have the same owner");
    EXPECT_EQ(failureOf([&] { channel.soundfieldGroupLinkID(field); }),
        L"InvalidValue: uuid != 0: MCA Link ID of the Soundfield Group doesn't set");
    EXPECT_EQ(failureOf([&] { field.addGroupOfSoundfieldGroupsLinkID(0, group); }),
        L"InvalidValue: uuid != 0: MCA Link ID of the Group of Soundfield Groups doesn't set");

    Types::UUID const first = *field.instanceUID();
    field.mcaLinkID(&first);
    channel.soundfieldGroupLinkID(field);
    // Changes the ID of the field after the channel has taken it. The channel must keep the first
    // value, as it holds a copy and does not look at the field again.
    field.mcaLinkID(channel.instanceUID());
    EXPECT_TRUE(*channel.soundfieldGroupLinkID() == first);

    group.mcaLinkID(&first);
    field.addGroupOfSoundfieldGroupsLinkID(0, group);
    ASSERT_EQ(field.groupOfSoundfieldGroupsLinkIDCount(), 1u);
    EXPECT_TRUE(*field.groupOfSoundfieldGroupsLinkID(0) == first);
}

} // namespace
