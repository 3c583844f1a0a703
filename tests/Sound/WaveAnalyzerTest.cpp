/*
 * Feeds WAVE streams to the analyzer and checks the edit units that come out, the labels and sizes
 * it reports, and the metadata it writes. Inputs come from ffmpeg, from a data file or from
 * headers built by hand. In most tests an Analysis runs the analyzer to its end, and the test then
 * looks at the units and the package. Where the order of calls matters, a test makes them itself:
 * settings and setMetadata() first, then nextEditUnit() until it returns false, then finalize().
 * The last part follows references from the sound track to the descriptive and physical metadata
 * of the broadcast extension.
 */
#include "Fixtures.h"

#include <Quorvel/Essence/Audio/SampleAlignmentVector.h>
#include <Quorvel/GenericContainer/Wave/WaveEssenceAnalyzer.h>
#include <Quorvel/Metadata/Accessors.h>
#include <Quorvel/Metadata/DMS1/DMS1MetadataULs.h>
#include <Quorvel/Metadata/Structural/PrefaceFunctions.h>
#include <Quorvel/Metadata/Structural/Sets.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>

#include <functional>
#include <numeric>

namespace Quorvel::Tests {
namespace {

using namespace Metadata::Structural;
using GenericContainer::Wave::WaveEssenceAnalyzer;
using Setting = std::function<void(WaveEssenceAnalyzer&)>;

Rate const NTSC(30000, 1001);

// Converts unit sizes from bytes to frames; 7680 bytes of 16-bit stereo give 1920. The division
// drops a partial frame, so the tests compare the essence itself as well.
Sizes framesIn(Analysis const& analysis, unsigned frameSize)
{
    Sizes frames = analysis.unitSizes();
    for (auto& size : frames)
        size /= frameSize;
    return frames;
}

// The tones last 9610 frames, which at the default rate of 25 are five units of 1920 and one of
// 10. The options change only what surrounds the sound in the file, so the raw encoding made
// without them is the reference.
TEST(WaveAnalyzer, HandsOutAllTheSoundOfFfmpegsFiles)
{
    struct {
        std::string coding, options, rawFormat;
        unsigned frameSize;
    } const rows[] = {
        {"-c:a pcm_s16le", "", "s16le", 4},
        {"-c:a pcm_s16le", "-write_peak on", "s16le", 4},
        {"-c:a pcm_s16le", "-seekable 0", "s16le", 4},
        {"-c:a pcm_s24le -ac 1", "-rf64 auto", "s24le", 3},
        {"-c:a pcm_s32le", "-write_bext 1", "s32le", 8},
        {"-c:a pcm_alaw", "", "alaw", 2},
    };
    for (auto const& row : rows) {
        SCOPED_TRACE(row.coding + " " + row.options);
        // Pieces of 1001 bytes are no multiple of any frame size in the table, so frames get split
        // between reads.
        WaveEssenceAnalyzer analyzer(inPieces(encoded(tones(row.coding + " " + row.options + " -f wav")), 1001));
        Analysis const analysis(analyzer);
        EXPECT_EQ(framesIn(analysis, row.frameSize), (Sizes{1920, 1920, 1920, 1920, 1920, 10}));
        EXPECT_TRUE(analysis.essence() == encoded(tones(row.coding + " -f " + row.rawFormat)));
        EXPECT_EQ(analysis.units.back().duration, Rate(10, 48000));
        EXPECT_EQ(analysis.duration(), 6);
    }
}

// The end of each unit is the exact position rounded to a frame. At 60000/1001 these are 800.8,
// 1601.6, 2402.4, 3203.2 and 4004, which gives 801, 801, 800, 801 and 801. Groups round in the
// same way: two NTSC units are 3203.2 frames, so the third group is the one with 3204.
TEST(WaveAnalyzer, CutsByRateAndGroupWhetherOrNotItHasReadAhead)
{
    struct {
        Rate rate;
        unsigned group;
        Sizes frames;
        bool constant;
        int boundedSize;
        long long duration;
    } const rows[] = {
        {NTSC, 1, {1602, 1601, 1602, 1601, 1602, 1602, 1}, false, 6408, 7},
        {{60000, 1001}, 1, {801, 801, 800, 801, 801, 801, 1}, false, 3204, 7},
        {50, 1, {960, 960, 1}, true, 3840, 3},
        {NTSC, 2, {3203, 3203, 3204, 3203, 3203}, false, 6408, 10},
        {NTSC, 5, {8008, 8008, 1700}, true, 0, 12},
        {NTSC, 90, {144'144, 1}, true, 0, 91},
        {48000, 100, {100, 100, 7}, true, 4, 207},
    };
    for (auto const& row : rows) {
        // The sound is exactly as long as the expected units together, at four bytes a frame.
        std::string const sound = noise(4 * std::accumulate(row.frames.begin(), row.frames.end(), 0U));
        for (bool const readAhead : {false, true}) {
            SCOPED_TRACE(text(row.rate) + " in groups of " + std::to_string(row.group) + (readAhead ? ", late" : ""));
            WaveEssenceAnalyzer analyzer(inPieces(waveOf({}, sound)));
            // Reading ahead fixes the format but must not fix the units, so a rate or group set
            // afterwards has the same effect as one set before.
            if (readAhead)
                analyzer.preload();
            analyzer.editRate(row.rate);
            analyzer.groupEditUnits(row.group);
            EXPECT_EQ(analyzer.isCBE(), row.constant);
            EXPECT_EQ(analyzer.boundedEditUnitSize(), row.boundedSize);
            Analysis const analysis(analyzer);
            EXPECT_EQ(framesIn(analysis, 4), row.frames);
            EXPECT_TRUE(analysis.essence() == sound);
            // The duration counts edit units and not groups, and a unit begun counts as one. In
            // groups of five, the last 1700 frames reach into a second unit, so it is 5 + 5 + 2 =
            // 12.
            EXPECT_EQ(analysis.duration(), row.duration);
        }
    }
}

// Setting the same rate before each unit must not restart the cycle, or the second unit would have
// 1602 frames again.
TEST(WaveAnalyzer, KeepsItsPlaceInTheCycleWhenTheRateIsSetAgain)
{
    WaveEssenceAnalyzer analyzer(inPieces(waveOf({}, noise(20'000))));
    for (std::uint64_t const frames : {1602, 1601}) {
        GenericContainer::EditUnit unit;
        analyzer.editRate(NTSC);
        analyzer.nextEditUnit(unit);
        EXPECT_EQ(unit.data.size(), 4 * frames);
    }
    EXPECT_EQ(exceptionOf([&] { analyzer.editRate(0); }), L"InvalidValue");
    EXPECT_EQ(failureOf([&] { analyzer.groupEditUnits(0); }),
        L"InvalidValue: numberOfEditUnits > 0: Value must be higher then zero");

    std::vector<std::uint8_t> pattern;
    Essence::Audio::SampleAlignmentVector::fillSampleAlignmentVector(pattern, 48000, NTSC);
    // A one marks a unit with the smaller count, so this stands for 1602, 1601, 1602, 1601 and
    // 1602.
    EXPECT_EQ(pattern, (std::vector<std::uint8_t>{0, 1, 0, 1, 0}));
}

// The sound is 16-bit mono, so a whole unit has 3840 bytes. A short last unit stays short if the
// gap can hold a fill item: 1910 frames leave 20 bytes, which is enough, while 1911 leave 18, and
// the unit is completed with zeros instead.
TEST(WaveAnalyzer, CompletesOrDropsTheLastUnit)
{
    Setting const nothing = [](auto&) {};
    // A remainder equal to the minimum is dropped; it has to be larger to be kept, as the last two
    // rows show with 10 and 11 frames.
    Setting const dropTen = [](auto& analyzer) { analyzer.minimumSamplesAtLastEditUnit(10); };
    struct {
        char const* label;
        std::size_t frames;
        Setting setting;
        Sizes units;
    } const rows[] = {
        {"whole units", 3840, nothing, {1920, 1920}},
        {"room for a fill item", 1910, nothing, {1910}},
        {"no room for one", 1911, nothing, {1920}},
        {"a clip needs none", 1919, [](auto& analyzer) { analyzer.wrappingScheme(2); }, {1919}},
        {"filled up", 1921, [](auto& analyzer) { analyzer.fillUpFinalEditUnitWithZeros(true); }, {1920, 1920}},
        {"at the minimum", 1930, dropTen, {1920}},
        {"above the minimum", 1931, dropTen, {1920, 11}},
    };
    for (auto const& row : rows) {
        std::string sound = noise(2 * row.frames);
        WaveEssenceAnalyzer analyzer(inPieces(waveOf({.channels = 1}, sound)));
        EXPECT_TRUE(analyzer.preload()) << row.label;
        // The settings come after the reading ahead and must still decide about the last unit.
        row.setting(analyzer);
        Analysis const analysis(analyzer);
        EXPECT_EQ(framesIn(analysis, 2), row.units) << row.label;
        // Brings the input to the length of the output: this cuts off a dropped remainder or
        // appends the zeros of a completed unit.
        sound.resize(analysis.essence().size());
        EXPECT_TRUE(analysis.essence() == sound) << row.label;
    }
}

// A valid file without sound is no failure: reading ahead succeeds, but the package gets no
// descriptor. Refused files, by contrast, make preload() return false.
TEST(WaveAnalyzer, FinishesWithoutADescriptorWhenThereIsNoSound)
{
    WaveEssenceAnalyzer analyzer(inPieces(waveOf({}, "")));
    Analysis const analysis(analyzer);
    EXPECT_TRUE(analysis.preloaded);
    EXPECT_EQ(analysis.package->descriptor(), nullptr);
}

// An analyzer serves one track. The refused call must leave the second package empty and must not
// redirect the count, so the two units of sound still show up as the duration of the first track.
TEST(WaveAnalyzer, RefusesASecondTrackAndGoesOnCountingForTheFirst)
{
    auto const metadata = newHeaderMetadata();
    auto const newPackage = [&] {
        return dynamic_cast<SourcePackage*>(metadata->createMetadataSet(StructuralMetadataKeys::sourcePackage()));
    };
    SourcePackage* const first = newPackage();
    SourcePackage* const second = newPackage();
    WaveEssenceAnalyzer analyzer(inPieces(waveOf({}, noise(2 * 4 * 1920))));
    analyzer.preload();
    EXPECT_TRUE(analyzer.setMetadata(*metadata, first, 1, 1));
    EXPECT_FALSE(analyzer.setMetadata(*metadata, second, 2, 2));
    // The duration is checked only after all units were taken and finalize() was called.
    for (GenericContainer::EditUnit unit; analyzer.nextEditUnit(unit);) {
    }
    analyzer.finalize();
    EXPECT_EQ(first->track(0U)->sequence()->duration()->value(), 2);
    EXPECT_EQ(second->tracksCount(), 0U);
}

// Silence is not zero in each coding: 8-bit PCM is unsigned with its middle at 0x80, and A-law
// uses 0xD5. Both the silence at the start and the filling at the end must use that byte.
TEST(WaveAnalyzer, AddsTheSilenceOfItsCoding)
{
    std::pair<WaveFormat, char> const rows[] = {
        {{.channels = 1}, '\0'}, {{.bits = 8}, '\x80'}, {{.tag = 6, .bits = 8}, '\xD5'}};
    for (auto const& [format, silence] : rows) {
        for (int const silentFrames : {48, 24'000}) {
            WaveEssenceAnalyzer analyzer(inPieces(waveOf(format, noise(200))));
            analyzer.fillUpFinalEditUnitWithZeros(true);
            // The silence is given in seconds, here 1 ms or half a second, and before the edit
            // rate is set. The longer one covers 25 units at that rate.
            analyzer.startSilenceDuration({silentFrames, 48000});
            analyzer.preload();
            analyzer.editRate(50);
            std::string expected = std::string(2 * silentFrames, silence) + noise(200);
            // All three formats have two bytes a frame, so a unit at rate 50 has 1920 bytes. This
            // rounds up to whole units: 96 + 200 bytes become 1920, and 48000 + 200 become 26 *
            // 1920. An exact multiple would gain a unit too many, but neither length is one.
            expected.resize((expected.size() / 1920 + 1) * 1920, silence);
            EXPECT_TRUE(Analysis(analyzer).essence() == expected) << format.tag << " " << format.bits;
        }
    }
}

// AES3 wrapping shifts the labels of PCM but has no effect on A-law, which keeps its own labels
// with the flag set. No unit is taken first, so the analyzer must be able to answer from the
// header of a file without sound.
TEST(WaveAnalyzer, LabelsTheWrapping)
{
    struct {
        unsigned tag;
        bool aes3;
        int scheme;
        char const* label;
        int elementType;
    } const rows[] = {
        {1, false, 1, "01.0d.01.03.01.02.06.01.00", 0x01},
        {1, false, 2, "01.0d.01.03.01.02.06.02.00", 0x02},
        {1, false, 8, "01.0d.01.03.01.02.06.08.00", 0x0B},
        {1, false, 10, "0d.0d.01.03.01.02.06.0a.00", 0x0A},
        {1, true, 1, "01.0d.01.03.01.02.06.03.00", 0x03},
        {1, true, 2, "01.0d.01.03.01.02.06.04.00", 0x04},
        {1, true, 8, "01.0d.01.03.01.02.06.09.00", 0x0C},
        {6, true, 1, "01.0d.01.03.01.02.0a.01.00", 0x08},
        {6, false, 2, "01.0d.01.03.01.02.0a.02.00", 0x09},
        {6, false, 8, "01.0d.01.03.01.02.0a.03.00", 0x0A},
    };
    for (auto const& row : rows) {
        WaveEssenceAnalyzer analyzer(inPieces(waveOf({.tag = row.tag}, "")));
        analyzer.wrapInAES3(row.aes3);
        analyzer.wrappingScheme(row.scheme);
        EXPECT_EQ(endOf(analyzer.universalLabel()), row.label);
        EXPECT_EQ(analyzer.essenceElementType(), row.elementType) << row.label;
    }
}

// A refused stream leaves the analyzer finished from the start: no units, a size of 0, and an
// error when asked for the sampling rate, since there is no format to answer from.
TEST(WaveAnalyzer, DeliversNothingOfWhatItRefuses)
{
    std::string const data = chunk("data", noise(100));
    std::pair<char const*, std::string> const rows[] = {
        {"no WAVE", noise(100)},
        {"floating point", waveOf({.tag = 3, .bits = 32}, noise(100))},
        {"extensible floating point", waveOf(chunk("fmt ", WaveFormat{.tag = 3}.extensibleFields(16)) + data)},
        {"a short MPEG format", waveOf({.tag = 0x50}, noise(100))},
        {"no block align", waveOf({.blockAlign = 0}, noise(100))},
        {"a short bext", waveOf(chunk("bext", noise(411)) + chunk("fmt ", WaveFormat().fields()) + data)},
    };
    for (auto const& [label, stream] : rows) {
        WaveEssenceAnalyzer analyzer(inPieces(stream));
        // Setting a rate beforehand must not make a refused stream look usable.
        analyzer.editRate(NTSC);
        EXPECT_FALSE(analyzer.preload()) << label;
        EXPECT_TRUE(analyzer.done()) << label;
        EXPECT_EQ(analyzer.boundedEditUnitSize(), 0) << label;
        EXPECT_EQ(exceptionOf([&] { analyzer.audioSamplingRate(); }), L"InvalidState") << label;
    }
}

// A frame of MPEG audio is an edit unit of its own, so the rate follows from the format: 48000 /
// 1152 samples is 125/3 a second.
TEST(WaveAnalyzer, HandsOutAndCountsEveryFrameOfMPEGAudio)
{
    WaveEssenceAnalyzer analyzer(inPieces(encoded(tones("-c:a mp2 -f wav")), 1000));
    EXPECT_EQ(analyzer.editRate(), Rate(125, 3));
    analyzer.wrappingScheme(8);
    EXPECT_EQ(endOf(analyzer.universalLabel()), "02.0d.01.03.01.02.04.40.7f");
    EXPECT_EQ(analyzer.essenceElementType(), 0x07);
    Analysis const analysis(analyzer);
    // These are bytes and not samples. That a frame has 1152 of either is due to the bit rate: 24
    // ms at 384 kbit/s.
    EXPECT_EQ(analysis.unitSizes(), Sizes(9, 1152));
    EXPECT_EQ(analysis.units[0].duration, Rate(3, 125));
    EXPECT_EQ(analysis.descriptor<MPEGAudioDescriptor>().containerDuration()->value(), 9);
}

// Three kinds of wrapping give three descriptors. PCM gets the one for WAVE, whose rates are
// derived: six channels of three bytes are 18 a frame, and 96000 frames make 1728000 bytes a
// second. A-law gets only the generic one, with its compression label.
TEST(WaveCollector, DescribesPCMALawAndAES3)
{
    WaveEssenceAnalyzer pcm(inPieces(waveOf({.channels = 6, .rate = 96000, .bits = 24}, noise(18))));
    Analysis const ofPCM(pcm);
    auto const& wave = ofPCM.descriptor<WAVEAudioEssenceDescriptor>();
    EXPECT_TRUE(*wave.sampleRate() == Types::Rational(Rate(25)));
    EXPECT_TRUE(*wave.audioSamplingRate() == Types::Rational(Rate(96000)));
    EXPECT_EQ(wave.channelCount()->value(), 6U);
    EXPECT_EQ(wave.quantizationBits()->value(), 24U);
    EXPECT_EQ(wave.blockAlign()->value(), 18);
    EXPECT_EQ(wave.avgBps()->value(), 1'728'000U);
    EXPECT_TRUE(wave.lockedUnlocked()->value());

    WaveEssenceAnalyzer aLaw(inPieces(waveOf({.tag = 6, .bits = 8}, noise(18))));
    Analysis const ofALaw(aLaw);
    auto const& generic = ofALaw.descriptor<GenericSoundEssenceDescriptor>();
    EXPECT_EQ(dynamic_cast<WAVEAudioEssenceDescriptor const*>(&generic), nullptr);
    EXPECT_EQ(endOf(*generic.soundEssenceCompression()), "01.04.02.02.02.03.01.01.00");

    WaveEssenceAnalyzer asAES3(inPieces(dataBytes(L"bext.wav")));
    asAES3.wrapInAES3(true);
    Analysis const ofAES3(asAES3);
    auto const& aes3 = ofAES3.descriptor<AES3AudioEssenceDescriptor>();
    ASSERT_EQ(aes3.fixedChannelStatusDataCount(), 2U);
    EXPECT_EQ(aes3.channelStatusMode(1)->value(), 1);
    EXPECT_EQ(aes3.fixedChannelStatusData(1)->value()[0], 0x85); // 48 kHz, no emphasis, professional
    // There is only the sound track, although the file has a broadcast extension. Wrapped as plain
    // WAVE, the same file also gets a descriptive track.
    EXPECT_EQ(ofAES3.package->tracksCount(), 1U);
}

// The broadcast extension

namespace DMS1ULs = Metadata::DMS1::DMS1MetadataULs;
using Metadata::MetadataSet;

// Casting to a reference throws if the component is of another type, so a wrong segment fails the
// test instead of giving a null pointer.
DMSegment& segmentOf(Track const& track) { return dynamic_cast<DMSegment&>(*track.sequence()->structuralComponent(0)); }

std::wstring annotationOf(Track const& track)
{
    // The text belongs to an annotation set to which the framework of the segment refers; the
    // first one is taken.
    auto const* const annotation =
        Metadata::getReferenceItem<MetadataSet>(*segmentOf(track).dmFramework(), DMS1ULs::annotationSets(), 0);
    return Metadata::getValue<Types::UTF16String>(*annotation, DMS1ULs::annotationDescription())->value();
}

// Goes from the source clip of the sound track to the package it names, looked up by its UID in
// the content storage, so the reference itself is tested as well.
SourcePackage& physicalPackageOf(Metadata::PartitionMetadata const& metadata, Track const& soundTrack)
{
    auto const& clip = dynamic_cast<SourceClip&>(*soundTrack.sequence()->structuralComponent(0));
    auto& package =
        dynamic_cast<SourcePackage&>(*findPreface(metadata)->contentStorage()->package(*clip.sourcePackageUID()));
    // An ASSERT cannot be used in a function that returns a value, so a missing track is only
    // recorded and the package is returned all the same.
    EXPECT_NE(package.track(*clip.sourceTrack()), nullptr);
    return package;
}

std::wstring codingHistoryOf(SourcePackage const& package)
{
    return dynamic_cast<WAVEAudioPhysicalDescriptor&>(*package.descriptor()).codingHistory()->value();
}

// Two analyzers write to the same package one after the other. Each adds its sound track and then
// a descriptive one, so the sound lies at indices 0 and 2 and the descriptions at 1 and 3.
TEST(WaveCollector, DescribesTwoBroadcastWavesInOnePackage)
{
    auto const metadata = newHeaderMetadata();
    auto& package = dynamic_cast<SourcePackage&>(*metadata->createMetadataSet(StructuralMetadataKeys::sourcePackage()));
    package.descriptor(
        dynamic_cast<MultipleDescriptor*>(metadata->createMetadataSet(StructuralMetadataKeys::multipleDescriptor())));
    for (unsigned const index : {0, 1}) {
        WaveEssenceAnalyzer analyzer(inPieces(dataBytes(L"bext.wav")));
        analyzer.editRate(1000);
        // The track IDs must differ between the analyzers. The ID of a descriptive track is
        // 0x10000 above that of its sound, so 1 and 2 lead to 0x10001 and 0x10002.
        analyzer.setMetadata(*metadata, &package, 0x16020100 + index, 1 + index);
        for (GenericContainer::EditUnit unit; analyzer.nextEditUnit(unit);) {
        }
        analyzer.finalize();
    }

    EXPECT_TRUE(*package.packageCreationDate() == Types::Timestamp(2015, 6, 30, 14, 5, 9, std::uint16_t{0}));
    ASSERT_EQ(package.tracksCount(), 4U);
    for (unsigned const index : {0, 1}) {
        Track const& descriptive = *package.track(2 * index + 1);
        EXPECT_EQ(descriptive.trackID()->value(), 0x10001 + index);
        EXPECT_EQ(descriptive.trackNumber()->value(), 0U);
        EXPECT_EQ(descriptive.sequence()->duration()->value(), 5);
        EXPECT_EQ(segmentOf(descriptive).duration()->value(), 5);
        EXPECT_EQ(annotationOf(descriptive), L"Take1");

        SourcePackage const& physical = physicalPackageOf(*metadata, *package.track(2 * index));
        EXPECT_EQ(codingHistoryOf(physical), L"A=PCM");
        // The track in the physical package must be as long as the sound that refers to it.
        EXPECT_EQ(physical.track(0U)->sequence()->structuralComponent(0)->duration()->value(), 5);
    }
}

// The description has 4 + 252 = 256 characters and so no terminating zero; reading must stop at
// the end of the field. Its bytes are not valid UTF-8 and are widened one by one as Latin-1, while
// the coding history starts with a UTF-8 sequence that becomes one character.
TEST(WaveCollector, BoundsAndWidensTheTextsAndSurvivesABadDate)
{
    std::string const description = "Gr\xFC\xDF" + std::string(252, 'e'); // This is Latin-1, and fills its field.
    std::string const umid = noise(32);
    // The fields lie end to end: 256 + 64 bytes of text, 10 for the date, 8 for the time and 10
    // zeros put the UMID at offset 348. The hour 25 makes the time invalid.
    std::string bext = description + std::string(64, 'o') + "2015-06-30" + "25:00:00" + std::string(10, '\0') + umid;
    // The fixed part of the chunk has 602 bytes, and the coding history is whatever follows.
    bext.resize(602);
    bext += "\xC3\xA4" + std::string(40'000, 'h');
    WaveEssenceAnalyzer analyzer(
        inPieces(waveOf(chunk("fmt ", WaveFormat().fields()) + chunk("bext", bext) + chunk("data", "abcd"))));
    Analysis const analysis(analyzer);

    EXPECT_EQ(annotationOf(*analysis.package->track(1U)), L"Gr\u00FC\u00DF" + std::wstring(252, L'e'));
    // The history is cut to 32766 characters. In UTF-16 these are 65532 bytes, which a two-byte
    // length can still express.
    EXPECT_TRUE(codingHistoryOf(physicalPackageOf(*analysis.metadata, analysis.track())) ==
                L"\u00E4" + std::wstring(32'765, L'h'));
    // The whole timestamp is given up, not just its time, so the year of the file must not appear.
    EXPECT_NE(analysis.package->packageCreationDate()->year(), 2015);
    EXPECT_TRUE(*analysis.package->packageUID() == Types::UMID32(reinterpret_cast<std::uint8_t const*>(umid.data())));
}

} // namespace
} // namespace Quorvel::Tests
