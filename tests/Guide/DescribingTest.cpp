/*
 * Runs the jobs that give a clip a title, scenes, languages and channel labels, and checks what
 * ends up in the MXF file. Each test makes file_ in a temporary folder of its own, by a job or
 * with ffmpeg, before it goes on to change it. The results are read back through the library, as
 * raw bytes with hasText(), and with ffprobe and mediainfo.
 */
#include "Describing.h"

#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/DCinemaMCALabels.h>
#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/Reading.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

namespace Quorvel::Tests {
namespace {

using namespace Metadata::Structural;
using testing::ElementsAre, testing::IsEmpty;

class Describing : public testing::Test {
protected:
    void change(Jobs::Change const& change) const
    {
        // An exception of the job passes through here, on which the test with two languages
        // relies.
        EXPECT_THAT(Jobs::edit(file_.c_str(), dictionary_, change), IsEmpty());
    }
    std::string mediaInfo(std::string const& property) const
    {
        return outputOf("mediainfo --Inform='Audio;%" + property + "%' " + shellWord(file_));
    }
    bool hasText(std::wstring const& text) const
    {
        // The text is looked for as the library serializes it, anywhere in the file, so a match
        // does not tell which set holds it.
        Types::UTF16String const value(text.c_str());
        std::string const bytes(reinterpret_cast<char const*>(value.rawBuffer()), value.serializedSize());
        return readString(file_).find(bytes) != std::string::npos;
    }

    Jobs::Dictionary const dictionary_ = Jobs::loadDictionary(dictionaryFile().c_str());
    // Members are initialised in this order, so folder_ has to stand before file_, which is made
    // from it.
    TemporaryFolder const folder_;
    std::wstring const input_ = dataFile(L"op1a-mpeg2-pcm.mxf");
    std::wstring const file_ = folder_ / L"file.mxf";
};

TEST_F(Describing, PutsScenesWhereTheyPlay)
{
    wchar_t const* const input = input_.c_str();
    wchar_t const* const output = file_.c_str();
    Jobs::Dictionary const& dictionary = dictionary_;
    Jobs::Notes const notes = Jobs::describeClip(input, output, dictionary,
        {.languages = {"en-GB"},
            .title = L"A day at sea",
            .scenes = {{10, 5, L"Sunrise"}, {15, 10, L"Noon"}, {30, 10, L"Sunset"}}});
    EXPECT_THAT(notes, IsEmpty());
    EXPECT_TRUE(hasText(L"A day at sea"));
    EXPECT_TRUE(hasText(L"Noon"));

    OpenFile const file(file_);
    MaterialPackage const& package = file.materialPackage();
    // The new track is expected to be the last one. The cast throws if that is no timeline track.
    auto const& track = dynamic_cast<TimelineTrack&>(*package.track(package.tracksCount() - 1));
    std::vector<long long> starts;
    long long end = 0;
    // A start is the sum of the durations before it. The scenes cover frames 10 to 15, 15 to 25
    // and 30 to 40, so other components have to fill 10, 5 and 10 frames to reach 50.
    for (unsigned int i = 0; i < track.sequence()->structuralComponentsCount(); ++i) {
        StructuralComponent const& component = *track.sequence()->structuralComponent(i);
        if (dynamic_cast<DMSegment const*>(&component))
            starts.push_back(end);
        end += component.duration()->value();
    }
    EXPECT_THAT(starts, ElementsAre(10, 15, 30));
    EXPECT_EQ(end, 50);
    EXPECT_EQ(*track.editRate(), Types::Rational(25, 1));

    auto const before = readFile(file_);
    // In turn: scenes that overlap, as the first ends at 15 and the second starts at 14; one that
    // would end at 53 of 50 frames; and one without a duration. Each must leave the existing
    // output as it was.
    for (std::vector<Jobs::Scene> const& scenes :
        {std::vector<Jobs::Scene>{{10, 5, L"a"}, {14, 5, L"b"}}, {{48, 5, L"a"}}, {{5, 0, L"a"}}})
        EXPECT_ANY_THROW(static_cast<void>(Jobs::describeClip(input, output, dictionary, {.scenes = scenes})))
            << "frame " << scenes[0].start;
    EXPECT_TRUE(readFile(file_) == before);
    EXPECT_THAT(Jobs::describeClip(output, output, dictionary, {.scenes = {{0, 10, L"Night"}}}),
        ElementsAre("The file had scenes already. They stay, beside the new ones."));
}

TEST_F(Describing, NamesLanguagesAndChannels)
{
    ffmpeg("-f lavfi -i testsrc=s=64x64:d=0.2 -f lavfi -i 'aevalsrc=0|0|0|0|0|0:s=48000:d=0.2' -c:v mpeg2video", file_);
    Jobs::copyWithRoom(file_.c_str(), file_.c_str(), dictionary_);
    for (char const* const language : {"de", "en-GB"}) // The second one replaces the first.
        change([&](auto const& metadata) { Jobs::setLanguages(metadata, {language}); });
    EXPECT_EQ(mediaInfo("Language"), "en-GB\n");
    EXPECT_ANY_THROW(change([](auto const& metadata) { Jobs::setLanguages(metadata, {"de", "en"}); }));

    change([](auto const& metadata) {
        using namespace DCinemaMCALabels::AudioChannel;
        auto& sound = *Jobs::soundDescriptorsOf(metadata).at(0);
        // Channels are counted from 1 in the order of this list, so left() gets 1 and
        // rightSurround() gets 6.
        unsigned int number = 1;
        for (auto const* const kind : {&left(), &right(), &center(), &lfe(), &leftSurround(), &rightSurround()})
            Jobs::labelChannel(*metadata, sound, number++, kind);
    });
    EXPECT_EQ(mediaInfo("ChannelLayout"), "L R C LFE Ls Rs\n");
    EXPECT_EQ(ffprobe("-select_streams a -show_entries stream_tags=language", file_), "eng\n");
}

TEST_F(Describing, ReplacesTheTitleAndRemovesIt)
{
    Jobs::copyWithRoom(input_.c_str(), file_.c_str(), dictionary_);
    for (wchar_t const* const title : {L"Twilight", L"Dawn"})
        change([&](auto const& metadata) { Jobs::addTitle(metadata, title); });
    EXPECT_FALSE(hasText(L"Twilight"));
    EXPECT_TRUE(hasText(L"Dawn"));
    // The title hangs on the last track, and removing that track must take the text out of the
    // file too.
    change([](auto const& metadata) {
        MaterialPackage const& package = Jobs::materialPackageOf(metadata.get());
        Jobs::remove(*metadata, package.track(package.tracksCount() - 1));
    });
    EXPECT_FALSE(hasText(L"Dawn"));
    EXPECT_EQ(OpenFile(file_).materialPackage().tracksCount(), 3);
}

} // namespace
} // namespace Quorvel::Tests
