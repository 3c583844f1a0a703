/*
 * Checks the AAC analyzer, which cuts an ADTS stream into frames and describes it, and walkFrame,
 * which follows the bit syntax inside a frame. Streams come from FFmpeg where real syntax matters
 * and from Frame and the bit helpers where a rare or broken case is needed. walk calls the syntax
 * walker on one frame, while analyse sends a whole stream through the analyzer and collects its
 * units. The two are used together at the end to show that a frame with damaged contents is still
 * delivered.
 */
#include <Quorvel/GenericContainer/MPEG/AAC/AACEssenceAnalyzer.h>

#include "Streams.h"

#include <Quorvel/DataIO/MemoryBitReader.h>
#include <Quorvel/Essence/MPEG/AAC/ADTSHeader.h>
#include <Quorvel/Essence/MPEG/AAC/FrameWalk.h>
#include <Quorvel/Essence/MPEG/AAC/Tables.h>
#include <Quorvel/Metadata/Structural/AACSubDescriptor.h>
#include <Quorvel/Metadata/Structural/MPEGAudioDescriptor.h>
#include <Support/Bits.h>
#include <Support/Failure.h>
#include <Support/Slices.h>

#include <gtest/gtest.h>

namespace Quorvel::GenericContainer::MPEG::AAC {
namespace {

using namespace Tests;
using namespace Essence::MPEG::AAC;
using Metadata::Structural::AACSubDescriptor;
using Metadata::Structural::MPEGAudioDescriptor;

// The order matters: the position of each name is the three-bit number written in front of an
// element.
enum Element { SCE, CPE, CCE, LFE, DSE, PCE, FIL, END };

/// A made-up frame. Calling it gives its bytes.
struct Frame {
    // An END alone, three bits filled up to one byte, so the default frame has 7 + 1 = 8 bytes.
    std::string body = Bits().u(3, END).bytes();
    bool mpeg2 = false;
    // Only sets the header bit, which is written inverted. The checksum bytes themselves have to
    // be part of the body.
    bool hasCRC = false;
    unsigned int profile = 1;
    unsigned int frequencyIndex = 3;
    unsigned int channelConfiguration = 1;
    unsigned int blocks = 1;
    // Is added to the length field but leaves the bytes as they are.
    int lengthError = 0;

    std::string operator()() const
    {
        // The fields add up to 56 bits, the 7 bytes that the length field counts in addition to
        // the body. The number of blocks is written less one.
        Bits bits;
        bits.u(12, 0xFFF).flag(mpeg2).u(2, 0).flag(!hasCRC).u(2, profile).u(4, frequencyIndex).flag(false);
        bits.u(3, channelConfiguration).u(4, 0).u(13, 7 + body.size() + lengthError).u(11, 0x7FF).u(2, blocks - 1);
        return bits.bytes() + body;
    }
};

/// Appends the ics_info() of a long window.
Bits& longWindow(Bits& bits, unsigned int maxSfb) { return bits.u(1, 0).u(2, 0).u(1, 0).u(6, maxSfb).flag(false); }

/// Appends a channel without any band.
Bits& silentChannel(Bits& bits) { return longWindow(bits.u(8, 100), 0).u(3, 0); }

// The count of 2 covers the extension type and the zeros after it: 4 + 12 bits are two bytes. Type
// 13 is what makes the walker report SBR.
Bits& sbrFill(Bits& bits) { return bits.u(3, FIL).u(4, 2).u(4, 13).u(12, 0); }

/// Returns a block whose program config element declares that many front pairs and one LFE channel.
std::string programConfig(unsigned int pairs)
{
    Bits bits;
    // With p pairs the element declares 2 * p + 1 channels, so one pair gives 3 and two pairs give
    // 5.
    bits.u(3, PCE).u(4, 0).u(2, 1).u(4, 3).u(4, pairs).u(4, 0).u(4, 0).u(2, 1).u(3, 0).u(4, 0).u(3, 0);
    for (unsigned int i = 0; i < pairs; ++i)
        bits.flag(true).u(4, i);
    // The comment text starts on a byte boundary. A walker that misses the alignment reads a wrong
    // comment length and does not find END.
    return bits.u(4, 0).align().u(8, 2).append("hi").u(3, END).bytes();
}

FrameContents walk(std::string const& frame)
{
    std::span const bytes(reinterpret_cast<std::uint8_t const*>(frame.data()), frame.size());
    DataIO::MemoryBitReader bits(bytes);
    ADTSHeader header;
    header.load(bits);
    // The walker gets the body without the header, so walkedSize is to be compared with the size
    // of the body.
    return walkFrame(header, bytes.subspan(ADTSHeader::SIZE));
}

Analysis analyse(std::string const& stream)
{
    AACEssenceAnalyzer analyzer(inPieces(stream));
    return Analysis(analyzer);
}

TEST(AAC, CutsAndDescribesAStream)
{
    std::string const stream = encoded(TONE + "-ac 2 -c:a aac -f adts");
    // Cut as finely as possible, so headers and frames have to be put together across slices.
    AACEssenceAnalyzer analyzer(inPieces(stream, 1));
    Analysis const analysis(analyzer);
    EXPECT_EQ(analysis.units.size(), 48u);
    EXPECT_EQ(analysis.duration(), 48);
    EXPECT_TRUE(analysis.essence() == stream);
    // A frame holds 1024 samples, and 48000 / 1024 is 375/8.
    EXPECT_EQ(text(analyzer.editRate()), "375/8");
    EXPECT_FALSE(analyzer.isCBE());

    auto const& descriptor = analysis.descriptor<MPEGAudioDescriptor>();
    EXPECT_EQ(text(descriptor.audioSamplingRate()->value()), "48000/1");
    EXPECT_EQ(descriptor.channelCount()->value(), 2u);
    EXPECT_EQ(endOf(*descriptor.essenceContainer()), "0d.0d.01.03.01.02.17.01.00");
    EXPECT_EQ(endOf(*descriptor.soundEssenceCompression()), "0d.04.02.02.02.04.04.01.00");
    auto const& sub = dynamic_cast<AACSubDescriptor&>(*descriptor.linkedSubDescriptor(0));
    EXPECT_EQ(sub.aacSamplingFrequency()->value(), 3);
    EXPECT_EQ(sub.aacChannelConfiguration()->value(), 2);
}

// Channel configuration 0 leaves the count to the program config element. The first frame of the
// second stream has none, so the 5 channels come from the second frame, and the 3 of the last one
// change nothing. Configuration 7 stands for 8 channels by itself, whatever the element in the
// body says.
TEST(AAC, TakesTheChannelCountFromTheFirstProgramConfigElement)
{
    auto const channelsOf = [](std::string const& stream) {
        return analyse(stream).descriptor<MPEGAudioDescriptor>().channelCount()->value();
    };
    auto const frame = [](std::string const& body) { return Frame{.body = body, .channelConfiguration = 0}(); };
    EXPECT_EQ(channelsOf(dataBytes(L"aac-program-config.aac")), 3u);
    EXPECT_EQ(channelsOf(frame(Frame{}.body) + frame(programConfig(2)) + frame(programConfig(1))), 5u);
    EXPECT_EQ(channelsOf(Frame{.body = programConfig(1), .channelConfiguration = 7}()), 8u);
}

TEST(AAC, DoublesOnlyTheSamplingRateForSBRInTheFirstFrame)
{
    Bits bits;
    sbrFill(silentChannel(bits.u(3, SCE).u(4, 0))).u(3, END);
    // Frequency index 6 is 24000 Hz. SBR doubles the reported sampling rate to 48000, but a frame
    // still lasts 1024 samples at 24000 Hz, so the edit rate stays 24000 / 1024 = 375/16.
    std::string const sbr = Frame{.body = bits.bytes(), .mpeg2 = true, .frequencyIndex = 6}();
    AACEssenceAnalyzer analyzer(inPieces(sbr + sbr));
    Analysis const analysis(analyzer);
    EXPECT_EQ(text(analyzer.audioSamplingRate()), "48000/1");
    EXPECT_EQ(text(analyzer.editRate()), "375/16");
    EXPECT_EQ(text(analysis.units[1].duration), "16/375");
    EXPECT_EQ(
        endOf(*analysis.descriptor<MPEGAudioDescriptor>().soundEssenceCompression()), "0d.04.02.02.02.04.03.02.00");
    EXPECT_EQ(analyzer.boundedEditUnitSize(), static_cast<int>(sbr.size()));

    // Here SBR appears only in the second frame, which is too late to change the rate.
    AACEssenceAnalyzer late(inPieces(Frame{.frequencyIndex = 6}() + sbr));
    EXPECT_EQ(Analysis(late).units.size(), 2u);
    EXPECT_EQ(text(late.audioSamplingRate()), "24000/1");
}

TEST(AAC, CountsEveryRawDataBlockInTheHostsEditRate)
{
    AACEssenceAnalyzer analyzer(inPieces(times(15, Frame{.body = times(3, Frame{}.body), .blocks = 3}())));
    // The edit rate must be chosen before preload; afterwards a change is refused.
    analyzer.editRate(25);
    ASSERT_TRUE(analyzer.preload());
    EXPECT_EQ(exceptionOf([&] { analyzer.editRate(30); }), L"InvalidState");
    EXPECT_TRUE(analyzer.requiresPosTable());
    Analysis const analysis(analyzer);
    // Three blocks of 1024 samples at 48000 Hz last 8/125 s. Fifteen such frames last 0.96 s,
    // which is 24 edit units at 25 per second.
    EXPECT_EQ(text(analysis.units[0].duration), "8/125");
    EXPECT_EQ(analysis.duration(), 24);
}

// Each bad piece follows one good frame. The length error of -2 gives 7 + 1 - 2 = 6, less than the
// header alone. Index 12 is refused here in a frame marked as MPEG-2. A lone "x" is an error and
// not a cut frame, because it cannot begin a sync word.
TEST(AAC, RefusesWhatIsNoFrameAndDropsACutOne)
{
    std::string const good = Frame{}();
    struct {
        std::string second;
        std::wstring failure;
    } const cases[] = {
        {"x" + good, L"NotImplemented: Only ADTS AAC supported"},
        {"x", L"NotImplemented: Only ADTS AAC supported"},
        {Frame{.profile = 0}(), L"InvalidFormat: Invalid profile_ObjectType: 0"},
        {Frame{.frequencyIndex = 13}(), L"InvalidFormat: Invalid sampling_frequency_index value: 13"},
        {Frame{.mpeg2 = true, .frequencyIndex = 12}(), L"InvalidFormat: Invalid sampling_frequency_index value: 12"},
        {Frame{.lengthError = -2}(), L"InvalidFormat: Invalid aac_frame_length value: 6"},
        {Frame{.frequencyIndex = 4}(),
            L"InvalidFormat: The AAC stream changes its sampling frequency from 48000 to 44100 Hz at offset " +
                std::to_wstring(good.size()) + L"."},
    };
    for (auto const& row : cases)
        EXPECT_EQ(failureOf([&] { analyse(good + row.second); }), row.failure);
    // Every proper beginning of a frame, from 0 to 7 bytes, is dropped without a failure.
    for (std::size_t size = 0; size < good.size(); ++size)
        EXPECT_EQ(analyse(good + good.substr(0, size)).units.size(), 1u) << size << " bytes of the second frame";
}

TEST(AACWalk, EndsInTheLastByteOfRealFramesAtEveryFrequency)
{
    // The bursts call for short windows, and their noise for the large codebooks.
    std::string const sound =
        "-f lavfi -i \"aevalsrc='random(0)*lt(mod(n,5000),900)+sin(n/3)/4|sin(n/7)/2+random(1)/99'";
    for (SamplingFrequency const& frequency : AAC_SAMPLING_FREQUENCIES_MPEG4) {
        std::string const rate = std::to_string(frequency.hertz);
        Analysis const analysis = analyse(encoded(sound + ":s=" + rate + "\" -frames:a 12 -c:a aac -f adts"));
        // Without this check the loop below would also pass on a stream that gave no units.
        ASSERT_GE(analysis.units.size(), 12u);
        for (EditUnit const& unit : analysis.units)
            EXPECT_EQ(walk(bytesOf(unit.data)).walkedSize, unit.data.size() - ADTSHeader::SIZE) << rate << " Hz";
    }
}

TEST(AACWalk, PassesOverTheElementsThatFFmpegDoesNotWrite)
{
    constexpr unsigned int NOISE_CODEBOOK = 13;
    Bits data, fill, tools, coupling;
    // A count of 255 calls for a second count byte that is added to it: 255 + 1 = 256 bytes
    // follow.
    data.u(3, DSE).u(4, 0).flag(true).u(8, 255).u(8, 1).align().append(std::string(256, '\xFF'));

    // A count of 15 is extended by the next byte, less one: 15 + 0 - 1 = 14. The parts below take
    // 30 + 50 + 24 + 8 = 112 bits, which are these 14 bytes.
    fill.u(3, FIL).u(4, 15).u(8, 0);                                      // 14 bytes follow.
    fill.u(4, 11).flag(true).u(8, 0).flag(true).u(8, 1).u(8, 0);          // dynamic range: tag, excluded channels
    fill.flag(true).u(4, 1).u(4, 0).u(16, 0).flag(true).u(8, 0).u(16, 0); // two bands, reference level, gains
    fill.u(4, 2).u(4, 0).u(8, 1).u(8, 0xFF);                              // ancillary data of one byte
    fill.u(4, 1).u(4, 0);                                                 // fill data

    tools.u(3, LFE).u(4, 0).u(8, 100).u(1, 0).u(2, 1).u(1, 0).u(6, 1); // a long start window of one band
    tools.flag(true).flag(true).u(11, 0).u(3, 0).u(1, 0);              // long term prediction
    tools.u(4, NOISE_CODEBOOK).u(5, 1).u(9, 0);                        // section, noise energy
    // The pulse count is written less one, and each of the two pulses takes 9 of the 18 bits.
    tools.flag(true).u(2, 1).u(6, 0).u(18, 0).flag(false);             // two pulses, no TNS
    // The first window gives 4 bits to the location of a gain change, and the second only 2.
    tools.flag(true).u(2, 1).u(3, 1).u(4 + 4, 0).u(3, 1).u(4 + 2, 0);  // gain control in both windows

    // The count of 1 means two targets: a channel pair with a gain list for either side, and a
    // single channel. Of these three lists the first is not written, which leaves the two at the
    // end of the element.
    coupling.u(3, CCE).u(4, 0).flag(false).u(3, 1).flag(true).u(4, 0).u(2, 3).flag(false).u(4, 0).u(4, 0);
    longWindow(coupling.u(8, 100), 1).u(4, NOISE_CODEBOOK).u(5, 1).u(9, 0).u(3, 0);
    coupling.flag(true).u(1, 0).flag(false).u(1, 0); // a common gain, and a gain for the one band

    for (Bits* const bits : {&data, &fill, &tools, &coupling}) {
        // Works on a copy, because sbrFill appends in place and the original still needs its END.
        // Finding SBR behind the element proves that the walker passed over it to the exact bit.
        Bits withSBR = *bits;
        EXPECT_TRUE(walk(Frame{sbrFill(withSBR).bytes()}()).hasSBR);
        std::string const body = bits->u(3, END).bytes();
        EXPECT_EQ(walk(Frame{body}()).walkedSize, body.size());
    }

    std::string const checked = "ppCC" + times(2, programConfig(1) + "CC"); // pp is a position, and CC a checksum.
    FrameContents const contents = walk(Frame{.body = checked, .hasCRC = true, .blocks = 2}());
    EXPECT_EQ(contents.walkedSize, checked.size());
    // Each of the two blocks declares 2 + 1 channels, and the walker adds them up.
    EXPECT_EQ(contents.programChannelCount, 6u);
}

TEST(AACWalk, EndsAtDamagedSyntaxAndTheFrameIsDelivered)
{
    auto const channel = [](unsigned int maxSfb, unsigned int codebook, unsigned int sectionLength) {
        Bits bits;
        longWindow(bits.u(3, SCE).u(4, 0).u(8, 100), maxSfb).u(4, codebook).u(5, sectionLength);
        // The zeros give the walker enough to read, so that it has to stop because of the damage
        // and not for lack of bytes. As sections they have length 0, and a walker that accepted
        // them would make no progress through the bands.
        return bits.bytes() + std::string(100, '\0');
    };
    struct {
        char const* name;
        std::string body;
    } const cases[] = {
        {"more bands than there are", channel(50, 0, 30)},
        {"a section beyond the last band", channel(10, 1, 11)},
        {"the reserved codebook", channel(10, 12, 10)},
        {"empty sections up to the end", channel(10, 0, 0)},
        {"no body", ""},
    };
    for (auto const& row : cases) {
        // A walk that breaks off reports 0 and not the bytes it had passed, and the analyzer still
        // delivers the frame as one unit.
        EXPECT_EQ(walk(Frame{row.body}()).walkedSize, 0u) << row.name;
        EXPECT_EQ(analyse(Frame{row.body}()).units.size(), 1u) << row.name;
    }
}

} // namespace
} // namespace Quorvel::GenericContainer::MPEG::AAC
