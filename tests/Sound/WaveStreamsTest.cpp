/*
 * Checks the classes that read, convert, mix and write Wave sound against streams assembled byte
 * by byte. The readers get their input through inPieces, which sets where the stream is cut, and
 * are judged by the bytes, offsets and exceptions they give. The writers fill a sink in memory,
 * whose start is written a second time when updateHeader replaces the open sizes. Several tests
 * let a source or sink fail once and go on with the same object, because its state after an
 * exception matters too.
 */
#include "Fixtures.h"

#include <Quorvel/DataIO/DataSink.h>
#include <Quorvel/DataIO/Memory/MemoryDataSource.h>
#include <Quorvel/Essence/Converters/PCMAudioChannelMixer.h>
#include <Quorvel/Essence/Converters/PCMToWave.h>
#include <Quorvel/Essence/Converters/S331MMuxHelpers/PCMWaveReader.h>
#include <Quorvel/Essence/Converters/WaveToS302M.h>
#include <Quorvel/Essence/Wave/WaveWriter.h>
#include <Quorvel/KLV/Value.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Support/MemoryFile.h>

#include <initializer_list>

namespace Quorvel::Tests {
namespace {

using namespace Essence::Wave;
using namespace Essence::Converters;
using S331MMuxHelpers::PCMWaveReader;

std::string const FORMAT = chunk("fmt ", WaveFormat().fields());

// Notes the chunks in stream order, so that one string shows the whole walk. Data chunks leave no
// entry, not even a second one behind the sound.
struct ChunkLister : WaveReader {
    using WaveReader::WaveReader;
    void handleFormatChunk(std::uint64_t) override { seen += "fmt "; }
    void handleUnknownChunk(ChunkId const& id, std::uint64_t) override
    {
        seen.append(id.begin(), id.end());
        // Takes one byte and leaves the rest, so the base class must find the next chunk from
        // wherever a handler stopped. Of "xy" in LIST, the y is still unread here.
        reader().readAligned(1);
    }
    std::string seen;
};

TEST(WaveReader, DeliversTheFirstDataChunkAndEndsBehindIt)
{
    // A data size of 0 is believed only when the RIFF size reaches beyond it, as in the row where
    // waveOf counts the abcd. When the RIFF size is 8, or ends at the data header, whatever
    // follows is sound. With 0xFFFFFFFF the sound runs to the end of the stream, and LIST is part
    // of it.
    struct {
        char const* label;
        std::string stream, sound, chunks;
    } const rows[] = {
        {"odd chunks with pad bytes", waveOf(chunk("JUNK", "x") + FORMAT + chunk("data", "abc")), "abc", "JUNKfmt "},
        {"an odd chunk without", waveOf("JUNK" + le32(1) + "x" + chunk("data", "ab")), "ab", "JUNK"},
        {"chunks behind the sound", waveOf(chunk("data", "ab") + chunk("data", "cd") + chunk("LIST", "xy")), "ab",
            "LIST"},
        {"a few stray bytes", waveOf(chunk("data", "ab")) + "stray", "ab", ""},
        {"an unknown size", waveOf("data" + le32(0xFFFFFFFF) + "abLIST"), "abLIST", ""},
        {"a size of 0", waveOf("data" + le32(0) + "abcd"), "", ""},
        {"no size, as the recorder was cut off", "RIFF" + le32(8) + "WAVE" + FORMAT + "data" + le32(0) + "abcd", "abcd",
            "fmt "},
        {"sizes of an empty file in front of sound", waveOf("data" + le32(0)) + "abcd", "abcd", ""},
        {"cut sound", waveOf("data" + le32(100) + "abcd"), "abcd", ""},
        {"RF64", "RF64" + waveOf(chunk("data", "ab")).substr(4), "", ""},
        {"a cut header", "RIFF1234WAV", "", ""},
    };
    for (auto const& row : rows) {
        // Pieces of one byte cut every header and size apart, while 1000 bytes hold any of these
        // streams whole. The result must be the same.
        for (std::size_t const pieceSize : {1, 1000}) {
            ChunkLister reader(inPieces(row.stream, pieceSize));
            EXPECT_EQ(concatenated(slicesOf(reader, 2)), row.sound) << row.label;
            EXPECT_EQ(reader.read(1)->size(), 0U) << row.label;
            EXPECT_EQ(reader.seen, row.chunks) << row.label;
            // Headers and skipped chunks do not count, so the offset is 3 after the abc of the
            // first row.
            EXPECT_EQ(reader.absoluteOffset(), row.sound.size()) << row.label;
        }
    }
}

TEST(WaveReader, SkipsWithinTheSoundOnly)
{
    WaveReader reader(inPieces(waveOf(FORMAT + chunk("data", "abcdef") + chunk("LIST", "xy"))));
    EXPECT_EQ(reader.skip(2), 2U);
    EXPECT_EQ(bytesOf(*reader.read(1)), "c");
    // Behind the two skipped bytes and the c only def is left, so 3 is returned and the LIST chunk
    // is not touched.
    EXPECT_EQ(reader.skip(100), 3U);
    EXPECT_TRUE(reader.endOfStream());
}

TEST(WaveReader, DoesNotWalkOnFromInsideAChunk)
{
    std::string const wave = waveOf(FORMAT + chunk("data", "abcd"));
    // The source fails only once, so a second read could get bytes again. They would come from
    // inside a chunk and might pass for a chunk header, so both classes must refuse with
    // InvalidState. Nor may they report the end, or a caller would take the cut sound for
    // complete.
    ChunkLister reader(failingOnce(inPieces(wave, 9), 3));
    WaveToS302M packets(failingOnce(inPieces(wave, 9), 3));
    for (DataIO::SliceSource* const source : std::initializer_list<DataIO::SliceSource*>{&reader, &packets}) {
        EXPECT_EQ(exceptionOf([&] { source->read(1); }), L"IOError");
        EXPECT_EQ(exceptionOf([&] { source->read(1); }), L"InvalidState");
        EXPECT_FALSE(source->endOfStream());
    }
}

TEST(PCMWaveReader, TakesTheValidBitsOfAnExtensibleFormat)
{
    // 20 valid bits fit the 24-bit container and are taken, while 0 and 32 fall back to 24. The
    // first pair is spelled out because the list gets its element type from it.
    for (auto const& [claimed, valid] : {std::pair(20, 20), {0, 24}, {32, 24}}) {
        PCMWaveReader reader(inPieces(waveOf(chunk("fmt ", WaveFormat{.bits = 24}.extensibleFields(claimed)))));
        ASSERT_TRUE(reader.preload());
        EXPECT_EQ(reader.bitsPerSample(), 24);
        EXPECT_EQ(reader.validBitsPerSample(), valid);
        EXPECT_EQ(reader.avgBytesPerSecond(), 288'000U);
    }
    // With the sound in front of its format, preload returns false and does not throw.
    EXPECT_FALSE(PCMWaveReader(inPieces(waveOf(chunk("data", "ab") + FORMAT))).preload());
}

TEST(PCMWaveReader, RefusesOtherAndImpossibleFormats)
{
    // The three cuts are each one byte short of what is needed: 14 bytes for any format, 16 for
    // PCM and 40 for the extensible form. A block align of 3 fails because two channels of 16 bits
    // take 4 bytes.
    std::pair<std::string, wchar_t const*> const rows[] = {
        {WaveFormat().fields().substr(0, 13), L"Wave file Format chunk is shorter than expected"},
        {WaveFormat().fields().substr(0, 15), L"Wave file Format PCM chunk is shorter than expected"},
        {WaveFormat().extensibleFields(16).substr(0, 39),
            L"Wave file Format Extensible chunk is shorter than expected"},
        {WaveFormat{.tag = 3}.fields(), L"Wave file does not contain PCM essence"},
        {WaveFormat{.tag = 0x50}.extensibleFields(16), L"Wave file does not contain PCM essence"},
        {WaveFormat{.channels = 0}.fields(), L"The sound has no channels."},
        {WaveFormat{.rate = 0}.fields(), L"The sampling rate of the sound is out of range."},
        {WaveFormat{.rate = 0x80000000}.fields(), L"The sampling rate of the sound is out of range."},
        {WaveFormat{.blockAlign = 3}.fields(), L"The block align of the sound is too small for its channels."},
    };
    for (auto const& [fields, message] : rows) {
        PCMWaveReader reader(inPieces(waveOf(chunk("fmt ", fields))));
        EXPECT_EQ(failureOf([&] { reader.preload(); }), L"InvalidFormat: "s + message);
    }
}

/// Keeps the first bytes of a file, and only counts the others.
struct HeadSink : DataIO::DataSink {
    void write(std::uint8_t const* data, std::uint64_t size) override
    {
        // At the end of head this appends, and after a rewind it overwrites. A write that would
        // cross byte 100 is dropped whole, which puts the position beyond 100, so no later write
        // can leave a gap.
        if (position + size <= 100)
            head.replace(position, size, reinterpret_cast<char const*>(data), size);
        position += size;
    }
    std::uint64_t absoluteOffset() const override { return position; }

    std::string head;
    std::uint64_t position = 0;
};

TEST(WaveWriter, WritesOpenSizesAndThenTheRealOnes)
{
    for (unsigned const bits : {16, 24}) {
        WaveFormat const format{.bits = bits};
        std::string const formatChunk = chunk("fmt ", bits == 16 ? format.fields() : format.extensibleFields(bits));
        // The sample 0x7F636261 goes out lowest byte first and cut to the sample size, as ab or
        // abc, without the 7F. Then follow def from the slice and ghi from the value, which covers
        // only 3 of the source's 5 bytes.
        std::string const sound = "abc"s.substr(0, bits / 8) + "defghi";
        HeadSink sink;
        WaveWriter writer(sink, bits, 48000, 2, 1);
        writer.writeSample(0x7F636261);
        writer.write(*makeSlice("def"));
        DataIO::Memory::MemoryDataSource source(reinterpret_cast<std::uint8_t const*>("ghijk"), 5);
        KLV::Value value(source, 3);
        writer.handleData(value);
        EXPECT_EQ(sink.head, "RIFF\xFF\xFF\xFF\xFFWAVE" + formatChunk + "data\xFF\xFF\xFF\xFF" + sound);

        sink.position = 0;
        writer.updateHeader();
        // For 24 bits the RIFF size is 4 + 48 + 8 + 9 = 69. The odd 9 bytes of sound get no pad
        // byte.
        std::string const body = "WAVE" + formatChunk + "data" + le32(sound.size()) + sound;
        EXPECT_EQ(sink.head, "RIFF" + le32(body.size()) + body);
    }
}

TEST(WaveWriter, LosesNothingWhenTheDiskIsFullForAWhile)
{
    struct BusySink : MemoryFile {
        void write(std::uint8_t const* data, std::uint64_t size) override
        {
            // Only the write that brings the counter to exactly 0 fails. Below 0 the later ones
            // pass, which is how the disk recovers.
            if (--writesLeft == 0)
                QUORVEL_THROW(IOError, "The disk is full.");
            MemoryFile::write(data, size);
        }
        int writesLeft = 0;
    };
    std::string const sound = noise(6 * 2000);
    for (int const failing : {1, 2, 3, 4, 5}) { // The first two write the header.
        BusySink sink;
        sink.writesLeft = failing;
        WaveWriter writer(sink, 24, 48000, 2, 1);
        ScratchedSource source(sound);
        KLV::Value value(source, sound.size());
        EXPECT_EQ(exceptionOf([&] { writer.handleData(value); }), L"IOError") << failing;
        // The writer must have kept what it took from the value before the failure, or the file
        // would be shorter than 68 bytes of header and 12000 of sound.
        writer.handleData(value);
        EXPECT_EQ(sink.bytes.size(), 68 + sound.size()) << failing;
        EXPECT_TRUE(sink.bytes.starts_with("RIFF") && sink.bytes.ends_with(sound)) << failing;

        sink.seek(0);
        // The cap makes the failure fall into updateHeader, which need not write as often as
        // handleData did.
        sink.writesLeft = std::min(failing, 2);
        EXPECT_EQ(exceptionOf([&] { writer.updateHeader(); }), L"IOError") << failing;
        sink.seek(sink.bytes.size());
        writer.write(*makeSlice("more"));
        EXPECT_TRUE(sink.bytes.ends_with(sound + "more")) << failing;
    }
}

TEST(WaveWriter, KeepsTheChannelsInPlaceBehindAValueThatCannotBeRead)
{
    for (bool const countsFailures : {false, true}) {
        MemoryFile file;
        WaveWriter writer(file, 24, 48000, 2, 1);
        ScratchedSource source("aaabbbcccdddeeefffgggHHH");
        source.scratch = 7;
        source.countsFailures = countsFailures;
        {
            // The block ends this value before the next one is made from the same source, which
            // then begins behind the 18 bytes, at ggg.
            KLV::Value value(source, 18);
            for (int call = 0; call < 2; ++call)
                EXPECT_EQ(exceptionOf([&] { writer.handleData(value); }), L"IOError") << countsFailures;
        }
        KLV::Value next(source, 6);
        writer.handleData(next);
        // Seven bytes arrived, one more than a frame of 6, so five zeros fill the second frame and
        // ggg lands in the first channel again. The s suffix is needed, as a plain literal would
        // end at the first zero.
        EXPECT_EQ(file.bytes.substr(68), "aaabbbc\0\0\0\0\0gggHHH"s) << countsFailures;
    }
}

TEST(WaveWriter, LeavesTheSizesOpenBeyond4GiB)
{
    HeadSink sink;
    WaveWriter writer(sink, 16, 48000, 2, 1);
    auto const mebibyte = makeSlice(std::string(1 << 20, 'x'));
    // This makes 1 MiB more than 4 GiB, which no 32-bit size can express. The sink drops these
    // blocks, so one slice is all the sound in memory.
    for (int i = 0; i < 4097; ++i)
        writer.write(*mebibyte);
    sink.position = 0;
    writer.updateHeader();
    EXPECT_EQ(sink.head, "RIFF\xFF\xFF\xFF\xFFWAVE" + FORMAT + "data\xFF\xFF\xFF\xFF");

    EXPECT_EQ(exceptionOf([&] { WaveWriter(sink, 33, 48000, 2, 1); }), L"InvalidValue");
    EXPECT_EQ(exceptionOf([&] { WaveWriter(sink, 16, 48000, 0, 1); }), L"InvalidValue");
}

TEST(PCMToWave, PutsAHeaderInFront)
{
    // The sound has a literal of its own because a, b, c, d, e and f are hex digits, which a \xFF
    // directly in front would swallow.
    std::string const expected = "RIFF\xFF\xFF\xFF\xFFWAVE" +
                                 chunk("fmt ", WaveFormat{.bits = 24}.extensibleFields(20)) + "data\xFF\xFF\xFF\xFF" +
                                 "abcdef";
    // The header takes 68 bytes, so 10 ends inside it and 70 ends two bytes into the sound,
    // leaving cdef.
    for (std::size_t const skipped : {0, 10, 70}) {
        PCMToWave wave(inPieces("abcdef"), {20, 2, 6, 48000, 288'000, 1});
        EXPECT_EQ(wave.skip(skipped), skipped);
        EXPECT_EQ(wave.absoluteOffset(), skipped);
        EXPECT_EQ(drained(wave), expected.substr(skipped));
    }
    EXPECT_THAT(failureOf([] {
        PCMToWave(inPieces(""), {24, 2, 4, 48000, 0, 1});
    }),
        testing::EndsWith(
            L"align of '4' bytes, which is not big enough to hold '2' channels carrying '24' bits per sample each."));
    EXPECT_EQ(exceptionOf([] { PCMToWave(inPieces(""), {16, 0, 4, 48000, 0, 1}); }), L"InvalidFormat");
}

TEST(PCMAudioChannelMixer, InterleavesWholeFramesUpToTheShortestSource)
{
    PCMAudioChannelMixer mixer;
    // The piece sizes 3 and 5 fit neither block align, so frames must be put together across
    // pieces. The second source has three frames, so dd is never delivered. The three refused
    // sources must leave no trace in the mix.
    mixer.addSource(inPieces("aabbccdd", 3), 16, 16, 1, 48000, 2);
    mixer.addSource(inPieces("111122223333", 5), 16, 16, 2, 48000, 4);
    EXPECT_EQ(exceptionOf([&] { mixer.addSource(inPieces(""), 24, 24, 1, 48000, 3); }), L"OperationNotAllowed");
    EXPECT_EQ(exceptionOf([&] { mixer.addSource(inPieces(""), 16, 16, 1, 44100, 2); }), L"OperationNotAllowed");
    EXPECT_EQ(exceptionOf([&] { mixer.addSource(inPieces(""), 16, 16, 1, 48000, 0); }), L"OperationNotAllowed");
    EXPECT_EQ(drained(mixer), "aa1111bb2222cc3333");
    EXPECT_EQ(mixer.read(1), nullptr);

    PCMAudioChannelMixer cut;
    cut.addSource(inPieces("aab"), 16, 16, 1, 48000, 2);
    // Asking for one byte still gives a whole frame. The lone b behind it is half a frame, which
    // is an error and not an early end.
    EXPECT_EQ(bytesOf(*cut.read(1)), "aa");
    EXPECT_EQ(failureOf([&] { cut.read(1); }), L"InvalidFormat: PCM audio channel is not delivering aligned data.");
}

} // namespace
} // namespace Quorvel::Tests
