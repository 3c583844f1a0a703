#include "Wrapping.h"

#include <Quorvel/GenericContainer/MPEG/ESAudio/ESAudioEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/S436M/ANCPacketsAnalyzer.h>
#include <Quorvel/GenericContainer/VC3/VC3EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/Wave/WaveEssenceAnalyzer.h>
#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/Reading.h>
#include <Support/Slices.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <filesystem>

namespace Quorvel::Tests {
namespace {

using namespace GenericContainer;
using Jobs::Analyzer, Jobs::Notes, Jobs::openFile;
using testing::ElementsAre, testing::HasSubstr, testing::IsEmpty;

class Wrapping : public testing::Test {
protected:
    static Analyzer pictures(Jobs::Bytes const& stream)
    {
        return Jobs::watch(
            Analyzer(new VC3::VC3EssenceAnalyzer(stream, {30000, 1001}, VC3::DONT_SEARCH_SYNC_WORD)), stream);
    }

    Notes wrap(std::vector<Analyzer> const& analyzers) const
    {
        return Jobs::wrap(analyzers, clip_.c_str(), dictionary_);
    }

    Jobs::Dictionary const dictionary_ = Jobs::loadDictionary(dictionaryFile().c_str());
    TemporaryFolder const folder_;
    std::wstring const clip_ = folder_ / L"clip.mxf";
    std::wstring const video_ = ffmpeg("-f lavfi -i testsrc2=s=1280x720:r=30000/1001 -frames:v 30 -pix_fmt yuv422p "
                                       "-c:v dnxhd -b:v 110M -f rawvideo",
        folder_ / L"video.vc3");
};

TEST_F(Wrapping, KeepsAllPicturesHoweverLongTheOtherTracksAre)
{
    std::string const noise = "-f lavfi -i anoisesrc=r=48000:seed=1 -ac 2 -t 2 ";
    std::wstring const wave = ffmpeg(noise, folder_ / L"sound.wav");
    std::wstring const mp2 = ffmpeg(noise, folder_ / L"sound.mp2");
    std::size_t const headerSize = std::filesystem::file_size(wave) - 2 * 48000 * 4;
    std::string const samples = joinedBytes({{.bytes = outputOf("cat " + shellWord(wave))}}).substr(headerSize);
    struct Row {
        std::size_t samples, elements;
        char const* wave;
        char const* anc;
    };
    for (Row const& row : {Row{96000, 40, "Track 2 goes on behind the end of the pictures. That part was left out.",
                               "Track 4 goes on behind the end of the pictures. That part was left out."},
             Row{24000, 15, "Track 2 ends 0.50 s before the file. It was filled up.",
                 "Track 4 ends 0.50 s before the file. It was filled up."}}) {
        std::filesystem::resize_file(wave, headerSize + row.samples * 4);
        EXPECT_THAT(
            wrap({pictures(openFile(video_.c_str())), Analyzer(new Wave::WaveEssenceAnalyzer(openFile(wave.c_str()))),
                Analyzer(new MPEG::ESAudio::ESAudioEssenceAnalyzer(openFile(mp2.c_str()), false, 0xC0)),
                Analyzer(new S436M::ANCPacketsAnalyzer(
                    pieces(PieceSource::Pieces(row.elements, std::string(2, '\0'))), 25))}),
            ElementsAre(row.wave, "Track 3 goes on behind the end of the pictures. That part was left out.", row.anc));
        EXPECT_EQ(ffprobe("-count_packets -show_entries stream=nb_read_packets,duration -select_streams v", clip_),
            "1.001000,30\n");

        OpenFile const file(clip_);
        std::string expected = samples.substr(0, row.samples * 4);
        expected.resize(48048 * 4);
        EXPECT_TRUE(joinedBytes(tracksOf(*file.essence()).at(1)) == expected) << row.wave;
    }
}

TEST_F(Wrapping, ThrowsWherePicturesAreDamagedAndKeepsTheOldFile)
{
    std::string const good = outputOf("cat " + shellWord(video_));
    std::string damaged = good;
    damaged[good.size() / 2] ^= 1; // This is in the header of the sixteenth of thirty pictures.
    EXPECT_THAT(wrap({pictures(pieces({good}))}), IsEmpty());
    auto const size = std::filesystem::file_size(clip_);
    EXPECT_ANY_THROW(static_cast<void>(wrap({pictures(pieces({damaged}))})));
    EXPECT_EQ(std::filesystem::file_size(clip_), size);
    EXPECT_FALSE(std::filesystem::exists(clip_ + L".part"));
    EXPECT_THAT(wrap({pictures(pieces({good, good.substr(0, 1000)}))}),
        ElementsAre("Track 1 ends with 1000 bytes that are no whole frame. They were left out."));
}

} // namespace
} // namespace Quorvel::Tests
