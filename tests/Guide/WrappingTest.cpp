/*
 * Tests that put analyzers of pictures, sound and captions into one clip and read it back with
 * ffprobe, ffmpeg or OpenFile. The pictures decide how long the clip is, and without pictures a
 * longer sound does so for a shorter one; notes tell which track, counted from 1, was cut or
 * filled up. What cannot be wrapped has to throw, and a clip that was already in place must then
 * stay as it was. Output goes to a file or, through Upload, to a sink that can only append.
 */
#include "Wrapping.h"

#include "Converting.h"

#include <Quorvel/GenericContainer/MPEG/ESAudio/ESAudioEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/VC3/VC3EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/Wave/WaveEssenceAnalyzer.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/PrefaceFunctions.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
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
using namespace Metadata::Structural;
using Jobs::Analyzer, Jobs::Notes, Jobs::openFile;
using testing::ElementsAre, testing::HasSubstr, testing::IsEmpty;

class Wrapping : public testing::Test {
protected:
    static Analyzer pictures(Jobs::Bytes const& stream)
    {
        return Jobs::watch(
            Analyzer(new VC3::VC3EssenceAnalyzer(stream, {30000, 1001}, VC3::DONT_SEARCH_SYNC_WORD)), stream);
    }

    std::wstring makeVideo() const
    {
        return ffmpeg(
            "-f lavfi -i testsrc2=s=1280x720:r=30000/1001 -frames:v 30 -pix_fmt yuv422p -c:v dnxhd -threads 1 "
            "-b:v 110M -f rawvideo",
            folder_ / L"video.vc3");
    }

    Notes wrap(std::vector<Analyzer> const& analyzers) const
    {
        return Jobs::wrap(analyzers, clip_.c_str(), dictionary_);
    }

    Jobs::Dictionary const dictionary_ = Jobs::loadDictionary(dictionaryFile().c_str());
    TemporaryFolder const folder_;
    std::wstring const clip_ = folder_ / L"clip.mxf";
};

TEST_F(Wrapping, KeepsAllPicturesHoweverLongTheOtherTracksAre)
{
    std::wstring const video = makeVideo();
    std::string const noise = "-f lavfi -i anoisesrc=r=48000:seed=1 -ac 2 -t 2 ";
    std::wstring const wave = ffmpeg(noise, folder_ / L"sound.wav");
    std::wstring const mp2 = ffmpeg(noise, folder_ / L"sound.mp2");
    // What the file has beyond 2 s of 16-bit stereo, at 4 bytes per frame, is header. The samples
    // are read before the loop because the loop shortens the file.
    std::size_t const headerSize = std::filesystem::file_size(wave) - 2 * 48000 * 4;
    std::string const samples = joinedBytes({{.bytes = outputOf("cat " + shellWord(wave))}}).substr(headerSize);
    struct Row {
        std::size_t samples, elements;
        char const* wave;
        char const* anc;
    };
    // Thirty pictures last 1.001 s. 96000 samples and 40 elements go beyond that, while 24000
    // samples and 15 elements end 0.50 s before it. Elements count one for each picture: at the 25
    // Hz given to analyzerOf, 15 would last 0.60 s and the note would differ. The longer row has
    // to come first, since a shortened file would only grow by zero bytes.
    for (Row const& row : {Row{96000, 40, "Track 2 goes on behind the end of the pictures. That part was left out.",
                               "Track 4 goes on behind the end of the pictures. That part was left out."},
             Row{24000, 15, "Track 2 ends 0.50 s before the file. It was filled up.",
                 "Track 4 ends 0.50 s before the file. It was filled up."}}) {
        // The header goes on giving the size of 2 s, so the shorter row also shows that the bytes
        // really there are what counts.
        std::filesystem::resize_file(wave, headerSize + row.samples * 4);
        EXPECT_THAT(
            wrap({pictures(openFile(video.c_str())), Analyzer(new Wave::WaveEssenceAnalyzer(openFile(wave.c_str()))),
                Analyzer(new MPEG::ESAudio::ESAudioEssenceAnalyzer(openFile(mp2.c_str()), false, 0xC0)),
                Jobs::analyzerOf(L"anc", pieces(PieceSource::Pieces(row.elements, std::string(2, '\0'))), 25)}),
            ElementsAre(row.wave, "Track 3 goes on behind the end of the pictures. That part was left out.", row.anc));
        EXPECT_EQ(ffprobe("-count_packets -show_entries stream=nb_read_packets,duration -select_streams v", clip_),
            "1.001000,30\n");

        OpenFile const file(clip_);
        std::string expected = samples.substr(0, row.samples * 4);
        // 1.001 s are 48048 samples. This cuts the longer row to that length and fills the shorter
        // one with zero bytes, which are silence.
        expected.resize(48048 * 4);
        EXPECT_TRUE(joinedBytes(tracksOf(*file.essence()).at(1)) == expected) << row.wave;
    }
}

TEST_F(Wrapping, FillsUpSoundThatEndsAFewSamplesBeforeAFrame)
{
    std::wstring const whole = ffmpeg("-f lavfi -i anoisesrc=r=48000:d=0.2", folder_ / L"whole.wav");
    // A frame at 25 Hz has 1920 samples, so this sound lacks 10 in its first one. It has to be
    // kept and filled up, which leaves four of the five frames in whole.wav, or 0.16 s, without
    // sound.
    std::wstring const cut = ffmpeg("-f lavfi -i anoisesrc=r=48000 -af atrim=end_sample=1910", folder_ / L"cut.wav");
    EXPECT_THAT(wrap({Jobs::analyzerOf(L"wav", openFile(cut.c_str()), 25),
                    Jobs::analyzerOf(L"wav", openFile(whole.c_str()), 25)}),
        ElementsAre("Track 1 ends 0.16 s before the file. It was filled up."));
}

TEST_F(Wrapping, ThrowsWherePicturesAreDamagedAndKeepsTheOldFile)
{
    std::string const good = outputOf("cat " + shellWord(makeVideo()));
    std::string damaged = good;
    damaged[good.size() / 2] ^= 1; // This is in the header of the sixteenth of thirty pictures.
    EXPECT_THAT(wrap({pictures(pieces({good}))}), IsEmpty());
    // The good clip now stands in for the old file. Fifteen good pictures come before the damage,
    // so the job may have written much by the time it fails, and neither the clip nor a part file
    // may show it.
    auto const size = std::filesystem::file_size(clip_);
    EXPECT_ANY_THROW(static_cast<void>(wrap({pictures(pieces({damaged}))})));
    EXPECT_EQ(std::filesystem::file_size(clip_), size);
    EXPECT_FALSE(std::filesystem::exists(clip_ + L".part"));
    // A rest behind the last whole picture is not treated as damage: it is left out with a note.
    EXPECT_THAT(wrap({pictures(pieces({good, good.substr(0, 1000)}))}),
        ElementsAre("Track 1 ends with 1000 bytes that are no whole frame. They were left out."));
}

/// An upload has no way back.
struct Upload : DataIO::DataSink {
    void write(std::uint8_t const* data, std::uint64_t size) override { bytes.insert(bytes.end(), data, data + size); }
    // The offset is the number of bytes taken so far, which holds because write() only appends.
    std::uint64_t absoluteOffset() const override { return bytes.size(); }

    std::vector<std::uint8_t> bytes;
};

TEST_F(Wrapping, SendsFilesWhereNothingCanSeek)
{
    // 0.1 s of 16-bit mono are 4800 samples of 2 bytes. The length of a clip stands ahead of its
    // samples and cannot be filled in later here, so it has to be given beforehand, and 0 must be
    // refused for both clip layouts.
    constexpr std::uint64_t SOUND_SIZE = 9600;
    std::wstring const wave = ffmpeg("-f lavfi -i anoisesrc=r=48000:d=0.1", folder_ / L"sound.wav");
    auto const samplesOf = [](std::wstring const& file) {
        return outputOf("ffmpeg -v error -i " + shellWord(file) + " -f s16le -");
    };
    for (auto const layout : {Jobs::Layout::FRAME_WRAPPED, Jobs::Layout::CLIP_WRAPPED, Jobs::Layout::OP_ATOM}) {
        bool const isClip = layout != Jobs::Layout::FRAME_WRAPPED;
        auto const send = [&](std::uint64_t length) {
            Upload upload;
            auto const sound = Jobs::analyzerOf(
                L"wav", openFile(wave.c_str()), 25, isClip ? Jobs::CLIP_WRAPPING : Jobs::FRAME_WRAPPING);
            EXPECT_THAT(Jobs::wrap({sound}, upload, dictionary_, {.layout = layout, .clipLength = length}), IsEmpty());
            return upload.bytes;
        };
        if (isClip) {
            EXPECT_THROW(send(0), std::runtime_error) << "ffmpeg would find no sound in it.";
        }
        // The 9600 bytes are two and a half frames at 25 Hz, so equal samples also mean that no
        // silence was added to the last frame.
        writeFile(clip_, send(SOUND_SIZE));
        EXPECT_TRUE(samplesOf(clip_) == samplesOf(wave));
    }
}

TEST_F(Wrapping, TellsOfTimecodesThatJumpOrKeepsThem)
{
    std::string stream;
    for (char const* const start : {"10:00:00:00", "01:02:03:04"})
        stream += outputOf(std::string("ffmpeg -v error -f lavfi -i testsrc2=s=64x64:r=25 -frames:v 10 -c:v mpeg2video "
                                       "-timecode ") +
                           start + " -f mpeg2video -");
    // The timecode jumps back once, after ten pictures. It is either evened out, with one note and
    // a single component, or kept, with a component for each run and no note.
    for (bool const keeps : {false, true}) {
        auto const notes = Jobs::wrap({Jobs::analyzerOf(L"m2v", pieces({stream}), 25)}, clip_.c_str(), dictionary_,
            {.keepsTimecodeJumps = keeps});
        EXPECT_EQ(notes.size(), keeps ? 0 : 1);
        OpenFile const file(clip_);
        GenericPackage const& source = *file.preface().contentStorage()->package(0);
        // The timecode is looked up in the source package, so the test stops here if package 0 is
        // of another kind.
        ASSERT_TRUE(dynamic_cast<SourcePackage const*>(&source));
        EXPECT_EQ(getTimecodeTrack(source)->sequence()->structuralComponentsCount(), keeps ? 2 : 1);
    }
}

TEST_F(Wrapping, RefusesToLeaveAFileOpen)
{
    auto const addReel = [](SourcePackage& source, bool isWhole) {
        auto& metadata = dynamic_cast<Metadata::PartitionMetadata&>(*source.owner());
        auto& reel = dynamic_cast<SourcePackage&>(*metadata.createMetadataSet(StructuralMetadataKeys::sourcePackage()));
        reel.packageUID(source.packageUID());
        reel.descriptor(
            dynamic_cast<GenericDescriptor*>(metadata.createMetadataSet(StructuralMetadataKeys::tapeDescriptor())));
        // The copy is deep, so the sequence and its component are the reel's own, and the day of
        // 2160000 frames does not reach the track of the source.
        auto& timecode = dynamic_cast<Track&>(*getTimecodeTrack(source)->clone(/*deep*/ true, &metadata));
        Types::Length const day(24 * 3600 * 25);
        timecode.sequence()->duration(&day);
        timecode.sequence()->structuralComponent(0)->duration(&day);
        reel.addTrack(0, &timecode);
        reel.packageCreationDate(source.packageCreationDate());
        // Without this date the package is incomplete, and wrap has to throw instead of finishing
        // the file.
        if (isWhole)
            reel.packageModifiedDate(source.packageModifiedDate());
        findPreface(metadata)->contentStorage()->appendPackage(&reel);
    };
    auto const wrapWithReel = [&](bool isWhole) {
        auto const sound = Jobs::analyzerOf(L"wav", openFile(dataFile(L"tone.wav").c_str()), 25);
        return Jobs::wrap({sound}, clip_.c_str(), dictionary_,
            {.describe = [&](SourcePackage& source) { addReel(source, isWhole); }});
    };
    EXPECT_THROW(wrapWithReel(false).clear(), std::runtime_error);
    EXPECT_THAT(wrapWithReel(true), IsEmpty());
}

TEST_F(Wrapping, RefusesAnalyzersThatAreSetToAnotherWrapping)
{
    // Scheme 1 does not go with the clip layout, nor scheme 2 with the frame layout. The analyzer
    // is set up before wrap sees the layout, so wrap has to compare the two and throw.
    for (unsigned char const scheme : {1, 2}) {
        auto const sound = Jobs::analyzerOf(L"wav", openFile(dataFile(L"tone.wav").c_str()), 25, scheme);
        Jobs::Layout const other = scheme == 1 ? Jobs::Layout::CLIP_WRAPPED : Jobs::Layout::FRAME_WRAPPED;
        EXPECT_THROW(Jobs::wrap({sound}, clip_.c_str(), dictionary_, {.layout = other}).clear(), std::runtime_error);
    }
}

} // namespace
} // namespace Quorvel::Tests
