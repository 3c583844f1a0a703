// Pictures and sound take the whole road: out of a multiplex, through the analyzers, into an MXF file and out of it.

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/Essence/Converters/PCMToWave.h>
#include <Quorvel/Essence/MPEG/PESParser.h>
#include <Quorvel/GenericContainer/AVI/Demultiplexer.h>
#include <Quorvel/GenericContainer/MPEG/ESAudio/ESAudioEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/MPEG2Video/MPEG2VideoEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/MPEGPS/Demultiplexer.h>
#include <Quorvel/GenericContainer/MPEG/MPEGTS/Demultiplexer.h>
#include <Quorvel/GenericContainer/Wave/WaveEssenceAnalyzer.h>
#include <Support/Essence.h>
#include <Support/PeakMemory.h>
#include <Support/Programs.h>
#include <Support/Reading.h>
#include <Support/TemporaryFolder.h>
#include <Support/Wrapping.h>

#include <gtest/gtest.h>

namespace Quorvel::Tests {
namespace {

using namespace GenericContainer;
using Essence::Converters::PCMToWave;
using Stream = Templates::SharedPtr<DataIO::SliceSource>;

// The id is the one by which the program stream picks its pictures, and mp2 below uses 0xC0 for
// sound in the same way.
Jobs::Analyzer mpeg2(Stream const& stream)
{
    return share(new MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer(stream, false, 0xE0));
}

Jobs::Analyzer mp2(Stream const& stream)
{
    return share(new MPEG::ESAudio::ESAudioEssenceAnalyzer(stream, false, 0xC0));
}

// Splits by packet identifier: ffmpeg numbers its streams from 0x100, pictures first. What comes
// out are still PES packets, so a PESParser has to take off their headers before an analyzer sees
// the stream. The demultiplexer here is gone by the time the analyzers are wrapped, so the sources
// must not need this object.
Analyzers outOfTransportStream(Stream const& file)
{
    MPEG::MPEGTS::Demultiplexer demultiplexer(file, 0);
    demultiplexer.initialize(1'000'000);
    auto const elementaryStream = [&](std::uint16_t pid) {
        return share(new Essence::MPEG::PESParser(demultiplexer.enableSliceSource(pid, nullptr), 0, false));
    };
    return {mpeg2(elementaryStream(0x100)), mp2(elementaryStream(0x101))};
}

Analyzers outOfProgramStream(Stream const& file)
{
    MPEG::MPEGPS::Demultiplexer demultiplexer(file, 0);
    demultiplexer.initialize(0);
    // Streams are chosen by PES stream id here, and what comes out goes to the analyzers without a
    // PESParser.
    return {mpeg2(demultiplexer.enableSliceSource(0xE0)), mp2(demultiplexer.enableSliceSource(0xC0))};
}

// Sound in an AVI file is bare samples, with its description in the stream format. PCMToWave puts
// a wave header before them, because the analyzer reads wave data.
Analyzers outOfAVI(Stream const& file)
{
    AVI::Demultiplexer demultiplexer(file);
    demultiplexer.initialize();
    std::uint8_t const* const format = demultiplexer.info(1).format;
    auto const read16 = [&](int offset) { return ByteCoders::loadLittleEndian<std::uint16_t>(format + offset); };
    auto const read32 = [&](int offset) { return ByteCoders::loadLittleEndian<std::uint32_t>(format + offset); };
    // The offsets are those of WAVEFORMATEX, which is little-endian: tag at 0, channels at 2,
    // sample rate at 4, bytes per second at 8, block size at 12 and bits at 14.
    PCMToWave::WaveHeaderStructure const header{.bitsPerSample = read16(14),
        .numberOfChannels = read16(2),
        .numberBlockAlign = read16(12),
        .samplesPerSecond = read32(4),
        .avgBytesPerSecond = read32(8),
        .formatTag = read16(0)};
    auto const sound = demultiplexer.enableSliceSource(demultiplexer.info(1).streamWord);
    return {mpeg2(demultiplexer.enableSliceSource(demultiplexer.info(0).streamWord)),
        share(new Wave::WaveEssenceAnalyzer(share(new PCMToWave(sound, header))))};
}

/// All last three seconds, which is a whole number of pictures and of MP2 frames.
struct {
    char const* name;
    std::string extension;
    /// These are the arguments of ffmpeg beside its two inputs.
    std::string encoding;
    // Opens the multiplex and returns the analyzer of the pictures, then that of the sound. The
    // test relies on this order.
    Analyzers (*split)(Stream const& file);
    // Names the raw format in which ffmpeg extracts the sound for comparison, without any
    // container.
    std::string soundFormat;
    // These bytes are put after the finished file, beyond what the multiplexer wrote.
    std::string behind = {};
} const ROWS[] = {
    {"a transport stream", "ts", "-c:a mp2", outOfTransportStream, "mp2"},
    {"a transport stream with fast pictures and slow sound", "ts",
        "-s 352x288 -b:v 80M -minrate 80M -maxrate 80M -bufsize 9M -c:a mp2 -b:a 64k", outOfTransportStream, "mp2"},
    {"a program stream", "vob", "-c:a mp2", outOfProgramStream, "mp2"},
    {"an AVI file", "avi", "-c:a pcm_s24le", outOfAVI, "s24le"},
    {"an AVI file with bytes behind it", "avi", "-c:a pcm_s24le", outOfAVI, "s24le", std::string(1002, '\0')},
};

// At 25 pictures a second there are 75 pictures, and 144,000 samples make 125 MP2 frames of 1,152,
// so neither stream ends in a partial unit. The expected streams come from ffmpeg, copied out
// without encoding again.
TEST(Multiplex, GivesTheFileAllPicturesAndAllSound)
{
    TemporaryFolder const folder;
    for (auto const& row : ROWS) {
        SCOPED_TRACE(row.name);
        std::wstring const input = ffmpeg("-f lavfi -i testsrc2=s=176x144:r=25 -f lavfi -i anoisesrc=r=48000 -t 3 "
                                          "-c:v mpeg2video -bf 2 " +
                                              row.encoding,
            folder / (L"input." + std::wstring(row.extension.begin(), row.extension.end())));
        std::string const copy = "-i " + shellWord(input) + " -c copy -map 0:";
        std::string const essence[] = {encoded(copy + "v -f mpeg2video"), encoded(copy + "a -f " + row.soundFormat)};
        // The extra bytes are added only after ffmpeg has extracted the expected streams, so they
        // cannot influence what is expected.
        writeString(input, readString(input) + row.behind);

        std::wstring const output = folder / L"output.mxf";
        // The limit matters most for the row with 80 Mbit/s of pictures and 64 kbit/s of sound. It
        // has about 30 MB of pictures to 24 kB of sound, and pictures must not pile up while the
        // next sound is looked for.
        EXPECT_LT(peakMemoryOf([&] { wrapIntoFile(row.split(fileSlices(input)), output); }), 64);
        auto const tracks = tracksOf(*OpenFile(output).essence());
        // The checks below index both tracks, so a wrong count has to end the test here.
        ASSERT_EQ(tracks.size(), 2u);
        EXPECT_TRUE(joinedBytes(tracks[0]) == essence[0]) << "pictures";
        EXPECT_TRUE(joinedBytes(tracks[1]) == essence[1]) << "sound";
    }
}

} // namespace
} // namespace Quorvel::Tests
