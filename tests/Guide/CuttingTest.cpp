/*
 * Cuts frames out of MXF files and joins them, then compares the new file with the original, frame
 * by frame and sample by sample. A picture may need others before it to be decoded; these are
 * stored too but marked as not playing, so played() looks at the pictures that play, and decoded()
 * at what ffmpeg shows of all stored ones. The fixture makes the inputs, gives each output a new
 * name and keeps the notes of the latest call. Frames are pairs of a first frame, counted from 0,
 * and a duration. Other tests cover refusals, metadata, new tracks and unfinished recordings.
 */
#include "Cutting.h"
#include "Checking.h"
#include "Converting.h"
#include "Describing.h"
#include "Wrapping.h"
#include "parts/EssenceTracks.h"

#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/DataIO/File/FileSliceSource.h>
#include <Quorvel/GenericContainer/S436M/ANCPacketsAnalyzer.h>
#include <Quorvel/GenericContainer/Wave/WaveEssenceAnalyzer.h>
#include <Quorvel/MXFIO/Creator.h>
#include <Quorvel/Metadata/Elements.h>
#include <Quorvel/Utils/Text.h>
#include <Support/Document.h>
#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/Reading.h>
#include <Support/Riff.h>
#include <Support/Slices.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <filesystem>
#include <map>
#include <sstream>

namespace Quorvel::Tests {
namespace {

using namespace Metadata::Structural;
using Jobs::Analyzer;
using Jobs::Notes;
using Jobs::Part;
using testing::ElementsAre, testing::HasSubstr, testing::IsEmpty, testing::Pair;

using Frames = std::vector<std::pair<long long, long long>>; // first and duration

// cut and wrap share the counter, so their outputs never overwrite each other within a test. Each
// successful call replaces notes_, so a test has to look at the notes before it cuts or wraps
// again. When Jobs::cut throws, the notes of the call before remain.
class Cutting : public testing::Test {
protected:
    std::wstring cut(std::vector<Part> const& parts, Jobs::CutOptions const& options = {})
    {
        std::wstring const output = folder_ / (L"cut" + std::to_wstring(count_++) + L".mxf");
        notes_ = Jobs::cut(parts, output.c_str(), dictionary_, options);
        return output;
    }
    // All parts come from the same file here, in the order of the frames, which need not ascend.
    std::wstring cut(std::wstring const& file, Frames const& frames, Jobs::CutOptions const& options = {})
    {
        std::vector<Part> parts;
        for (auto const& [first, duration] : frames)
            parts.push_back({file, first, duration});
        return cut(parts, options);
    }

    std::wstring wrap(std::vector<Analyzer> const& analyzers, Jobs::WrapOptions const& options = {})
    {
        std::wstring const output = folder_ / (L"wrapped" + std::to_wstring(count_++) + L".mxf");
        notes_ = Jobs::wrap(analyzers, output.c_str(), dictionary_, options);
        return output;
    }

    /// Returns what the exception says, or nothing when the parts can be joined.
    std::string refusal(std::vector<Part> const& parts)
    {
        // Only a runtime_error counts as a refusal. An exception of another kind passes through
        // and fails the test.
        try {
            cut(parts);
            return "";
        } catch (std::runtime_error const& failure) {
            return failure.what();
        }
    }

    /// Returns checksums of the pictures that ffmpeg decodes, in the order in which they are displayed.
    static std::vector<std::string> decoded(std::wstring const& file)
    {
        // Pictures whose references are missing are kept, and none are doubled or dropped to fit a
        // rate, so that there is one line for each decoded picture. The lines that begin with #
        // are headers.
        std::istringstream lines(outputOf("ffmpeg -v fatal -flags +output_corrupt -i " + shellWord(file) +
                                          " -map 0:v -vsync passthrough -f framecrc - | grep -v '#'"));
        std::vector<std::string> checksums;
        for (std::string line; std::getline(lines, line);)
            checksums.push_back(line.substr(line.rfind(',')));
        return checksums;
    }

    /// Returns the pictures that play, in the order in which they are displayed.
    static std::vector<std::string> played(std::wstring const& file)
    {
        // Pictures are stored in the order of coding, and the map sorts them by the position at
        // which they are displayed. The bytes are compared as stored, so a copy has to be exact.
        std::map<long long, std::string> pictures;
        OpenFile const open(file);
        auto const essence = open.essence();
        auto const tracks = tracksOf(*essence);
        for (Delivery const& picture : tracks.at(0))
            if (picture.precharge + picture.rollout == 0)
                pictures[picture.position] = picture.bytes;
        std::vector<std::string> inOrder;
        for (auto const& [position, picture] : pictures) {
            // The positions must run from 0 without a gap. If one were missing, comparing the
            // pictures alone would not tell where.
            EXPECT_EQ(position, inOrder.size());
            inOrder.push_back(picture);
        }
        return inOrder;
    }

    // Counts the tracks of the essence from 0, where the pictures come first in these films. So 1
    // is the first sound or data.
    static std::string soundOf(std::wstring const& file, int track)
    {
        OpenFile const open(file);
        auto const essence = open.essence();
        return joinedBytes(tracksOf(*essence).at(track));
    }

    /// Returns a film of three seconds with two tracks of sound.
    std::wstring film(std::string const& rate, std::string const& codec, std::wstring const& name,
        std::string const& timecode = "10:00:58:00")
    {
        // The codec comes last, so a caller can add options behind its name and override those
        // before it, as "mpeg2video -g 1" does with -g 12. Different seeds make the two sounds
        // differ, so that a mix-up of the tracks shows.
        return ffmpeg("-f lavfi -i testsrc2=s=256x144:r=" + rate +
                          " -f lavfi -i anoisesrc=r=48000:seed=1 -f lavfi -i anoisesrc=r=48000:seed=2 -t 3 -map 0 "
                          "-map 1 -map 2 -c:a pcm_s24le -timecode '" +
                          timecode + "' -g 12 -bf 2 -c:v " + codec,
            folder_ / name);
    }

    // 48000 samples at 25 frames per second are 1920 for each frame, with three bytes each as the
    // sound has 24 bits.
    static constexpr std::size_t SOUND_OF_A_FRAME = 1920 * 3; // at 25 Hz

    Jobs::Dictionary const dictionary_ = Jobs::loadDictionary(dictionaryFile().c_str());
    TemporaryFolder const folder_;
    Notes notes_;
    int count_ = 0;
};

// Builds the expected result by the same list of frames that the cut gets. The ranges are not
// checked, so they have to lie within the list.
template <typename T>
std::vector<T> select(std::vector<T> const& all, Frames const& frames)
{
    std::vector<T> selected;
    for (auto const& [first, duration] : frames)
        selected.insert(selected.end(), all.begin() + first, all.begin() + first + duration);
    return selected;
}

TEST_F(Cutting, PlaysExactlyTheWantedFrames)
{
    std::wstring const film = this->film("25", "mpeg2video", L"open-gop.mxf");
    // GOPs have 12 frames, so frame 21 lies in the middle of one. The result starts with pictures
    // that do not play, and cutting it again shows whether these are counted by mistake.
    std::wstring const cutWithinAGOP = cut(film, {{21, 40}});
    auto const pictures = played(film);
    // The film has 75 frames. The parts are its first frame, the whole, its last frame, two frames
    // on either side of a GOP boundary, and three parts out of order.
    for (Frames const& frames : {Frames{{0, 1}}, {{0, 75}}, {{74, 1}}, {{11, 2}}, {{50, 20}, {7, 9}, {33, 1}}})
        EXPECT_TRUE(played(cut(film, frames)) == select(pictures, frames)) << frames[0].first;
    for (auto const& [first, count] : Frames{{0, 1}, {0, 40}, {39, 1}, {3, 9}}) {
        std::wstring const output = cut(cutWithinAGOP, {{first, count}});
        EXPECT_TRUE(played(output) == select(pictures, {{21 + first, count}})) << first;
        // Frame 3 of the cut is frame 24 of the film, so its sound starts at byte 24 * 5760 of the
        // original track.
        EXPECT_TRUE(
            soundOf(output, 2) == soundOf(film, 2).substr((21 + first) * SOUND_OF_A_FRAME, count * SOUND_OF_A_FRAME))
            << first;
    }
    // Joins a cut with the film it came from, so one part has hidden pictures at its start and the
    // other has none.
    EXPECT_TRUE(played(cut({{cutWithinAGOP, 2, 9}, {film, 0, 5}})) == select(pictures, {{23, 9}, {0, 5}}));
}

/// ffmpeg shows every stored picture, and its own H.264 has no display order in the index.
TEST_F(Cutting, StoresNoOtherPicturesBetweenClosedGOPs)
{
    for (std::string const codec : {"libx264 -pix_fmt yuv420p -sc_threshold 0",
             "mpeg2video -flags +cgop -mpv_flags +strict_gop -sc_threshold 1000000000"}) {
        std::wstring const film = this->film("30000/1001", codec, L"closed.mxf");
        auto const pictures = decoded(film);
        // Both parts begin and end at multiples of 12, where closed GOPs meet. Nothing has to be
        // added, so ffmpeg must show just the wanted pictures and there must be no note.
        Frames const frames{{12, 24}, {60, 12}};
        EXPECT_EQ(decoded(cut(film, frames)), select(pictures, frames)) << codec;
        EXPECT_THAT(notes_, IsEmpty()) << codec;

        // Frame 19 needs its GOP from frame 12 on. These seven pictures are stored in front, so
        // ffmpeg shows the wanted nine from its eighth picture on, whereas played() sees only
        // nine.
        std::wstring const withinAGOP = cut(film, {{19, 9}});
        EXPECT_EQ(played(withinAGOP).size(), 9U);
        EXPECT_EQ(select(decoded(withinAGOP), {{7, 9}}), select(pictures, {{19, 9}})) << codec;
        EXPECT_THAT(notes_, ElementsAre(HasSubstr("pictures that do not play"))) << codec;
    }
}

/// An I picture alone is no place where decoding can start, nor is the first picture of an intra refresh.
TEST_F(Cutting, StartsH264WhereItCanBeDecoded)
{
    for (std::string const options : {"-x264-params keyint=60:min-keyint=60 -force_key_frames 0 -vf "
                                      "\"drawbox=c=red:t=fill:enable='between(mod(n,40),20,39)'\" -sc_threshold 90",
             "-bf 0 -x264-params intra-refresh=1"}) {
        std::wstring const film = this->film("25", "libx264 -pix_fmt yuv420p " + options, L"scenes.mxf");
        auto const pictures = decoded(film);
        EXPECT_EQ(select(decoded(cut(film, {{30, 10}})), {{30, 10}}), select(pictures, {{30, 10}})) << options;
    }
}

TEST_F(Cutting, KeepsWhatTheOriginalSays)
{
    std::wstring const tape =
        ffmpeg("-f lavfi -i testsrc2=s=256x144:r=25 -f lavfi -i anoisesrc=r=48000 -t 2 -c:v mpeg2video -g 12 -bf 2 "
               "-metadata reel_name=A006 -metadata material_package_name=Shot -timecode 10:00:58:00 "
               "-color_primaries bt2020 -color_trc smpte2084 -colorspace bt2020nc",
            folder_ / L"tape.mxf");
    static_cast<void>(
        Jobs::describeClip(tape.c_str(), tape.c_str(), dictionary_, {.languages = {"fr-CA"}, .title = L"Title"}));
    // Adds a property whose tag the primer of the file does not explain. The cut cannot know its
    // meaning and has to tell of it with the note about private data.
    static_cast<void>(Jobs::edit(tape.c_str(), dictionary_, [](Jobs::HeaderMetadata const& metadata) {
        using MetaMetadata::UnknownAttribute;
        std::uint8_t const tag[]{0xFF, 0xE0};
        Metadata::Element::Attribute const attribute(
            new UnknownAttribute(Types::LocalTag(tag), UnknownAttribute::NotInPrimer));
        auto* const property = Jobs::materialPackageOf(metadata.get()).createInvalidElement(attribute);
        dynamic_cast<Metadata::SimpleElement&>(*property).set(std::make_unique<Types::Boolean>(true));
    }));
    // The second part lies before the first on the tape and begins within a GOP, so the new file
    // has two separate stretches of the reel.
    std::wstring const output = cut(tape, {{20, 12}, {3, 5}});
    EXPECT_THAT(notes_, ElementsAre(HasSubstr("titles"), HasSubstr("Private"), HasSubstr("do not play")));

    // The tape starts at 10:00:58:00 and the cut at its frame 20, so the timecode moves on by 20
    // frames.
    std::string const tags = ffprobe("-show_entries format_tags=material_package_name,timecode", output);
    EXPECT_EQ(tags, "Shot,10:00:58:20\n");
    EXPECT_EQ(ffprobe("-show_entries stream_tags=reel_name,timecode,language", output),
        "A006,10:00:58:20,\nA006,10:00:58:20,fre\n");
    EXPECT_EQ(ffprobe("-select_streams v -show_entries stream=color_space,color_transfer,color_primaries", output),
        "bt2020nc,smpte2084,bt2020,\n\n");

    // Each frame leads to its place on the reel. Position 0 lies behind the precharge.
    OpenFile const open(output);
    // This is the second part in the programme. It leads to a track of the file's own package,
    // whose sequence in turn leads to the reel in two stretches.
    auto const* const clip =
        dynamic_cast<SourceClip*>(open.materialPackage().track(1)->sequence()->structuralComponent(1));
    Sequence const& reels = *clip->sourcePackage()->track(*clip->sourceTrack())->sequence();
    ASSERT_EQ(reels.structuralComponentsCount(), 2U);
    auto const* const second = dynamic_cast<SourceClip*>(reels.structuralComponent(1));
    long long const start = reels.structuralComponent(0)->duration()->value();
    // The start of the clip counts from the beginning of the new file. Less the length of the
    // first stretch, it tells how far into the second stretch the part begins. Added to the place
    // of that stretch on the reel, this must give frame 3. If the stretch began at frame 0 of the
    // reel, for instance, the clip would have to begin 3 frames into it.
    EXPECT_EQ(second->startPosition()->value() + clip->startPosition()->value() - start, 3);
}

TEST_F(Cutting, RefusesPartsThatDoNotFitTogether)
{
    // An empty difference means that the file fits: another bit rate or length of GOP is no
    // obstacle. The text is also the name of the file, so the rows need different ones.
    struct {
        char const* options;
        char const* difference;
    } const rows[]{
        {"-c:a pcm_s24le -b:v 5M -g 3", ""},
        {"-c:a pcm_s16le", "Bits Per Audio Sample"},
        {"-c:a pcm_s24le -color_trc smpte2084", "Transfer Characteristic"},
        {"-c:a pcm_s24le -s 128x96", "Height"},
        {"-c:a pcm_s24le -ac 2", "Channel Count"},
        {"-c:a pcm_s24le -r 50", "rates"},
    };
    std::string outputs;
    for (auto const& row : rows)
        outputs += std::string(row.options) + " -t 1 -c:v mpeg2video " +
                   shellWord(folder_ / Utils::stringToWstring(row.difference)) + ".mxf ";
    std::wstring const first = ffmpeg("-f lavfi -i testsrc2=s=256x144:r=25 -f lavfi -i anoisesrc=r=48000 " + outputs +
                                          "-c:a pcm_s24le -t 1 -c:v mpeg2video",
        folder_ / L"first.mxf");
    for (auto const& [options, difference] : rows)
        EXPECT_THAT(refusal({{first, 0, 10}, {folder_ / (Utils::stringToWstring(difference) + L".mxf"), 0, 10}}),
            *difference ? testing::Matcher<std::string>(HasSubstr(difference)) : testing::Eq(""));
    // The file has 25 frames. The cases reach beyond the end, start before the beginning, ask for
    // nothing, and give a duration to which the first frame cannot be added without an overflow.
    for (auto const& [start, duration] : Frames{{20, 10}, {-1, 10}, {0, 0}, {5, INT64_MAX}})
        EXPECT_THAT(refusal({{first, start, duration}}), HasSubstr("does not have these frames")) << start;

    // The channel labels of each file have identifiers of their own.
    std::wstring const second = folder_ / L".mxf";
    for (std::wstring const& file : {first, second})
        static_cast<void>(Jobs::describeClip(file.c_str(), file.c_str(), dictionary_, {.languages = {"en-GB"}}));
    // The identifiers differ although the content is alike, so they must not count as a
    // difference.
    EXPECT_EQ(refusal({{first, 0, 10}, {second, 0, 10}}), "");
}

/// Clips of one encoder differ in what was measured of their pictures, above all a last one with few of them.
TEST_F(Cutting, JoinsClipsOfOneEncoder)
{
    struct {
        char const* kind;
        char const* options;
        char const* difference; // to the first of its kind
    } const rows[]{
        {"h264", "-t 1 -pix_fmt yuv422p10", ""},
        {"h264", "-t 0.04 -pix_fmt yuv422p10", ""},
        {"h264", "-t 0.12 -pix_fmt yuv422p10", ""},
        {"h264", "-t 1 -pix_fmt yuv422p10 -bf 0 -refs 1", ""},
        {"h264", "-t 1 -pix_fmt yuv422p10 -level 5", "AVC Level"},
        {"h264", "-t 1 -pix_fmt yuv422p10 -g 1", "Video Coding Scheme"},
        {"m2v", "-t 1 -c:v mpeg2video", ""},
        {"m2v", "-t 0.04 -c:v mpeg2video", ""},
        {"m2v", "-t 1 -c:v mpeg2video -g 1", "Video Coding Scheme"},
    };
    // Indexes into the rows above. They have to be adjusted when a row is added or moved.
    constexpr int WITH_OTHER_HEADERS = 3, FIRST_MPEG2 = 6;
    std::string outputs;
    std::vector<std::wstring> clips;
    for (auto const& [kind, options, difference] : rows) {
        clips.push_back(folder_ / (std::to_wstring(clips.size()) + L"." + Utils::stringToWstring(kind)));
        outputs += std::string(" ") + options + " " + shellWord(clips.back());
    }
    // The helper wants an output of its own at the end, after the clips that are already in the
    // options. Nobody reads this one.
    ffmpeg("-f lavfi -i testsrc2=s=128x96:r=25" + outputs + " -t 0.04", folder_ / L"unused.m2v");

    for (std::size_t i = 0; i < clips.size(); ++i) {
        std::wstring const kind = Utils::stringToWstring(rows[i].kind);
        // The stream is replaced by its wrapped file. As the first clip of each kind comes before
        // the others, it is already wrapped when they are compared with it; the first itself is
        // joined to itself.
        clips[i] = wrap({Jobs::analyzerOf(kind, Jobs::openFile(clips[i].c_str()), 25)});
        std::wstring const& first = clips[kind == L"h264" ? 0 : FIRST_MPEG2];
        EXPECT_THAT(refusal({{clips[i], 0, 1}, {first, 0, 1}}),
            *rows[i].difference ? testing::Matcher<std::string>(HasSubstr(rows[i].difference)) : testing::Eq(""))
            << rows[i].options;
    }
    // The fourth clip was coded without B pictures and with a single reference. Its pictures must
    // decode correctly behind those of the first clip, which shows that the stream still tells the
    // decoder of the change.
    std::vector<std::string> pictures = decoded(clips[0]), others = decoded(clips[WITH_OTHER_HEADERS]);
    pictures.insert(pictures.end(), others.begin(), others.end());
    EXPECT_EQ(decoded(cut({{clips[0], 0, 25}, {clips[WITH_OTHER_HEADERS], 0, 25}})), pictures);
}

/// They stand on the descriptor of all tracks, or on that of the only one.
TEST_F(Cutting, KeepsContainerConstraints)
{
    std::wstring const stream =
        ffmpeg("-f lavfi -i testsrc2=s=128x96:r=25 -frames:v 3 -c:v prores_ks -pix_fmt yuv422p10 -f rawvideo",
            folder_ / L"pictures.prores");
    auto const pictures = [&] { return Jobs::analyzerOf(L"prores", Jobs::openFile(stream.c_str()), 25); };
    auto const sound = [] { return Jobs::analyzerOf(L"wav", Jobs::openFile(dataFile(L"tone.wav").c_str()), 25); };
    std::wstring const withSound = wrap({pictures(), sound()}), silent = wrap({pictures()});
    // The descriptor changes its place from case to case: there are several tracks in the first,
    // one in the second, and in the third a single track gets company from new sound.
    for (std::wstring const& output :
        {cut(withSound, {{0, 2}}), cut(silent, {{0, 2}}), cut(silent, {{0, 2}}, {.newTracks = {sound()}})}) {
        OpenFile const open(output);
        SourceClip const* const clip = Jobs::sourceClipOf(*Jobs::essenceTracksOf(open.materialPackage()).front());
        auto const& descriptor = *dynamic_cast<SourcePackage*>(clip->sourcePackage())->descriptor();
        // Exactly one is wanted, so the constraints must neither be lost nor appear twice when the
        // descriptors are built anew.
        ASSERT_EQ(descriptor.linkedSubDescriptorsCount(), 1U) << shellWord(output);
        EXPECT_TRUE(dynamic_cast<ContainerConstraintsSubDescriptor*>(descriptor.linkedSubDescriptor(0)));
    }
}

/// The sound track of the essence may count samples, where that of the programme counts frames.
TEST_F(Cutting, FindsSoundThatCountsSamples)
{
    std::wstring const film = this->film("25", "mpeg2video", L"film.mxf");
    // The sound is read before the edit, which changes the film itself.
    std::string const sound = soundOf(film, 1);
    static_cast<void>(Jobs::edit(film.c_str(), dictionary_, [](Jobs::HeaderMetadata const& metadata) {
        Types::Rational const samplingRate(48000, 1);
        for (auto const& [key, set] : *metadata)
            if (auto* const package = dynamic_cast<SourcePackage*>(set.get()); package && package->descriptor()) {
                auto& track = dynamic_cast<TimelineTrack&>(*package->track(2));
                // The duration has to change together with the edit rate, on the sequence as well
                // as on its component, as the header would contradict itself otherwise. 75 frames
                // become 144000 samples.
                Types::Length const duration(track.sequence()->duration()->value() * 1920);
                track.editRate(&samplingRate);
                track.sequence()->duration(&duration);
                track.sequence()->structuralComponent(0)->duration(&duration);
            }
    }));
    EXPECT_TRUE(soundOf(cut(film, {{20, 12}}), 1) == sound.substr(20 * SOUND_OF_A_FRAME, 12 * SOUND_OF_A_FRAME));
}

/// Some programs put too few samples into each content package.
class ShortSound : public GenericContainer::Wave::WaveEssenceAnalyzer {
public:
    using WaveEssenceAnalyzer::WaveEssenceAnalyzer;

    // Collects what the base class delivers and hands out 1601 and 1602 samples in turn, two bytes
    // each. That is 1601.5 on average, but a frame at 30000/1001 lasts 1601.6 samples, so the
    // sound falls back by one sample every ten frames. What is left over waits in rest_ for the
    // next call.
    bool nextEditUnit(GenericContainer::EditUnit& unit) override
    {
        bool const isDelivered = WaveEssenceAnalyzer::nextEditUnit(unit);
        rest_.push_back(unit.data);
        rest_.chopBegin(count_++ % 2 == 0 ? 1601 * 2 : 1602 * 2, unit.data);
        return isDelivered;
    }

private:
    DataIO::Chain rest_;
    int count_ = 0;
};

TEST_F(Cutting, KeepsSoundInStepThatComesEverLater)
{
    std::string const sound = outputOf("ffmpeg -v error -f lavfi -i anoisesrc=r=48000 -t 4 -f s16le -");
    // The format chunk of a WAVE file in its fixed order: PCM, one channel, 48000 samples and
    // 96000 bytes per second, 2 bytes and 16 bits per sample.
    std::string const format = le16(1) + le16(1) + le32(48000) + le32(96000) + le16(2) + le16(16);
    std::wstring const pictures =
        ffmpeg("-f lavfi -i testsrc2=s=256x144:r=30000/1001 -t 3 -c:v mpeg2video -g 12 -bf 2", folder_ / L"film.m2v");
    std::string const wave = chunk("RIFF", "WAVE" + chunk("fmt ", format) + chunk("data", sound));
    std::wstring const film =
        wrap({Jobs::analyzerOf(L"m2v", Jobs::openFile(pictures.c_str()), 0), Analyzer(new ShortSound(pieces({wave})))});
    // 80 frames last 80 * 1601.6 samples, but the first 80 content packages hold only 128120. The
    // cut has to begin 8 samples into the next package, and five frames are 8008 samples. Taking
    // the packages as they come would shift the sound.
    constexpr int SAMPLES_BEFORE_FRAME_80 = 128128;
    EXPECT_TRUE(soundOf(cut(film, {{80, 5}}), 1) == sound.substr(SAMPLES_BEFORE_FRAME_80 * 2, 8008 * 2));
}

/// The index of a recording ends within a GOP.
TEST_F(Cutting, TakesTheLatestFramesOfARecording)
{
    std::wstring const stream = ffmpeg(
        "-f lavfi -i testsrc2=s=128x96:r=25 -t 13 -c:v mpeg2video -g 12 -bf 2 -b:v 300k", folder_ / L"stream.m2v");
    std::wstring const recording = folder_ / L"recording.mxf";
    // The source delivers slices of 1000 bytes and fails about 20 slices before the end. The
    // wrapping therefore breaks off with an exception and leaves a recording that was never
    // completed.
    Jobs::Bytes const interrupted =
        failingOnce(Jobs::Bytes(new DataIO::File::FileSliceSource(stream.c_str(), 1000, 1000)),
            std::filesystem::file_size(stream) / 1000 - 20);
    EXPECT_THROW(static_cast<void>(Jobs::wrap({Jobs::analyzerOf(L"m2v", interrupted, 0)}, recording.c_str(),
                     dictionary_, {.file = {.isLive = true}})),
        Exceptions::IOError);

    auto const pictures = played(wrap({Jobs::analyzerOf(L"m2v", Jobs::openFile(stream.c_str()), 0)}));
    // The index reaches up to frame 249, in the GOP that starts at frame 240. The parts are the
    // last frame alone, a stretch that ends with it, and one from the start of the GOP.
    for (auto const& [first, duration] : Frames{{249, 1}, {230, 20}, {240, 8}})
        EXPECT_TRUE(played(cut(recording, {{first, duration}})) == select(pictures, {{first, duration}})) << first;
    // Frame 250 may come with a later index, so the refusal has to say "not yet" and not that the
    // frame does not exist.
    EXPECT_THAT(refusal({{recording, 250, 1}}), HasSubstr("not yet"));
}

/// Returns ANC data whose packets have their number as their line.
Analyzer numberedPackets(int first, int count)
{
    PieceSource::Pieces elements;
    // The lengths are given because the bytes contain zeros, at which a plain literal would end.
    // Each element has 3 + 1 + 16 = 20 bytes, on which linesOf relies. The line takes one byte, so
    // it should stay below 128, where a signed char would turn negative.
    for (int line = first; line < first + count; ++line)
        elements.push_back(std::string("\0\1\0", 3) + static_cast<char>(line) +
                           std::string("\1\4\0\4\0\0\0\4\0\0\0\1\x61\1\1\x63", 16));
    return Analyzer(new GenericContainer::S436M::ANCPacketsAnalyzer(pieces(elements), 25));
}

std::vector<int> linesOf(std::string const& data)
{
    std::vector<int> lines;
    for (std::size_t at = 0; at < data.size(); at += data[at + 1] == 0 ? 2 : 20)
        lines.push_back(data[at + 1] == 0 ? 0 : data[at + 3]);
    return lines;
}

TEST_F(Cutting, KeepsDataInStepAndAddsNewTracks)
{
    std::wstring const stream = dataFile(L"mpeg2-open-gop.m2v");
    std::wstring const film =
        wrap({Jobs::analyzerOf(L"m2v", Jobs::openFile(stream.c_str()), 0), numberedPackets(1, 25)});
    EXPECT_THAT(linesOf(soundOf(cut(film, {{14, 3}}), 1)), ElementsAre(15, 16, 17));

    // The new data take the place of the old, and pause where hidden pictures lie between the parts.
    std::wstring const sound = ffmpeg("-f lavfi -i anoisesrc=r=48000 -t 2", folder_ / L"sound.wav");
    std::wstring const output = cut(film, {{14, 3}, {5, 4}},
        {.newTracks = {numberedPackets(101, 5), Jobs::analyzerOf(L"wav", Jobs::openFile(sound.c_str()), 0)}});
    // The cut has seven frames, but there are only five packets. The last two frames get empty
    // elements, which are the 0.08 s of the first note.
    EXPECT_THAT(linesOf(soundOf(output, 2)), ElementsAre(101, 102, 103, 104, 105, 0, 0));
    EXPECT_EQ(
        soundOf(output, 1), outputOf("ffmpeg -v error -i " + shellWord(sound) + " -f s16le -").substr(0, 7 * 3840));
    EXPECT_THAT(notes_, ElementsAre(HasSubstr("ends 0.08 s before"), HasSubstr("longer"), HasSubstr("taken the place"),
                            HasSubstr("do not play")));
}

/// The pictures of DV share their packets with the sound, whose track may come first.
TEST_F(Cutting, FillsUpNewTracksBesideDV)
{
    std::wstring const stream = ffmpeg(
        "-f lavfi -i testsrc=s=720x576:r=25 -f lavfi -i sine=r=48000 -t 0.2 -pix_fmt yuv420p -ac 2", folder_ / L"x.dv");
    std::wstring const film = wrap({Jobs::analyzerOf(L"dv", Jobs::openFile(stream.c_str()), 0)});
    static_cast<void>(Jobs::edit(film.c_str(), dictionary_, [](Jobs::HeaderMetadata const& metadata) {
        auto& programme = Jobs::materialPackageOf(metadata.get());
        Track const* const pictures = Jobs::essenceTracksOf(programme).front();
        unsigned int place = 0;
        // The place counts all tracks of the programme, also those without essence, so it has to
        // be searched for. The loop ends because the track was taken from this very programme.
        while (programme.track(place) != pictures)
            ++place;
        programme.removeTrack(place);
        // After the removal the count is the place behind the last track, so the pictures now
        // follow the sound.
        programme.addTrack(programme.tracksCount(), pictures);
    }));
    std::wstring const output = cut(film, {{1, 3}}, {.newTracks = {numberedPackets(101, 2)}});
    // Two packets for three frames leave the last one empty. Pictures and sound of DV are one
    // track of the essence, so the new data are track 1.
    EXPECT_THAT(linesOf(soundOf(output, 1)), ElementsAre(101, 102, 0));
}

TEST_F(Cutting, TakesOtherSourcesAndKeepsDocuments)
{
    std::wstring const stream = dataFile(L"mpeg2-open-gop.m2v");
    std::wstring const film = wrap({Jobs::analyzerOf(L"m2v", Jobs::openFile(stream.c_str()), 0)},
        {.file = {
             .prepare = [](MXFIO::Creator& creator) { creator.addGenericStream(std::make_unique<Document>(), 512); }}});
    // The name reaches the callback as it was given to cut. It is no path at all, so the cut works
    // only if the file is opened in no other way.
    auto const open = [&](std::wstring const& name) {
        EXPECT_EQ(name, L"asset 7");
        return std::make_unique<DataIO::File::FileDataSource>(film.c_str(), 32 * 1024);
    };
    OpenFile const output(cut(L"asset 7", {{5, 3}}, {.open = open}));
    EXPECT_THAT(Jobs::genericStreamsOf(output.reader()), ElementsAre(Pair(testing::_, "<doc></doc>")));
    EXPECT_THAT(notes_, ElementsAre(HasSubstr("Documents"), HasSubstr("do not play")));
}

TEST_F(Cutting, MakesOP1aOfOPAtom)
{
    std::wstring const tape =
        ffmpeg("-f lavfi -i testsrc2=s=720x576:r=25 -t 0.4 -c:v dvvideo -pix_fmt yuv420p -f mxf_opatom",
            folder_ / L"tape.mxf");
    auto const pictures = decoded(tape);
    // Each picture of DV stands alone, so nothing is added in front and the decoded pictures are
    // just the wanted five.
    EXPECT_EQ(decoded(cut(tape, {{3, 5}})), select(pictures, {{3, 5}}));
    EXPECT_THAT(refusal({{tape, 8, 3}}), HasSubstr("does not have these frames"));
}

/// Their header does not know how long they are, and their index has one size for all frames.
TEST_F(Cutting, TakesFilesThatWereWrittenToAPipe)
{
    std::wstring const film = folder_ / L"film.mxf";
    // A pipe cannot be wound back, so ffmpeg has no chance to complete the header at the end.
    outputOf("ffmpeg -v error -f lavfi -i testsrc2=s=720x576:r=25 -t 0.4 -c:v dvvideo -pix_fmt yuv420p -f mxf - > " +
             shellWord(film));
    auto const pictures = decoded(film);
    EXPECT_EQ(decoded(cut(film, {{3, 7}})), select(pictures, {{3, 7}}));
    // There are ten frames, as in the OP-Atom test. But the header does not give the length, so
    // the lack is found only when the frames are missing, and the message differs.
    EXPECT_THAT(refusal({{film, 8, 3}}), HasSubstr("ends too early"));
}

TEST_F(Cutting, FindsFramesByTheirTimecode)
{
    struct Row {
        char const* rate;
        char const* start;
        int hours, minutes, seconds, frames;
        long long frame;
        char const* timecode;
    };
    // From 23:59:58:00 to 00:00:00:05 there are 2 * 25 + 5 = 55 frames, across midnight. Drop
    // frame skips nothing at the start of a full hour, hence 60. At 50 Hz, 58:00 to 59:33 are 50 +
    // 33 = 83.
    for (Row const& row : {Row{"25", "23:59:58:00", 0, 0, 0, 5, 55, "00:00:00:05"},
             Row{"30000/1001", "23:59:58;00", 0, 0, 0, 0, 60, "00:00:00;00"},
             Row{"50", "10:00:58:00", 10, 0, 59, 33, 83, "10:00:59:33"}}) {
        std::wstring const tape = film(row.rate, "mpeg2video", L"film.mxf", row.start);
        long long const frame =
            Jobs::frameAt(tape.c_str(), dictionary_, row.hours, row.minutes, row.seconds, row.frames);
        EXPECT_EQ(frame, row.frame) << row.timecode;
        // Cutting at the frame found must lead back to the timecode that was asked for.
        EXPECT_EQ(
            ffprobe("-show_entries format_tags=timecode", cut(tape, {{frame, 3}})), std::string(row.timecode) + "\n");
    }
}

TEST_F(Cutting, MayReplaceAnInput)
{
    std::wstring const tape = film("25", "mpeg2video -g 1", L"tape.mxf");
    auto const pictures = played(tape);
    // The names of the next cut are relative, and the same input appears twice. The folder is left
    // again before the fixture removes its members.
    std::filesystem::current_path(Utils::wstringToString(folder_ / L""));
    Jobs::Dictionary const& dictionary = dictionary_;
    Jobs::Notes const notes = Jobs::cut({{L"tape.mxf", 50, 20}, {L"tape.mxf", 7, 5}}, L"highlights.mxf", dictionary);
    std::filesystem::current_path("/");
    EXPECT_THAT(notes, IsEmpty());
    EXPECT_TRUE(played(folder_ / L"highlights.mxf") == select(pictures, {{50, 20}, {7, 5}}));

    // Input and output are the same file, so the cut must not destroy the source before it has
    // read it. The expected pictures were read beforehand, as the original is gone afterwards.
    EXPECT_THAT(Jobs::cut({{tape, 10, 20}}, tape.c_str(), dictionary), IsEmpty());
    EXPECT_TRUE(played(tape) == select(pictures, {{10, 20}}));
}

} // namespace
} // namespace Quorvel::Tests
