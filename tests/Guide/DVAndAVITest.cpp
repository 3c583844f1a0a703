#include "DVAndAVI.h"

#include "Converting.h"
#include "Wrapping.h"

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/Utils/Text.h>
#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/Reading.h>
#include <Support/Riff.h>
#include <Support/Slices.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <string>

namespace Quorvel::Tests {
namespace {

using testing::Contains, testing::ElementsAre, testing::HasSubstr, testing::IsEmpty;

std::vector<std::string> essenceOf(std::wstring const& file)
{
    std::vector<std::string> tracks;
    for (Deliveries const& track : tracksOf(*OpenFile(file).essence()))
        tracks.push_back(joinedBytes(track));
    return tracks;
}

class DVAndAVI : public testing::Test {
protected:
    /// Wraps the tracks, and returns the essence of each.
    std::vector<std::string> wrap(std::vector<Jobs::Analyzer> const& tracks)
    {
        notes_ = Jobs::wrap(tracks, output_.c_str(), dictionary_);
        return essenceOf(output_);
    }

    static Jobs::Opener openerOf(std::string const& bytes)
    {
        return [bytes] { return pieces({bytes}); };
    }

    Jobs::Dictionary const dictionary_ = Jobs::loadDictionary(dictionaryFile().c_str());
    TemporaryFolder const folder_;
    std::wstring const output_ = folder_ / L"output.mxf";
    Jobs::Notes notes_;
};

constexpr std::size_t PICTURE_SIZE = 144'000; // of DV at 25 Hz

std::string const PAL = "-f lavfi -i testsrc2=s=720x576:r=25:d=0.4";

TEST_F(DVAndAVI, PutsSilenceWhereDVHasNoSound)
{
    auto const dv = [&](std::string const& input) {
        return readString(ffmpeg(input + " -c:v dvvideo -pix_fmt yuv422p -ac 2", folder_ / L"part.dv"));
    };
    std::string const mute = dv(PAL);
    std::string const loud = dv(PAL + " -f lavfi -i anoisesrc=r=48000:d=0.4");
    std::string const sound = outputOf("ffmpeg -v error -i " + shellWord(folder_ / L"part.dv") + " -f s16le -");
    std::string const stream = mute + loud + mute;
    std::string const silence(sound.size(), '\0');
    EXPECT_THAT(wrap(Jobs::openDV(openerOf(stream))),
        ElementsAre(stream, silence + sound + silence, silence + silence + silence));
}

TEST_F(DVAndAVI, KeepsSoundInStepThatIsNotLockedToThePictures)
{
    // The sound begins 0.04 s before the end. Each picture is made to lack five samples.
    std::string stream = readString(ffmpeg("-f lavfi -i testsrc2=s=720x576:r=25:d=2 -f lavfi -i "
                                           "'aevalsrc=gte(t\\,1.96):s=48000:d=2' -ac 2 -c:v dvvideo -pix_fmt yuv420p",
        folder_ / L"sound.dv"));
    constexpr char AAUX_SOURCE = 0x50, AF_SIZE = '\xD8', STYPE = '\xE0';
    for (std::size_t at = 0; at + 3 < stream.size(); ++at)
        if (stream[at] == AAUX_SOURCE && stream[at + 1] == AF_SIZE && stream[at + 3] == STYPE)
            stream[at + 1] -= 5;
    std::string const sound = wrap(Jobs::openDV(openerOf(stream))).at(1);
    EXPECT_EQ(sound.size(), 2 * 48'000 * 4);
    EXPECT_NEAR(sound.find_first_not_of('\0') / 4, 1.96 * 48'000, 10);
    EXPECT_THAT(notes_, ElementsAre(HasSubstr("was not locked to the pictures")));
}

TEST_F(DVAndAVI, RefusesAChangeOfTheAspectRatio)
{
    std::string arguments = PAL;
    for (std::wstring const kind : {L"dv", L"m2v"})
        arguments += " -pix_fmt yuv420p -aspect 4:3 " + shellWord(folder_ / L"narrow." + kind) +
                     " -pix_fmt yuv420p -aspect 16:9 " + shellWord(folder_ / L"wide." + kind);
    ffmpeg(arguments, folder_ / L"unused.avi");
    for (std::wstring const kind : {L"dv", L"m2v"}) {
        std::string const stream = readString(folder_ / L"narrow." + kind) + readString(folder_ / L"wide." + kind);
        EXPECT_THROW(wrap({Jobs::analyzerOf(kind, pieces({stream}), 25)}), std::runtime_error) << kind.c_str();
    }
}

TEST_F(DVAndAVI, WrapsThePicturesAndThePCMOfAVI)
{
    std::string const codings[] = {"libx264 -bf 2 -c:a pcm_s24le", "mpeg2video -bf 2 -c:a pcm_s16le",
        "mpeg4 -bf 0 -c:a pcm_s16le", "dvvideo -pix_fmt yuv420p -c:a pcm_s16le"};
    auto const fileOf = [&](std::string const& coding) {
        return folder_ / Utils::stringToWstring(coding.substr(0, 5)) + L".avi";
    };
    std::string arguments = PAL + " -f lavfi -i anoisesrc=r=48000:d=0.4 -ac 2";
    for (std::string const& coding : codings)
        arguments += " -c:v " + coding + " " + shellWord(fileOf(coding));
    ffmpeg(arguments, folder_ / L"unused.avi");
    for (std::string const& coding : codings) {
        std::wstring const file = fileOf(coding), pictures = folder_ / L"pictures";
        std::wstring const sound = ffmpeg(
            "-i " + shellWord(file) + " -map 0:v -c copy -f data " + shellWord(pictures) + " -map 0:a -c copy -f data",
            folder_ / L"sound");
        EXPECT_THAT(wrap(Jobs::openAVI(file.c_str())), ElementsAre(readString(pictures), readString(sound))) << coding;
        EXPECT_THAT(notes_, IsEmpty());
    }
}

/// Leaves an empty chunk in place of a picture, as captures do that have lost it.
void losePicture(std::string& avi, int number)
{
    std::size_t chunk = avi.find("movi");
    for (int i = 0; i <= number; ++i)
        chunk = avi.find("00dc", chunk + 1);
    auto const size =
        ByteCoders::loadLittleEndian<std::uint32_t>(reinterpret_cast<std::uint8_t const*>(&avi[chunk + 4]));
    avi.replace(chunk + 4, 12, le32(0) + "JUNK" + le32(size - 8));
}

TEST_F(DVAndAVI, KeepsAVIInStepThatLacksPicturesOrStartsLate)
{
    std::wstring const dv = folder_ / L"dv.avi";
    std::wstring const h264 = ffmpeg(PAL +
                                         " -f lavfi -i anoisesrc=r=48000:d=0.4 -ac 2 -c:a pcm_s16le -c:v dvvideo "
                                         "-pix_fmt yuv420p " +
                                         shellWord(dv) + " -c:a pcm_s16le -c:v libx264",
        folder_ / L"h264.avi");
    std::string const good = readString(dv);
    auto const tracks = wrap(Jobs::openAVI(openerOf(good)));
    std::string const &pictures = tracks.at(0), &sound = tracks.at(1);
    auto const picture = [&](int number) { return pictures.substr(number * PICTURE_SIZE, PICTURE_SIZE); };

    std::string lossy = good;
    losePicture(lossy, 0);
    losePicture(lossy, 5);
    EXPECT_THAT(
        wrap(Jobs::openAVI(openerOf(lossy))), ElementsAre(picture(1) + pictures.substr(PICTURE_SIZE, 4 * PICTURE_SIZE) +
                                                              picture(4) + pictures.substr(6 * PICTURE_SIZE),
                                                  sound));
    EXPECT_THAT(notes_, ElementsAre("The capture has lost 2 pictures. The ones before them are shown again."));

    lossy = readString(h264);
    losePicture(lossy, 5);
    EXPECT_THROW(wrap(Jobs::openAVI(openerOf(lossy))), std::runtime_error) << "later pictures need the lost one";

    std::string late = good;
    constexpr int START = 28, DELAY = 4800;
    late.replace(late.find("auds") + START, 4, le32(DELAY));
    EXPECT_EQ(wrap(Jobs::openAVI(openerOf(late))).at(1),
        std::string(DELAY * 4, '\0') + sound.substr(0, sound.size() - DELAY * 4));

    wrap(Jobs::openAVI(openerOf(good.substr(0, good.size() / 2))));
    EXPECT_THAT(notes_, Contains(HasSubstr("The AVI file was cut short: 5 of 10 pictures are left.")));
}

TEST_F(DVAndAVI, FindsTheSoundOfAVIWithinItsDV)
{
    std::wstring const dv =
        ffmpeg(PAL + " -f lavfi -i anoisesrc=r=48000:d=0.4 -ac 2 -c:v dvvideo -pix_fmt yuv420p", folder_ / L"sound.dv");
    std::string avi = readString(ffmpeg("-i " + shellWord(dv) + " -map 0:v -c copy", folder_ / L"type1.avi"));
    avi.replace(avi.find("vids"), 4, "iavs");

    wchar_t const *const input = dv.c_str(), *const output = output_.c_str();
    Jobs::Dictionary const& dictionary = dictionary_;
    Jobs::Notes const notes = Jobs::wrap(Jobs::openDV(input), output, dictionary);
    EXPECT_THAT(notes, IsEmpty());
    EXPECT_EQ(wrap(Jobs::openAVI(openerOf(avi))), essenceOf(output_));
}

TEST_F(DVAndAVI, LetsTheHostOpenOtherPicturesOfAVI)
{
    std::wstring const file =
        ffmpeg("-f lavfi -i testsrc2=s=1280x720:r=25:d=0.4 -pix_fmt yuv422p -c:v dnxhd -threads 1 -tag:v AVdn -b:v 90M",
            folder_ / L"file.avi");
    EXPECT_THROW(Jobs::openAVI(file.c_str()), std::runtime_error);
    std::string code;
    Jobs::AVIOptions const options{
        .openPictures = [&](std::string const& compression, Jobs::Bytes const& stream, Jobs::Rate const& rate) {
            code = compression;
            return Jobs::analyzerOf(L"vc3", stream, rate);
        }};
    EXPECT_THAT(wrap(Jobs::openAVI(file.c_str(), options)), testing::SizeIs(1));
    EXPECT_EQ(code, "AVDN");
    EXPECT_THAT(notes_, IsEmpty());
}

TEST_F(DVAndAVI, RefusesCompressedSoundOfAVI)
{
    std::wstring const file = ffmpeg("-f lavfi -i anoisesrc=r=48000 -t 1 -c:a mp2", folder_ / L"file.avi");
    EXPECT_THROW(Jobs::openAVI(file.c_str()), std::runtime_error);
}

} // namespace
} // namespace Quorvel::Tests
