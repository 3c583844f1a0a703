/*
 * Checks how MPEG audio streams are cut into frames, using tones encoded by ffmpeg and silent
 * frames that frame() builds from a four-byte header. A test hands a stream to an analyzer in
 * pieces and sets its options, then an Analysis runs the analyzer and the test compares units,
 * kept bytes and descriptor values. Options have to be set before the Analysis is made, because
 * that is what reads the stream. The later tests damage the stream and state which frames must
 * survive.
 */
#include <Quorvel/GenericContainer/MPEG/ESAudio/ESAudioEssenceAnalyzer.h>

#include "Streams.h"

#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/Metadata/Structural/MPEGAudioDescriptor.h>
#include <Support/Bits.h>
#include <Support/Failure.h>

#include <gtest/gtest.h>

namespace Quorvel::GenericContainer::MPEG::ESAudio {
namespace {

using namespace Tests;
using Metadata::Structural::MPEGAudioDescriptor;

// The order matters: the enumerators of both enums go into the header as two-bit codes, so MPEG_1
// is binary 11 and LAYER_II is binary 10.
enum Version { MPEG_2_5, RESERVED, MPEG_2, MPEG_1 };
enum Layer { NO_LAYER, LAYER_III, LAYER_II, LAYER_I };

/// Returns a silent stereo frame of that size.
std::string frame(Version version, Layer layer, int bitrateIndex, int frequencyIndex, std::size_t size)
{
    // The fields add up to 32 bits, hence the four bytes taken off the size below; a size under 4
    // would wrap around. The set flag says that no checksum follows. The size isn't compared with
    // what the header claims, so a test can pass one that contradicts it.
    Bits header;
    header.u(11, 0x7FF).u(2, version).u(2, layer).flag(true).u(4, bitrateIndex).u(2, frequencyIndex).u(10, 0);
    return header.bytes() + std::string(size - 4, '\0');
}

TEST(ESAudio, CutsEachLayerAndFrequencyIntoItsFrames)
{
    // Without these options ffmpeg puts an ID3 tag and an information frame in front, which would
    // change the start of the stream and the frame count.
    std::string const mp3 = TONE + "-c:a libmp3lame -id3v2_version 0 -write_xing 0 -f mp3 ";
    // Rate and size follow from the samples per frame. Layer II at 48 kHz has 1152, which gives
    // 48000/1152 = 125/3 frames per second and, at 192 kbit/s, 24000 * 3/125 = 576 bytes. At 44.1
    // kHz, 128 kbit/s give 417.96 bytes, so padding makes some frames 418 bytes long and the size
    // isn't constant.
    struct {
        char const* name;
        std::string stream;
        std::size_t frames;
        char const* frameRate;
        int samplingRate, boundedSize;
        bool constantSize;
        unsigned int kilobits, channels;
        int labelByte;
    } const cases[] = {
        {"Layer II", encoded(TONE + "-c:a mp2 -b:a 192k -f mp2"), 42, "125/3", 48000, 576, true, 192, 1, 5},
        {"Layer II, 24 kHz", encoded(TONE + "-ar 24000 -b:a 64k -f mp2"), 21, "125/6", 24000, 384, true, 64, 1, 5},
        {"Layer III", encoded(mp3 + "-ac 2 -ar 44100 -b:a 128k"), 40, "1225/32", 44100, 418, false, 128, 2, 5},
        {"Layer III, 11 kHz", encoded(mp3 + "-ar 11025 -b:a 16k"), 22, "1225/64", 11025, 105, false, 16, 1, 5},
        {"Layer I", times(2, frame(MPEG_1, LAYER_I, 1, 0, 32)), 2, "3675/32", 44100, 36, false, 32, 2, 4},
        {"Layer I, 16 kHz", times(2, frame(MPEG_2, LAYER_I, 14, 2, 768)), 2, "125/3", 16000, 768, true, 256, 2, 6},
    };
    for (auto const& row : cases) {
        SCOPED_TRACE(row.name);
        ESAudioEssenceAnalyzer analyzer(inPieces(row.stream, 1), true, 0xC0);
        Analysis const analysis(analyzer);
        EXPECT_EQ(analysis.units.size(), row.frames);
        EXPECT_EQ(analysis.duration(), static_cast<long long>(row.frames));
        EXPECT_TRUE(analysis.essence() == row.stream);
        EXPECT_EQ(text(analyzer.editRate()), row.frameRate);
        EXPECT_EQ(analyzer.boundedEditUnitSize(), row.boundedSize);
        EXPECT_EQ(analyzer.isCBE(), row.constantSize);
        auto const& descriptor = analysis.descriptor<MPEGAudioDescriptor>();
        EXPECT_EQ(descriptor.audioSamplingRate()->value().numerator(), row.samplingRate);
        EXPECT_EQ(descriptor.mpegAudioBitRate()->value(), row.kilobits);
        EXPECT_EQ(descriptor.channelCount()->value(), row.channels);
        EXPECT_EQ((*descriptor.soundEssenceCompression())[14], row.labelByte);
    }
}

TEST(ESAudio, EndsAtWhatIsNoFurtherFrameAndWithValidationThrowsIfMoreFollow)
{
    std::string const good = frame(MPEG_1, LAYER_II, 10, 1, 576);
    struct {
        char const* name;
        std::string second;
    } const cases[] = {
        {"free format", frame(MPEG_1, LAYER_II, 0, 1, 576) + good},
        {"forbidden bit rate", frame(MPEG_1, LAYER_II, 15, 1, 576) + good},
        {"reserved frequency", frame(MPEG_1, LAYER_II, 10, 3, 576) + good},
        {"reserved version", frame(RESERVED, LAYER_II, 10, 1, 576) + good},
        {"reserved layer", frame(MPEG_1, NO_LAYER, 10, 1, 576) + good},
        {"half the frequency under the same index", frame(MPEG_2, LAYER_II, 10, 1, 576) + good},
        {"stray byte", "x" + good},
        {"cut frame", good.substr(0, 575)},
        {"tag", "TAG" + std::string(125, '\xFF')},
    };
    for (auto const& row : cases) {
        ESAudioEssenceAnalyzer analyzer(inPieces(good + row.second), false, 0xC0);
        EXPECT_EQ(Analysis(analyzer).units.size(), 1u) << row.name;
        EXPECT_EQ(text(analyzer.audioSamplingRate()), "48000/1") << row.name;

        ESAudioEssenceAnalyzer validating(inPieces(good + row.second), false, 0xC0);
        validating.validate(true);
        // In the first seven rows a good frame follows the bad bytes, which makes them damage
        // inside the stream. The cut frame of 575 bytes and the tag of 128 are shorter than a
        // frame and pass as a normal end.
        bool const moreFollow = row.second.size() > good.size();
        // The braces are needed: with parentheses the statement would declare a variable named
        // validating instead of analysing.
        EXPECT_EQ(exceptionOf([&] { Analysis{validating}; }), moreFollow ? L"InvalidFormat" : L"") << row.name;
    }
}

TEST(ESAudio, FindsTheFirstTrueFrameOfACutStream)
{
    std::string const good = frame(MPEG_1, LAYER_II, 10, 1, 576);
    // Where a short or cut frame says that the next one begins, there is no header. The 100-byte
    // piece of good claims 576 bytes, which end 476 bytes into the first whole frame.
    struct {
        char const* name;
        std::string start;
        std::size_t frames;
    } const cases[] = {
        {"samples that look like an invalid header", "x\xFF\xFF\xFF\xFFx", 2},
        {"samples that look like a short frame", "x" + frame(MPEG_1, LAYER_I, 1, 0, 100), 2},
        {"samples that look like a frame of the stream", "x" + good.substr(0, 100), 2},
        {"a cut right in front of such samples", good.substr(0, 100), 2},
        {"a true frame in front of a gap", "x" + good + "x", 3},
    };
    for (auto const& row : cases) {
        ESAudioEssenceAnalyzer analyzer(inPieces(row.start + good + good, 7), false, 0xC0);
        analyzer.maximumToSkip(1000);
        EXPECT_TRUE(Analysis(analyzer).essence() == times(row.frames, good)) << row.name;
    }
}

TEST(ESAudio, GoesOnAtTheNextTrueFrameBehindLostBytes)
{
    std::string const good = frame(MPEG_1, LAYER_II, 10, 1, 576);
    std::string const otherFrequency = frame(MPEG_1, LAYER_II, 10, 0, 626);
    std::string const otherLayer = frame(MPEG_1, LAYER_III, 10, 1, 480);
    // A Layer III header inside a Layer II frame. Both claim 576 bytes, so in a run of these
    // frames the false headers recur at the same distance as the true ones.
    std::string const tone = good.substr(0, 300) + frame(MPEG_1, LAYER_III, 11, 1, 276);
    // With a header lost, 500 bytes of one frame and 468 of the next remain. Their first 576 pass
    // for a frame, because the samples are all zero, and the other 392 are dropped.
    struct {
        char const* name;
        std::string between, kept;
        // Set where the essence ends at the new frames, so that the two good ones behind them are
        // missing too. A new frequency does this, a new layer doesn't.
        bool isChange = false;
    } const cases[] = {
        {"the end of a frame is lost", good.substr(0, 392), ""},
        {"a header is lost", good.substr(0, 500) + good.substr(108), good},
        {"a header has a wrong frequency", otherFrequency.substr(0, 576), ""},
        {"samples look like an invalid header", "x\xFF\xFF\xFF\xFF" + std::string(9000, 'x'), ""},
        {"samples look like two frames", "x" + times(2, otherFrequency) + "x", ""},
        {"the samples of a tone look like another layer", tone.substr(0, 50) + tone.substr(234) + times(20, tone),
            times(20, tone)},
        {"the frequency changes", times(20, otherFrequency), "", true},
        {"the layer changes", times(20, otherLayer), times(20, otherLayer)},
    };
    for (auto const& row : cases) {
        std::string const stream = times(2, good) + row.between + times(2, good);
        ESAudioEssenceAnalyzer analyzer(inPieces(stream, 7), false, 0xC0);
        analyzer.maximumToSkip(10'000);
        EXPECT_TRUE(Analysis(analyzer).essence() == times(2, good) + row.kept + times(row.isChange ? 0 : 2, good))
            << row.name;
    }
}

TEST(ESAudio, KeepsAnEditRateThatTheHostSets)
{
    DataIO::SliceReader reader(inPieces("ID3" + times(6, frame(MPEG_1, LAYER_II, 10, 1, 576))));
    ESAudioEssenceAnalyzer analyzer(reader, false, 0xC0);
    EXPECT_EQ(exceptionOf([&] { analyzer.audioSamplingRate(); }), L"InvalidState");
    analyzer.maximumToSkip(3);
    // Six frames of 1152/48000 = 3/125 seconds last 0.144 seconds, which is 3.6 edit units at this
    // rate and counts as 4. Frames and edit units no longer match, hence the position table.
    analyzer.editRate(25);
    Analysis const analysis(analyzer);
    EXPECT_EQ(text(analysis.units.at(5).duration), "3/125");
    EXPECT_EQ(analysis.duration(), 4);
    EXPECT_TRUE(analyzer.requiresPosTable());
    EXPECT_EQ(endOf(analyzer.universalLabel()), "02.0d.01.03.01.02.04.40.01");

    analyzer.wrappingKind(static_cast<ESAudioEssenceAnalyzer::WrappingKind>(5));
    EXPECT_EQ(failureOf([&] { analyzer.universalLabel(); }), L"Assertion: Unknown wrapping kind for audio");
}

} // namespace
} // namespace Quorvel::GenericContainer::MPEG::ESAudio
