#include "Delivering.h"

#include <Quorvel/Metadata/AS11/CoreMetadataKeys.h>
#include <Quorvel/Metadata/AS11/UKDPPMetadataKeys.h>
#include <Quorvel/Types/Values.h>
#include <Quorvel/Utils/Text.h>
#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <filesystem>
#include <optional>
#include <regex>

namespace Quorvel::Tests {
namespace {

using namespace Metadata::AS11::CoreMetadataKeys;
using namespace Metadata::AS11::UKDPPMetadataKeys;
using namespace MXFIO::AS11::Enumerations;
using Text = Types::UTF16String;
using Types::Boolean, Types::UInt16, Types::UInt8;

using testing::AllOf, testing::ElementsAre, testing::HasSubstr, testing::IsEmpty, testing::SizeIs, testing::StartsWith;

class Delivering : public testing::Test {
protected:
    /// Makes all inputs at once, since each start of ffmpeg takes long.
    static void SetUpTestSuite()
    {
        folder_.emplace();
        std::filesystem::current_path(Utils::wstringToString(*folder_ / L""));
        auto const avcIntra = [](char const* file, char const* scanning) {
            return std::string(" -map 0 -frames:v 4 -s 1920x1080 -pix_fmt yuv422p10le -c:v libx264 -preset ultrafast "
                               "-threads 1 -avcintra-class 100 ") +
                   scanning + file;
        };
        auto const d10 = [](std::string const& file, std::string const& bitRate, std::string const& aspect) {
            return " -map 0 -frames:v 4 -vf noise=alls=20:allf=t -pix_fmt yuv422p -c:v mpeg2video -g 1 -dc 10 -top 1 "
                   "-flags +ildct+low_delay -intra_vlc 1 -qmin 1 -rc_max_vbv_use 1 -rc_min_vbv_use 1 -bufsize 2M "
                   "-rc_init_occupancy 2M -aspect " +
                   aspect + " -b:v " + bitRate + " -minrate " + bitRate + " -maxrate " + bitRate + " " + file;
        };
        ffmpeg("-f lavfi -i testsrc2=s=720x608:r=25 -f lavfi -i 'aevalsrc=sin(900*t)|sin(1300*t):s=48000' "
               "-f lavfi -i 'aevalsrc=sin(1700*t)|sin(2100*t):s=48000'" +
                   avcIntra("pictures.h264", "-flags +ildct ") + avcIntra("progressive.h264", "") +
                   d10("pictures.m2v", "50M", "16:9") + d10("4-3.m2v", "50M", "4:3") + d10("30.m2v", "30M", "16:9") +
                   " -map 1 -t 0.16 -c:a pcm_s24le 1.wav -map 1 -t 0.159 short.wav -map 1 -t 0.12 three.wav"
                   " -map 2 -t 0.16 -c:a pcm_s16le",
            L"2.wav");
    }
    static void TearDownTestSuite()
    {
        std::filesystem::current_path("/");
        folder_.reset();
    }

    Jobs::Programme hd() const
    {
        long long const lineUp = 1;
        long long const frames = 4;
        std::vector<Jobs::AS11Property> const description{
            {as11SeriesTitle(), Text(L"Sample Series")},
            {as11EpisodeTitleNumber(), Text(L"Episode 1")},
            {as11ShimName(), Text(L"UK DPP HD")},
            {as11VersionName(), Types::VersionType(1, 1)}, // of the shim
            {as11PrimaryAudioLanguage(), Text(L"eng")},
            {as11ClosedCaptionsPresent(), Boolean(false)},
            {ukdpp_production_number(), Text(L"SAMPLE/0001")},
            {ukdpp_synopsis(), Text(L"A programme that shows how to deliver one.")},
            {ukdpp_originator(), Text(L"Sample Productions")},
            {ukdpp_copyright_year(), UInt16(2024)},
            {ukdpp_picture_ratio(), Types::Rational(16, 9)},
            {ukdpp_3d(), Boolean(false)},
            {ukdpp_product_placement(), Boolean(false)},
            {ukdpp_secondary_audio_language(), Text(L"zxx")}, // no language
            {ukdpp_tertiary_audio_language(), Text(L"zxx")},
            {ukdpp_audio_loudness_standard(), UInt8(1)}, // EBU R 128
            {ukdpp_audio_description_present(), Boolean(false)},
            {ukdpp_open_captions_present(), Boolean(false)},
            {ukdpp_signing_present(), UInt8(1)}, // no
            {ukdpp_completion_date(), Types::Timestamp(2024, 5, 9, 0, 0, 0, std::uint8_t{0})},
            {ukdpp_contact_email(), Text(L"delivery@example.com")},
            {ukdpp_contact_telephone_number(), Text(L"+44 20 7946 0000")},
        };
        Jobs::Programme programme{
            .isHD = true,
            .title = L"Sample Programme",
            .pictures = L"pictures.h264",
            .sounds = {L"1.wav", L"2.wav"},
            .layout = LAYOUT_EBU_R_123_4A,
            .parts = {{lineUp, frames - lineUp}},
            .frames = frames,
            .description = description,
        };
        return programme;
    }

    Jobs::Programme sd() const
    {
        Jobs::Programme programme = with(hd(), as11ShimName(), Text(L"UK DPP SD"));
        programme.isHD = false;
        programme.pictures = L"pictures.m2v";
        programme.parts = {{0, 4}};
        return programme;
    }

    /// Returns a programme with another value of a property, or without it.
    static Jobs::Programme with(Jobs::Programme programme, KLV::Key const& key)
    {
        std::erase_if(programme.description, [&](auto const& property) { return property.key == key; });
        return programme;
    }
    static Jobs::Programme with(Jobs::Programme programme, KLV::Key const& key, Types::SimpleDataType const& value)
    {
        programme = with(std::move(programme), key);
        programme.description.emplace_back(key, value);
        return programme;
    }
    template <typename Value>
    static Jobs::Programme with(Jobs::Programme programme, Value Jobs::Programme::*member, Value const& value)
    {
        programme.*member = value;
        return programme;
    }

    Jobs::Notes deliver(Jobs::Programme const& programme) const
    {
        return Jobs::deliver(programme, L"programme.mxf", dictionary);
    }

    /// Returns why a programme is refused, and an empty text for one that is delivered.
    std::string refusalOf(Jobs::Programme const& programme) const
    {
        try {
            (void)deliver(programme);
            return "";
        } catch (std::runtime_error const& failure) {
            EXPECT_FALSE(std::filesystem::exists("programme.mxf.part"));
            return failure.what();
        } catch (Exceptions::BaseException const& failure) {
            return Utils::wstringToString(failure.message());
        }
    }

    static std::string mediaInfo()
    {
        return std::regex_replace(outputOf("mediainfo programme.mxf"), std::regex(" +: "), ": ");
    }

    /// Returns the text of an element of the side-car.
    std::string sideCarText(char const* element) const
    {
        Jobs::writeSideCar(L"programme.mxf", L"c0ffee", L"programme.xml", dictionary);
        std::string text =
            outputOf("xmllint --xpath 'string(//*[local-name()=\"" + std::string(element) + "\"])' programme.xml");
        return text.substr(0, text.find('\n'));
    }

    /// Returns the sum of the samples that ffmpeg decodes from a track, after a filter.
    static std::string soundOf(std::wstring const& file, int track, std::string const& filter)
    {
        return outputOf("ffmpeg -v error -i " + shellWord(file) + " -map 0:a:" + std::to_string(track) + " -af " +
                        filter + " -c:a pcm_s24le -f md5 -");
    }

    Jobs::Dictionary const dictionary = Jobs::loadDictionary(dictionaryFile().c_str());
    static inline std::optional<TemporaryFolder> folder_;
};

TEST_F(Delivering, GivesEachChannelOfAnHDProgrammeATrackOf24Bits)
{
    Jobs::Programme const programme = with(hd(), &Jobs::Programme::parts, {{0, 1}, {2, 2}});
    std::wstring const md5 = L"c0ffee";
    {
        Jobs::Notes const notes = Jobs::deliver(programme, L"programme.mxf", dictionary);
        Jobs::writeSideCar(L"programme.mxf", md5, L"programme.xml", dictionary);
        EXPECT_THAT(notes, IsEmpty());
    }
    for (int const track : {0, 3})
        EXPECT_EQ(soundOf(L"programme.mxf", track, "anull"),
            soundOf(track < 2 ? L"1.wav" : L"2.wav", 0, "pan=1c\\|c0=c" + std::to_string(track % 2)))
            << "track " << track;
    EXPECT_THAT(mediaInfo(), AllOf(HasSubstr("Closed / Complete"), HasSubstr("AVC-Intra 100"),
                                 HasSubstr("1: 09:58:00:00 + 00:00:00:01"), HasSubstr("2: 09:58:00:02 + 00:00:00:02"),
                                 HasSubstr("Signing Present: No"), HasSubstr("Ident Clock Start: 09:59:30:00")));
    EXPECT_EQ(sideCarText("PartTotal"), "2");
}

TEST_F(Delivering, JoinsTheChannelsOfAnSDProgramme)
{
    Jobs::Programme programme = sd();
    writeString(L"captions.anc", std::string(8, '\0')); // These are four frames without any.
    programme.prepare = [](auto& creator) { creator.addANCDataTrack(Jobs::openFile(L"captions.anc"), 1024); };
    EXPECT_THAT(deliver(programme), IsEmpty());
    std::string const report = mediaInfo();
    EXPECT_THAT(report, AllOf(HasSubstr("Closed / Complete"), HasSubstr("Format settings, wrapping mode: Frame (D-10)"),
                            HasSubstr("Channel(s): 4 channels"), HasSubstr("Shim Name: UK DPP SD")));
    EXPECT_THAT(ffprobe("-show_entries stream=codec_type", L"programme.mxf"), HasSubstr("data"));
    EXPECT_EQ(soundOf(L"programme.mxf", 0, "pan=1c\\|c0=c2"), soundOf(L"2.wav", 0, "pan=1c\\|c0=c0"));

    Jobs::Notes const notes = Jobs::correctTitle(L"programme.mxf", L"The Right Title", dictionary);
    EXPECT_THAT(notes, IsEmpty());
    EXPECT_EQ(mediaInfo(), std::regex_replace(report, std::regex("Sample Programme"), "The Right Title"));
}

TEST_F(Delivering, KeepsTheTimesOfTheLineUpWhenTheFileStartsBehindIt)
{
    EXPECT_THAT(deliver(with(sd(), &Jobs::Programme::start, {10, 0, 0, 0})), IsEmpty());
    EXPECT_THAT(mediaInfo(), AllOf(HasSubstr("1: 10:00:00:00 + 00:00:00:04"), HasSubstr("Line Up Start: 09:58:00:00"),
                                 HasSubstr("Ident Clock Start: 09:59:30:00")));
}

TEST_F(Delivering, SaysOfThePicturesWhatTheHostSays)
{
    Types::Rational const narrow(4, 3);
    struct {
        Jobs::Programme programme;
        char const* activeFormat;
    } const rows[]{
        {hd(), "10"},
        {with(hd(), ukdpp_picture_ratio(), narrow), "9"},
        {with(hd(), ukdpp_picture_ratio(), Types::Rational(14, 9)), "11"},
        {with(hd(), &Jobs::Programme::activeFormat, {AFD_4_16_9}), "4"},
        {with(with(sd(), ukdpp_picture_ratio(), narrow), &Jobs::Programme::pictures, {L"4-3.m2v"}), "9"},
    };
    for (auto const& row : rows) {
        EXPECT_THAT(deliver(with(row.programme, ukdpp_fpa_pass(), UInt8(FPA_YES))), IsEmpty());
        EXPECT_EQ(sideCarText("AFD"), row.activeFormat);
        EXPECT_EQ(sideCarText("FPAPass"), "Yes");
    }
}

TEST_F(Delivering, KeepsACorrectedDescriptionConsistent)
{
    auto const correct = [&](KLV::Key const& key, Types::SimpleDataType const& value) {
        return Jobs::correctDescription(L"programme.mxf", {{key, value}}, dictionary);
    };
    ASSERT_EQ(refusalOf(hd()), "");
    EXPECT_THAT(correct(ukdpp_picture_ratio(), Types::Rational(4, 3)), IsEmpty());
    EXPECT_EQ(sideCarText("AFD"), "9");
    EXPECT_THAT(correct(as11ClosedCaptionsPresent(), Boolean(true)),
        ElementsAre("Closed Captions Type is missing.", "Closed Captions Language is missing."));
    EXPECT_THROW((void)correct(ukdpp_total_number_of_parts(), UInt16(7)), std::runtime_error);

    UInt8 const noResult(3);
    EXPECT_THAT(correct(ukdpp_fpa_pass(), noResult), SizeIs(2));
    EXPECT_THROW(sideCarText("FPAPass"), std::runtime_error);
}

TEST_F(Delivering, RefusesWhatTheBroadcasterWould)
{
    for (char const* const file : {"pictures.h264", "pictures.m2v"}) {
        std::string const cut = std::string("cut-") + file;
        std::filesystem::copy(file, cut);
        std::filesystem::resize_file(cut, std::filesystem::file_size(cut) - 200);
    }
    std::size_t const half = std::filesystem::file_size("pictures.m2v") / 2;
    writeString(L"mixed.m2v", readString(L"pictures.m2v").substr(half) + readString(L"4-3.m2v").substr(half));

    using P = Jobs::Programme;
    using Parts = std::vector<Jobs::ProgrammePart>;
    std::pair<P, char const*> const rows[]{
        {with(hd(), as11SeriesTitle(), Text(L"")), "Series Title is empty."},
        {with(hd(), ukdpp_synopsis(), Text(std::wstring(251, L'a').c_str())), "Synopsis has more than 250 characters."},
        {with(hd(), &P::title, std::wstring(128, L'a')), "Programme Title has more than 127 characters."},
        {with(hd(), ukdpp_originator()), "Originator is missing."},
        {with(hd(), ukdpp_picture_ratio()), "Picture Ratio is missing."},
        {with(hd(), ukdpp_product_placement()), "Product Placement is missing."},
        {with(hd(), as11VersionName()), "Shim Version is missing."},
        {with(hd(), ukdpp_open_captions_present(), Boolean(true)), "Open Captions Type is missing."},
        {with(hd(), as11AudioTrackLayout(), UInt8(3)), "Audio Track Layout follows from the rest of the programme."},
        {with(hd(), &P::pictures, {L"progressive.h264"}), "The pictures are not those of the UK DPP."},
        {with(sd(), &P::pictures, {L"30.m2v"}), "The pictures are not those of the UK DPP."},
        {with(sd(), &P::pictures, {L"4-3.m2v"}), "The pictures have another aspect ratio than the description."},
        {with(sd(), &P::pictures, {L"mixed.m2v"}),
            "The aspect ratio, depth or sampling of the pictures changes 0.08 s"},
        {with(hd(), &P::activeFormat, {AFD_9_4_3}), "The pictures have another aspect ratio than the active format."},
        {with(hd(), &P::pictures, {L"cut-pictures.h264"}), "Picture 4 is cut short."},
        {with(sd(), &P::pictures, {L"cut-pictures.m2v"}), "Picture 4 is cut short."},
        {with(hd(), &P::sounds, {L"short.wav", L"2.wav"}), "short.wav ends 48 samples before the programme."},
        {with(sd(), &P::sounds, {L"short.wav", L"2.wav"}), "short.wav ends 48 samples before the programme."},
        {with(hd(), &P::sounds, {}), "The programme has no sound."},
        {with(hd(), &P::layout, LAYOUT_UNDEFINED), "The programme has no sound layout."},
        {with(hd(), &P::layout, LAYOUT_EBU_R_123_8A), "The sound layout is one of 8 channels, and there are only 4."},
        {with(with(with(hd(), &P::parts, {{0, 3}}), &P::frames, 3LL), &P::sounds, {L"three.wav", L"2.wav"}),
            "The pictures go on"},
        {with(with(hd(), &P::parts, {{0, 3}}), &P::frames, 3LL), "The file is not as long as the programme."},
        {with(sd(), &P::frames, 5LL), "1.wav ends 1920 samples before the programme."},
        {with(hd(), &P::parts, Parts{}), "The programme has no parts."},
        {with(hd(), &P::parts, Parts{{0, 0}}), "One of the parts has no duration."},
        {with(hd(), &P::parts, Parts{{0, 2}, {1, 2}}), "The parts overlap"},
        {with(hd(), &P::parts, Parts{{2, 2}, {0, 2}}), "The parts overlap"},
        {with(hd(), &P::parts, Parts{{1, 4}}), "The parts overlap"},
        {with(hd(), &P::parts, Parts{{-1, 4}}), "The parts overlap"},
    };
    for (auto const& [programme, reason] : rows)
        EXPECT_THAT(refusalOf(programme), StartsWith(reason));
}

} // namespace
} // namespace Quorvel::Tests
