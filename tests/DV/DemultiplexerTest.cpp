/*
 * DV streams go in pieces into a Demultiplexer, and its slice sources are compared with the stream
 * itself for the picture and with ffmpeg's PCM for the sound. The tests read the sources singly,
 * in turns and after skips, since all sources of a demultiplexer draw on one input. One test makes
 * memory run out through allocationsLeft, which the replaced operator new counts down for the
 * whole program.
 */
#include <Quorvel/GenericContainer/DV/Demultiplexer.h>

#include "Streams.h"

#include <Support/Analysis.h>
#include <Support/Failure.h>
#include <Support/Slices.h>

#include <gmock/gmock.h>

#include <cstdlib>
#include <new>

namespace {

/// So many allocations of this whole program succeed before one fails. A negative number lets all succeed.
int allocationsLeft = -1;

} // namespace

// With allocationsLeft at 2, two calls succeed and bring it to 0, and the third throws. The count
// returns to -1 before the throw, so that the handling of the failure can allocate again.
void* operator new(std::size_t size)
{
    if (void* const block = allocationsLeft != 0 ? std::malloc(size) : nullptr) {
        allocationsLeft -= allocationsLeft > 0 ? 1 : 0;
        return block;
    }
    allocationsLeft = -1;
    throw std::bad_alloc();
}
void operator delete(void* block) noexcept { std::free(block); }
void operator delete(void* block, std::size_t) noexcept { std::free(block); }

namespace Quorvel::GenericContainer::DV {
namespace {

using namespace Tests;
using namespace Tests::DV;
using namespace std::string_literals;
using Source = Templates::SharedPtr<DataIO::SliceSource>;

// 48000 samples a second at 25 pictures a second are 1920 a picture, each of two channels with two
// bytes: 7680 bytes.
constexpr std::size_t SOUND_OF_A_PICTURE = 1920 * 4;

TEST(DVDemultiplexer, DeshufflesTheSoundAsFfmpegDoes)
{
    std::pair<Format, unsigned int> const rows[] = {{DV25_625, 0}, {DV25_525, 0}, {DV50_625, 1}, {DV100_1080I, 0}};
    for (auto const& [format, pair] : rows) {
        // The source outlives the demultiplexer.
        Source const sound = Demultiplexer(inPieces(streamOf(format), 1001), 0).enableAudioSliceSource(pair);
        EXPECT_TRUE(drained(*sound, 1) == soundOf(format, pair)) << format;
        EXPECT_TRUE(sound->endOfStream());
    }
}

TEST(DVDemultiplexer, LosesNothingWhateverTheOrderOfReading)
{
    // By default the picture source changes the byte at TF1 in every channel frame. After
    // markAudioAsInvalid(false), as in tests below, it gives the stream as it came.
    std::string const expected[] = {
        withInEveryChannelFrame(streamOf(DV50_625), TF1, "\xF9"), soundOf(DV50_625, 0), soundOf(DV50_625, 1)};
    for (std::string const order : {"0", "1", "012", "2110"}) {
        Demultiplexer demultiplexer(inPieces(streamOf(DV50_625)), 0);
        Source const sources[] = {demultiplexer.enablePictureSliceSource(), demultiplexer.enableAudioSliceSource(0),
            demultiplexer.enableAudioSliceSource(1)};
        std::string bytes[3];
        // The digits name sources, and the turns repeat them: "2110" reads 2, 1, 1, 0, 2 and so
        // on. The loop stops when the first source named is at its end; what the others still have
        // is drained below.
        for (std::size_t turn = 0; !sources[order[0] - '0']->endOfStream(); ++turn) {
            int const index = order[turn % order.size()] - '0';
            bytes[index] += bytesOf(*sources[index]->read(1));
        }
        for (int i = 0; i < 3; ++i)
            EXPECT_TRUE(bytes[i] + drained(*sources[i], 1) == expected[i])
                << "source " << i << " in the order " << order;
    }
}

TEST(DVDemultiplexer, KeepsTheFirstSoundWhenMemoryRunsOut)
{
    bool succeeded = false;
    // Each round lets one more allocation succeed inside enableAudioSliceSource, so that each in
    // turn is the one that fails. A second call must then still give the sound from its first
    // sample on.
    for (int successes = 0; !succeeded; ++successes) {
        Demultiplexer demultiplexer(inPieces(streamOf(DV25_625)), 0);
        demultiplexer.audioPairCount();
        allocationsLeft = successes;
        try {
            demultiplexer.enableAudioSliceSource(0);
            succeeded = true;
        } catch (...) { // Memory has run out, which has several exceptions.
        }
        // A call that succeeds can leave the count at 0, and the next allocation anywhere would
        // fail.
        allocationsLeft = -1;
        EXPECT_TRUE(drained(*demultiplexer.enableAudioSliceSource(0), 1) == soundOf(DV25_625, 0)) << successes;
    }
}

TEST(DVDemultiplexer, StartsTheSoundWithTheFirstWholePicture)
{
    // Without its first channel frame the stream begins in the middle of a picture. The sound of
    // that picture, 7680 bytes, is left out as a whole.
    Demultiplexer demultiplexer(inPieces(streamOf(DV50_625).substr(CHANNEL_FRAME)), 0);
    EXPECT_TRUE(
        drained(*demultiplexer.enableAudioSliceSource(1), 1) == soundOf(DV50_625, 1).substr(SOUND_OF_A_PICTURE));
}

TEST(DVDemultiplexer, SkipsAcrossPictures)
{
    Demultiplexer demultiplexer(inPieces(streamOf(DV25_625)), 0);
    demultiplexer.markAudioAsInvalid(false);
    Source const pictures = demultiplexer.enablePictureSliceSource();
    Source const sound = demultiplexer.enableAudioSliceSource(0);
    // The first picture has 7680 bytes of sound, so this skip ends 2320 bytes into the second.
    EXPECT_EQ(sound->skip(10'000), 10'000u);
    EXPECT_EQ(sound->absoluteOffset(), 10'000u);
    EXPECT_TRUE(drained(*sound, 1) == soundOf(DV25_625, 0).substr(10'000));
    EXPECT_EQ(sound->skip(1), 0u);
    EXPECT_TRUE(drained(*pictures, 1) == streamOf(DV25_625));
}

TEST(DVDemultiplexer, HasOneSourceForEachPairOfTheFormat)
{
    Demultiplexer demultiplexer(inPieces(streamOf(DV100_1080I)), 0);
    EXPECT_EQ(demultiplexer.audioPairCount(), 4u);
    EXPECT_EQ(exceptionOf([&] { demultiplexer.enableAudioSliceSource(4); }), L"InvalidValue");
    Source const unused = demultiplexer.enableAudioSliceSource(3);
    EXPECT_TRUE(demultiplexer.enableAudioSliceSource(3) == unused);
    // This pair is silent in the stream, so an empty slice does not mean the end; a reader has to
    // ask endOfStream.
    EXPECT_EQ(unused->read(1)->size(), 0u);
    EXPECT_FALSE(unused->endOfStream());
}

TEST(DVDemultiplexer, FindsTheSoundOf720pInEveryOtherPicture)
{
    // Four channel frames numbered 0 to 3 are one picture at 1080i, and two at 720p.
    std::string const stream = withInEveryChannelFrame(streamOf(DV100_1080I), STYPE, "\xF8");
    Demultiplexer demultiplexer(inPieces(stream), 0);
    demultiplexer.markAudioAsInvalid(false);
    Source const pictures = demultiplexer.enablePictureSliceSource();
    Source const sound = demultiplexer.enableAudioSliceSource(0);
    std::string pcm;
    while (!sound->endOfStream())
        pcm += bytesOf(*sound->read(1));
    EXPECT_TRUE(pcm == soundOf(DV100_1080I, 0));
    EXPECT_TRUE(drained(*pictures, 1) == stream);
}

TEST(DVDemultiplexer, RefusesSoundThatIsNotTwoChannelsOf16Bits)
{
    for (std::string const& pack : {"\x50\x10\x20\x20\x10"s, "\x50\x10\x00\x20\x11"s}) {
        Demultiplexer demultiplexer(inPieces(withInEveryChannelFrame(streamOf(DV25_625), AAUX_SOURCE_PACK, pack)), 0);
        EXPECT_THAT(
            failureOf([&] { demultiplexer.audioPairCount(); }), testing::HasSubstr(L"DV Audio format not supported"));
    }
}

} // namespace
} // namespace Quorvel::GenericContainer::DV
