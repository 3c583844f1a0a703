/*
 * Feeds scripted essence to the multiplexer and compares the container that comes out. A test adds
 * elements and options to a mux and commits it, and Written reads the resulting source and offers
 * its packets, tracks, durations and timecodes. The unit sizes are chosen so that a packet's
 * length tells which units are in it. Unless a test gives another rate, a package lasts 1/25 s, or
 * 40 ms.
 */
#include "Written.h"

#include "Support/Slices.h"

#include <Quorvel/ConfigurationSingleton.h>
#include <Quorvel/GenericContainer/Wave/WaveEssenceAnalyzer.h>
#include <Quorvel/MXFIO/EssenceUtils.h>
#include <Quorvel/Metadata/Structural/MultipleDescriptor.h>
#include <Quorvel/Metadata/Structural/TimelineTrack.h>

#include <set>

namespace Quorvel::GenericContainer {
namespace {

using Multiplexer::Mux;

constexpr std::uint8_t PICTURE = 0x15;
constexpr std::uint8_t SOUND = 0x16;

// Keeps the order of writing, so one comparison covers order and numbering. From the top byte
// down, a number has the item type, the count of elements in the item, the element type and the
// element number: 0x16020509 is sound element 9 of two.
std::vector<std::uint32_t> trackNumbers(Written const& written)
{
    std::vector<std::uint32_t> numbers;
    for (auto const& packet : written.packets)
        numbers.push_back(MXFIO::key2TrackNumber(packet.key));
    return numbers;
}

// The elements are added as data, sound, picture, data, sound. The fixed order puts the picture
// first and the data last. The input order ranks an item by its first element, so the second data
// element still moves up beside the first.
TEST(Mux, OrdersAndNumbersTheElements)
{
    auto const write = [](bool inputOrder) {
        TestMux mux;
        mux.useAnalyzerInputOrderToSortContainer(inputOrder);
        mux.add({.kind = Kind::Data, .unitCount = 1, .elementType = 0x02}); // This is ANC data.
        mux.add({.kind = Kind::Sound, .unitCount = 1});
        mux.add({.kind = Kind::Picture, .unitCount = 1});
        mux.add({.kind = Kind::Data, .unitCount = 1});
        mux.addAnalyzer(scripted({.kind = Kind::Sound, .unitCount = 1}), false, 0, 9, false);
        return Written(mux.commit());
    };
    Written const fixed = write(false);
    EXPECT_THAT(trackNumbers(fixed), ElementsAre(0x15010500, 0x16020500, 0x16020509, 0x17020201, 0x17020503));
    EXPECT_THAT(trackNumbers(write(true)), ElementsAre(0x17020201, 0x17020503, 0x16020500, 0x16020509, 0x15010500));

    // The track IDs follow the order of addition.
    EXPECT_EQ(fixed.track(4).trackNumber()->value(), 0x15010500U);
    auto const& multiple =
        dynamic_cast<Metadata::Structural::MultipleDescriptor&>(*fixed.source->sourcePackage()->descriptor());
    EXPECT_EQ(multiple.subDescriptorsCount(), 5U);
    EXPECT_EQ(multiple.containerDuration()->value(), 1);
    EXPECT_EQ((*fixed.source->sourcePackage()->packageUID())[10], 0x0D); // The material is mixed.
}

TEST(Mux, ChoosesElementNumbersThatAreFree)
{
    constexpr int AUTOMATIC = 128;
    TestMux mux;
    for (int const number : {1, AUTOMATIC, 3, AUTOMATIC, AUTOMATIC})
        mux.addAnalyzer(scripted({.kind = Kind::Sound, .unitCount = 1}), false, 0, number, false);
    // The keys of these two differ in their type.
    mux.addAnalyzer(scripted({.unitCount = 1, .elementType = 0x05}), false, 0, 1, false);
    mux.addAnalyzer(scripted({.unitCount = 1, .elementType = 0x06}), false, 0, 1, false);
    EXPECT_THAT(trackNumbers(Written(mux.commit())),
        ElementsAre(0x15020501, 0x15020601, 0x16050501, 0x16050502, 0x16050503, 0x16050504, 0x16050505));
}

TEST(Mux, RefusesWhatItCannotWrite)
{
    using Setup = void (*)(TestMux&);
    // Each row has a label, the expected exception and the setup that provokes it. Key and length
    // take 20 bytes in front of an element, so a picture of 1000 bytes fills a limit of 1020
    // exactly and leaves no room for the fill packet.
    std::tuple<char const*, wchar_t const*, Setup> const cases[] = {
        {"two system items", L"AlreadySet", [](TestMux& mux) { mux.addSystemItem(), mux.addSystemItem(); }},
        {"an element number that is taken", L"AlreadySet",
            [](TestMux& mux) {
                for (int i = 0; i < 2; ++i)
                    mux.addAnalyzer(scripted({.kind = Kind::Sound}), false, 0, 1, false);
            }},
        {"no analyzer", L"Assertion", [](TestMux& mux) { mux.addAnalyzer(nullptr, false, 0, false); }},
        {"129 pictures", L"IndexOutOfBounds",
            [](TestMux& mux) {
                for (int i = 0; i < 129; ++i)
                    mux.add({});
            }},
        {"two VBI elements", L"InvalidFormat",
            [](TestMux& mux) {
                for (int i = 0; i < 2; ++i)
                    mux.add({.kind = Kind::Data, .elementType = 1});
            }},
        {"an offset of 1.5 units", L"OperationNotAllowed",
            [](TestMux& mux) {
                mux.addAnalyzer(scripted({}), false, {3, 50}, true);
            }},
        {"two reordered elements", L"InvalidFormat",
            [](TestMux& mux) { mux.add({.pictures = "IP"}), mux.add({.pictures = "IP"}); }},
        {"reordering at another rate", L"InvalidFormat", [](TestMux& mux) { mux.add({.rate = 50, .pictures = "IP"}); }},
        {"a second commit", L"InvalidState", [](TestMux& mux) { mux.commit(); }},
        {"a unit above its constant size", L"InvalidLength",
            [](TestMux& mux) {
                mux.add({.sizes = {100, 101}, .constant = true});
            }},
        {"a size for one sound frame where some packages have two", L"InvalidLength",
            [](TestMux& mux) {
                // The units last 24 ms. The first package takes one, because the second unit ends
                // at 48 ms, and the next package takes two. A constant size for one unit therefore
                // cannot hold.
                mux.add({.kind = Kind::Sound, .unitCount = 9, .constant = true, .durations = {{24, 1000}}});
            }},
        {"a gap too small for fill", L"InvalidLength",
            [](TestMux& mux) {
                // The second unit leaves 19 bytes, one less than an empty fill packet with its
                // 16-byte key and 4-byte length.
                mux.add({.sizes = {100, 81}, .constant = true});
            }},
        {"a package that fills its limit", L"InvalidLength",
            [](TestMux& mux) { mux.add({}), mux.paddToEditUnit(1020); }},
        {"a system item above its limit", L"InvalidFormat",
            [](TestMux& mux) { mux.addSystemItem(), mux.paddToItem(96, 0, 0, 0, 0); }},
        {"an endless unit", L"InvalidValue",
            [](TestMux& mux) {
                mux.add({.durations = {{1, 0}}});
            }},
    };
    // One guard covers the setup, the commit and the reading, so the exception may come from any
    // of them. In the row about a second commit, the setup makes the first one.
    for (auto const& [what, exception, setup] : cases) {
        TestMux mux;
        EXPECT_EQ(exceptionOf([&, setup = setup] { setup(mux), Written(mux.commit()); }), exception) << what;
    }

    EXPECT_EQ(exceptionOf([] { TestMux(0); }), L"InvalidValue");
    Mux withoutStep(Tests::newHeaderMetadata(), LABEL(), 25, nullptr, 0, 1, 2, 0);
    withoutStep.addAnalyzer(scripted({}), false, 0, false);
    EXPECT_FALSE(withoutStep.nextBaseTrackID(2));
    EXPECT_EQ(exceptionOf([&] { withoutStep.addAnalyzer(scripted({}), false, 0, false); }), L"InvalidValue");
}

// Adding the analyzer succeeds, and the bad format shows up in commit. The message counts from 0
// within a kind, so the second sound element is number 1.
TEST(Mux, NamesTheElementThatItCannotRead)
{
    TestMux mux;
    mux.add({});
    mux.add({.kind = Kind::Sound});
    mux.addAnalyzer(SharedPtr<EssenceAnalyzer>(new Wave::WaveEssenceAnalyzer(Tests::inPieces("This is no WAVE file."))),
        false, 0, false);
    EXPECT_EQ(Tests::failureOf([&] { mux.commit(); }),
        L"InvalidFormat: isValid: The essence format is invalid (sound element 1)");
}

TEST(Mux, PutsEachUnitIntoThePackageOfItsTime)
{
    struct Case {
        char const* what;
        Script sound;
        Rational<long long> offset;
        std::vector<std::uint64_t> lengths;
    };
    // The lengths follow one rule. The first package takes the first unit even if that starts
    // late. A later package takes a unit that begins no later than the package itself, or one that
    // ends within it. Of the 24 ms units, the second runs from 24 to 48 ms and waits for the
    // package at 40 ms, which also takes the one ending at 72 ms: 10, 20, 20. The second 60 ms
    // unit ends at 120 ms and so skips the package at 40 ms. The tolerance case is 0.4 ms late, a
    // hundredth of a package.
    Case const cases[] = {
        {"two units in a package", {.unitCount = 4, .rate = 50}, 0, {20, 20}},
        {"1152 samples at 48 kHz", {.unitCount = 5, .rate = {125, 3}}, 0, {10, 20, 20}},
        {"units of one and a half packages", {.unitCount = 2, .durations = {{3, 50}}}, 0, {10, 0, 10}},
        {"a start just within the tolerance", {.unitCount = 2}, {1, 2500}, {10, 10}},
        {"a start half a package late", {.unitCount = 2}, {1, 50}, {10, 0, 10}},
        {"a unit without duration", {.unitCount = 3, .durations = {{1, 25}, 0}}, 0, {10, 20}},
        {"nothing but units without duration", {.unitCount = 2, .durations = {0}}, 0, {20}},
    };
    for (Case c : cases) {
        c.sound.kind = Kind::Sound;
        c.sound.sizes = {10};
        TestMux mux;
        mux.addAnalyzer(scripted(c.sound), false, c.offset, false);
        EXPECT_EQ(Written(mux.commit()).lengthsOf(SOUND), c.lengths) << c.what;
    }
}

TEST(Mux, GivesSoundAt2997HzOnePackageForEachUnit)
{
    // Five packages at this rate last 8008 samples, or 1601.6 each, so the unit ends stray from
    // the package ends by up to 0.4 samples. A strict comparison of times would push units into a
    // neighbouring package.
    std::vector<unsigned int> const samples{1602, 1601, 1602, 1601, 1602};
    for (long long const count : {100, 101, 102, 103}) {
        Script sound{.kind = Kind::Sound, .unitCount = count, .sizes = samples};
        for (unsigned int const sampleCount : samples)
            sound.durations.emplace_back(sampleCount, 48000);
        TestMux mux({30000, 1001});
        mux.add(sound);
        Written const written(mux.commit());

        // The loop indexes the packets up to count, so a wrong number of them has to stop the test
        // here.
        ASSERT_EQ(std::ssize(written.packets), count);
        for (long long number = 0; number < count; ++number)
            EXPECT_EQ(written.packets[number].length, samples[number % 5]);
        EXPECT_EQ(written.duration(2), count);
    }
}

TEST(Mux, EndsWithTheShortestEssenceUnlessAllIsWanted)
{
    // The picture lasts two packages and the sound four, with two units of 5 bytes in each. If all
    // is wanted, null units of 1 byte stand in for the missing pictures.
    for (bool const all : {false, true}) {
        TestMux mux;
        mux.multiplexAllEssence(all);
        mux.addSystemItem();
        mux.add({.unitCount = 2, .sizes = {7}, .nullSize = 1});
        mux.add({.kind = Kind::Sound, .unitCount = 8, .sizes = {5}, .rate = 50});
        Written const written(mux.commit());

        using Lengths = std::vector<std::uint64_t>;
        EXPECT_EQ(written.lengthsOf(PICTURE), (all ? Lengths{7, 7, 1, 1} : Lengths{7, 7}));
        EXPECT_EQ(written.lengthsOf(SOUND), Lengths(all ? 4 : 2, 10));
        // Each duration is in the rate of its own track.
        EXPECT_EQ(written.duration(TIMECODE_TRACK_ID), 2);
        // The system item was added first, so picture and sound are tracks 3 and 4. Track
        // durations stop with the shortest essence either way, but the container duration of the
        // sound covers all 8 units if they are written.
        EXPECT_EQ(written.duration(3), 2);
        EXPECT_EQ(written.duration(4), 4);
        EXPECT_EQ(written.containerDuration(4), all ? 8 : 4);
    }
}

TEST(Mux, TakesAnOverhangingLastUnitOnlyIfItFits)
{
    using Lengths = std::vector<std::uint64_t>;
    struct Case {
        char const* what;
        bool constant;
        int soundLimit;
        bool all;
        Lengths lengths;
    };
    // The last sound unit runs from 130 to 170 ms, 10 ms past the fourth package. Sound of
    // variable size takes it along, for 50 + 50 bytes. At constant size it is left out, or gets a
    // fifth package if all is wanted. In a padded item two units need 140 bytes: 20 for key and
    // length, 100 for the data and 20 for the smallest fill.
    Case const cases[] = {
        {"sound of variable size", false, 0, false, {50, 0, 50, 100}},
        {"sound of constant size", true, 0, false, {50, 0, 50, 50}},
        {"all sound of constant size", true, 0, true, {50, 0, 50, 50, 50}},
        {"an item with room for both units", false, 140, false, {50, 0, 50, 100}},
        {"an item with room for one", false, 139, false, {50, 0, 50, 50}},
    };
    for (Case const& c : cases) {
        TestMux mux;
        mux.add({.unitCount = 4});
        Script const sound{.kind = Kind::Sound, .unitCount = 4, .sizes = {50}, .constant = c.constant};
        mux.addAnalyzer(scripted(sound), false, {1, 100}, false);
        if (c.soundLimit != 0)
            mux.paddToItem(0, 0, 0, c.soundLimit, 0);
        mux.multiplexAllEssence(c.all);
        EXPECT_EQ(Written(mux.commit()).lengthsOf(SOUND), c.lengths) << c.what;
    }
}

TEST(Mux, LeavesAShortLastUnitForThePackageThatHasRoom)
{
    // The last unit runs from 130 to 150 ms, so by its time it belongs to the fourth package.
    // There it would exceed the constant size of 50 and goes into a fifth instead, while an item
    // limit of 200 bytes has room for 75.
    Script const sound{.kind = Kind::Sound,
        .unitCount = 4,
        .sizes = {50, 50, 50, 25},
        .constant = true,
        .durations = {{1, 25}, {1, 25}, {1, 25}, {1, 50}}};
    using Lengths = std::vector<std::uint64_t>;
    for (auto const& [soundLimit, lengths] : {std::pair(0, Lengths{50, 0, 50, 50, 25}), {200, {50, 0, 50, 75}}}) {
        TestMux mux;
        mux.addAnalyzer(scripted(sound), false, {1, 100}, false);
        if (soundLimit != 0)
            mux.paddToItem(0, 0, 0, soundLimit, 0);
        EXPECT_EQ(Written(mux.commit()).lengthsOf(SOUND), lengths) << soundLimit;
    }
}

TEST(Mux, IsDoneAtOnceWithoutEssence)
{
    TestMux mux;
    mux.addSystemItem();
    EXPECT_EQ(Written(mux.commit()).bytes, "");
}

TEST(Mux, DelaysTheElementsThatHaveLessPrecharge)
{
    TestMux mux;
    // The picture starts the container 80 ms early. The sound starts 60 ms after that, which is
    // rounded up to two packages of filler. Its units begin at 60, 100, 140 and 180 ms, and the
    // last package, from 160 to 200 ms, takes the final two.
    mux.addAnalyzer(scripted({.unitCount = 5, .sizes = {7}}), false, {-2, 25}, true);
    auto const sound = scripted({.kind = Kind::Sound, .unitCount = 4, .sizes = {5}, .nullSize = 1});
    sound->setDuration({3, 25});
    // This starts half a package early, which must not earn it a third filler unit.
    mux.addAnalyzer(sound, false, {-1, 50}, true);
    mux.defaultStartTimecode(false, 10, 0, 0, 0);
    Written const written(mux.commit());

    EXPECT_THAT(written.lengthsOf(PICTURE), ElementsAre(7, 7, 7, 7, 7));
    EXPECT_THAT(written.lengthsOf(SOUND), ElementsAre(1, 1, 5, 5, 10));
    for (unsigned int const trackID : {TIMECODE_TRACK_ID, 2U, 3U}) {
        EXPECT_EQ(written.track(trackID).origin()->value(), 2);
        EXPECT_EQ(written.duration(trackID), 5);
    }
    EXPECT_EQ(written.containerDuration(2), 5);
    EXPECT_EQ(written.containerDuration(3), 3);
    EXPECT_EQ(written.timecodes(), "900002+5");
}

TEST(Mux, CompletesAPackageOfTheHost)
{
    TestMux first;
    first.add({.unitCount = 1});
    auto const described = first.commit();

    Mux mux(described->sourcePackage(), LABEL(), 25);
    mux.addAnalyzer(scripted({.unitCount = 4}), false, 0, false);
    Written const written(mux.commit());
    EXPECT_EQ(written.source->sourcePackage()->tracksCount(), 1U);
    EXPECT_EQ(written.duration(2), 4);
}

TEST(Mux, CopiesNeitherEssenceNorFill)
{
    constexpr unsigned int PADDED_SIZE = 20'000'000; // So much fill needs a long length.
    TestMux mux;
    mux.add({.unitCount = 3});
    mux.paddToEditUnit(PADDED_SIZE);
    auto const source = mux.commit();

    DataIO::Chain all;
    bool boundary = false;
    SharedPtr<MXFIO::FutureUpdater> updater;
    for (Rational<long long> duration; source->next(all, boundary, updater, duration);)
        EXPECT_EQ(duration, Rational<long long>(1, 25));
    EXPECT_EQ(all.size(), 3 * PADDED_SIZE);
    // Slices of up to 24 bytes can be a key with its length and do not count. The larger ones must
    // all refer to two blocks, one for the essence and one for the fill.
    std::set<DataIO::Block const*> largeBlocks;
    for (DataIO::Slice const* const slice : all) {
        if (slice->size() > 24)
            largeBlocks.insert(slice->block());
    }
    EXPECT_EQ(largeBlocks.size(), 2U);
}

TEST(TimecodeTrack, FollowsTheEssence)
{
    struct Case {
        char const* what;
        std::vector<long long> timecodes;
        void (*setup)(Mux&);
        char const* components;
    };
    auto const nothing = [](Mux&) {};
    // A timecode of -1 means that the unit has none. Two such units before frame 0 put the start
    // at 24 * 3600 * 25 - 2 = 2159998. A default replaces the timecodes of the essence if its
    // first argument is true. Frame 25 does not exist at this rate, so 4 s give 100, and 99 hours
    // fall back to ten o'clock, frame 900000.
    Case const cases[] = {
        {"no timecode", {-1, -1}, nothing, ""},
        {"a steady one", {10, 11, 12, 13}, nothing, "10+4"},
        {"a jump", {10, 11, 50, 51, 52}, nothing, "10+2 50+3"},
        {"units without one", {10, -1, -1, 13}, nothing, "10+4"},
        {"one that comes late", {-1, -1, 12, 13}, nothing, "10+4"},
        {"one that comes just after midnight", {-1, -1, 0, 1}, nothing, "2159998+4"},
        {"essence that starts behind the precharge of another", {10, 11},
            [](Mux& mux) {
                mux.addAnalyzer(scripted({.unitCount = 4}), false, {-2, 25}, true);
            },
            "10+4"},
        {"a constant one", {10, 10, 10, 10}, nothing, "10+-1"},
        {"a suppressed jump", {10, 50}, [](Mux& mux) { mux.suppressTimecodeDiscontinuities(true); }, "10+2"},
        {"no track wanted", {10, 11}, [](Mux& mux) { mux.generateTimecodeTrack(false); }, ""},
        {"an overriding default", {10, 50}, [](Mux& mux) { mux.defaultStartTimecode(true, 0, 0, 4, 0); }, "100+2"},
        {"a default with too many frames", {-1}, [](Mux& mux) { mux.defaultStartTimecode(false, 0, 0, 4, 25); },
            "100+1"},
        {"a default with too many hours", {-1}, [](Mux& mux) { mux.defaultStartTimecode(false, 99, 0, 0, 0); },
            "900000+1"},
    };
    for (Case const& c : cases) {
        TestMux mux;
        mux.add({.unitCount = std::ssize(c.timecodes), .timecodes = c.timecodes});
        c.setup(mux);
        EXPECT_EQ(Written(mux.commit()).timecodes(), c.components) << c.what;
    }
}

TEST(TimecodeTrack, TakesADefaultThatExistsOnlyWithoutDropFrame)
{
    struct Case {
        Rational<int> rate;
        unsigned char minutes;
        unsigned char frames;
        char const* components;
    };
    // Drop-frame skips two numbers a minute except in each tenth minute, so 10:10:00:00 is 1098000
    // - 2 * 549 = 1096902. Minute 1 has no frame 0, and 10:01:00:00 is counted without drop-frame
    // as 36060 * 30 = 1081800. Frame 2 exists there and gives 1081802 - 1082 = 1080720. Frame 30
    // is out of range and ends like frame 0.
    Case const cases[] = {
        {{30000, 1001}, 10, 0, "1096902 drop+1"},
        {{30000, 1001}, 1, 0, "1081800+1"},
        {{30000, 1001}, 1, 2, "1080720 drop+1"},
        {{30000, 1001}, 1, 30, "1081800+1"},
        {{60000, 1001}, 1, 0, "2163600+1"},
        {30, 1, 0, "1081800+1"},
    };
    for (Case const& c : cases) {
        TestMux mux(c.rate);
        mux.add({.unitCount = 1});
        mux.defaultStartTimecode(true, 10, c.minutes, 0, c.frames);
        EXPECT_EQ(Written(mux.commit()).timecodes(), c.components);
    }
}

TEST(TimecodeTrack, StartsInFrontOfThePrechargeIfTheHostWantsIt)
{
    using enum ConfigurationSingleton::PrechargeHandlingMode;
    for (auto const& [mode, components] : {std::pair(IGNORE_PRECHARGE, "10+4"), std::pair(ADD_PRECHARGE, "12+4")}) {
        // The mode belongs to a singleton and not to the mux, so it is set before the container is
        // made. Adding two packages of precharge moves the start from 10 to 12.
        ConfigurationSingleton::instance()->prechargeHandling(mode);
        TestMux mux;
        mux.addAnalyzer(scripted({.unitCount = 4, .timecodes = {10, 11, 12, 13}}), false, {-2, 25}, true);
        EXPECT_EQ(Written(mux.commit()).timecodes(), components);
    }
}

TEST(TimecodeTrack, LosesTheComponentsOutsideTheEssence)
{
    TestMux mux;
    mux.multiplexAllEssence(true);
    // The first component lies in the precharge, and the last one behind the end of the sound.
    mux.addAnalyzer(scripted({.unitCount = 7, .timecodes = {10, 50, 51, 52, 53, 54, 90}}), false, {-1, 25}, true);
    mux.add({.kind = Kind::Sound, .unitCount = 3});
    Written const written(mux.commit());

    // The picture alone would give 10+1, 50+5 and 90+1. One package of precharge and three of
    // sound make four, which cuts the middle component to 50+4.
    EXPECT_EQ(written.timecodes(), "50+4");
    EXPECT_EQ(written.track(TIMECODE_TRACK_ID).origin()->value(), 1);
}

} // namespace
} // namespace Quorvel::GenericContainer
