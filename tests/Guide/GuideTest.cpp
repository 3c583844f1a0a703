#include "Guide.h"

#include <Quorvel/Initializer.h>
#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <cstdio>
#include <cstdlib>

namespace {

void wrapClip(wchar_t const* picture, wchar_t const* sound, wchar_t const* output, Dictionary const& dictionary)
{
    using namespace GenericContainer;
    Analyzer const pictures(new MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer(openFile(picture), /*d10*/ false, 0xE0));
    Analyzer const samples(new Wave::WaveEssenceAnalyzer(openFile(sound)));
    wrap({pictures, samples}, output, dictionary);
}

std::string failureOf(std::function<void()> const& work)
{
    try {
        work();
        return "";
    } catch (Exceptions::IOError const& failure) {
        return "A file or stream cannot be read or written: " + Utils::wstringToString(failure.message());
    } catch (Exceptions::BaseException const& failure) {
        return Utils::wstringToString(failure.message()); // An input is damaged, or is not what the call expects.
    } catch (std::exception const& failure) {
        return failure.what(); // This is the host's own exception, or one of the standard library.
    }
}

// The tests begin here.

class Guide : public testing::Test {
protected:
    Dictionary const dictionary_ = loadDictionary(Tests::dictionaryFile().c_str());
    Tests::TemporaryFolder const folder_;
    std::wstring const clip_ = folder_ / L"clip.mxf";
};

TEST_F(Guide, WritesClosedFilesAtTheRateOfTheirPictures)
{
    for (char const* const rate : {"25/1", "30000/1001"}) {
        std::string const pictures = std::string("-f lavfi -i testsrc2=s=320x240:r=") + rate + " -t 2 -g 12 -bf 2";
        std::wstring const video = Tests::ffmpeg(pictures + " -c:v mpeg2video", folder_ / L"video.m2v");
        std::wstring const sound = Tests::ffmpeg("-f lavfi -i sine=r=48000 -t 3", folder_ / L"sound.wav");
        wrapClip(video.c_str(), sound.c_str(), clip_.c_str(), dictionary_);
        EXPECT_THAT(Tests::outputOf("mediainfo " + Tests::shellWord(clip_)), testing::HasSubstr("Closed / Complete"));
        EXPECT_THAT(
            Tests::ffprobe("-select_streams v -count_packets -show_entries stream=r_frame_rate,nb_read_packets", clip_),
            testing::StartsWith(std::string(rate) + (rate == std::string("25/1") ? ",50" : ",60")));
    }
}

TEST_F(Guide, TellsFailuresApart)
{
    std::wstring const sound = Tests::dataFile(L"tone.wav");
    auto const wrapPicture = [&](std::wstring const& picture) {
        return failureOf([&] { wrapClip(picture.c_str(), sound.c_str(), clip_.c_str(), dictionary_); });
    };
    EXPECT_EQ(wrapPicture(Tests::dataFile(L"mpeg2-open-gop.m2v")), "");
    EXPECT_THAT(wrapPicture(folder_ / L"missing.m2v"), testing::HasSubstr("No such file"));
    EXPECT_EQ(wrapPicture(sound), "The pictures cannot be read.");
}

/// A static object of the host is older than all that the library makes while
/// it works, and so is destroyed later.
struct LastWork {
    ~LastWork()
    {
        if (run)
            run();
    }

    std::function<void()> run;
} lastWork;

TEST_F(Guide, HoldsUntilTheProcessHasEnded)
{
    auto const exit = [this] {
        Initializer::instance().registerSingleton([] { lastWork.run(); });
        lastWork.run = [this] {
            wrapClip(Tests::dataFile(L"mpeg2-open-gop.m2v").c_str(), Tests::dataFile(L"tone.wav").c_str(),
                clip_.c_str(), dictionary_);
            std::fputs("wrapped", stderr);
        };
        std::exit(0);
    };
    EXPECT_EXIT(exit(), testing::ExitedWithCode(0), "^wrappedwrapped$")
        << "in the clean-up function and the destructor";
}

} // namespace
