// This is the code of docs/converting.md, which uses the library as a host does.

#include "Guide.h"

#include "AVCAnalyzer.h" // Copy this file from examples/jobs to your sources.
#include <Quorvel/DataIO/MultipleSliceSource.h>
#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/GenericContainer/ClipWrapper/Wrapper.h>
#include <Quorvel/GenericContainer/DV/DVEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/JPEG2000/JPEG2000EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/AAC/AACEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/ESAudio/ESAudioEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/ProRes/ProResEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/VC3/VC3EssenceAnalyzer.h>
#include <Quorvel/Metadata/Structural/CodingEquationsULs.h>
#include <Quorvel/Metadata/Structural/ColorPrimariesULs.h>
#include <Quorvel/Metadata/Structural/TransferCharacteristicsULs.h>
#include <Quorvel/OPBuilders/OPAtomBuilder.h>

#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <filesystem>
#include <iterator>
#include <regex>

namespace {

using namespace GenericContainer;
using Rate = Templates::Rational<int>;
using Bytes = SharedPtr<DataIO::SliceSource>;

constexpr unsigned char FRAME_WRAPPING = 1;
constexpr unsigned char CLIP_WRAPPING = 2;

// Makes the analyzer for a kind of essence. `rate` is that of the pictures, which many streams do not tell.
Analyzer analyzerOf(
    std::wstring const& kind, Bytes const& essence, Rate const& rate, unsigned char scheme = FRAME_WRAPPING);

template <typename Kind, typename... Arguments>
SharedPtr<Kind> make(unsigned char scheme, Arguments... arguments)
{
    SharedPtr<Kind> analyzer(new Kind(arguments...));
    analyzer->wrappingScheme(scheme);
    analyzer->validate(true); // Otherwise a stream that changes its format would end there, without an exception.
    return analyzer;
}

Analyzer analyzerOf(std::wstring const& kind, Bytes const& essence, Rate const& rate, unsigned char scheme)
{
    if (kind == L"m2v")
        return make<MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer>(scheme, essence, /*d10*/ false, 0xE0);
    if (kind == L"h264") { // AVC-Intra also needs rp2027_2007_Constraints(true, false).
        SharedPtr<DataIO::SliceReader> const reader(new DataIO::SliceReader(essence));
        auto const pictures = make<Jobs::AVCAnalyzer>(scheme, reader, 0xE0);
        pictures->editRate(rate);
        pictures->validate(false); // Interlaced streams may change their field order.
        return pictures;
    }
    if (kind == L"dv") // Sound in it stays within the pictures, where ffmpeg does not play it.
        return make<DV::DVEssenceAnalyzer>(scheme, essence, nullptr);
    if (kind == L"vc3") {
        auto const pictures = make<VC3::VC3EssenceAnalyzer>(scheme, essence, rate, VC3::DONT_SEARCH_SYNC_WORD);
        pictures->skipHeaderVersionValidation(true); // Some encoders write a wrong version.
        return pictures;
    }
    if (kind == L"prores") { // ProRes 4444 has 12 bits, and that of ffmpeg needs validate(false).
        auto const pictures = make<ProRes::ProResEssenceAnalyzer>(scheme, essence, /*bits*/ 10);
        pictures->editRate(rate);
        return pictures;
    }
    if (kind == L"j2c" || kind == L"j2c-rgb") {
        using Kind = JPEG2000::JPEG2000EssenceAnalyzer;
        auto const colours = kind == L"j2c" ? Kind::YCBCR : Kind::RGB; // JPEG 2000 does not tell. There is also XYZ.
        Analyzer const pictures(new Kind(essence, rate, Kind::WrappingScheme{scheme}, colours, false));
        pictures->validate(true);
        pictures->maximumToSkip(4096); // This passes over the boxes of JP2 files.
        return pictures;
    }
    if (kind == L"wav") // ffmpeg plays samples of 8 bits as noise.
        return make<Wave::WaveEssenceAnalyzer>(scheme, essence);
    if (kind == L"mp2")
        return make<MPEG::ESAudio::ESAudioEssenceAnalyzer>(scheme, essence, false, 0xC0);
    if (kind == L"aac") // ffmpeg 5.1 does not play it from MXF files.
        return make<MPEG::AAC::AACEssenceAnalyzer>(scheme, essence);
    throw std::runtime_error("This kind of essence is not known.");
}

void describePictures(SourcePackage const& source)
{
    std::list<TimelineTrack*> tracks;
    getAllEssenceTracks(source, tracks);
    for (TimelineTrack const* const track : tracks) {
        auto* const descriptor = fileDescriptorForTrack(source, track->trackID()->value());
        if (auto* const pictures = dynamic_cast<GenericPictureEssenceDescriptor*>(descriptor)) {
            Types::Rational const aspectRatio(16, 9);
            pictures->aspectRatio(&aspectRatio);
            pictures->colorPrimaries(&ColorPrimariesULs::itu709());
            pictures->captureGamma(&TransferCharacteristicsULs::itu709());
            pictures->codingEquations(&CodingEquationsULs::itu709());
        }
    }
}

void startAt(SourcePackage const& source, Utils::TimeCode const& start)
{
    TimelineTrack const* const track = getTimecodeTrack(source);
    if (!track)
        return; // Clip-wrapped sound has no timecode of its own.
    auto& timecode = dynamic_cast<TimecodeComponent&>(*track->sequence()->structuralComponent(0));
    Types::Position const frames(start.toFrameCounter());
    Types::Boolean const dropFrame(start.dropFrame());
    timecode.startTimecode(&frames);
    timecode.dropFrame(&dropFrame);
}

// Opens files one after another. One that is missing or empty throws, since all later pictures would come too early.
class Files : public DataIO::SliceSourceSwitcher {
public:
    explicit Files(std::vector<std::wstring> paths) : paths_(std::move(paths)) {}

    Bytes timeToSwitch(unsigned long long, Bytes) override
    {
        if (next_ == paths_.size())
            return nullptr;
        Bytes const file = openFile(paths_[next_].c_str());
        if (file->endOfStream())
            throw std::runtime_error("A file is empty.");
        ++next_;
        return file;
    }

private:
    std::vector<std::wstring> paths_;
    std::size_t next_ = 0;
};

Bytes openFiles(std::vector<std::wstring> paths)
{
    return Bytes(new DataIO::MultipleSliceSource(std::make_unique<Files>(std::move(paths)), UINT64_MAX));
}

void wrapAsOPAtom(std::wstring const& kind, Bytes const& essence, Utils::TimeCode const& start, Rate const& rate,
    wchar_t const* output, Dictionary const& dictionary)
{
    Types::UUID const product(L"0a1b2c3d-4e5f-4a6b-8c7d-9e0f1a2b3c4d", Types::RFC4122_REPRESENTATION);
    OPBuilders::OPAtomBuilder builder(
        dictionary, L"Company", L"Product", L"1.0", product, nullptr, nullptr, FORMAT_VERSION);

    Analyzer const analyzer = analyzerOf(kind, essence, rate, CLIP_WRAPPING);
    // The edit units of PCM are single samples here. The analyzer hands out 40 ms at a time, which is much faster.
    if (auto* const sound = dynamic_cast<Wave::WaveEssenceAnalyzer*>(analyzer.get())) {
        sound->editRate(sound->audioSamplingRate());
        sound->groupEditUnits(sound->audioSamplingRate().numerator() / 25);
    }
    if (!analyzer->preload())
        throw std::runtime_error("The input cannot be read.");
    ClipWrapper::Wrapper wrapper(builder.metadata(), Wrappings::multipleWrapping(), analyzer->editRate(), nullptr, 0);
    wrapper.defaultStartTimecode(true, 0, 0, 0, 0); // This makes the timecode track, which gets its start below.
    wrapper.suppressTimecodeDiscontinuities(true);
    wrapper.addAnalyzer(analyzer, 0, false);
    std::unique_ptr<Source> container = wrapper.commit();

    SourcePackage const& source = *container->sourcePackage();
    startAt(source, start);
    builder.createMaterialPackage(start, rate)->addPackage(0, source);
    builder.topLevelFilePackage(source);
    writeFile(builder, std::move(container), 0, output); // With 0, all essence is in one partition.
}

// The tests begin here.

class Converting : public testing::Test {
protected:
    /// Returns the codec, the rate and the number of pictures.
    static std::string picturesOf(std::wstring const& file)
    {
        return Tests::ffprobe(
            "-select_streams v -count_packets -show_entries stream=codec_name,r_frame_rate,nb_read_packets", file);
    }

    ~Converting() override { std::filesystem::current_path("/"); }

    Dictionary const dictionary_ = loadDictionary(Tests::dictionaryFile().c_str());
    Tests::TemporaryFolder const folder_;
    std::wstring const clip_ = folder_ / L"clip.mxf";
    Rate const rate_{30000, 1001};
    Utils::TimeCode const start_{30, 10, 0, 0, 0, true, false};
};

TEST_F(Converting, WrapsPicturesInEachForm)
{
    struct {
        wchar_t const* kind;
        char const* codec;
        char const* encoder;
    } const rows[]{
        {L"m2v", "mpeg2video", "-c:v mpeg2video -bf 2"},
        {L"h264", "h264", "-c:v copy"},
        {L"dv", "dvvideo", "-s 720x480 -pix_fmt yuv411p"},
        {L"vc3", "dnxhd", "-s 1280x720 -c:v dnxhd -threads 1 -b:v 110M -pix_fmt yuv422p -f dnxhd"},
        {L"prores", "prores", "-c:v prores_ks -f rawvideo"},
        {L"j2c", "jpeg2000", "-c:v jpeg2000 -pix_fmt yuv422p -format jp2 -f rawvideo"},
    };
    auto const pathOf = [&](std::wstring const& kind) { return folder_ / (L"pictures." + kind); };

    // ffmpeg takes longer to start than to code such pictures, so each call serves all forms. VC-3 takes a single
    // thread, as its encoder makes large tables for each.
    std::wstring const mp4 = Tests::ffmpeg(
        "-f lavfi -i testsrc2=s=192x128:r=30000/1001 -frames:v 5 -pix_fmt yuv420p -c:v libx264", pathOf(L"mp4"));
    std::string encoding = "ffmpeg -nostdin -v error -i " + Tests::shellWord(mp4);
    for (auto const& row : rows)
        encoding += " " + std::string(row.encoder) + " " + Tests::shellWord(pathOf(row.kind));
    Tests::outputOf(encoding);

    std::string files, streams;
    std::vector<std::string> codecs;
    for (auto const& row : rows) {
        for (bool const asOPAtom : {false, true}) {
            if (asOPAtom && row.kind == std::wstring(L"prores"))
                continue; // It has only frame wrapping.
            std::wstring const file = pathOf(row.kind) + (asOPAtom ? L".atom.mxf" : L".mxf");
            auto const pictures = openFile(pathOf(row.kind).c_str());
            if (asOPAtom)
                wrapAsOPAtom(row.kind, pictures, start_, rate_, file.c_str(), dictionary_);
            else
                wrap({analyzerOf(row.kind, pictures, rate_)}, file.c_str(), dictionary_);
            files += " -i " + Tests::shellWord(file);
            streams += " -map " + std::to_string(codecs.size());
            codecs.emplace_back(row.codec);
        }
    }
    std::string const report = Tests::outputOf("ffmpeg -v error" + files + streams + " -c copy -f framecrc -");
    for (std::size_t i = 0; i < codecs.size(); ++i) {
        std::string const number = std::to_string(i);
        EXPECT_THAT(report, testing::HasSubstr("#codec_id " + number + ": " + codecs[i] + "\n"));
        EXPECT_THAT(report, testing::HasSubstr("#tb " + number + ": 1001/30000\n")) << codecs[i];
        std::regex const packet("\n" + number + ",");
        EXPECT_EQ(std::distance(std::sregex_iterator(report.begin(), report.end(), packet), {}), 5) << codecs[i];
    }
}

/// The files that the page names stand in the current folder.
class ConvertingProgrammes : public Converting {
protected:
    ConvertingProgrammes()
    {
        std::filesystem::current_path(Utils::wstringToString(folder_ / L""));
        Tests::ffmpeg("-f lavfi -i testsrc2=s=1280x720:r=30000/1001 -frames:v 3 -c:v dnxhd -threads 1 -b:v 110M "
                      "-pix_fmt yuv422p -f dnxhd",
            L"pictures.vc3");
        Tests::ffmpeg(
            "-f lavfi -i anoisesrc=r=48000:d=0.2 -f lavfi -i sine=r=48000:d=0.2 -map 0 left.wav -map 1", L"right.wav");
    }
};

TEST_F(ConvertingProgrammes, BecomeOneFile)
{
    Dictionary const& dictionary = dictionary_;

    Rate const rate{30000, 1001};
    std::vector<Analyzer> const analyzers{
        analyzerOf(L"vc3", openFile(L"pictures.vc3"), rate),
        analyzerOf(L"wav", openFile(L"left.wav"), rate),
        analyzerOf(L"wav", openFile(L"right.wav"), rate),
    };
    wrap(analyzers, L"clip.mxf", dictionary);

    EXPECT_EQ(Tests::ffprobe("-count_packets -show_entries stream=codec_name,nb_read_packets", L"clip.mxf"),
        "dnxhd,3\npcm_s16le,3\npcm_s16le,3\n");
}

TEST_F(ConvertingProgrammes, BecomeAFileForEachTrack)
{
    Dictionary const& dictionary = dictionary_;

    Rate const rate{30000, 1001};
    Utils::TimeCode const start(30, 10, 0, 0, 0, /*dropFrame*/ true, false);
    wrapAsOPAtom(L"vc3", openFile(L"pictures.vc3"), start, rate, L"pictures.mxf", dictionary);
    wrapAsOPAtom(L"wav", openFile(L"left.wav"), start, rate, L"left.mxf", dictionary);
    wrapAsOPAtom(L"wav", openFile(L"right.wav"), start, rate, L"right.mxf", dictionary);

    auto const samplesOf = [](char const* file) {
        return Tests::outputOf("ffmpeg -v error -i " + std::string(file) + " -f s16le -");
    };
    EXPECT_EQ(samplesOf("left.mxf"), samplesOf("left.wav"));
    EXPECT_EQ(Tests::outputOf("mediainfo --Inform='General;%Format_Profile%, %Format_Settings%' left.mxf"),
        "OP-Atom, Closed / Complete\n");
    EXPECT_EQ(Tests::ffprobe("-show_entries format_tags=timecode", L"left.mxf"), "10:00:00;00\n");
}

TEST_F(Converting, JoinsPicturesOnlyWhenAllAreThere)
{
    Tests::ffmpeg("-f lavfi -i testsrc2=s=64x64:r=25 -frames:v 3 -pix_fmt yuv422p -c:v jpeg2000 -format j2k",
        folder_ / L"%d.j2c");
    auto const join = [&](std::vector<std::wstring> names) {
        for (std::wstring& name : names)
            name = folder_ / name;
        wrap({analyzerOf(L"j2c", openFiles(names), 25)}, clip_.c_str(), dictionary_);
    };
    join({L"1.j2c", L"2.j2c", L"3.j2c"});
    EXPECT_EQ(picturesOf(clip_), "jpeg2000,25/1,3\n");
    EXPECT_THROW(join({L"1.j2c", L"missing.j2c", L"3.j2c"}), Exceptions::IOError);
    Tests::writeFile(folder_ / L"2.j2c", {});
    EXPECT_THROW(join({L"1.j2c", L"2.j2c", L"3.j2c"}), std::runtime_error);
}

TEST_F(Converting, KeepsWhatIsSaidOfThePictures)
{
    std::wstring const input =
        Tests::ffmpeg("-f lavfi -i testsrc2=s=720x480:r=30000/1001 -frames:v 2 -c:v mpeg2video -timecode 00:00:01:00",
            folder_ / L"pictures.m2v");
    auto const builder = newFile(dictionary_);
    Multiplexer::Mux mux(builder->metadata(), Wrappings::multipleWrapping(), rate_, nullptr, 0, 1, 256, 256);
    mux.addAnalyzer(analyzerOf(L"m2v", openFile(input.c_str()), rate_), false, 0, false);
    std::unique_ptr<Source> container = mux.commit();
    SourcePackage const& source = *container->sourcePackage();
    describePictures(source);
    startAt(source, Utils::TimeCode(30, 1, 0, 58, 0, /*dropFrame*/ false, false));
    builder->createMaterialPackage(startTimecode(source), rate_, 0, 1)->addPackage(0, source);
    writeFile(*builder, std::move(container), 0, clip_.c_str());
    EXPECT_THAT(
        Tests::ffprobe("-show_entries stream=display_aspect_ratio,color_space,color_transfer,color_primaries", clip_),
        testing::StartsWith("16:9,bt709,bt709,bt709"));
    EXPECT_EQ(Tests::outputOf("mediainfo --Inform='Other;%TimeCode_FirstFrame% ' " + Tests::shellWord(clip_)),
        "01:00:58:00 01:00:58:00 \n")
        << "Both packages have the timecode as it was given, without drop frame.";
}

} // namespace
