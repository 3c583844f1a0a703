/*
 * Checks the free functions that classify tracks, find descriptors and containers, compute
 * durations and timecodes, build tracks and clips, and query the preface. The fixture keeps one
 * source package in an otherwise empty header, and its helpers add tracks, timecode components and
 * descriptors to it. Most tests grow that package step by step and repeat a query after a step, so
 * the order of the statements matters. Missing data leads to null, -1, an undefined timecode or an
 * exception, depending on the function, and the tests fix which of these it is.
 */
#include "Sets.h"

#include <Quorvel/Metadata/Listeners/NullMetadataListener.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/PrefaceFunctions.h>
#include <Support/Failure.h>

#include <gmock/gmock.h>

#include <limits>

using namespace Quorvel;
using namespace Quorvel::Metadata;
using namespace Quorvel::Metadata::Structural;
using Tests::add;
using Tests::failureOf;
using Types::UniversalLabel;

namespace {

using Seconds = Templates::Rational<long long>;
// Used to reach the limits of 64-bit arithmetic in bounds and frame counts.
constexpr long long LARGEST = std::numeric_limits<long long>::max();

UniversalLabel const& PICTURE = DataDefinitionULs::picture();
UniversalLabel const& SOUND = DataDefinitionULs::audio();
UniversalLabel const& DATA = DataDefinitionULs::data();
UniversalLabel const& TIMECODE = DataDefinitionULs::timecode12MActive();

// The package starts without UID, descriptor and tracks, and there is no preface. Tests that need
// these add them.
class PackageFunctions : public testing::Test {
protected:
    /// Numbers the tracks from 1 on. The rate is stored as it is given.
    TimelineTrack& addTrack(
        UniversalLabel const& kind, Types::Rational const& rate, long long duration, long long origin = 0)
    {
        // The ID is computed before the call adds the track, so the first track gets 1. The rate
        // passed here is a placeholder that is replaced below, which lets tests store rates such
        // as 25/0 without depending on how the creating function treats them.
        auto* const track = createTimelineTrack(
            *metadata_, package_, kind, package_.tracksCount() + 1, 0, Types::Position(origin), {1, 1}, duration);
        track->editRate(&rate);
        return *track;
    }

    TimelineTrack& addTimecode(Types::Rational const& rate, long long start, bool dropFrame)
    {
        // A duration of -1 means that the length is unknown, so such a track has no bounds.
        TimelineTrack& track = addTrack(TIMECODE, rate, -1);
        auto& component = add<TimecodeComponent>(*metadata_);
        Types::Position const position(start);
        Types::Boolean const flag(dropFrame);
        component.startTimecode(&position);
        component.dropFrame(&flag);
        track.sequence()->addStructuralComponent(0, &component);
        return track;
    }

    /// Adds a descriptor of a track to the package's MultipleDescriptor; the track may be null. The container is named
    /// after the label.
    template <typename Descriptor>
    Descriptor& describe(Track const* track, UniversalLabel const& container)
    {
        // Gives null both for a package without a descriptor and for one with another kind of
        // descriptor. In the second case the new MultipleDescriptor takes the place of the old
        // descriptor.
        auto* multiple = dynamic_cast<MultipleDescriptor*>(package_.descriptor());
        if (!multiple) {
            multiple = &add<MultipleDescriptor>(*metadata_);
            package_.descriptor(multiple);
        }
        auto& descriptor = add<Descriptor>(*metadata_);
        descriptor.linkedTrack(track);
        descriptor.essenceContainer(&container);
        multiple->addSubDescriptor(multiple->subDescriptorsCount(), &descriptor);
        return descriptor;
    }

    std::unique_ptr<PartitionMetadata> metadata_ = Tests::newHeader();
    SourcePackage& package_ = add<SourcePackage>(*metadata_);
};

TEST_F(PackageFunctions, TellTracksApart)
{
    auto& picture = addTrack(PICTURE, {25, 1}, 0);
    auto& timecode = addTrack(DataDefinitionULs::timecode309M(), {25, 1}, 0);
    auto& other = addTrack(DataDefinitionULs::descriptiveMetadata(), {25, 1}, 0);
    auto& eventTrack = add<EventTrack>(*metadata_);
    // The event track borrows the sequence of the picture track. It counts as essence because of
    // the data definition found there, although it is no timeline track.
    eventTrack.sequence(picture.sequence());
    package_.addTrack(0, &eventTrack);

    EXPECT_TRUE(isEssenceTrack(&eventTrack));
    EXPECT_FALSE(isEssenceTrack(&timecode) || isEssenceTrack(&other) || isEssenceTrack(nullptr));
    EXPECT_TRUE(isTimeCodeTrack(&timecode));
    EXPECT_FALSE(isTimeCodeTrack(&picture) || isTimeCodeTrack(&other) || isTimeCodeTrack(nullptr));
    EXPECT_EQ(getTimecodeTrack(package_), &timecode);
    // The leading null shows that both functions append to the list and keep what is in it.
    std::list<TimelineTrack*> tracks{nullptr};
    getAllEssenceTracks(package_, tracks);
    getAllTimelineTracks(package_, tracks);
    // The first picture comes from the search for essence tracks, which leaves out the event track
    // because the list takes timeline tracks. The remaining three come from the second call, in
    // package order.
    EXPECT_THAT(tracks, testing::ElementsAre(nullptr, &picture, &picture, &timecode, &other));
}

TEST_F(PackageFunctions, FindTheDescriptorOfATrack)
{
    auto& track = addTrack(PICTURE, {25, 1}, 0);
    auto& file = add<CDCIEssenceDescriptor>(*metadata_);
    EXPECT_EQ(fileDescriptorForTrack(package_, 1), nullptr);
    package_.descriptor(&file);
    // No track has the ID 7, yet the descriptor is found, because IDs are not compared while the
    // package has a single track.
    EXPECT_EQ(fileDescriptorForTrack(package_, 7), &file) << "With one track, it does not matter which it is.";

    // This replaces the plain descriptor above with a MultipleDescriptor. With one track its first
    // entry is taken, even though it is not linked and the second one is.
    auto& unlinked = describe<CDCIEssenceDescriptor>(nullptr, PICTURE);
    auto& linked = describe<CDCIEssenceDescriptor>(&track, PICTURE);
    EXPECT_EQ(fileDescriptorForTrack(package_, 1), &unlinked);
    // From the second track on, the linked ID decides: 1 leads to the linked descriptor, and 2
    // leads nowhere.
    addTrack(SOUND, {25, 1}, 0);
    EXPECT_EQ(fileDescriptorForTrack(package_, 1), &linked);
    EXPECT_EQ(fileDescriptorForTrack(package_, 2), nullptr);
}

TEST_F(PackageFunctions, FindTheContainerOfATrack)
{
    auto& picture = addTrack(PICTURE, {25, 1}, 0);
    auto& sound = addTrack(SOUND, {25, 1}, 0);
    auto& data = addTrack(DATA, {25, 1}, 0);
    // The container labels differ from the kinds of the tracks on purpose, so a result shows which
    // descriptor it came from.
    describe<CDCIEssenceDescriptor>(&picture, TIMECODE);
    describe<WAVEAudioEssenceDescriptor>(nullptr, DATA);
    describe<ANCPacketsDescriptor>(nullptr, PICTURE);
    EXPECT_EQ(*essenceULOfTrack(package_, &picture), TIMECODE);
    EXPECT_EQ(*essenceULOfTrack(package_, &sound), DATA) << "That of the only sound descriptor.";
    EXPECT_EQ(essenceULOfTrack(package_, &data), nullptr);
    EXPECT_EQ(essenceULOfTrack(package_, nullptr), nullptr);
    // With two unlinked sound descriptors the choice is ambiguous, so the fallback for the sound
    // track gives null instead of the first one.
    describe<WAVEAudioEssenceDescriptor>(nullptr, DATA);
    EXPECT_EQ(essenceULOfTrack(package_, &sound), nullptr);
}

TEST_F(PackageFunctions, StandDescriptorsThatContainEachOther)
{
    auto& sound = addTrack(SOUND, {25, 1}, 0);
    addTrack(SOUND, {25, 1}, 0);
    auto& inner = describe<MultipleDescriptor>(nullptr, DATA);
    // The outer descriptor contains the inner one, which contains the outer one 40 times. A search
    // that did not remember where it has been would branch 40-fold on each round and not come to
    // an end.
    for (int i = 0; i < 40; ++i)
        inner.addSubDescriptor(0, dynamic_cast<MultipleDescriptor*>(package_.descriptor()));
    EXPECT_EQ(essenceULOfTrack(package_, &sound), nullptr);
    EXPECT_FALSE(isExternalEssence(*metadata_, package_));
}

TEST_F(PackageFunctions, TellWhereATrackBeginsAndEnds)
{
    // Origin and duration count edit units. The start is origin / rate and the end is (origin +
    // duration) / rate, so 10 and 100 at 25 per second give 10/25 = 2/5 and 110/25 = 22/5. Empty
    // bounds mean that the function returns false.
    struct {
        long long origin, duration;
        Types::Rational rate;
        std::optional<std::pair<Seconds, Seconds>> bounds;
    } const cases[] = {
        {10, 100, {25, 1}, {{{2, 5}, {22, 5}}}},
        {0, 1001, {30000, 1001}, {{{0}, {1002001, 30000}}}},
        {LARGEST, LARGEST, {2, 1}, {{{LARGEST, 2}, {LARGEST}}}},
        {0, -1, {25, 1}, {}},
        {0, 1, {25, 0}, {}},
        {0, 1, {0, 1}, {}},
        {0, LARGEST, {1, 1000}, {}},
    };
    for (auto const& [origin, duration, rate, bounds] : cases) {
        // The sevens are markers: after a failure both outputs must still hold them.
        Seconds start(7), end(7);
        EXPECT_EQ(trackBoundsInSeconds(&addTrack(PICTURE, rate, duration, origin), start, end), bounds.has_value());
        EXPECT_EQ(std::pair(start, end), bounds.value_or(std::pair<Seconds, Seconds>(7, 7)));
    }
}

TEST_F(PackageFunctions, TellHowLongAPackageLasts)
{
    EXPECT_EQ(packageDurationInSeconds(package_), Seconds(-1));
    EXPECT_FALSE(packageDurationAsTimeCode(package_).isDefined());
    // A timecode track of unknown length does not make up for missing essence, so the duration
    // stays -1.
    addTimecode({30000, 1001}, 0, true);
    EXPECT_EQ(packageDurationInSeconds(package_), Seconds(-1));
    // Both tracks end after 10 seconds: (25 + 225) / 25 and 480000 / 48000. The origin counts
    // towards the end.
    addTrack(PICTURE, {25, 1}, 225, 25);
    addTrack(SOUND, {48000, 1}, 480000);
    EXPECT_EQ(packageDurationInSeconds(package_), Seconds(10));
    auto const timecode = packageDurationAsTimeCode(package_);
    // Frame rate and drop-frame flag come from the timecode track. 10 seconds at 30000/1001 are
    // 299.7 frames, and the rate itself is rounded to 30.
    EXPECT_EQ(timecode.frameRate(), 30);
    EXPECT_EQ(timecode.toFrameCounter(), 300) << "299.7, rounded up";
    EXPECT_TRUE(timecode.dropFrame());

    // The duration in seconds still fits into 64 bits, but multiplied by about 30 frames a second
    // it does not.
    addTrack(PICTURE, {1, 1}, LARGEST);
    EXPECT_FALSE(packageDurationAsTimeCode(package_).isDefined()) << "Too many frames to count";
    // One essence track of unknown length makes the length of the whole package unknown, however
    // long the others are.
    addTrack(DATA, {25, 1}, -1);
    EXPECT_EQ(packageDurationInSeconds(package_), Seconds(-1));
}

TEST_F(PackageFunctions, TellWhereTheTimecodeStarts)
{
    EXPECT_FALSE(startTimecode(package_).isDefined());
    // 24 * 3600 frames at the rounded rate of 24 are 3600 seconds, hence one hour. Without drop
    // frame no numbers are skipped.
    auto& track = addTimecode({24000, 1001}, 24 * 3600, false);
    EXPECT_EQ(startTimecode(package_).toString(false, false), L"01:00:00:00");
    EXPECT_EQ(startTimecode(package_).frameRate(), 24);

    // None of these rates gives a usable number of frames per second: they are too high, negative,
    // or have a zero in the denominator or numerator. The result is an undefined timecode, not an
    // exception.
    for (Types::Rational const& rate : {Types::Rational(256, 1), {48000, 1}, {-25, 1}, {25, 0}, {0, 1}}) {
        track.editRate(&rate);
        EXPECT_FALSE(startTimecode(package_).isDefined()) << rate.numerator();
    }
    Types::Rational const rate(25, 1);
    track.editRate(&rate);
    auto* const component = dynamic_cast<TimecodeComponent*>(track.sequence()->structuralComponent(0));
    // The smallest possible start is an edge case for negating or dividing it. A defined timecode
    // must still come out.
    Types::Position const first(std::numeric_limits<long long>::min());
    component->startTimecode(&first);
    EXPECT_TRUE(startTimecode(package_).isDefined());
}

TEST_F(PackageFunctions, FailForTimecodeTracksWithoutDropFrame)
{
    auto& track = addTrack(TIMECODE, {25, 1}, -1);
    // Runs the query anew at each use. The statements between the uses repair or break the track,
    // so that a different check is the first to fail.
    auto const failure = [&] { return failureOf([&] { isDropFrame(&track); }); };
    EXPECT_EQ(failure(), L"InvalidFormat: count != 0: Timecode track has no timecode components");
    auto& component = add<TimecodeComponent>(*metadata_);
    track.sequence()->addStructuralComponent(0, &component);
    EXPECT_EQ(failure(), L"InvalidFormat: b != 0: Timecode component does not have the 'dropFrame' element");
    Types::Position const start(0);
    component.startTimecode(&start);
    // With a start in place, the missing flag is what stops startTimecode too, and it passes on
    // the same failure as isDropFrame.
    EXPECT_EQ(failureOf([&] { startTimecode(package_); }), failure());

    // The filler goes in front of the timecode component. Just the first component is looked at,
    // so the valid type behind it does not help. startTimecode answers with an undefined timecode
    // here, where isDropFrame throws.
    track.sequence()->addStructuralComponent(0, &add<Filler>(*metadata_));
    EXPECT_EQ(failure(), L"InvalidFormat: tc != 0: Timecode component has invalid type");
    EXPECT_FALSE(startTimecode(package_).isDefined());
    // Removes the filler but not the reference to it. The sequence still counts two components
    // while the first resolves to null, which is a different check from the empty sequence above,
    // though the message ends alike.
    metadata_->removeMetadataSet(*track.sequence()->structuralComponent(0)->instanceUID());
    EXPECT_EQ(failure(), L"InvalidFormat: component != 0: Timecode track has no timecode components");
    track.sequence(nullptr);
    EXPECT_EQ(failure(), L"InvalidFormat: seq != 0: Timecode track has no sequence");
    // A null track is reported in the same way as a track without a sequence.
    EXPECT_EQ(failureOf([] { isDropFrame(nullptr); }), failure());
}

TEST_F(PackageFunctions, AddTracksAndClips)
{
    addTrack(PICTURE, {25, 1}, 0);
    // The arguments all differ, so values that were mixed up would show in the checks below.
    auto* const track = createTimelineTrack(*metadata_, package_, SOUND, 5, 6, Types::Position(7), {30000, 1001}, 8);
    ASSERT_EQ(package_.track(1), track);
    EXPECT_EQ(track->trackID()->value(), 5u);
    EXPECT_EQ(track->trackNumber()->value(), 6u);
    EXPECT_EQ(track->origin()->value(), 7);
    EXPECT_EQ(track->editRate()->value(), Templates::Rational<int>(30000, 1001));
    EXPECT_EQ(*track->sequence()->dataDefinition(), SOUND);
    EXPECT_EQ(track->sequence()->duration()->value(), 8);

    // Fills index 0, so that the next clip shows that clips are appended at the end.
    addSourceClip(*metadata_, track->sequence(), SOUND, 1, 2);
    auto* const clip = addSourceClip(*metadata_, track->sequence(), SOUND, 9, 10);
    EXPECT_EQ(track->sequence()->structuralComponent(1), clip);
    EXPECT_EQ(*clip->dataDefinition(), SOUND);
    EXPECT_EQ(clip->startPosition()->value(), 9);
    EXPECT_EQ(clip->duration()->value(), 10);
    // The new clip has no source yet, but its mandatory references are already present: the track
    // ID is 0 and the package UID exists.
    EXPECT_EQ(clip->sourceTrack()->value(), 0u);
    EXPECT_TRUE(clip->sourcePackageUID());
}

/// Keeps lists from growing.
template <typename Failure>
class Refusal final : public Listeners::NullMetadataListener {
public:
    // Called when a collection in a set is about to gain an element, hence after the new sets have
    // been created. Throwing here interrupts the work halfway. The template parameter picks the
    // exception, because the tested functions treat a refused change differently from other
    // failures.
    void updatedElementCollection(MetadataSet&, MetaMetadata::MetaElement const*, Element&, Types::Collection const&,
        unsigned int, Types::BaseType const*) override
    {
        throw Failure("Refused", "", 0);
    }
};

/// Makes every new set a filler.
class Replacement final : public Listeners::NullMetadataListener {
public:
    // The key is passed by reference, so the set is created with the filler's key instead of the
    // requested one.
    void metadataSetKey(KLV::Key& key) override { key = StructuralMetadataKeys::fillerObject(); }
};

TEST_F(PackageFunctions, LeaveNothingBehindWhenTheyFail)
{
    auto& sequence = add<Sequence>(*metadata_);
    // The baseline is taken after the sequence was added. After each failure the number of sets
    // must be back at this value, or a half-built track has stayed behind.
    std::uint32_t const size = metadata_->size();
    auto const addTrack = [&] {
        return createTimelineTrack(*metadata_, package_, SOUND, 1, 0, Types::Position(0), {25, 1}, 0);
    };
    // Kept in a variable because the same listener has to be removed again. An InvalidChange is
    // swallowed and becomes a null result.
    Templates::SharedPtr<PartitionMetadataListener> const change(new Refusal<Exceptions::InvalidChange>);
    metadata_->addMetadataListener(change, false);
    EXPECT_EQ(addTrack(), nullptr);
    EXPECT_EQ(metadata_->size(), size);
    metadata_->removeMetadataListener(change);

    // Any exception but InvalidChange is not turned into null: this one reaches the caller, after
    // the new sets have been taken back.
    metadata_->addMetadataListener(
        Templates::SharedPtr<PartitionMetadataListener>(new Refusal<Exceptions::OperationNotAllowed>), false);
    EXPECT_EQ(failureOf(addTrack), L"OperationNotAllowed: Refused");
    EXPECT_EQ(failureOf([&] { addSourceClip(*metadata_, &sequence, SOUND, 0, 0); }), L"OperationNotAllowed: Refused");
    EXPECT_EQ(metadata_->size(), size);

    // The refusing listener stays registered. Its message no longer appears because the wrong
    // class is noticed before a collection grows.
    metadata_->addMetadataListener(Templates::SharedPtr<PartitionMetadataListener>(new Replacement), false);
    EXPECT_EQ(failureOf(addTrack), L"InvalidMetadataSet: The key does not stand for a set of this class.");
    EXPECT_EQ(metadata_->size(), size);
}

TEST_F(PackageFunctions, TellEssenceInOtherFilesApart)
{
    EXPECT_FALSE(isExternalEssence(*metadata_, package_)) << "Needs no preface.";
    auto& descriptor = describe<CDCIEssenceDescriptor>(nullptr, PICTURE);
    // A locator on the MultipleDescriptor itself does not count. Only the one added to the
    // descriptor inside it below makes the function go on and look for the preface.
    package_.descriptor()->addLocator(0, &add<NetworkLocator>(*metadata_));
    EXPECT_FALSE(isExternalEssence(*metadata_, package_));
    descriptor.addLocator(0, &add<NetworkLocator>(*metadata_));
    // Evaluated again after each step. The messages follow the order of the lookups: preface,
    // content storage, package UID.
    auto const failure = [&] { return failureOf([&] { isExternalEssence(*metadata_, package_); }); };
    EXPECT_EQ(failure(), L"NotFound: Didn't find MetadataSet with specified key.");
    auto& preface = add<Preface>(*metadata_);
    EXPECT_EQ(failure(), L"InvalidFormat: contentStorage != 0: Preface has no ContentStorage");
    auto& storage = add<ContentStorage>(*metadata_);
    preface.contentStorage(&storage);
    EXPECT_EQ(failure(), L"InvalidFormat: package.packageUID () != 0: Package has no packageUID");
    std::uint8_t const bytes[32] = {1};
    Types::UMID32 const packageUID(bytes);
    package_.packageUID(&packageUID);
    // The storage has no EssenceContainerData for this package, so its essence must lie elsewhere.
    EXPECT_TRUE(isExternalEssence(*metadata_, package_));

    // The package has external essence, but the storage does not list it yet, and this function
    // goes through the listed packages.
    EXPECT_FALSE(hasExternalEssence(*metadata_));
    storage.appendPackage(&package_);
    auto& data = add<EssenceContainerData>(*metadata_);
    data.linkedPackage(&package_);
    EXPECT_TRUE(hasExternalEssence(*metadata_));
    // Container data alone does not make the essence internal, as the check above shows. It takes
    // a body stream ID other than zero, here 1.
    Types::UInt32 const bodySID(1);
    data.bodySID(&bodySID);
    EXPECT_FALSE(hasExternalEssence(*metadata_));
}

TEST_F(PackageFunctions, LookForLocatorsOnlyOnceInEachDescriptor)
{
    auto& storage = add<ContentStorage>(*metadata_);
    add<Preface>(*metadata_).contentStorage(&storage);
    auto const& descriptor = describe<CDCIEssenceDescriptor>(nullptr, PICTURE);
    auto& multiple = dynamic_cast<MultipleDescriptor&>(*package_.descriptor());
    // Without memory of visited sets the search would take 130,000 * 130,000 steps, about 17
    // billion. No descriptor has a locator, so it cannot stop early.
    for (unsigned int i = 0; i < 130'000; ++i) { // Quadratic code would exceed the time limit of the test program.
        storage.appendPackage(&package_);
        multiple.addSubDescriptor(i, &descriptor);
    }
    EXPECT_FALSE(hasExternalEssence(*metadata_));
}

TEST(PrefaceFunctions, TellWhatKindOfFileItIs)
{
    auto const metadata = Tests::newHeader();
    EXPECT_EQ(failureOf([&] { findPreface(*metadata); }), L"NotFound: Didn't find MetadataSet with specified key.");
    auto& preface = add<Preface>(*metadata);
    // A second preface shows that the first one is taken.
    add<Preface>(*metadata);
    EXPECT_EQ(findPreface(*metadata), &preface);
    EXPECT_EQ(operationalPattern(*metadata), nullptr);
    // A missing list is reported as an empty collection with elements of 16 bytes, the size of a
    // label, and not as null as with the operational pattern.
    EXPECT_EQ(essenceContainers(*metadata)->size(), 0u);
    EXPECT_EQ(essenceContainers(*metadata)->elementSize(), 16u);
    preface.operationalPattern(&PICTURE);
    preface.appendEssenceContainer(SOUND);
    EXPECT_EQ(*operationalPattern(*metadata), PICTURE);
    EXPECT_EQ(dynamic_cast<UniversalLabel const&>(essenceContainers(*metadata)->at(0)), SOUND);
}

TEST(PrefaceFunctions, DoNotTakeAnotherSetForThePreface)
{
    auto const metadata = Tests::newHeader();
    // Has the key of a preface but is a plain MetadataSet, so a cast to Preface fails.
    auto set = std::make_unique<MetadataSet>(StructuralMetadataKeys::preface(), nullptr, metadata.get());
    // Taken before the call because the order in which arguments are evaluated is not fixed:
    // dereferencing the pointer next to the move could find it empty.
    MetadataSet const& source = *set;
    metadata->metadataSetCloned(source, std::move(set), false);
    // A set of the wrong class gives null here, whereas a missing set throws. operationalPattern
    // reports both in the same way.
    EXPECT_EQ(findPreface(*metadata), nullptr);
    EXPECT_EQ(
        failureOf([&] { operationalPattern(*metadata); }), L"NotFound: Didn't find MetadataSet with specified key.");
}

} // namespace
