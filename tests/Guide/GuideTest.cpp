/*
 * Wraps an MPEG-2 stream and a WAV file into one MXF file and checks what a host sees when an
 * input is missing or of the wrong kind, when a path holds bytes that are no text, and when the
 * process is already ending. The fixture supplies the dictionary, a temporary folder and the
 * output path, which wrapClip gets from the tests.
 */
#include "Converting.h"

#include <Quorvel/Initializer.h>
#include <Quorvel/Utils/Text.h>
#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <stdexcept>
#include <string>

namespace Quorvel::Tests {
namespace {

using testing::ElementsAre, testing::HasSubstr, testing::IsEmpty;

Jobs::Notes wrapClip(
    wchar_t const* picture, wchar_t const* sound, wchar_t const* output, Jobs::Dictionary const& dictionary)
{
    Jobs::Analyzer const pictures = Jobs::analyzerOf(L"m2v", Jobs::openFile(picture), /*rate*/ 25);
    Jobs::Analyzer const samples = Jobs::analyzerOf(L"wav", Jobs::openFile(sound), /*rate*/ 25);
    return Jobs::wrap({pictures, samples}, output, dictionary);
}

class Guide : public testing::Test {
protected:
    Jobs::Dictionary const dictionary = Jobs::loadDictionary(dictionaryFile().c_str());
    TemporaryFolder const folder_;
    std::wstring const output = folder_ / L"clip.mxf";
};

TEST_F(Guide, TellsFailuresApart)
{
    std::wstring const sound = dataFile(L"tone.wav");
    // currentReason gets no exception as an argument, so it is called within the handlers. The
    // handler for IOError has to stand before the general one, which would take everything.
    auto const report = [&](std::wstring const& picture) -> Jobs::Notes {
        try {
            return wrapClip(picture.c_str(), sound.c_str(), output.c_str(), dictionary);
        } catch (Exceptions::IOError const&) {
            return {"A file or stream cannot be read or written: " + Jobs::currentReason()};
        } catch (...) {
            return {Jobs::currentReason()}; // An input is damaged, or is not what the call expects.
        }
    };
    EXPECT_THAT(report(dataFile(L"mpeg2-open-gop.m2v")), IsEmpty());
    EXPECT_THAT(report(folder_ / L"missing.m2v"), ElementsAre(HasSubstr("No such file")));
    EXPECT_THAT(report(sound), ElementsAre("The pictures cannot be read."));
}

TEST_F(Guide, TakesNoOtherFileForOneWhoseNameIsNoText)
{
    // C3 A9 is U+00E9 in UTF-8, while the byte FF occurs in no UTF-8 text.
    EXPECT_EQ(Jobs::pathOf("caf\xC3\xA9.mxf"), L"caf\u00E9.mxf");
    EXPECT_THROW(Jobs::pathOf("film\xFF.mxf"), std::range_error);

    // The working directory belongs to the whole process, so it is put back at the end.
    auto const before = std::filesystem::current_path();
    std::filesystem::create_directory(Utils::wstringToString(folder_ / L"folder") + "\xFF");
    std::filesystem::current_path(Utils::wstringToString(folder_ / L"folder") + "\xFF");
    std::ofstream("film.mxf").close();
    std::filesystem::create_symlink("film.mxf", "link.mxf");
    EXPECT_NO_THROW(Jobs::OutputFile(L"film.mxf").finish());
    EXPECT_THROW(Jobs::OutputFile(L"link.mxf"), std::range_error) << "The new file would stand beside the folder.";
    std::filesystem::current_path(before);
}

/// A static object of the host is older than all that the library makes while
/// it works, and so is destroyed later.
struct LastWork {
    ~LastWork()
    {
        // This runs at the end of the other tests' processes too, where run is empty and calling
        // it would throw.
        if (run)
            run();
    }

    std::function<void()> run;
} lastWork;

TEST_F(Guide, HoldsUntilTheProcessHasEnded)
{
    // std::exit does not unwind the stack, so the fixture and its folder still exist when the
    // captured this is used.
    auto const exit = [this] {
        // The function looks up run only when it is called, so it may be registered before run is
        // set.
        Initializer::instance().registerSingleton([] { lastWork.run(); });
        lastWork.run = [this] {
            auto const notes = wrapClip(
                dataFile(L"mpeg2-open-gop.m2v").c_str(), dataFile(L"tone.wav").c_str(), output.c_str(), dictionary);
            std::fputs("wrapped", stderr);
        };
        std::exit(0);
    };
    EXPECT_EXIT(exit(), testing::ExitedWithCode(0), "^wrappedwrapped$")
        << "in the clean-up function and the destructor";
}

} // namespace
} // namespace Quorvel::Tests
