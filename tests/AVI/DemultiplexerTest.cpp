/*
 * Feeds a demultiplexer AVI files in pieces, some encoded by ffmpeg and some put together from
 * chunks, and compares what comes out for a stream with the payloads that went in. A file string
 * goes through inPieces into a Demultiplexer, a stream is enabled by the two-character word from
 * its chunk IDs, and the source returned for it is read. The headers that initialize reads are
 * what info describes; enableSliceSource also works without an earlier call of initialize. The
 * tests of damaged or foreign input check for an exception or a null header.
 */
#include <Quorvel/ByteCoders/FourCC.h>
#include <Support/Analysis.h>
#include <Support/Essence.h>
#include <Support/Failure.h>
#include <Support/Riff.h>
#include <Support/Slices.h>

#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/GenericContainer/AVI/Demultiplexer.h>

#include <gtest/gtest.h>

namespace Quorvel::Tests {
namespace {

using ByteCoders::fourCC;
using GenericContainer::AVI::Demultiplexer;
using Stream = Templates::SharedPtr<DataIO::SliceSource>;

// The two digits of a chunk ID, read as a little-endian word: "01" is the bytes 0x30 0x31, hence
// 0x3130.
constexpr std::uint32_t STREAM_00 = 0x3030, STREAM_01 = 0x3130;

std::string list(std::string const& type, std::string const& children) { return chunk("LIST", type + children); }
std::string avi(std::string const& children) { return chunk("RIFF", "AVI " + children); }

// Draining a source must also leave it reporting its end, or a caller that loops until endOfStream
// would never stop.
std::string allOf(Stream const& stream)
{
    std::string bytes = readToEnd(stream);
    EXPECT_TRUE(stream->endOfStream());
    return bytes;
}

TEST(AVIDemultiplexer, SplitsFfmpegsFilesWithTheSoundFirst)
{
    std::string const sources = "-f lavfi -i sine=440:r=48000:d=0.2 -f lavfi -i testsrc2=s=64x48:r=25:d=0.2 "
                                "-f lavfi -i sine=1000:r=48000:d=0.2 ";
    std::string const essence[] = {encoded(sources + "-map 0 -f s16le"),
        encoded(sources + "-map 1 -pix_fmt uyvy422 -f rawvideo"), encoded(sources + "-map 2 -f s16le")};
    // With 0, ffmpeg cannot go back to fill in sizes once the data is written, so the
    // demultiplexer has to cope with sizes that were never completed.
    for (std::string const seekable : {"-1", "0"}) {
        // The odd piece size makes chunk headers and two-byte samples straddle the boundaries
        // between pieces.
        Demultiplexer demultiplexer(inPieces(encoded(sources +
                                                     "-map 0 -map 1 -map 2 -c:v rawvideo -pix_fmt uyvy422 "
                                                     "-c:a pcm_s16le -seekable " +
                                                     seekable + " -f avi"),
            1001));
        auto const* const header = demultiplexer.initialize();
        ASSERT_NE(header, nullptr);
        EXPECT_EQ(header->numberOfStreams, 3U);
        EXPECT_EQ(header->height, 48U);
        EXPECT_EQ(demultiplexer.info(0).compression, 1U);
        EXPECT_EQ(demultiplexer.info(1).type, fourCC("vids"));
        EXPECT_EQ(demultiplexer.info(1).compression, fourCC("UYVY"));
        EXPECT_EQ(failureOf([&] { demultiplexer.info(3); }), L"IndexOutOfBounds: Invalid AVI stream.");

        std::vector<Stream> streams;
        for (std::uint32_t index = 0; index < 3; ++index)
            streams.push_back(demultiplexer.enableSliceSource(demultiplexer.info(index).streamWord));
        // Reading the last stream to its end first passes the chunks of the other two, which must
        // still come out complete afterwards.
        for (std::size_t const index : {2, 0, 1})
            EXPECT_TRUE(allOf(streams[index]) == essence[index]) << "stream " << index << ", seekable " << seekable;
    }
}

TEST(AVIDemultiplexer, FindsTheChunksInEveryLayout)
{
    std::string const first = avi(list("movi", chunk("00dc", "a")));
    std::string const second = chunk("RIFF", "AVIX" + list("movi", chunk("00dc", "bc")));
    // The chunks of stream 00 add up to "abc" in each row. The cuts count 12 bytes of file header,
    // 12 of list header and 8 of chunk header: 35 keeps three payload bytes, and 43 ends one byte
    // short of the second chunk header, which starts at 36 behind a pad byte.
    std::pair<char const*, std::string> const rows[] = {
        {"odd, empty and foreign chunks",
            avi(list("movi", chunk("00dc", "a") + chunk("00dc", "") + chunk("ix00", "x") + chunk("00db", "bc")) +
                chunk("idx1", "00dcxxxx"))},
        {"a palette and an index of the stream",
            avi(list("movi", chunk("00pc", "x") + chunk("00dc", "a") + chunk("00ix", "x") + chunk("00dc", "bc")))},
        {"rec lists", avi(list("movi", list("rec ", chunk("00dc", "a") + chunk("01wb", "x")) + chunk("00dc", "bc")))},
        {"a continuation", first + second},
        {"JUNK before a continuation", first + chunk("JUNK", "xxx") + second},
        {"a cut payload", avi(list("movi", chunk("00dc", "abcdef"))).substr(0, 35)},
        {"a cut header", avi(list("movi", chunk("00dc", "abc") + chunk("00dc", ""))).substr(0, 43)},
        {"bytes behind the file", avi(list("movi", chunk("00dc", "abc"))) + std::string(1002, '\0')},
        {"lists of size 0", "RIFF" + le32(0) + "AVI LIST" + le32(0) + "movi" + chunk("00dc", "abc")},
        {"the sizes of lists that were empty", avi(list("movi", "")) + chunk("00dc", "a") + chunk("00dc", "b") +
                                                   avi(list("movi", "")) + chunk("00dc", "c") +
                                                   chunk("idx1", "00dcxxxx")},
    };
    for (auto const& [label, file] : rows) {
        // Three bytes are fewer than a chunk ID has, so even an ID arrives in parts.
        Demultiplexer demultiplexer(inPieces(file, 3));
        EXPECT_NE(demultiplexer.initialize(), nullptr) << label;
        EXPECT_EQ(allOf(demultiplexer.enableSliceSource(STREAM_00)), "abc") << label;
    }
}

TEST(AVIDemultiplexer, DoesNotTakeDamageForTheEndOfTheFile)
{
    std::string file = avi(list("movi", chunk("00dc", "a") + chunk("01wb", "x") + chunk("00dc", "bc")));
    // The new size of 4096 runs past the list and the file. The cut payload in the layouts above
    // still fits the size of its list, and there the stream just ends.
    file.replace(file.find("01wb") + 4, 4, le32(0x1000));
    // The demultiplexer is a temporary that is gone after this statement, so the source must work
    // on without it.
    Stream const stream = Demultiplexer(inPieces(file)).enableSliceSource(STREAM_00);
    EXPECT_EQ(bytesOf(*stream->read(100)), "a");
    EXPECT_EQ(exceptionOf([&] { stream->read(100); }), L"InvalidFormat");
}

TEST(AVIDemultiplexer, ReadsOnOnlyToTheNextChunkHoweverMuchIsWanted)
{
    std::string const second = chunk("00dc", std::string(1000, 'p')) + chunk("01wb", "s");
    Stream const file = inPieces(avi(list("movi", times(100, second))), 1000);
    // The first "s" lies at offset 24 + 1008 + 8 = 1040, in the second piece of 1000 bytes. Two
    // pieces are therefore enough, however many bytes are asked for.
    EXPECT_EQ(bytesOf(*Demultiplexer(file).enableSliceSource(STREAM_01)->read(65'536)), "s");
    EXPECT_LE(file->absoluteOffset(), 2000u);
}

TEST(AVIDemultiplexer, ReadsShortHeadersAndTheSuperIndex)
{
    // The format comes before the stream header here, and both are cut short. The ID that follows
    // eight bytes of the index names stream 07, although the header lists this stream first.
    std::string const stream = chunk("strf", "\x50") + chunk("strh", "auds") + chunk("indx", "8 bytes 07wb");
    Demultiplexer demultiplexer(
        inPieces(avi(list("hdrl", chunk("avih", le32(40'000)) + list("strl", stream)) + list("movi", ""))));
    EXPECT_EQ(demultiplexer.initialize()->microSecondsPerFrame, 40'000U);
    // A field that the short header does not reach reads as 0.
    EXPECT_EQ(demultiplexer.initialize()->maximumBytesPerSecond, 0U);
    EXPECT_EQ(demultiplexer.info(0).format[0], 0x50);
    EXPECT_EQ(demultiplexer.info(0).compression, 0U) << "The format is too short for its tag.";
    EXPECT_EQ(demultiplexer.info(0).streamWord, 0x3730U);
    // Rotated, the word comes from the last two characters of the ID: "wb" is 0x77 0x62, hence
    // 0x6277.
    demultiplexer.rotateStreamNumberMask(true);
    EXPECT_EQ(demultiplexer.info(0).streamWord, 0x6277U);

    // JUNK is refused in front of the first RIFF chunk, while in front of a continuation it is
    // passed over.
    for (std::string const& other : {std::string(), chunk("RIFF", "WAVE"), chunk("JUNK", "") + avi("")})
        EXPECT_EQ(Demultiplexer(inPieces(other)).initialize(), nullptr);
}

TEST(AVIDemultiplexer, DoesNotTakeAHalfReadHeaderForAWholeOne)
{
    std::string const file = avi(list("hdrl", chunk("avih", le32(40'000))) + list("movi", chunk("00dc", "a")));
    // The source fails only once, so a second initialize could read on from the middle of the
    // headers. It has to throw instead.
    Demultiplexer demultiplexer(failingOnce(inPieces(file, 10), 4));
    EXPECT_EQ(exceptionOf([&] { demultiplexer.initialize(); }), L"IOError");
    EXPECT_EQ(exceptionOf([&] { demultiplexer.initialize(); }), L"InvalidState");
}

} // namespace
} // namespace Quorvel::Tests
