/*
 * Runs sound through the SMPTE 331M multiplexer, demultiplexer and AES3 analyzer and compares the
 * results with ffmpeg's output or with streams built by hand. The path is mostly a circle:
 * multiplexed() turns WAVE streams into elements, and the local Demux turns elements back into
 * sound, which it gathers by group of channels so that a test can compare whole strings. The
 * analyzer tests look at how such elements are cut into edit units and described. An element is a
 * header of four bytes and rows of 32 bytes, one four-byte word for each of eight channels, and
 * the offsets in the tests count on that. Inputs that fail once show where the work resumes after
 * an error.
 */
#include "Fixtures.h"

#include <Quorvel/DataIO/Memory/MemoryDataSource.h>
#include <Quorvel/Essence/AES3/S331M/Sample.h>
#include <Quorvel/Essence/Converters/S331MDemux.h>
#include <Quorvel/Essence/Converters/S331MMux.h>
#include <Quorvel/GenericContainer/AES3/AES3EssenceAnalyzer.h>
#include <Quorvel/KLV/Value.h>
#include <Quorvel/Metadata/Structural/GenericSoundEssenceDescriptor.h>
#include <Quorvel/Templates/Enforcement.h>

#include <functional>
#include <map>
#include <utility>

namespace Quorvel::Tests {
namespace {

using namespace Essence::Converters;
using GenericContainer::AES3::AES3EssenceAnalyzer;
using Metadata::Structural::GenericSoundEssenceDescriptor;

// At 48 kHz an element then lasts 1601.6 samples, so the counts alternate between 1602 and 1601
// and add up to 8008 after five elements.
Rate const NTSC(30000, 1001);
/// This is the decoded form of a sample that is not valid.
std::string const INVALID = "\0\0\x80"s;

// Records what the demultiplexer hands out: one text for each format reported, and the sound
// joined by group number. Groups that got nothing have no entry in the map, so comparing two maps
// also compares which groups were delivered.
struct Demux : S331MDemux {
    using S331MDemux::S331MDemux;

    void handleGroupFormat(std::uint8_t, Rate const& frequency, std::uint8_t wordLength) override
    {
        formats.push_back(text(frequency) + " " + std::to_string(wordLength));
    }
    void handleGroupData(std::size_t group, KLV::Value& samples) override
    {
        std::string bytes(samples.remaining(), '\0');
        samples.readValue(reinterpret_cast<std::uint8_t*>(bytes.data()), bytes.size());
        // Appending matters because a group's sound arrives in several calls, one or more for each
        // element. The order of the calls is thereby checked too.
        sound[group] += bytes;
    }
    /// Feeds the elements in values that end anywhere.
    Demux& feed(std::string const& elements, std::size_t valueSize = 70'001)
    {
        // The source only points into the string, so elements must outlive the loop. The default
        // size is larger than an NTSC element of 51268 bytes and no multiple of it, so values end
        // in the middle of elements.
        DataIO::Memory::MemoryDataSource source(
            reinterpret_cast<std::uint8_t const*>(elements.data()), elements.size());
        while (!source.endOfStream()) {
            // The last value is cut to what is left, since a value must not promise more bytes
            // than the source has.
            KLV::Value value(source, std::min(valueSize, source.remaining()));
            handleData(value);
        }
        return *this;
    }

    std::vector<std::string> formats;
    std::map<std::size_t, std::string> sound;
};

// Adds the waves in the given order, which is also the order of their channels, and returns the
// output as one string per element. At the default rate of 25 an element has 48000 / 25 = 1920
// rows.
std::vector<std::string> multiplexed(std::vector<std::string> const& waves, Rate const& rate = 25)
{
    S331MMux mux(rate);
    for (std::string const& wave : waves)
        mux.addWaveStream(inPieces(wave, 5000));
    return slicesOf(mux);
}

TEST(S331MSample, HasItsBitsInPlaceAndEvenParity)
{
    std::uint8_t word[4];
    // The top byte 0xFF is dropped, and 0x123456 lies four bits up in the little-endian word. The
    // first byte 0x6D is the lowest digit of the sample, 0x08 for the start of a block and channel
    // 5. Sample and status bit have ten ones, so the parity bit stays clear; the low four bits do
    // not count, as with them there would be 13.
    Essence::AES3::S331M::encodeSample(word, 0xFF123456, 5, true, true, false, false);
    EXPECT_THAT(word, testing::ElementsAre(0x6D, 0x45, 0x23, 0x41));
    // A single flag, 0x10, is an odd number of ones, so the parity bit 0x80 joins it and gives
    // 0x90.
    Essence::AES3::S331M::encodeSample(word, 0, 0, false, false, false, true);
    EXPECT_THAT(word, testing::ElementsAre(0, 0, 0, 0x90));
}

// A constant count has the sequence number 0, while a changing one is numbered from 1 to 5. The
// sixth step shows the return to 1. The five counts for 60000/1001 add up to 4004, which is 5 *
// 800.8.
TEST(SampleCountSelector, StartsAtTheBeginningOfItsCycle)
{
    std::pair<Rate, char const*> const rows[] = {
        {{24000, 1001}, "2002:0 2002:0 2002:0 2002:0 2002:0 2002:0 "},
        {NTSC, "1602:1 1601:2 1602:3 1601:4 1602:5 1602:1 "},
        {{60000, 1001}, "801:1 800:2 801:3 801:4 801:5 801:1 "},
    };
    for (auto const& [rate, expected] : rows) {
        Essence::SampleCountSelector selector(48000, rate);
        std::string counts;
        for (int i = 0; i < 6; ++i, selector.nextElement())
            counts +=
                std::to_string(selector.currentSampleCount()) + ":" + std::to_string(selector.sequenceCount()) + " ";
        EXPECT_EQ(counts, expected);
    }
}

TEST(S331MDemux, DecodesFfmpegsElementsInAnyPieces)
{
    std::string const sound = encoded(tones("-f s24le"));
    // Three bytes are less than a header or a word, so both get split between values. The other
    // size holds more than one element.
    for (std::size_t const valueSize : {3, 70'001}) {
        Demux demux(2);
        demux.validateChannelStatus(true);
        demux.feed("\x80\0\0\xFF"s + concatenated(elementsByFfmpeg()), valueSize); // The first element has no rows.
        EXPECT_TRUE(demux.sound[0] == sound);
        // The six elements have 9610 rows, and the last pair of channels holds no sound in them.
        // It is still delivered, as two invalid samples a row, so that the groups keep the same
        // length.
        EXPECT_TRUE(demux.sound[3] == times(2 * 9610, INVALID));
        EXPECT_EQ(demux.formats, std::vector<std::string>(4, "0/1 0"));
    }
    Demux forced(8);
    forced.ignoreValidChannelFlag(true);
    forced.downQuantize(true);
    forced.forceBitsPerSample(16);
    // With eight channels of 16 bits a row decodes to 16 bytes, so this is the second row. Its
    // first sample lies at bytes 6 to 8 of the 24-bit sound, and dropping the lowest byte leaves 7
    // and 8. The six unused channels give zeros instead of the invalid form, because their flags
    // are ignored.
    EXPECT_EQ(forced.feed(elementsByFfmpeg()[0]).sound[0].substr(16, 16),
        sound.substr(7, 2) + sound.substr(10, 2) + std::string(12, '\0'));
    EXPECT_EQ(exceptionOf([] { Demux(3); }), L"InvalidValue");
}

// Reading fails 1000 bytes into the second element. Handing over the same value again must
// complete that element without repeating a byte, and going on with a new value must drop it
// whole, including the part read before the failure.
TEST(S331MDemux, GoesOnWhereItFailedOrWithTheNextElement)
{
    auto const elements = elementsByFfmpeg();
    std::string const stream = concatenated({elements[0], elements[1], elements[2]});
    for (auto const& [isRepeated, countsFailures] : {std::pair(true, false), {false, false}, {false, true}}) {
        Demux demux(2);
        ScratchedSource source(stream);
        source.countsFailures = countsFailures;
        source.scratch = elements[0].size() + 1000;
        for (int i = 0; i < 3; ++i) {
            KLV::Value value(source, elements[i].size());
            EXPECT_EQ(exceptionOf([&] { demux.handleData(value); }), i == 1 ? L"IOError" : L"");
            // The scratch has to last through the first element and be gone after the second one
            // failed, or else the repeated call and the third element would fail as well.
            source.scratch = i == 0 ? source.scratch : std::string::npos;
            // For the first and third element the value is already used up here, so the second
            // call must add nothing.
            if (isRepeated)
                demux.handleData(value);
        }
        EXPECT_TRUE(demux.sound == Demux(2).feed(isRepeated ? stream : elements[0] + elements[2]).sound) << isRepeated;
    }
}

TEST(S331MDemux, GivesAGroupWhatItHasNotReadWhenItFailed)
{
    struct Failing : Demux {
        using Demux::Demux;
        void handleGroupData(std::size_t group, KLV::Value& samples) override
        {
            // The group is tested first, so the flag is still set when group 1 comes. The exchange
            // clears it before the throw, which lets the second call through.
            if (group == 1 && std::exchange(fails, false)) {
                // A thousand bytes are 333 samples of three bytes and one byte more, so the
                // failure comes within a sample. The nested value takes its bytes out of samples,
                // and only the rest may be handed out later.
                KLV::Value start(samples, 1000);
                Demux::handleGroupData(group, start);
                QUORVEL_THROW(IOError, "The disk is full.");
            }
            Demux::handleGroupData(group, samples);
        }
        bool fails = true;
    } demux(2);
    std::string const element = elementsByFfmpeg()[0];
    ScratchedSource source(element);
    KLV::Value value(source, element.size());
    EXPECT_EQ(exceptionOf([&] { demux.handleData(value); }), L"IOError");
    // Group 0 was complete before the failure and must not come twice. Group 1 goes on after its
    // first 1000 bytes, and the groups after it follow.
    demux.handleData(value);
    EXPECT_TRUE(demux.sound == Demux(2).feed(element).sound);
}

// The headers may differ only in the top bit of the first byte, which is set on ffmpeg's side
// before comparing. The words are compared as decoded sound in one group of eight channels, so
// their status bits may differ.
TEST(S331MMux, MakesTheElementsThatFfmpegMakes)
{
    auto const ours = multiplexed({encoded(tones("-c:a pcm_s24le -f wav"))}, NTSC);
    auto const theirs = elementsByFfmpeg();
    ASSERT_EQ(ours.size(), 6U);
    for (std::size_t i = 0; i < ours.size(); ++i)
        EXPECT_EQ(ours[i].substr(0, 4), static_cast<char>(theirs[i][0] | 0x80) + theirs[i].substr(1, 3)) << i;
    EXPECT_TRUE(Demux(8).feed(concatenated(ours)).sound == Demux(8).feed(concatenated(theirs)).sound);
}

// The two elements hold 3840 frames of two 16-bit samples. The demultiplexer learns the 16 bits
// from the status alone and so returns two bytes a sample; without that word length the sound
// would come back wider than it went in. Pairs without sound report neither a rate nor a length.
TEST(S331MMux, SendsAChannelStatusThatLets16BitsComeBackUnchanged)
{
    std::string const sound = noise(4 * 3840);
    Demux demux(2);
    demux.validateChannelStatus(true);
    demux.downQuantize(true);
    demux.feed(concatenated(multiplexed({waveOf({}, sound)})));
    EXPECT_TRUE(demux.sound[0] == sound);
    EXPECT_EQ(demux.formats, (std::vector<std::string>{"48000/1 16", "0/1 0", "0/1 0", "0/1 0"}));
}

// Samples of 8 bits are unsigned in WAVE, so 0x81 means +1 and becomes 0x010000. Of 0x12FF only 12
// bits are valid, which leaves 0x12F0, and the 32-bit 0x92345678 keeps its upper 24 bits,
// 0x923456. Expected strings are little-endian.
TEST(S331MMux, AlignsEverySampleSizeToTheTopOf24Bits)
{
    struct {
        unsigned bits, validBits;
        std::string sample, expected;
    } const rows[] = {
        {8, 8, "\x81", "\0\0\x01"s},
        {16, 12, "\xFF\x12", "\0\xF0\x12"s},
        {24, 20, "\xFF\x34\x12", "\xF0\x34\x12"},
        {32, 32, "\x78\x56\x34\x92", "\x56\x34\x92"},
    };
    for (auto const& row : rows) {
        S331MMux mux(25);
        mux.addPCMStream(inPieces(row.sample + row.sample), row.bits, row.validBits, 2, 48000, row.bits / 4);
        // One frame is enough for an element. The first six bytes are its two samples, and the
        // next three show that rows after the end of the sound are marked as invalid.
        EXPECT_EQ(Demux(2).feed(drained(mux)).sound[0].substr(0, 9), row.expected + row.expected + INVALID) << row.bits;
    }
}

// The AES3 input takes channels 0 and 1, and the mono waves take 2 and 3. The left one is the
// shortest with 3840 frames, so two elements of 1920 rows come out, however much the others still
// have. The chunk after its data must not count as sound.
TEST(S331MMux, TakesItsInputsInOrderAndEndsWithTheShortest)
{
    WaveFormat const mono{.channels = 1, .bits = 24};
    std::string const left = noise(3 * 3840, 2);
    std::string const right = noise(3 * 9000, 3);
    S331MMux mux(25);
    mux.addAES3Stream(inPieces(encoded(tones("-c:a s302m -strict -2 -sample_fmt s32 -map 0 -f data")), 1000));
    mux.addWaveStream(inPieces(waveOf(mono, left) + chunk("LIST", "more"), 1000));
    mux.addWaveStream(inPieces(waveOf(mono, right)));
    auto const elements = slicesOf(mux);
    ASSERT_EQ(elements.size(), 2U);
    // The count 0x0780, low byte first, is 1920, and 0x0F flags the four channels in use.
    EXPECT_EQ(elements[0].substr(0, 4), "\x80\x80\x07\x0F");
    EXPECT_EQ(elements[0][4] & 0x0F, 0x08) << "The F bit of the packets starts a block in channel 0.";
    EXPECT_TRUE(Demux(2).feed(concatenated(elements)).sound[0] == encoded(tones("-f s24le")).substr(0, 6 * 3840));
    Demux single(1);
    single.feed(concatenated(elements));
    EXPECT_TRUE(single.sound[2] == left);
    EXPECT_TRUE(single.sound[3] == right.substr(0, left.size()));

    // Neither a pad byte nor a part of a frame is worth an element.
    EXPECT_EQ(multiplexed({waveOf({}, noise(4 * 1920 + 1))}).size(), 1U);
}

TEST(S331MMux, KeepsTheValidityUserAndStatusBitsOf302MPackets)
{
    // A 16-bit pair has the bits V, U and C of its subframes at the top of the third byte and in the last four bits.
    std::string const pairs = "\0\0\x40\0\x08"s + "\0\0\xA0\0\x06"s;
    S331MMux mux(25);
    // The size 0x2580 in the first two bytes is 9600, which is 1920 pairs of five bytes: the two
    // with flags and 1918 of zeros. That fills exactly one element.
    mux.addAES3Stream(inPieces("\x25\x80\0\0"s + pairs + std::string(1918 * 5, '\0')));
    std::string const element = drained(mux);
    // Skips the header, the rows and the words before, and takes the byte with the flags; row 1 of
    // channel 1 is at 4 + 32 + 4 + 3 = 43. The mask undoes the sign extension of char. Parity is
    // even, so one flag brings 0x80 along and two do not.
    auto const lastByteOf = [&](int row, int channel) { return element.at(4 + 32 * row + 4 * channel + 3) & 0xFF; };
    EXPECT_EQ(lastByteOf(0, 0), 0xA0) << "U and the parity";
    EXPECT_EQ(lastByteOf(0, 1), 0x90) << "V and the parity";
    EXPECT_EQ(lastByteOf(1, 0), 0x50) << "V and C";
    EXPECT_EQ(lastByteOf(1, 1), 0x60) << "U and C";
}

TEST(S331MMux, RefusesWhatAnElementCannotCarry)
{
    WaveFormat const mono{.channels = 1};
    std::pair<std::vector<WaveFormat>, wchar_t const*> const rows[] = {
        {{mono}, L"OperationNotAllowed: Mono audio channels must always be provided in pairs."},
        {{mono, {}}, L"OperationNotAllowed: A pair of mono audio channels must be provided prior to multiple"},
        {{mono, {.channels = 1, .bits = 24}},
            L"OperationNotAllowed: Trying to add mono channels with different sampling bits."},
        {{{.channels = 6}, {.channels = 4}}, L"OperationNotAllowed: SMPTE 331M elements carry at most eight"},
        {{{.channels = 3}}, L"OperationNotAllowed: An input of several channels must have an even number"},
        {std::vector(9, mono), L"OperationNotAllowed: Trying do add more sources than allowed in S331Mux."},
        {{{}, {.bits = 24}}, L"InvalidFormat: Trying to multiplex AES sources with different number of bits"},
        {{{.rate = 44100}}, L"InvalidFormat: SMPTE 331M elements carry sound of 48 kHz only."},
        {{{.tag = 6, .bits = 8}}, L"InvalidFormat: SMPTE 331M elements cannot carry A-law sound."},
    };
    for (auto const& [formats, message] : rows) {
        std::vector<std::string> waves;
        for (WaveFormat const& format : formats)
            waves.push_back(waveOf(format, noise(120)));
        // Only the start of the text is compared, because some messages go on. The error may come
        // from adding a wave or from reading the elements.
        EXPECT_THAT(failureOf([&] { multiplexed(waves); }), testing::StartsWith(message));
    }

    std::pair<std::string, wchar_t const*> const packets[] = {{"\0\x06\0\x10"s + noise(6), L"NotImplemented"},
        {"\0\x0A\x40\0"s + noise(10), L"InvalidFormat"}, {"\0\x06\0\0"s + noise(6), L"InvalidFormat"}};
    for (auto const& [packet, exception] : packets) {
        S331MMux mux(25);
        mux.addAES3Stream(inPieces(packet));
        // Adding the stream lies outside the check, so a bad packet must be reported by the first
        // read and not before.
        EXPECT_EQ(exceptionOf([&] { mux.read(1); }), exception);
    }
    EXPECT_EQ(exceptionOf([] { S331MMux(0); }), L"InvalidValue");
    // Half an element a second would need 96000 rows, more than the two count bytes of a header
    // can hold.
    EXPECT_EQ(exceptionOf([] { S331MMux({1, 2}); }), L"InvalidValue");
}

// After the failure the multiplexer stays unusable: asking for the end throws as well, so a caller
// cannot mistake the broken output for a complete one.
TEST(S331MMux, DoesNotTakeAFailureOfAnInputForItsEnd)
{
    std::string const wave = waveOf({}, noise(4 * 3840));
    for (int const read : {1, 2}) { // The header is read first, and then the sound.
        S331MMux mux(25);
        mux.addWaveStream(failingOnce(inPieces(wave, 5000), read));
        EXPECT_EQ(exceptionOf([&] { drained(mux); }), L"IOError");
        EXPECT_EQ(exceptionOf([&] { mux.endOfStream(); }), L"InvalidState");
        EXPECT_EQ(exceptionOf([&] { mux.read(1); }), L"InvalidState");
    }
}

TEST(AES3Analyzer, DescribesFfmpegsD10Sound)
{
    std::string const elements = concatenated(elementsByFfmpeg());
    AES3EssenceAnalyzer analyzer(inPieces(elements, 1001), AES3EssenceAnalyzer::BITRATE_30_MBPS, false);
    // Both calls come before any element was read. With the other bit rate setting, the next test
    // may choose a wrapping at this point.
    EXPECT_EQ(exceptionOf([&] { analyzer.universalLabel(); }), L"InvalidState");
    EXPECT_EQ(exceptionOf([&] { analyzer.wrappingScheme(3); }), L"InvalidState");
    Analysis const analysis(analyzer);
    EXPECT_TRUE(analysis.essence() == elements);
    EXPECT_EQ(analysis.duration(), 6);
    EXPECT_EQ(analysis.units[1].duration, Rate(1601, 48000));
    EXPECT_EQ(analyzer.editRate(), NTSC);
    EXPECT_FALSE(analyzer.isCBE());
    // The largest element has 1602 rows, and 4 + 32 * 1602 is 51268. Others have 1601, so the
    // units are not of constant size.
    EXPECT_EQ(analyzer.boundedEditUnitSize(), 51268);
    EXPECT_EQ(analyzer.essenceElementType(), 0x10);
    auto const& descriptor = analysis.descriptor<GenericSoundEssenceDescriptor>();
    EXPECT_EQ(endOf(*descriptor.essenceContainer()), "01.0d.01.03.01.02.01.06.01");
    EXPECT_EQ(descriptor.channelCount()->value(), 2U);
    EXPECT_EQ(descriptor.quantizationBits()->value(), 24U);
}

// The first element sets the rate: 960 rows mean 50 a second. Without validation a damaged element
// ends the essence quietly, even if a good one follows, whereas one of another rate is still
// handed out. With validation both throw; trailing bytes and cut elements do not.
TEST(AES3Analyzer, KeepsItsFirstRateAndEndsAtABadElement)
{
    // Builds an element of silence with two channels flagged. With 960 rows it has 4 + 32 * 960 =
    // 30724 bytes, the offset named in the messages.
    auto const element = [](char first, unsigned rows) {
        return first + le16(rows) + "\x03" + std::string(32 * rows, '\0');
    };
    std::string const good = element(0, 960);
    struct {
        char const* label;
        std::string rest;
        Sizes sizes;
        std::wstring failure; // with validation
    } const rows[] = {
        {"another rate", element(0, 800), {30724, 25604},
            L"InvalidFormat: The AES3 stream changes its edit rate to 60000/1001 at offset 30724."},
        {"a reserved bit", element('\x88', 960) + good, {30724},
            L"InvalidFormat: The AES3 stream is damaged at offset 30724."},
        {"an unknown count", element(0, 1000) + good, {30724},
            L"InvalidFormat: The AES3 stream is damaged at offset 30724."},
        {"trailing bytes", std::string(30724, 'x'), {30724}, L""},
        {"a cut element", good.substr(0, 30723), {30724}, L""},
        {"a cut header", good.substr(0, 3), {30724}, L""},
    };
    for (auto const& row : rows) {
        AES3EssenceAnalyzer analyzer(inPieces(good + row.rest), AES3EssenceAnalyzer::BITRATE_OTHER_MBPS, false);
        analyzer.wrappingScheme(4);
        EXPECT_EQ(Analysis(analyzer).unitSizes(), row.sizes) << row.label;
        EXPECT_EQ(analyzer.editRate(), 50) << row.label;
        EXPECT_TRUE(analyzer.isCBE()) << row.label;
        EXPECT_EQ(endOf(analyzer.universalLabel()), "01.0d.01.03.01.02.06.04.00");
        EXPECT_EQ(analyzer.essenceElementType(), 4);

        // A new analyzer and a new source are needed, since the first ones have been read to their
        // end.
        AES3EssenceAnalyzer strict(inPieces(good + row.rest), AES3EssenceAnalyzer::BITRATE_OTHER_MBPS, false);
        strict.validate(true);
        EXPECT_EQ(failureOf([&] { Analysis{strict}; }), row.failure) << row.label;
    }
}

TEST(AES3Analyzer, TakesTheWordLengthFromTheStatusOrTheSamples)
{
    // The sound has 24 bits by its status, and uses 20 of them from element 11 on.
    std::string const sound = std::string(6 * 960 * 11, '\0') + times(2 * 960, "\x10\0\0"s);
    std::string const stream = concatenated(multiplexed({waveOf({.bits = 24}, sound)}, 50));
    // Changes a copy, and only the words of channel 0. The count must not exceed the 960 rows of
    // the first element, because the header of the second would shift the offsets after it.
    auto const changingRows = [&](std::size_t count, std::function<void(std::size_t row, char* word)> const& change) {
        std::string changed = stream;
        for (std::size_t row = 0; row < count; ++row)
            change(row, &changed[4 + 32 * row]);
        return changed;
    };
    // A status block spreads its bits over 192 rows, one in each word, so toggling 0x40 in row n
    // changes bit n of the block. Bit 0 tells professional from consumer use.
    auto const withStatusBit = [&](std::size_t bit) {
        return changingRows(192, [=](std::size_t row, char* word) { word[3] ^= row == bit ? 0x40 : 0; });
    };
    // The first whole block then lies across the first two elements, and is one of zeros: that of a consumer.
    std::string lateBlock = changingRows(960, [](std::size_t row, char* word) {
        // Leaves a single start of a block, in the last row of the first element, and clears the
        // status bits of that element.
        word[0] = row == 959 ? 0x08 : 0;
        word[3] = 0;
    });
    // Removes the block start in the first row of the second element; otherwise the block begun
    // one row earlier would be cut off after a single row.
    lateBlock[30724 + 4] = 0;
    struct {
        char const* label;
        std::string stream;
        bool fromSamples;
        unsigned bits;
    } const rows[] = {
        {"the status", stream, false, 24},
        {"the samples", stream, true, 20},
        {"a consumer status", withStatusBit(0), false, 20},
        {"a status without a word length", withStatusBit(16), false, 20},
        {"a block across two elements", lateBlock, false, 20},
    };
    for (auto const& row : rows) {
        // If the status gives no usable word length, the analyzer falls back to the samples, which
        // is why the last three rows expect 20 although samples were not asked for.
        AES3EssenceAnalyzer analyzer(inPieces(row.stream), AES3EssenceAnalyzer::BITRATE_50_MBPS, row.fromSamples);
        Analysis const analysis(analyzer);
        EXPECT_EQ(analysis.units.size(), 12U) << row.label;
        EXPECT_EQ(analysis.descriptor<GenericSoundEssenceDescriptor>().quantizationBits()->value(), row.bits)
            << row.label;
    }
}

} // namespace
} // namespace Quorvel::Tests
