/*
 * Checks files with one essence track, first alone and then as a group with a common material
 * package. An Atom is such a file, complete with source package, descriptor and a material clip
 * that plays its track. aggregate() hands the builders of several Atoms to an OPAtomAggregator and
 * commits; tests then set source durations, call update() and compare the files with each other.
 */
#include "Fixtures.h"

#include <Quorvel/Metadata/Listeners/MetadataSetRelationshipManager.h>
#include <Quorvel/OPBuilders/OPAtomAggregator.h>
#include <Quorvel/OPBuilders/OPAtomBuilder.h>

namespace Quorvel::Tests {
namespace {

using DataDefinitionULs::audio;
using DataDefinitionULs::picture;
using testing::ElementsAre;
using testing::HasSubstr;

/// The header metadata of a file with one essence track whose duration is not known yet.
struct Atom {
    // track is bound in the initialiser list and relies on builder, metadata and source being
    // declared above it. The source package gets TrackID 256 for the essence and 257 for timecode.
    // Timecode is not played, so front() is the proxy of the essence track.
    explicit Atom(Types::UniversalLabel const& kind) : track(addSourceTrack(metadata, source, kind, -1))
    {
        addSourceTrack(metadata, source, DataDefinitionULs::timecode12MInactive(), -1);
        descriptor.linkedTrack(&track);
        source.descriptor(&descriptor);
        builder.topLevelFilePackage(source);
        proxy = material.addPackage(0, source).front();
    }

    OPBuilders::OPAtomBuilder builder{standardDictionary(), L"Host", L"Test", L"1", PRODUCT_UID, nullptr, nullptr, {}};
    PartitionMetadata& metadata = *builder.metadata();
    OPBuilders::MaterialPackageProxy& material = *builder.createMaterialPackage(TEN_O_CLOCK, 25);
    MaterialPackage& package = *material.materialPackage();
    SourcePackage& source = addSourcePackage(metadata);
    FileDescriptor& descriptor = newDescriptor(metadata, WAVE_CONTAINER());
    TimelineTrack& track;
    OPBuilders::TrackProxy* proxy;
};

// Passes null pointers on, so that tests can see how the aggregator takes them. The aggregator is
// local, so each call starts a new group.
void aggregate(std::initializer_list<Atom*> atoms)
{
    OPBuilders::OPAtomAggregator aggregator;
    for (Atom* const atom : atoms)
        aggregator.addOPAtomBuilder(atom ? &atom->builder : nullptr);
    aggregator.commit();
}

// Byte 13 of the label is 0 for one clip, 1 once a second clip plays the track again, and 3 after
// another file has joined.
TEST(OPAtomBuilder, TheLabelFollowsTheMaterialPackage)
{
    Atom atom(picture());
    atom.builder.update();
    EXPECT_THAT(patternBytes(atom.metadata), ElementsAre(0x10, 0, 0));
    EXPECT_EQ(findPreface(atom.metadata)->primaryPackage(), &atom.source);

    atom.proxy->addClip(atom.source, atom.track);
    atom.builder.update();
    EXPECT_THAT(patternBytes(atom.metadata), ElementsAre(0x10, 1, 0));

    Atom sound(audio());
    aggregate({&atom, &sound});
    atom.builder.update();
    EXPECT_THAT(patternBytes(atom.metadata), ElementsAre(0x10, 3, 0));
}

TEST(OPAtomBuilder, KeepsTheFirstMaterialPackageBesideASecond)
{
    Atom atom(picture());
    atom.builder.createMaterialPackage(TEN_O_CLOCK, 25);
    setDuration(atom.track, 250);
    // The 250 units have to reach the first material package although a second was created later.
    atom.builder.update();
    EXPECT_EQ(durationOf(*atom.proxy->track()), 250);
}

TEST(OPAtomAggregator, MakesOneClipOfThreeFiles)
{
    Atom first(picture()), second(audio()), third(audio());
    second.metadata.addMetadataListener(Templates::SharedPtr<Metadata::PartitionMetadataListener>(
                                            new Metadata::Listeners::MetadataSetRelationshipManager(&second.metadata)),
        true);
    aggregate({&first, nullptr, &second, &third});

    std::vector<Atom*> const atoms{&first, &second, &third};
    // The durations 100, 101 and 102 differ so that a mixed-up track shows; TrackID id then has 99
    // + id. They are set before the first update(), because the material package of one file also
    // plays the other two.
    for (unsigned int i = 0; i < atoms.size(); ++i)
        setDuration(atoms[i]->track, 100 + i);
    for (unsigned int number = 1; Atom* const atom : atoms) {
        SCOPED_TRACE(number);
        atom->builder.update();
        EXPECT_EQ(*atom->package.packageUID(), *first.package.packageUID());
        EXPECT_THAT(trackIDs(atom->package), ElementsAre(0, 1, 2, 3));
        EXPECT_THAT(trackIDs(atom->source), ElementsAre(0, number));
        EXPECT_EQ(atom->descriptor.linkedTrack()->value(), number);
        for (unsigned int id = 1; id <= 3; ++id) {
            Track const& track = *atom->package.track(id);
            EXPECT_EQ(*clipOf(track).sourcePackageUID(), *atoms[id - 1]->source.packageUID());
            EXPECT_EQ(clipOf(track).sourceTrack()->value(), id);
            EXPECT_EQ(clipOf(track).duration()->value(), 99 + id);
            EXPECT_EQ(durationOf(track), 99 + id);
            // A track that stands for another file must still refer to the Identification of the
            // file it is in.
            EXPECT_EQ(track.generation(), findPreface(atom->metadata)->identification(0));
            EXPECT_EQ(track.sequence()->generation(), track.generation());
        }
        ++number;
    }
}

TEST(OPAtomAggregator, MendsEveryClipAndLeavesPhysicalPackagesAlone)
{
    Atom first(picture()), sound(audio());
    SourcePackage& tape = addSourcePackage(sound.metadata);
    tape.descriptor(&create<GenericDescriptor>(sound.metadata, Keys::tapeDescriptor()));
    // The clip inside the file now plays track 256 of the tape. Aggregation gives the file's own
    // track, also 256 until then, the TrackID 2, so replacing 256 wherever it occurs would break
    // this link.
    clipOf(sound.track).sourcePackage(&tape);
    clipOf(sound.track).sourceTrack(&addSourceTrack(sound.metadata, tape, audio(), 250));
    sound.proxy->addClip(sound.source, sound.track);
    aggregate({&first, &sound});

    EXPECT_THAT(trackIDs(tape), ElementsAre(256));
    EXPECT_EQ(clipOf(sound.track).sourceTrack()->value(), 256u);
    EXPECT_EQ(clipOf(*sound.proxy->track(), 1).sourceTrack()->value(), 2u);
}

TEST(OPAtomAggregator, RefusesAGroupWithoutChangingIt)
{
    // good takes part in four refused groups, so a change left by one of them would show in the
    // TrackIDs at the end. With a null pointer just one builder remains, which is too few.
    Atom good(picture()), data(DataDefinitionULs::data()), twoTracks(audio());
    addSourceTrack(twoTracks.metadata, twoTracks.source, audio(), -1);
    auto const failureWith = [&](Atom* other) { return failureOf([&] { aggregate({&good, other}); }); };
    EXPECT_THAT(failureWith(nullptr), HasSubstr(L"Can only aggregate 2 or more OPAtomBuilder's."));
    EXPECT_THAT(failureWith(&good), HasSubstr(L"with itself"));
    EXPECT_THROW(aggregate({&good, &data}), Exceptions::OperationNotAllowed);
    EXPECT_THAT(failureWith(&twoTracks), HasSubstr(L"would have the TrackID 2"));
    EXPECT_THAT(trackIDs(good.package), ElementsAre(1, 0));
    EXPECT_THAT(trackIDs(good.source), ElementsAre(256, 257));
}

} // namespace
} // namespace Quorvel::Tests
