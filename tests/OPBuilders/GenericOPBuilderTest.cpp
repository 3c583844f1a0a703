/*
 * Drives GenericOPBuilder through whole header structures and checks what update() works out from
 * them: durations, the pattern label and the list of essence containers. Tests add source tracks
 * to a File, let material tracks play them through clips, call update() and read the metadata
 * back. A duration counts in units of its own track, and -1 stands for one not known yet. Several
 * tests change the structure and call update() again on the same File.
 */
#include "Fixtures.h"

#include <Quorvel/Metadata/Structural/Wrappings.h>
#include <Quorvel/OPBuilders/GenericOPBuilder.h>
#include <Quorvel/Version.h>

namespace Quorvel::Tests {
namespace {

using DataDefinitionULs::audio;
using DataDefinitionULs::picture;
using OPBuilders::GenericOPBuilder;
using testing::ElementsAre;
using testing::HasSubstr;

/// A builder with one material package and one source package, both without essence tracks.
struct File {
    explicit File(Types::ProductVersion const* version = nullptr, bool external = false, bool nonStream = false)
        : builder(standardDictionary(), L"Host", L"Test", L"1.0", PRODUCT_UID, version, nullptr, external, nonStream,
              {1, 3})
    {
    }

    TimelineTrack& addTrack(Types::UniversalLabel const& kind, long long duration, Rate rate = 25, long long origin = 0)
    {
        return addSourceTrack(metadata, source, kind, duration, rate, origin);
    }
    long long timecodeDuration() const { return durationOf(*getTimecodeTrack(*material.materialPackage())); }
    std::vector<int> updatedPattern()
    {
        builder.update();
        return patternBytes(metadata);
    }
    std::vector<Types::UniversalLabel> updatedContainers()
    {
        builder.update();
        std::vector<Types::UniversalLabel> labels;
        for (unsigned int i = 0; i < preface.essenceContainersCount(); ++i)
            labels.push_back(*preface.essenceContainer(i));
        return labels;
    }

    // Declaration order is initialisation order: metadata comes from the builder, preface is
    // looked up in metadata, and the packages need what stands above them. Moving the builder down
    // would make the others use it before it exists.
    GenericOPBuilder builder;
    PartitionMetadata& metadata = *builder.metadata();
    Preface& preface = *findPreface(metadata);
    OPBuilders::MaterialPackageProxy& material = *builder.createMaterialPackage(TEN_O_CLOCK, 25, 0, 0);
    SourcePackage& source = addSourcePackage(metadata);
};

TEST(GenericOPBuilder, IdentifiesTheHostAndTheLibrary)
{
    File plain;
    Identification const& identification = *plain.preface.identification(0);
    EXPECT_EQ(*plain.preface.version(), Types::VersionType(1, 3));
    EXPECT_EQ(*plain.preface.lastModifiedDate(), *identification.modifiedDate());
    EXPECT_EQ(plain.material.materialPackage()->generation(), &identification);
    EXPECT_EQ(identification.toolkitVersion(), nullptr);

    Types::ProductVersion const zeros(0, 0, 0, 0, {});
    Types::ProductVersion const own(0, 0, 0, 7, {});
    // The temporary File lives until the end of the full expression, so its version can still be
    // compared.
    EXPECT_EQ(*File(&zeros).preface.identification(0)->toolkitVersion(), zeros);
    EXPECT_EQ(File(&own).preface.identification(0)->toolkitVersion()->build(), Version::build());
}

TEST(GenericOPBuilder, PlaysTheEssenceTracksOfAPackage)
{
    File file;
    file.addTrack(picture(), 250);
    file.addTrack(DataDefinitionULs::timecode12MInactive(), 250);
    file.addTrack(audio(), 480'480, 48'000);
    auto const tracks = file.material.addPackage(0, file.source);
    file.builder.update();

    MaterialPackage const& package = *file.material.materialPackage();
    // The source timecode track gets no counterpart: the package holds picture, sound and its own
    // timecode track.
    EXPECT_THAT(trackIDs(package), ElementsAre(1, 2, 0));
    EXPECT_EQ(startTimecode(package), TEN_O_CLOCK);
    TimelineTrack const& sound = *tracks.back()->track();
    EXPECT_EQ(*sound.trackName(), Types::UTF16String(L"Track 2"));
    EXPECT_EQ(sound.editRate()->value(), Rate(48'000));
    EXPECT_EQ(*sound.sequence()->dataDefinition(), audio());
    EXPECT_EQ(clipOf(sound).sourcePackage(), &file.source);
    EXPECT_EQ(clipOf(sound).sourceTrack()->value(), 258u);
    EXPECT_EQ(durationOf(sound), 480'480);
    // The sound lasts 480,480 / 48,000 = 10.01 seconds, or 250.25 units at 25, which rounds up to
    // 251 and outlasts the picture's 250.
    EXPECT_EQ(file.timecodeDuration(), 251);
}

TEST(GenericOPBuilder, ClipsFollowTheLengthOfTheirSource)
{
    // before is the result while the source still has provisionalSource, after the one once it has
    // 250 units. A clip is cut to what lies behind its start: 100 + 200 passes 250, so 150 remain,
    // and a start of 300 leaves 0. A request of -1 takes the rest, here 250 - 50 = 200.
    struct Case {
        char const* name;
        long long start, requested, provisionalSource, before, after;
    };
    for (Case const& c : {
             Case{"a part", 50, 100, -1, 100, 100},
             Case{"a part that runs past the end", 100, 200, -1, 200, 150},
             Case{"a part behind the end", 300, 10, -1, 10, 0},
             Case{"a part of a source that is empty at first", 50, 100, 0, 0, 100},
             Case{"the rest", 50, -1, -1, -1, 200},
             Case{"the whole", 0, -1, -1, -1, 250},
             Case{"the whole of a source that is empty at first", 0, 0, 0, 0, 250},
         }) {
        SCOPED_TRACE(c.name);
        File file;
        TimelineTrack const& source = file.addTrack(picture(), c.provisionalSource);
        OPBuilders::TrackProxy& proxy = *file.material.addTrack(0, nullptr);
        proxy.addClip(file.source, source, c.start, c.requested);
        file.builder.update();
        EXPECT_EQ(clipOf(*proxy.track()).duration()->value(), c.before);
        EXPECT_EQ(file.timecodeDuration(), c.before);

        // The second update() must work from the request and not from its first result: a clip cut
        // to 0 by an empty source grows to its 100 units.
        setDuration(source, 250);
        file.builder.update();
        EXPECT_EQ(clipOf(*proxy.track()).startPosition()->value(), c.start);
        EXPECT_EQ(clipOf(*proxy.track()).duration()->value(), c.after);
        EXPECT_EQ(durationOf(*proxy.track()), c.after);
        EXPECT_EQ(file.timecodeDuration(), c.after);
    }
}

TEST(GenericOPBuilder, ConvertsDurationsToTheMaterialRate)
{
    // expected is the duration times materialRate over sourceRate. 2001 units at 5000 make 10.005
    // at 25 and count as 10, while 2004 make 10.02 and round up to 11, so a tiny excess is
    // dropped. The origin is subtracted first: (250 - 12) * 50 / 25 = 476.
    struct Case {
        char const* name;
        long long duration;
        Rate sourceRate;
        long long origin;
        Rate materialRate;
        long long expected;
    };
    for (Case const& c : {
             Case{"the same rate", 1001, {30'000, 1001}, 0, {30'000, 1001}, 1001},
             Case{"10.005 units", 2001, 5000, 0, 25, 10},
             Case{"10.02 units", 2004, 5000, 0, 25, 11},
             Case{"precharge", 250, 25, 12, 50, 476},
         }) {
        File file;
        OPBuilders::TrackProxy& proxy = *file.material.addTrack(0, &c.materialRate);
        proxy.addClip(file.source, file.addTrack(audio(), c.duration, c.sourceRate, c.origin));
        file.builder.update();
        EXPECT_EQ(durationOf(*proxy.track()), c.expected) << c.name;
    }
}

TEST(GenericOPBuilder, TellsAPartFromTheWholeAtAnyRate)
{
    // requested counts in units of the material track. The source's 100 units at 25 make 200 at
    // 50, so a request of 100 is a part and gives the first byte 3, while 200 and -1 cover the
    // whole and give 1.
    struct Case {
        long long requested, expected;
        int itemComplexity;
    };
    for (Case const& c : {Case{100, 100, 3}, Case{200, 200, 1}, Case{-1, 200, 1}}) {
        File file;
        Rate const materialRate = 50;
        OPBuilders::TrackProxy& proxy = *file.material.addTrack(0, &materialRate);
        proxy.addClip(file.source, file.addTrack(audio(), 100, 25), 0, c.requested);
        EXPECT_THAT(file.updatedPattern(), ElementsAre(c.itemComplexity, 1, 0x01)) << c.requested;
        EXPECT_EQ(durationOf(*proxy.track()), c.expected) << c.requested;
    }
}

TEST(GenericOPBuilder, TheTimecodeSpansAllTracks)
{
    File file;
    file.material.addTrack(0, nullptr)->addClip(file.source, file.addTrack(picture(), 250));
    file.material.addTrack(48'000, nullptr)->addClip(file.source, file.addTrack(audio(), 480'000, 48'000));
    file.builder.update();
    // Ten seconds of sound are 250 units, and the 48,000 passed to addTrack count as one more
    // second: 250 + 25 = 275.
    EXPECT_EQ(file.timecodeDuration(), 275);

    // A track without a clip has no known length, which makes the whole span unknown.
    file.material.addTrack(0, nullptr);
    file.builder.update();
    EXPECT_EQ(file.timecodeDuration(), -1);
}

// The first byte tells how clips play their source: 1 for a single whole clip, 2 for whole clips
// in a row, 3 as soon as one is a part. The second becomes 2 when a second source package is
// played and 3 with a second material package.
TEST(GenericOPBuilder, TheLabelFollowsTheStructure)
{
    File file;
    TimelineTrack const& source = file.addTrack(picture(), 250);
    OPBuilders::TrackProxy& track = *file.material.addTrack(0, nullptr);
    track.addClip(file.source, source, 0, 250);
    EXPECT_THAT(file.updatedPattern(), ElementsAre(1, 1, 0x01));
    track.addClip(file.source, source);
    EXPECT_THAT(file.updatedPattern(), ElementsAre(2, 1, 0x01));
    track.addClip(file.source, source, 0, 249);
    EXPECT_THAT(file.updatedPattern(), ElementsAre(3, 1, 0x01));
    EXPECT_EQ(durationOf(*track.track()), 749);

    SourcePackage& second = addSourcePackage(file.metadata);
    addSourceTrack(file.metadata, second, audio(), 250);
    file.material.addPackage(0, second);
    EXPECT_THAT(file.updatedPattern(), ElementsAre(3, 2, 0x01));
    // A second essence track in one source package adds 0x08 to the last byte; two packages with
    // one track apiece did not.
    file.addTrack(audio(), 250);
    EXPECT_THAT(file.updatedPattern(), ElementsAre(3, 2, 0x09));
    file.builder.createMaterialPackage(TEN_O_CLOCK, 25, 0, 0);
    EXPECT_THAT(file.updatedPattern(), ElementsAre(3, 3, 0x09));

    File qualified(nullptr, true, true);
    // Read without update(), because the constructor already writes a label. Both flags give 0x07;
    // without external essence 0x02 drops out and 0x05 remains.
    EXPECT_THAT(patternBytes(qualified.metadata), ElementsAre(1, 1, 0x07));
    qualified.builder.externalEssence(false);
    EXPECT_THAT(qualified.updatedPattern(), ElementsAre(1, 1, 0x05));
}

TEST(GenericOPBuilder, ListsEachEssenceContainerOnce)
{
    File file;
    auto const& multipleLabel = Wrappings::multipleWrapping();
    auto& multiple =
        dynamic_cast<MultipleDescriptor&>(newDescriptor(file.metadata, multipleLabel, Keys::multipleDescriptor()));
    multiple.addSubDescriptor(0, &newDescriptor(file.metadata, MPEG_CONTAINER()));
    multiple.addSubDescriptor(1, &newDescriptor(file.metadata, WAVE_CONTAINER()));
    file.source.descriptor(&multiple);
    addSourcePackage(file.metadata).descriptor(&newDescriptor(file.metadata, WAVE_CONTAINER()));

    // Two descriptors in different packages use WAVE_CONTAINER, yet it appears once, and the order
    // is not that in which the descriptors were added.
    EXPECT_THAT(file.updatedContainers(), ElementsAre(WAVE_CONTAINER(), MPEG_CONTAINER(), multipleLabel));
    file.builder.suppressMultipleWrappingsUL(true);
    EXPECT_THAT(file.updatedContainers(), ElementsAre(WAVE_CONTAINER(), MPEG_CONTAINER()));
    file.builder.externalEssence(true);
    EXPECT_THAT(file.updatedContainers(), ElementsAre());
}

TEST(GenericOPBuilder, AFileWithExternalEssenceCanBeClosed)
{
    File file(nullptr, true);
    file.builder.update();
    std::vector<Metadata::Element*> open;
    file.preface.openElements(open);
    EXPECT_THAT(open, ElementsAre());
}

TEST(GenericOPBuilder, RefusesWhatAClipCannotPlay)
{
    File file;
    OPBuilders::TrackProxy& proxy = *file.material.addTrack(0, nullptr);
    TimelineTrack const& source = file.addTrack(picture(), 250);
    // The first clip settles that this track holds picture, which is why the sound track is
    // refused below.
    proxy.addClip(file.source, source);
    auto const failureOfClip = [&](Track const& track) {
        return failureOf([&] { proxy.addClip(file.source, track); });
    };
    EXPECT_THAT(failureOfClip(file.addTrack(audio(), 250)), HasSubstr(L"different Data Definitions"));
    EXPECT_THAT(failureOfClip(create<Track>(file.metadata, Keys::staticTrack())), HasSubstr(L"Only Timeline Tracks"));
    EXPECT_THAT(failureOfClip(create<Track>(file.metadata, Keys::timelineTrack())), HasSubstr(L"no Edit Rate"));
    EXPECT_EQ(proxy.track()->sequence()->structuralComponentsCount(), 1u);

    // The Filler joins the source after its clip was accepted, so the refusal comes from update()
    // instead of addClip().
    source.sequence()->addStructuralComponent(1, &create<Filler>(file.metadata, Keys::fillerObject()));
    EXPECT_THAT(failureOf([&] { file.builder.update(); }), HasSubstr(L"that is not a Source Clip."));
}

} // namespace
} // namespace Quorvel::Tests
