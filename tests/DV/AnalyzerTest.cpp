/*
 * Checks how a DV stream is cut into edit units, one for a picture, and how its picture, sound and
 * timecode are described. The helper analyse feeds a stream to a DVEssenceAnalyzer together with
 * options and returns an Analysis, from which pictureOf and soundDescribedBy fetch the
 * descriptors. The input is mostly the five-picture stream of a format, rearranged by channel
 * frames or changed at known offsets. Damage inside a stream throws by default and partly passes
 * in lenient mode, while incomplete pictures at the start or the end are left out.
 */
#include <Quorvel/GenericContainer/DV/DVEssenceAnalyzer.h>

#include "Streams.h"

#include <Quorvel/DataIO/BufferSliceSource.h>
#include <Quorvel/GenericContainer/DV/DVInfo.h>
#include <Quorvel/GenericContainer/DV/DVListener.h>
#include <Quorvel/GenericContainer/Multiplexer/Mux.h>
#include <Quorvel/Metadata/Structural/CDCIEssenceDescriptor.h>
#include <Quorvel/Metadata/Structural/GenericSoundEssenceDescriptor.h>
#include <Quorvel/Metadata/Structural/MultipleDescriptor.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/Sequence.h>
#include <Quorvel/Metadata/Structural/TimelineTrack.h>
#include <Quorvel/Metadata/Structural/Wrappings.h>
#include <Support/Analysis.h>
#include <Support/Essence.h>
#include <Support/Failure.h>
#include <Support/Slices.h>
#include <Support/Wrapping.h>

#include <gmock/gmock.h>

#include <functional>

namespace Quorvel::GenericContainer::DV {
namespace {

using namespace Tests;
using namespace Tests::DV;
using namespace Metadata::Structural;
using namespace std::string_literals;
using testing::Each;
using testing::HasSubstr;
using Options = std::function<void(DVEssenceAnalyzer&)>;

void lenient(DVEssenceAnalyzer& analyzer) { analyzer.dontValidate(true); }

// Even the default piece is smaller than a channel frame of 144'000 bytes, so a frame spans at
// least three pieces.
Analysis analyse(std::string const& stream, Options const& options = {}, std::size_t pieceSize = 65536)
{
    DVEssenceAnalyzer analyzer(inPieces(stream, pieceSize), nullptr);
    return analyseWith(analyzer, options);
}

// A stream with sound has a multiple descriptor with the picture first and the sound second;
// without sound the picture descriptor stands alone. The reference points into the analysis, which
// must outlive it.
CDCIEssenceDescriptor const& pictureOf(Analysis const& analysis)
{
    auto const* const multiple = dynamic_cast<MultipleDescriptor*>(analysis.package->descriptor());
    return dynamic_cast<CDCIEssenceDescriptor&>(multiple ? *multiple->subDescriptor(0) : analysis.descriptor());
}

// Takes the lack of a multiple descriptor as the lack of sound. A cast to the wrong type throws
// instead of giving a misleading text.
std::string soundDescribedBy(Analysis const& analysis)
{
    auto const* const multiple = dynamic_cast<MultipleDescriptor*>(analysis.package->descriptor());
    if (!multiple)
        return "none";
    auto const& sound = dynamic_cast<GenericSoundEssenceDescriptor&>(*multiple->subDescriptor(1));
    return std::to_string(sound.channelCount()->value()) + " x " + std::to_string(sound.quantizationBits()->value()) +
           " bits at " + text(sound.audioSamplingRate()->value());
}

/// The channel frames of a 625/50 stream that have these numbers.
std::string channelFrames(Format format, std::vector<int> const& numbers)
{
    // Numbers start at 0 and may skip or repeat. In DV50 picture n consists of the frames 2n and
    // 2n + 1, in 1080i of 4n to 4n + 3. The shorter channel frames of a 525/60 stream would be cut
    // in the wrong places.
    std::string frames;
    for (int const number : numbers)
        frames += streamOf(format).substr(number * CHANNEL_FRAME, CHANNEL_FRAME);
    return frames;
}

TEST(DV, CutsAndDescribesEveryFormat)
{
    // The unit size is the channel frame, 144'000 bytes or 120'000 for the 60 Hz formats, times
    // the channel frames of a picture: one in DV25, two in DV50 and 720p, four in 1080i.
    struct {
        Format format;
        unsigned int unitSize;
        char const* duration;
        int timecodeBase;
        char const* container;
        char const* coding;
        char const* raster;
        char const* sampling;
        char const* sound;
    } const rows[] = {
        {DV25_625, 144'000, "1/25", 25, "02.01", "01.02.00", "720x288, 4/3, layout 1, lines 23 335, signal 1, field 1",
            "8 bits, subsampling 2 2, siting 255; transfer 1, equations -, primaries -", "2 x 16 bits at 48000/1"},
        {DV25_525, 120'000, "1001/30000", 30, "40.01", "02.01.00",
            "720x240, 4/3, layout 1, lines 23 285, signal 1, field 1",
            "8 bits, subsampling 4 1, siting 4; transfer 2, equations -, primaries -", "2 x 16 bits at 48000/1"},
        {DV50_625, 288'000, "1/25", 25, "51.01", "02.04.00", "720x288, 16/9, layout 1, lines 23 335, signal 1, field 1",
            "8 bits, subsampling 2 1, siting 4; transfer 1, equations -, primaries -", "4 x 16 bits at 48000/1"},
        {DV100_1080I, 576'000, "1/25", 25, "61.01", "02.06.00",
            "1920x540, 16/9, layout 1, lines 21 584, signal 4, field 1",
            "10 bits, subsampling 2 1, siting 0; transfer 2, equations 2, primaries 3", "8 x 16 bits at 48000/1"},
        {DV100_720P, 288'000, "1/50", 50, "63.01", "02.08.00",
            "1280x720, 16/9, layout 0, lines 26 0, signal 5, field 1",
            "10 bits, subsampling 2 1, siting 0; transfer 2, equations 2, primaries 3", "none"},
        {DV100_720P_AT_59_94, 240'000, "1001/60000", 60, "62.01", "02.07.00",
            "1280x720, 16/9, layout 0, lines 26 0, signal 5, field 1",
            "10 bits, subsampling 2 1, siting 0; transfer 2, equations 2, primaries 3", "none"},
    };
    for (auto const& row : rows) {
        SCOPED_TRACE(row.raster);
        // 1001 is no multiple of the 80 bytes of a DIF block, so blocks are split between pieces.
        DVEssenceAnalyzer analyzer(inPieces(streamOf(row.format), 1001), nullptr);
        Analysis const analysis(analyzer);
        EXPECT_THAT(analysis.unitSizes(), Each(row.unitSize));
        EXPECT_EQ(analyzer.boundedEditUnitSize(), static_cast<int>(row.unitSize));
        EXPECT_TRUE(analysis.essence() == streamOf(row.format));
        EXPECT_EQ(analysis.duration(), 5);
        EXPECT_EQ(text(analysis.units[0].duration), row.duration);
        // The streams start at ten hours, so at base 25 the fifth picture has the count 900'000 +
        // 4.
        EXPECT_EQ(analysis.units[4].timecode.toFrameCounter(), 10 * 3600 * row.timecodeBase + 4);

        CDCIEssenceDescriptor const& picture = pictureOf(analysis);
        EXPECT_EQ(endOf(*picture.essenceContainer()), "01.0d.01.03.01.02.02."s + row.container);
        EXPECT_EQ(endOf(*picture.pictureEssenceCoding()), "01.04.01.02.02.02."s + row.coding);
        EXPECT_EQ(rasterOf(picture), row.raster);
        EXPECT_EQ(samplingOf(picture) + "; " + colourOf(picture), row.sampling);
        EXPECT_EQ(soundDescribedBy(analysis), row.sound);
    }
}

TEST(DV, GivesTheSoundATrackOfItsOwn)
{
    Analysis const analysis = analyse(channelFrames(DV25_625, {0, 1}), {}, 7);
    auto const& multiple = analysis.descriptor<MultipleDescriptor>();
    // The multiple descriptor stands for both tracks and so links to neither; its parts do that.
    EXPECT_EQ(multiple.linkedTrack(), nullptr);
    for (unsigned int const i : {0, 1}) {
        // Both tracks carry the same number because the sound lies inside the DV data and has no
        // essence element of its own.
        EXPECT_EQ(analysis.package->track(i)->trackNumber()->value(), Analysis::TRACK_NUMBER);
        EXPECT_EQ(multiple.subDescriptor(i)->linkedTrack()->value(), Analysis::TRACK_ID + i);
        EXPECT_EQ(multiple.subDescriptor(i)->containerDuration()->value(), 2);
    }
}

TEST(DV, ReadsTheSoundFormat)
{
    std::string const frame = channelFrames(DV25_625, {0});
    // A pack that contains a zero byte needs the s suffix, since a plain literal would end there.
    // The second byte carries the sample count, so 0x31 asks for one sample more than the 1944
    // that fit. The last byte selects the rate: 0x00, 0x08 and 0x10 are valid, 0x18 is not.
    std::pair<std::string, char const*> const rows[] = {
        {"\x50\x10\x20\x20\x11", "4 x 12 bits at 32000/1"}, {"\x50\x10\x00\x20\x08"s, "2 x 16 bits at 44100/1"},
        {"\x50\x10\x00\x20\x10"s, "2 x 16 bits at 32000/1"},
        {"\x50\x30\x00\x20\x00"s, "2 x 16 bits at 48000/1"},                  // 1944 samples, which is all that fit
        {"\x50\x31\x00\x20\x00"s, "none"}, {"\x50\x10\x00\x20\x18"s, "none"}, // a reserved sampling rate
    };
    for (auto const& [pack, sound] : rows)
        EXPECT_EQ(soundDescribedBy(analyse(withInEveryChannelFrame(frame, AAUX_SOURCE_PACK, pack))), sound);

    // 0xF8 has the top bit set, the one that markAudioAsInvalid sets. In the stream alone it does
    // not remove the sound from the description.
    std::string const marked = withInEveryChannelFrame(frame, TF1, "\xF8");
    EXPECT_NE(soundDescribedBy(analyse(marked)), "none");
    EXPECT_EQ(soundDescribedBy(analyse(marked, [](auto& dv) { dv.markAudioAsInvalid(true); })), "none");
    EXPECT_EQ(soundDescribedBy(analyse(frame, [](auto& dv) { dv.ignoreAudio(true); })), "none");
}

TEST(DV, DescribesProgressiveStandardDefinitionAsWholeFrames)
{
    std::string const interlaced = channelFrames(DV25_625, {0, 1});
    // The picture data stays the same; the changed flag byte alone turns two fields of 288 lines
    // into one frame of 576.
    std::string const progressive = withInEveryChannelFrame(interlaced, IL, "\xEC");
    EXPECT_EQ(rasterOf(pictureOf(analyse(progressive))), "720x576, 4/3, layout 0, lines 23 335, signal 1, field 1");
    // Frames count from 0, so the first progressive picture is number 2. The message contains the
    // compared expression as text, and renaming its parts in the analyzer may change it.
    EXPECT_EQ(failureOf([&] { analyse(interlaced + progressive); }),
        L"InvalidFormat: info.getCDCIDescriptor ().frameLayout.value () == referenceDVInfo_ -> getCDCIDescriptor "
        L"().frameLayout.value (): Bitstream frameLayout information has changed. It was '1' and changed to '0' for "
        L"frame 2.");
    EXPECT_EQ(analyse(interlaced + progressive, lenient).units.size(), 4u);
}

TEST(DV, ChangesBytesOnlyInItsOwnCopy)
{
    std::string const frame = channelFrames(DV25_625, {0});
    std::string expected = frame;
    // The bits that the two options below should set: the wide aspect ratio and the invalid sound.
    expected[DISP] |= 0b010;
    expected[TF1] |= '\x80';
    // One cut puts the first byte of a slice exactly on a byte to be changed, the other lies in
    // the middle of the frame.
    for (std::size_t const boundary : {DISP, CHANNEL_FRAME / 2}) {
        DataIO::Chain shared;
        shared.push_back(makeSlice(frame.substr(0, boundary)));
        shared.push_back(makeSlice(frame.substr(boundary)));
        // The shared pointer handed to the analyzer owns the source. The raw pointer only serves
        // to fill and close it while the analyzer lives.
        auto* const source = new DataIO::BufferSliceSource;
        DVEssenceAnalyzer analyzer(Templates::SharedPtr<DataIO::SliceSource>(source), nullptr);
        // The test keeps its own slices and passes on copies, so a write into memory that both use
        // would show up in shared.
        for (DataIO::Slice const* slice : shared)
            source->write(std::make_unique<DataIO::Slice>(*slice));
        source->close();
        analyzer.forceAspectRatio(DVEssenceAnalyzer::ASPECT_16_9);
        analyzer.markAudioAsInvalid(true);

        Analysis const analysis(analyzer);
        EXPECT_TRUE(analysis.essence() == expected);
        EXPECT_TRUE(bytesOf(shared) == frame);
        // The descriptor has to follow the forced ratio; the stream itself says 4/3.
        EXPECT_EQ(text(pictureOf(analysis).aspectRatio()->value()), "16/9");
    }
}

TEST(DV, SkipsTheChannelFramesBeforeTheFirstWholePicture)
{
    struct {
        Format format;
        std::vector<int> before;
        std::vector<int> whole;
    } const rows[] = {
        {DV50_625, {1}, {2, 3, 4, 5}},
        {DV50_625, {0, 2}, {4, 5}},
        {DV100_1080I, {2, 3, 4, 5}, {8, 9, 10, 11}},
    };
    for (auto const& row : rows) {
        Analysis const analysis = analyse(channelFrames(row.format, row.before) + channelFrames(row.format, row.whole));
        EXPECT_TRUE(analysis.essence() == channelFrames(row.format, row.whole));
        // The skipped bytes are reported with the first unit: two channel frames make 288'000.
        EXPECT_EQ(analysis.units.at(0).skippedByteCount, row.before.size() * CHANNEL_FRAME);
    }
    // Three first halves hold no whole picture, so nothing is loaded. At the end of a stream an
    // incomplete picture is dropped without an exception, even if a single byte is missing.
    EXPECT_FALSE(analyse(channelFrames(DV50_625, {0, 2, 4})).preloaded);
    EXPECT_EQ(analyse(channelFrames(DV50_625, {0, 1, 2})).units.size(), 1u);
    EXPECT_EQ(analyse(channelFrames(DV25_625, {0, 1}).substr(0, 2 * CHANNEL_FRAME - 1)).units.size(), 1u);
}

TEST(DV, PassesOverSamplesThatLookLikeAHeaderBlockBeforeTheFirstPicture)
{
    std::string const pictures = channelFrames(DV25_625, {0, 1});
    auto const skipping = [&](unsigned int maximum) {
        // Five bytes precede the first picture, three of them like the start of a header block. A
        // limit of 5 just reaches the picture, a limit of 1 does not.
        return analyse("x\x1F\x07\0x"s + pictures, [&](auto& dv) { dv.maximumToSkip(maximum); });
    };
    EXPECT_TRUE(skipping(5).essence() == pictures);
    EXPECT_THAT(failureOf([&] { skipping(1); }), HasSubstr(L"Could not synchronize at position: 0x0."));
}

TEST(DV, ThrowsForDamageThatWouldLosePictures)
{
    std::string const good = channelFrames(DV25_625, {0});
    // Flips the given bits in a copy, so the good frame stays usable for the other rows.
    auto const changed = [&](std::size_t offset, char bits) {
        std::string frame = good;
        frame[offset] ^= bits;
        return frame;
    };
    // The offsets hit the three ID bytes in different places: 560 is the first byte of the eighth
    // block, 12'001 the second byte in the second DIF sequence, and 143'922 the third byte of the
    // last block. In the lists of channel frames one is missing or doubled after a whole picture.
    // Unlike an incomplete start, that must throw, even where the number of frames is right.
    std::pair<std::string, wchar_t const*> const rows[] = {
        {good + changed(7 * 80, 0x20),
            L"InvalidFormat: The DV channel frame at offset 144000 has a wrong DIF block ID."},
        {good + changed(12'001, 0x10), L"has a wrong DIF block ID."},
        {good + changed(CHANNEL_FRAME - 78, 0x01), L"has a wrong DIF block ID."},
        {good + "junk" + good, L"Could not synchronize at position: 0x23280. Analyzer tried to search for (predefined) "
                               L"valid essence for 0x0 bytes."},
        {changed(APT, 0x02), L"InvalidFormat: Unknown DV variant type"},
        {changed(TF2, '\x80'), L"InvalidFormat: Unknown DV video type"},
        {changed(CHANNEL_FLAGS, 0x08), L"Assertion: Current channel number is 1 and should be 0 (DV25)."},
        {channelFrames(DV50_625, {0, 1, 3, 4, 5}), L"does not have the 2 channel frames that its format needs."},
        {channelFrames(DV50_625, {0, 1, 2, 4, 5}), L"does not have the 2 channel frames"},
        {channelFrames(DV100_1080I, {0, 1, 2, 3, 4, 5, 7}), L"does not have the 4 channel frames"},
        {channelFrames(DV100_1080I, {0, 1, 2, 3, 4, 5, 5, 6}), L"does not have the 4 channel frames"},
    };
    for (auto const& row : rows)
        EXPECT_THAT(failureOf([&] { analyse(row.first); }), HasSubstr(row.second));

    // A wrong block ID in the very first channel frame leaves the analysis without a preloaded
    // unit and does not throw, although a good frame follows.
    EXPECT_FALSE(analyse(changed(7 * 80, 0x20) + good).preloaded);
    // Lenient mode keeps damaged frames as long as their positions are certain.
    EXPECT_EQ(analyse(changed(TF2, '\x80') + changed(APT, 0x02) + changed(7 * 80, 0x20), lenient).units.size(), 3u);
    // The limit equals the length of the junk. Without one, the search covers 0 bytes, as the
    // message above says.
    EXPECT_EQ(analyse(good + "junk" + good, [](auto& dv) { dv.maximumToSkip(4); }).units.size(), 2u);
    EXPECT_EQ(analyse(good + "junk", lenient).units.size(), 1u);
    // Lenient mode ignores junk at the end, but not junk in front of more frames, because those
    // pictures would be lost.
    EXPECT_EQ(failureOf([&] { analyse(good + "junk" + good, lenient); }),
        L"InvalidFormat: The DV stream is damaged at offset 144000, and more frames follow.");
}

TEST(DV, RefusesAChangeOfTheLineSystemInHighDefinition)
{
    std::string const at60Hz = encoded("-f lavfi -i color=s=960x720:r=60000/1001 -frames:v 1 -pix_fmt yuv422p -f dv");
    EXPECT_THAT(failureOf([&] {
        // The two channel frames make up picture 0, so the first picture of the other line system
        // is number 1. Its channel frames have 10 sequences instead of 12.
        analyse(channelFrames(DV100_720P, {0, 1}) + at60Hz);
    }),
        HasSubstr(L"sequencesPerChannel information has changed. It was '12' and changed to '10' for frame 1."));
}

TEST(DV, IgnoresAPackThatHoldsNoTimecode)
{
    auto const timecodeOf = [](Format format, std::string const& pack, Options const& options = {}) {
        // A DIF sequence is a twelfth of CHANNEL_FRAME, 12'000 bytes. Ten of them make a whole
        // 525/60 frame, twelve a 625/50 one.
        std::string frame = streamOf(format).substr(0, CHANNEL_FRAME / 12 * (format == DV25_525 ? 10 : 12));
        Utils::TimeCode const timecode = analyse(frame.replace(TIMECODE_PACK, 5, pack), options).units.at(0).timecode;
        return timecode.isDefined() ? timecode.toString(true, false) : L"none";
    };
    // The digits are BCD from frames to hours, with flags in the upper bits: 0x69 is the drop
    // frame flag 0x40 plus frame 29, and 0xE3 without its top two bits is hour 23.
    EXPECT_EQ(timecodeOf(DV25_525, "\x13\x69\xD9\xD8\xE3"), L"23:58:59:29 (DF)");
    EXPECT_EQ(timecodeOf(DV25_625, "\x13\x41\x01\x01\x01"), L"none"); // drop frame at 625/50
    // The low digit 0xA is no decimal digit.
    EXPECT_EQ(timecodeOf(DV25_625, "\x13\x0A\x01\x01\x01"), L"none");
    EXPECT_EQ(timecodeOf(DV25_625, "\xFF\x01\x01\x01\x01"), L"none");
    // Hour 29 has proper digits but does not exist. That throws by default, and lenient mode
    // leaves the timecode undefined.
    EXPECT_EQ(timecodeOf(DV25_625, "\x13\x01\x01\x01\x29", lenient), L"none");
    EXPECT_EQ(exceptionOf([&] { timecodeOf(DV25_625, "\x13\x01\x01\x01\x29"); }), L"InvalidValue");
}

TEST(DV, GivesATimecodeTrackWithoutJumpsAtFiftyPicturesASecond)
{
    auto const metadata = newHeaderMetadata();
    Multiplexer::Mux mux(metadata, Wrappings::multipleWrapping(), 50, nullptr, 0, 1, 2, 2);
    mux.addAnalyzer(share(new DVEssenceAnalyzer(inPieces(streamOf(DV100_720P)), nullptr)), false, 0, false);
    auto const container = mux.commit();
    DataIO::Chain bytes;
    bool unitBoundary = false;
    Templates::SharedPtr<MXFIO::FutureUpdater> updater;
    // The body stays empty because next does the work in the condition, until it returns false.
    for (Templates::Rational<long long> duration; container->next(bytes, unitBoundary, updater, duration);) {
    }
    container->finalize();

    Sequence const& timecodes = *getTimecodeTrack(*container->sourcePackage())->sequence();
    // A jump in the timecode would start another component, so a single one that lasts five
    // pictures proves an unbroken count.
    EXPECT_EQ(timecodes.structuralComponentsCount(), 1u);
    EXPECT_EQ(timecodes.duration()->value(), 5);
}

TEST(DV, TakesTheEditRateThatANativeModePackStatesOrAsksFor)
{
    auto const withPack = [](char flags, char rate, char checkError = 0) {
        // The check byte is the sum of flags and rate, XORed with 0x55: 0x23 + 0x25 = 0x48 gives
        // 0x1D. A checkError other than 0 spoils it.
        char const check = static_cast<char>((flags + rate) ^ 0x55 ^ checkError);
        return withInEveryChannelFrame(
            channelFrames(DV100_720P, {0, 1}), BINARY_GROUP_PACK, {0x64, flags, rate, 0, check});
    };
    struct {
        char const* label;
        std::string stream;
        char const* duration;
    } const rows[] = {
        {"a whole rate", withPack(0x23, 0x25), "1/25"},
        {"a slowed rate", withPack(0x03, 0x24), "1001/24000"},
        {"the rate 0", withPack(0x23, 0), "1/50"},
        {"a wrong check byte", withPack(0x23, 0x25, 1), "1/50"},
        {"the host's rate", withPack(0x10, 0), "1/12"},
    };
    for (auto const& row : rows) {
        // Every row offers the rate 12, but only the pack that asks for the host's rate may take
        // it.
        Analysis const analysis = analyse(row.stream, [](auto& dv) { dv.editRate(12); });
        EXPECT_EQ(text(analysis.units.at(0).duration), row.duration) << row.label;
    }

    // The rate may still be given after the first picture has been loaded. The first call settles
    // it, and the later 15 has no effect.
    DVEssenceAnalyzer late(inPieces(withPack(0x10, 0)), nullptr);
    late.preload();
    late.editRate(12);
    late.editRate(15);
    EXPECT_EQ(text(Analysis(late).units.at(0).duration), "1/12");
}

TEST(DV, KnowsItsFormatOnceItHasReadAPictureAndTellsTheListener)
{
    // Declared before the analyzers, which hold a pointer to it, so that it outlives them.
    struct Listener : DVListener {
        void processEditUnit(DVInfo& info) override { samples.push_back(info.getNumberOfAudioSamples()); }
        std::vector<std::uint32_t> samples;
    } listener;
    DVEssenceAnalyzer analyzer(inPieces(streamOf(DV25_525)), &listener);
    analyzer.wrappingScheme(2);
    // Before the first picture is read there is no format to derive these values from, so two
    // calls throw and the pair count is 0.
    EXPECT_EQ(exceptionOf([&] { analyzer.universalLabel(); }), L"InvalidState");
    EXPECT_EQ(exceptionOf([&] { analyzer.boundedEditUnitSize(); }), L"InvalidID");
    EXPECT_EQ(analyzer.audioPairCount(), 0u);

    Analysis const analysis(analyzer);
    // The wrapping scheme ends up in the last of the 16 bytes of the label.
    EXPECT_EQ(analyzer.universalLabel()[15], 2);
    EXPECT_EQ(analyzer.essenceElementType(), 2);
    // One call for a picture, without repeats. The counts add up to 8008, which is five times
    // 48000 * 1001 / 30000 = 1601.6.
    EXPECT_THAT(listener.samples, testing::ElementsAre(1600, 1602, 1602, 1602, 1602));

    listener.samples.clear();
    DVEssenceAnalyzer withoutMetadata(inPieces(streamOf(DV25_525)), &listener);
    // Without preload or metadata the listener must be told the same, the first picture included.
    for (EditUnit unit; !withoutMetadata.done();)
        withoutMetadata.nextEditUnit(unit);
    EXPECT_THAT(listener.samples, testing::ElementsAre(1600, 1602, 1602, 1602, 1602));
}

} // namespace
} // namespace Quorvel::GenericContainer::DV
