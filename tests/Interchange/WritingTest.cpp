#include "WritingTable.h"

#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <sstream>

namespace Quorvel::Tests::Writing {

Maker byFfmpeg(std::string const& arguments)
{
    return [=](std::wstring const& path) { ffmpeg(arguments, path); };
}

Maker copyOf(std::wstring const& fixture, int times)
{
    return [=](std::wstring const& path) {
        auto const piece = readFile(dataFile(fixture));
        std::vector<std::uint8_t> bytes;
        for (int i = 0; i < times; ++i)
            bytes.insert(bytes.end(), piece.begin(), piece.end());
        writeFile(path, bytes);
    };
}

void PrintTo(Row const& row, std::ostream* stream) { *stream << row.name; }

namespace {

using testing::HasSubstr;

/// Returns the lines of a text that are neither empty nor comments.
std::vector<std::string> linesOf(std::string const& text)
{
    std::vector<std::string> lines;
    std::istringstream stream(text);
    for (std::string line; std::getline(stream, line);)
        if (!line.empty() && line[0] != '#')
            lines.push_back(line);
    return lines;
}

/// Returns the MD5 of each picture that ffmpeg decodes from a stream, or one MD5 of all its samples.
std::vector<std::string> decoded(std::string const& input, std::size_t stream, bool isSound)
{
    std::string const form = isSound ? "-c:a pcm_s32le -f md5" : "-fps_mode passthrough -f framemd5";
    auto lines =
        linesOf(outputOf("ffmpeg -v error " + input + " -map 0:" + std::to_string(stream) + " " + form + " -"));
    for (std::string& line : lines)
        line.erase(0, line.find_last_of(" =") + 1);
    return lines;
}

class WrappedFile : public testing::TestWithParam<Row> {
protected:
    void SetUp() override
    {
        std::string command = example(L"wrap") + " " + row_.options + " -o " + shellWord(file_);
        for (Input const& input : row_.inputs) {
            inputs_.push_back(folder_ / (std::to_wstring(inputs_.size()) + input.extension));
            input.make(inputs_.back());
            command += " " + shellWord(inputs_.back());
        }
        Outcome const outcome = run(command);
        ASSERT_EQ(outcome.status, 0) << outcome.errors;
        EXPECT_EQ(outcome.errors, "");
        EXPECT_THAT(outcome.output,
            HasSubstr(": " + std::to_string(row_.editUnits) + " edit units at " + std::to_string(row_.rateNumerator) +
                      "/" + std::to_string(row_.rateDenominator) + ","));
    }

    double seconds(double editUnits) const { return editUnits * row_.rateDenominator / row_.rateNumerator; }

    void expectClosedAndComplete() const
    {
        constexpr std::size_t STATUS_BYTE = 14;
        EXPECT_EQ(readFile(file_).at(STATUS_BYTE), 4) << "The header partition is not closed and complete.";
        std::string const pattern = row_.options.find("--op-atom") == std::string::npos ? "OP-1a" : "OP-Atom";
        EXPECT_EQ(outputOf("mediainfo --Inform='General;%Format_Profile%,%Format_Settings%' " + shellWord(file_)),
            pattern + ",Closed / Complete\n");
    }

    void expectDurationAndTimecode() const
    {
        EXPECT_NEAR(std::stod(ffprobe("-show_entries format=duration", file_)), seconds(row_.editUnits), 0.001);
        EXPECT_THAT(ffprobe("-show_entries format_tags=timecode", file_), HasSubstr(row_.timecode));
    }

    void expectSameEssence(std::size_t index) const
    {
        SCOPED_TRACE("stream " + std::to_string(index));
        Input const& input = row_.inputs[index];
        std::string const select = "-select_streams " + std::to_string(index);
        EXPECT_THAT(ffprobe(select + " -show_entries stream=codec_name,width,height,sample_rate,channels", file_),
            testing::StartsWith(input.stream));

        bool const isSound = ffprobe(select + " -show_entries stream=codec_type", file_).starts_with("audio");
        auto const original = decoded(input.inputOptions + " -i " + shellWord(inputs_[index]), 0, isSound);
        ASSERT_FALSE(original.empty());
        EXPECT_EQ(decoded("-i " + shellWord(file_), index, isSound), original);

        if (index == 0 && row_.seekPicture >= 0) {
            std::string const seek = "-ss " + std::to_string(seconds(row_.seekPicture));
            auto const fromThere = decoded(seek + " -i " + shellWord(file_), index, false);
            ASSERT_FALSE(fromThere.empty());
            EXPECT_EQ(fromThere.front(), original.at(static_cast<std::size_t>(row_.seekPicture))) << "after a seek";
        }
    }

    Row const& row_ = GetParam();
    TemporaryFolder folder_;
    std::wstring const file_ = folder_ / L"wrapped.mxf";
    std::vector<std::wstring> inputs_;
};

TEST_P(WrappedFile, IsReadByOtherPrograms)
{
    expectClosedAndComplete();
    for (std::size_t i = 0; i < row_.inputs.size(); ++i)
        if (!row_.inputs[i].stream.empty())
            expectSameEssence(i);
    if (!row_.inputs.front().stream.empty())
        expectDurationAndTimecode();
}

INSTANTIATE_TEST_SUITE_P(Writing, WrappedFile, testing::ValuesIn(rows()), testing::PrintToStringParamName());

} // namespace
} // namespace Quorvel::Tests::Writing
