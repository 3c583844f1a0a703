/*
 * Compares wrapped files with what the ffmpeg tools write and read. Pictures and sound are encoded
 * by ffmpeg in a temporary folder and wrapped into MXF; then either the index entries are set
 * against those of a file that ffmpeg wrapped itself, or ffprobe reports the times and the
 * timecode it finds.
 */
#include "Written.h"

#include "Support/Paths.h"
#include "Support/Programs.h"
#include "Support/TemporaryFolder.h"
#include "Support/Wrapping.h"

#include <Quorvel/DataIO/Memory/MemoryDataSource.h>
#include <Quorvel/GenericContainer/MPEG/MPEG2Video/MPEG2VideoEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/Multiplexer/SystemItemGenerator.h>
#include <Quorvel/GenericContainer/Wave/WaveEssenceAnalyzer.h>
#include <Quorvel/KLV/Reader.h>

namespace Quorvel::GenericContainer {
namespace {

using namespace Tests;

SharedPtr<EssenceAnalyzer> mpeg2(std::wstring const& path)
{
    return share(new MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer(fileSlices(path), false, 0xE0));
}

std::wstring encodePictures(int count, int gopSize, std::wstring const& path)
{
    // The huge scene-change threshold keeps the encoder from inserting key frames of its own, so
    // the GOP size alone places them. The extension of the path selects the format, a bare video
    // stream or MXF.
    return ffmpeg("-f lavfi -i testsrc=s=64x48:r=25 -c:v mpeg2video -bf 2 -sc_threshold 1000000000 -frames:v " +
                      std::to_string(count) + " -g " + std::to_string(gopSize),
        path);
}

/// Returns the temporal offset and the key-frame offset of each index entry in a file.
std::vector<std::pair<int, int>> offsetsIn(std::wstring const& path)
{
    auto const bytes = readFile(path);
    DataIO::Memory::MemoryDataSource source(bytes.data(), bytes.size());
    KLV::Reader reader(source);
    std::vector<std::pair<int, int>> offsets;
    for (std::uint64_t skipped = 0; !source.endOfStream();) {
        auto const packet = reader.nextKLV(skipped, 0);
        if (!KLV::isIndexTableKlvSegment(packet->key()))
            continue;
        IndexTables::IndexTableSegment const segment(*packet, nullptr);
        // A file may repeat a segment in a later partition. Cutting the list back to the start
        // position of the segment replaces the entries already read instead of adding them twice.
        offsets.resize(static_cast<std::size_t>(segment.indexStartPosition().value()));
        for (std::uint32_t index = 0; index < segment.indexEntryCount(); ++index)
            offsets.emplace_back(
                segment.indexEntry(index).temporalOffset(), segment.indexEntry(index).keyFrameOffset());
    }
    return offsets;
}

TEST(Interchange, IndexesLongGOPPicturesAsFfmpegDoes)
{
    TemporaryFolder const folder;
    auto const pictures = encodePictures(40, 12, folder / L"pictures.m2v");
    wrapIntoFile({mpeg2(pictures)}, folder / L"ours.mxf");

    auto const theirs = offsetsIn(encodePictures(40, 12, folder / L"theirs.mxf"));
    // Makes sure that the comparison below cannot pass with two empty lists.
    ASSERT_EQ(theirs.size(), 40U);
    EXPECT_EQ(offsetsIn(folder / L"ours.mxf"), theirs);
}

TEST(Interchange, GivesFfmpegTheTimecodeAndTheTimesOfAVeryLongGOP)
{
    // A GOP of 300 pictures puts key frames farther back than the -128 an index entry can express.
    // At 25 pictures a second, 320 of them last the 12.8 seconds of the sound.
    constexpr int PICTURE_COUNT = 320;
    TemporaryFolder const folder;
    auto const pictures = encodePictures(PICTURE_COUNT, 300, folder / L"pictures.m2v");
    auto const sound = ffmpeg("-f lavfi -i sine=r=48000:d=12.8", folder / L"sound.wav");
    auto const file = folder / L"wrapped.mxf";
    wrapIntoFile({mpeg2(pictures), share(new Wave::WaveEssenceAnalyzer(fileSlices(sound))),
                     share(new Wave::WaveEssenceAnalyzer(fileSlices(sound))),
                     share(new Multiplexer::SystemItemGenerator(25, Utils::TimeCode(25, TEN_O_CLOCK, false), LABEL()))},
        file);

    std::string times;
    for (int number = 0; number < PICTURE_COUNT; ++number)
        times += std::to_string(number) + "\n";
    Outcome const frames =
        run("ffprobe -v warning -select_streams v -show_entries frame=pts -of default=nw=1:nk=1 " + shellWord(file));
    // The output has one bare number per frame, so a missing, repeated or misplaced picture
    // changes the text.
    EXPECT_EQ(frames.output, times);
    // Warnings are printed as well, so a file that is merely tolerated fails here.
    EXPECT_EQ(frames.errors, "");
    EXPECT_THAT(ffprobe("-show_entries format_tags=timecode", file), testing::HasSubstr("10:00:00:00"));
}

} // namespace
} // namespace Quorvel::GenericContainer
