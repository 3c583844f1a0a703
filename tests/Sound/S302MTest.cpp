/*
 * Checks SMPTE 302M sound in both directions. WaveToS302M packs WAVE sound into packets,
 * S302M::Source unpacks them and looks for bursts of coded data, and the analyzer cuts the sound
 * into edit units and describes it. Many inputs come from packetsFrom(), so a test can compare the
 * decoded sound with what went in. A packet has a header of 4 bytes, then 5 bytes for a channel
 * pair in a frame at 16 bits, or 7 at 24; the byte counts below follow from that.
 */
#include "Fixtures.h"

#include <Quorvel/Essence/AES3/ChannelStatusDumper.h>
#include <Quorvel/Essence/AES3/S302M/SamplePair.h>
#include <Quorvel/Essence/AES3/S302M/Source.h>
#include <Quorvel/Essence/Converters/WaveToS302M.h>
#include <Quorvel/GenericContainer/AES3/S302M/EssenceAnalyzer.h>
#include <Quorvel/Metadata/Structural/AES3AudioEssenceDescriptor.h>

#include <numeric>

namespace Quorvel::Tests {
namespace {

using namespace Essence::AES3;
using Essence::Converters::WaveToS302M;
using Analyzer = GenericContainer::AES3::S302M::EssenceAnalyzer;

std::string packetsFrom(WaveFormat const& format, std::string const& sound)
{
    WaveToS302M packets(inPieces(waveOf(format, sound)));
    return drained(packets);
}

std::string decoded(std::string const& packets)
{
    S302M::Source source(inPieces(packets, 999));
    return drained(source);
}

TEST(S302MHeader, HasItsFieldsInPlace)
{
    // The channel bits 11 mean 2 + 2 * 3 = 8. The identification lies across bytes 2 and 3, six
    // bits and two, and the sample bits 10 mean 16 + 4 * 2 = 24.
    std::uint8_t bytes[]{0x07, 0x80, 0b11'000000, 0b01'10'0101}; // 1920 bytes, 8 channels, channel 1, 24 bits
    S302M::Header header(bytes);
    EXPECT_EQ(header.audioPacketSize(), 1920);
    EXPECT_EQ(header.numberOfChannels(), 8);
    EXPECT_EQ(header.channelIdentification(), 1);
    EXPECT_EQ(header.bitsPerSample(), 24);

    header.numberOfChannels(4);
    // Refused values leave the field as it was: 3 channels keep the 4, and 32 bits keep the 20.
    // The low four bits of the last byte are kept too. The identification 0x86 splits into 100001
    // and 10.
    header.numberOfChannels(3);
    header.channelIdentification(0x86);
    header.bitsPerSample(20);
    header.bitsPerSample(32);
    header.serialize(bytes);
    EXPECT_THAT(bytes, testing::ElementsAre(0x07, 0x80, 0b01'100001, 0b10'01'0101));
}

TEST(S302MSource, DecodesWhatFfmpegEncodes)
{
    std::string const s24 = encoded(tones("-f s24le"));
    std::string s20 = s24;
    // Samples are little-endian, so the low four of the 24 bits are in the first byte of three;
    // 20-bit sound does not carry them.
    for (std::size_t at = 0; at < s20.size(); at += 3)
        s20[at] &= '\xF0';
    std::pair<std::string, std::string> const rows[] = {{"-sample_fmt s16", encoded(tones("-f s16le"))},
        {"-sample_fmt s32 -bits_per_raw_sample 20", s20}, {"-sample_fmt s32", s24}};
    for (auto const& [options, sound] : rows)
        EXPECT_TRUE(decoded(encoded(tones("-c:a s302m -strict -2 " + options + " -map 0 -f data"))) == sound)
            << options;
}

TEST(S302MSource, EndsForGoodAtABadPacket)
{
    // Two frames of 5 bytes behind the header make 14 bytes. Cut to 13, the packet still gives its
    // first frame.
    std::string const good = packetsFrom({}, "aabbccdd");
    struct {
        char const* label;
        std::string stream, sound;
    } const rows[] = {
        {"a cut header", good + good.substr(0, 3), "aabbccdd"},
        {"a cut payload", good + good.substr(0, 13), "aabbccddaabb"},
        {"no payload", good + "\0\0\0\0"s + good, "aabbccdd"},
        {"no whole frames", good + "\0\x09"s + good.substr(2, 11) + good, "aabbccddaabb"},
        {"a cut first packet", good.substr(0, 13), ""},
        {"a cut first header", good.substr(0, 3), ""},
        {"reserved bits per sample", "\0\x05\0\x30"s + "12345" + good, ""},
    };
    for (auto const& row : rows) {
        S302M::Source source(inPieces(row.stream, 3));
        DataIO::Chain sound;
        EXPECT_EQ(source.readSamples(1, sound) + source.readSamples(100, sound), row.sound.size() / 4) << row.label;
        EXPECT_EQ(bytesOf(sound), row.sound) << row.label;
        EXPECT_TRUE(source.endOfStream()) << row.label;
        // The first packet gives the format, so info() works after later damage but fails if that
        // packet gave no sound.
        EXPECT_EQ(exceptionOf([&] { source.info(); }), row.sound.empty() ? L"InvalidFormat" : L"") << row.label;
    }
    EXPECT_EQ(exceptionOf([&] { decoded(good + packetsFrom({.channels = 4}, "aabbccdd")); }), L"InvalidFormat");
}

TEST(S302MSource, LosesNothingWhenItsInputFails)
{
    std::string const packets = packetsFrom({}, "aabbccdd") + packetsFrom({}, "eeff");
    for (int const read : {2, 4}) {
        S302M::Source source(failingOnce(inPieces(packets, 5), read));
        std::string sound;
        auto const readAllPackets = [&] {
            for (int packet = 0; packet < 2; ++packet)
                sound += bytesOf(*source.read(1));
        };
        EXPECT_EQ(exceptionOf(readAllPackets), L"IOError");
        // What was read before the failure and what is drained after it must join without a gap,
        // so the bytes of a half-read packet have to be kept.
        EXPECT_EQ(sound + drained(source), "aabbccddeeff");
    }
}

TEST(S302MSource, FindsTheDataTypeOfABurst)
{
    // Words are little-endian, so these are F872 and 4E1F. The word behind them has the data type
    // in its low five bits: E1 gives 1. In 24 bits the type is 8 bits higher, so 5C gives 28. Four
    // words of zeros in front are enough, three are not.
    std::string const sync16 = "\x72\xF8\x1F\x4E";
    struct {
        char const* label;
        unsigned bits;
        std::string sound;
        int dataType;
    } const rows[] = {
        {"AC-3", 16, "abcd" + std::string(8, '\0') + sync16 + "\xE1xyz", 1},
        {"Dolby E", 24, std::string(12, '\0') + "\x72\xF8\x96\x1F\x4E\xA5" + "x\x5Cxxxx", 28},
        {"a type without a label", 16, std::string(8, '\0') + sync16 + "\x07xyz", 0xFF},
        {"three words of zeros", 16, "ab" + std::string(6, '\0') + sync16 + "\x01xyz", 0xFF},
        {"a burst that is cut", 16, std::string(8, '\0') + sync16, 0xFF},
    };
    for (auto const& row : rows)
        EXPECT_EQ(S302M::Source(inPieces(packetsFrom({.bits = row.bits}, row.sound))).info().dataType, row.dataType)
            << row.label;
}

TEST(S302MSource, LooksForABurstBehindTheFirstPacketAndLosesNothing)
{
    // With the 2 bytes that the first row adds, this makes whole frames, and as noise has no zeros
    // there is no other burst to find.
    std::string const burst = std::string(8, '\0') + "\x72\xF8\x1F\x4E\x1C\0"s;
    struct {
        char const* label;
        std::string sound;
        int dataType;
    } const rows[] = {
        {"the rest of a burst and the next one", noise(4 * 2000) + burst + noise(4 * 2000 + 2), 28},
        {"PCM", noise(4 * 4000), 0xFF},
        {"a stream that pauses", noise(4 * 100), 0xFF},
    };
    for (auto const& row : rows) {
        WaveToS302M encoder(inPieces(waveOf({}, row.sound)));
        auto const packets = slicesOf(encoder, /*wish*/ 200);
        // The input pauses without an end, so looking ahead must stop by itself, and the sound is
        // read by count instead of being drained.
        S302M::Source source(pieces({packets.begin(), packets.end()}, /*endless*/ true));
        EXPECT_EQ(source.info().dataType, row.dataType) << row.label;
        DataIO::Chain sound;
        source.readSamples(row.sound.size() / 4, sound);
        EXPECT_TRUE(bytesOf(sound) == row.sound) << row.label;
    }
}

TEST(WaveToS302M, EncodesEveryPairAndStopsWithTheSound)
{
    for (WaveFormat const format : {WaveFormat{}, {.bits = 24}, {.channels = 8}, {.channels = 6, .bits = 24}}) {
        std::string const sound = noise(14'000 * format.frameSize());
        Templates::SharedPtr<WaveToS302M> const packets(
            new WaveToS302M(inPieces(waveOf(format, sound) + chunk("LIST", noise(100)))));
        S302M::Source source(packets);
        auto const slices = slicesOf(source);
        EXPECT_TRUE(concatenated(slices) == sound) << format.channels << " of " << format.bits;
        // A payload has at most 65535 bytes. Six channels of 24 bits take 21 a frame, so 3120
        // frames fit, and 14000 need five packets.
        EXPECT_LE(slices.size(), 5U) << "The packets are as large as they can be.";
    }
    WaveToS302M packets(inPieces(waveOf({}, noise(4000))));
    // The wish counts the payload without the header: 1000 bytes hold 200 frames of 5. A wish of 3
    // is less than a frame and still gives one, 4 + 5 bytes.
    EXPECT_EQ(packets.read(1000)->size(), 1004U);
    EXPECT_EQ(packets.read(3)->size(), 9U);
}

TEST(WaveToS302M, RefusesWhatItCannotCarry)
{
    std::pair<WaveFormat, wchar_t const*> const rows[] = {
        {{.channels = 1}, L"InvalidFormat: SMPTE 302M carries 2, 4, 6 or 8 channels."},
        {{.channels = 10}, L"InvalidFormat: SMPTE 302M carries 2, 4, 6 or 8 channels."},
        {{.rate = 44100}, L"InvalidFormat: SMPTE 302M carries sound of 48 kHz only."},
        {{.tag = 6, .bits = 8}, L"InvalidFormat: Wave file contains invalid data"},
        {{.bits = 32}, L"InvalidFormat: SMPTE 302M does not support 32 bits per sample."},
        {{.bits = 20}, L"NotImplemented: AES3 source still does not support 20 bit per sample."},
        {{.blockAlign = 2}, L"InvalidFormat: The block align of the sound is too small for its channels."},
    };
    for (auto const& row : rows)
        EXPECT_EQ(failureOf([&] { packetsFrom(row.first, noise(120)); }), row.second);
}

TEST(S302MAnalyzer, CutsByRateAndGroupWhetherOrNotItHasReadAhead)
{
    // At 25 a unit has 48000 / 25 = 1920 frames, or 7680 bytes. At 30000/1001 it would be 1601.6,
    // so the ends are rounded to 1602, 3203, 4805, 6406 and 8008, and a constantSize of 0 says
    // that the size varies. A short last unit adds nothing to the duration unless it is the sole
    // one.
    struct {
        Rate rate;
        unsigned group;
        Sizes frames;
        int constantSize;
        long long duration;
    } const rows[] = {
        {25, 1, {1920, 1920, 100}, 7680, 2},
        {25, 1, {100}, 7680, 1},
        {25, 35, {67'200, 1920}, 7680, 36},
        {{30000, 1001}, 1, {1602, 1601, 1602, 1601, 1602, 1602}, 0, 6},
        {{30000, 1001}, 5, {8008, 8008}, 0, 10},
    };
    for (auto const& row : rows) {
        std::string const sound = noise(4 * std::accumulate(row.frames.begin(), row.frames.end(), 0U));
        Sizes sizes = row.frames;
        for (auto& size : sizes)
            size *= 4;
        for (bool const readAhead : {false, true}) {
            SCOPED_TRACE(text(row.rate) + " in groups of " + std::to_string(row.group) + (readAhead ? ", late" : ""));
            Analyzer analyzer(inPieces(packetsFrom({}, sound) + "\x01")); // A cut header costs no sample.
            analyzer.wrappingScheme(4);
            // Preloading comes before the rate and group are set, and the cut must not depend on
            // it.
            if (readAhead)
                analyzer.preload();
            analyzer.editRate(row.rate);
            analyzer.groupEditUnits(row.group);
            EXPECT_EQ(analyzer.isCBE() ? analyzer.boundedEditUnitSize() : 0, row.constantSize);
            Analysis const analysis(analyzer);
            EXPECT_EQ(analysis.unitSizes(), sizes);
            EXPECT_TRUE(analysis.essence() == sound);
            EXPECT_EQ(analysis.duration(), row.duration);
        }
    }
}

TEST(S302MAnalyzer, ThrowsWithValidationWhereDamageWouldLoseSound)
{
    std::string const packet = packetsFrom({}, noise(4 * 1000));
    struct {
        char const* label;
        std::string rest;
        bool throws;
    } const rows[] = {
        {"no size", "\0\0"s + packet.substr(2) + packet, true},
        {"a size beyond the end", "\xFF\xFF" + packet.substr(2) + packet, true},
        {"a cut packet", packet.substr(0, 5000), false},
        {"padding", std::string(packet.size(), '\0'), false},
    };
    // Damage with more sound behind it throws when validation is on. A cut at the end or zeros as
    // padding are accepted, for no whole frame is lost by them.
    for (auto const& row : rows) {
        for (bool const validate : {false, true}) {
            Analyzer analyzer(inPieces(packet + packet + row.rest));
            analyzer.validate(validate);
            // Braces make a temporary; with parentheses the statement would declare a variable
            // named analyzer.
            std::wstring const failure = failureOf([&] { Analysis{analyzer}; });
            EXPECT_EQ(failure.starts_with(L"InvalidFormat: The SMPTE 302M stream is damaged"), row.throws && validate)
                << row.label << (validate ? " with validation" : "");
        }
    }
}

TEST(S302MAnalyzer, CompletesALastUnitThatNoFillItemCouldPad)
{
    Analyzer analyzer(inPieces(packetsFrom({}, noise(4 * 1919))));
    // One frame is missing from 1920. Those 4 bytes are fewer than the 17 that a KLV fill item
    // needs for key and length, so the unit is filled with zeros.
    EXPECT_TRUE(Analysis(analyzer).essence() == noise(4 * 1919) + std::string(4, '\0'));
}

TEST(S302MAnalyzer, LabelsTheWrappingAndRefusesOtherStreams)
{
    struct {
        Analyzer::WrappingKind kind;
        int scheme;
        char const* label;
        int itemType, elementType;
    } const rows[] = {
        {Analyzer::AES3_WRAPPING, 4, "01.0d.01.03.01.02.06.04.00", 0x16, 0x04},
        {Analyzer::AES3_WRAPPING, 0x7F, "01.0d.01.03.01.02.06.7f.00", 0x16, 0x0C},
        {Analyzer::TRANSPORT_STREAM_WRAPPING, 3, "01.0d.01.03.01.02.06.03.00", 0x16, 0x03},
        {Analyzer::TRANSPORT_STREAM_WRAPPING, 4, "02.0d.01.03.01.02.09.09.02", 0x17, 0x06},
    };
    Analyzer analyzer(inPieces("no packets"));
    for (auto const& row : rows) {
        analyzer.wrappingKind(row.kind);
        analyzer.wrappingScheme(row.scheme);
        EXPECT_EQ(endOf(analyzer.universalLabel()), row.label);
        EXPECT_EQ(analyzer.itemTypeIdentifier(), row.itemType) << row.label;
        EXPECT_EQ(analyzer.essenceElementType(), row.elementType) << row.label;
    }
    // Read as a header, these bytes have the reserved code for the sample bits, so there is no
    // rate to tell.
    EXPECT_FALSE(analyzer.preload());
    EXPECT_EQ(exceptionOf([&] { analyzer.audioSamplingRate(); }), L"InvalidState");
}

TEST(S302MAnalyzer, DescribesTheChannelStatusAndTheBursts)
{
    // The block says 48 kHz, unlocked, no emphasis, professional; stereo; 24 bits of 24.
    ChannelStatus status({0b10'1'001'0'1, 0x02, 0b101'100});
    status.crc(0x55);
    ChannelStatusDumper bits(status);
    // 0x0578 is 1400, or 200 * 7. A channel status block takes 192 frames, so 200 hold a whole
    // one.
    std::string packet = "\x05\x78\x00\x20"s; // 200 frames of 7 bytes, 2 channels, 24 bits
    for (int frame = 0; frame < 200; ++frame) {
        S302M::SamplePair pair;
        bits.pop(pair.blockStart, pair.second.channelStatus);
        // Frames 0 and 1 are the four words of zeros, frame 2 has the sync words, and frame 3
        // begins with type 28, which appears as 1c in the label below.
        pair.first.sample = frame == 2 ? 0x96F872 : frame == 3 ? 28 << 8 : 0;
        pair.second.sample = frame == 2 ? 0xA54E1F : 0;
        std::uint8_t bytes[7];
        S302M::PairCodec<24>::encode(pair, bytes);
        packet.append(std::begin(bytes), std::end(bytes));
    }
    ASSERT_EQ(packet.substr(4, 7), "\0\0\0\x10\0\0\x02"s) << "The first pair has F and the second channel's C.";

    Analyzer analyzer(inPieces(packet));
    Analysis const analysis(analyzer);
    auto const& descriptor = analysis.descriptor<Metadata::Structural::AES3AudioEssenceDescriptor>();
    EXPECT_EQ(endOf(*descriptor.soundEssenceCompression()), "01.04.02.02.02.03.02.1c.00");
    EXPECT_FALSE(descriptor.lockedUnlocked()->value());
    EXPECT_EQ(descriptor.electroSpatialFormulation()->value(), 4);
    EXPECT_EQ(descriptor.emphasis()->value(), 4);
    EXPECT_EQ(descriptor.auxBitsMode()->value(), 1);
    EXPECT_EQ(descriptor.avgBps()->value(), 288'000U);
    // The block was written into the second channel, hence index 1.
    EXPECT_EQ(descriptor.channelStatusMode(1)->value(), 2);
    EXPECT_EQ(descriptor.fixedChannelStatusData(1)->value()[23], 0x55);
}

} // namespace
} // namespace Quorvel::Tests
