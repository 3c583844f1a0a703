/*
 * Wraps the inputs of each table row with the example `wrap` and lets mediainfo, ffprobe, ffmpeg
 * and the example `unwrap` judge the result. The fixture's SetUp makes the raw files, runs the
 * command and checks its report; the single parameterized test then calls the expectations on that
 * file. Decoded essence is compared through hashes, unwrapped essence byte by byte. Rows whose
 * first input has no stream description leave out the checks with ffprobe and ffmpeg.
 */
#include "WritingTable.h"

#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/TemporaryFolder.h>

#include <Quorvel/ByteCoders/Endian.h>

#include <gmock/gmock.h>

#include <sstream>

namespace Quorvel::Tests::Writing {

Maker byFfmpeg(std::string const& arguments)
{
    // The arguments are copied into the maker, which outlives this call in the table.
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

// This must stand in the namespace of Row, where googletest finds it by argument-dependent lookup.
// It prints the bare name because that text also becomes the name of the test.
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

/// Returns an MD5 of the pictures or samples that ffmpeg decodes from each stream that the arguments map. One run
/// serves all of a test's files, since starting ffmpeg takes longer than decoding them.
std::vector<std::string> decodedHashes(std::string const& arguments)
{
    // Passthrough keeps ffmpeg from repeating or dropping pictures to even out the rate. Turning
    // all sound into 32-bit samples makes the hashes independent of how the samples were stored.
    auto lines = linesOf(
        outputOf("ffmpeg -v error " + arguments + " -fps_mode passthrough -c:a pcm_s32le -f streamhash -hash md5 -"));
    for (std::string& line : lines) {
        // Keeps what follows the equals sign, so that stream numbers do not take part in the
        // comparison. A line without one stays whole, as npos + 1 is 0.
        line.erase(0, line.find('=') + 1);
        // Two streams that both decode to nothing would have equal hashes and pass as the same.
        EXPECT_NE(line, "d41d8cd98f00b204e9800998ecf8427e") << "This is the MD5 of nothing.";
    }
    return lines;
}

/// Returns the bytes of a raw file that are essence: all of them, or the samples of a WAVE file.
std::string essenceOf(std::wstring const& path)
{
    auto const bytes = readFile(path);
    std::string const all(bytes.begin(), bytes.end());
    if (!all.starts_with("RIFF"))
        return all;
    std::size_t const chunk = all.find("data");
    // The chunk's name and its size take four bytes each. If "data" stands at offset 36, the size
    // is read at 40 and the samples begin at 44; chunks behind them are left out.
    return all.substr(chunk + 8, ByteCoders::loadLittleEndian<std::uint32_t>(&bytes.at(chunk + 4)));
}

class WrappedFile : public testing::TestWithParam<Row> {
protected:
    void SetUp() override
    {
        std::string command = example(L"wrap") + " " + row_.options + " -o " + shellWord(file_);
        for (Input const& input : row_.inputs) {
            // The index in the name, as in "0.wav" and "1.m2v", keeps inputs with the same
            // extension apart.
            inputs_.push_back(folder_ / (std::to_wstring(inputs_.size()) + input.extension));
            input.make(inputs_.back());
            command += " " + shellWord(inputs_.back());
        }
        Outcome const outcome = run(command);
        // A fatal failure in SetUp makes googletest skip the test body, so no expectation runs on
        // a file that was not written.
        ASSERT_EQ(outcome.status, 0) << outcome.errors;
        EXPECT_EQ(outcome.errors, "");
        // The punctuation on both sides belongs to the check: ": 50 edit units at 25/1," cannot be
        // found in a report of 150 units or of a rate of 25/10.
        EXPECT_THAT(outcome.output,
            HasSubstr(": " + std::to_string(row_.editUnits) + " edit units at " + std::to_string(row_.rateNumerator) +
                      "/" + std::to_string(row_.rateDenominator) + ","));
    }

    // For 30 units at 30000/1001 this gives 1.001. The parameter is a double so that the division
    // is not one of integers.
    double seconds(double editUnits) const { return editUnits * row_.rateDenominator / row_.rateNumerator; }

    void expectClosedAndComplete() const
    {
        // The index counts from zero within the key of the header partition, with which the file
        // has to begin.
        constexpr std::size_t STATUS_BYTE = 14;
        EXPECT_EQ(readFile(file_).at(STATUS_BYTE), 4) << "The header partition is not closed and complete.";
        std::string const pattern = row_.options.find("--op-atom") == std::string::npos ? "OP-1a" : "OP-Atom";
        EXPECT_EQ(outputOf("mediainfo --Inform='General;%Format_Profile%,%Format_Settings%' " + shellWord(file_)),
            pattern + ",Closed / Complete\n");
    }

    void expectStreamsDurationAndTimecode() const
    {
        auto const streams =
            ffprobe("-show_entries stream=codec_name,width,height,sample_rate,channels:format=duration:"
                    "format_tags=timecode",
                file_);
        auto lines = linesOf(streams);
        // One line for each input and one for the whole file are needed before lines are accessed
        // below. More streams than inputs are allowed.
        ASSERT_GT(lines.size(), row_.inputs.size()) << streams;
        for (std::size_t i = 0; i < row_.inputs.size(); ++i)
            EXPECT_THAT(lines[i], testing::StartsWith(row_.inputs[i].stream)) << "stream " << i;
        // The last line holds the duration and then the timecode; stod stops at the comma between
        // them.
        EXPECT_NEAR(std::stod(lines.back()), seconds(row_.editUnits), 0.001);
        EXPECT_THAT(lines.back(), HasSubstr(row_.timecode));
    }

    std::string rawInput(std::size_t index) const
    {
        // ffmpeg applies options to the next -i, so they have to come first.
        return " " + row_.inputs[index].inputOptions + " -i " + shellWord(inputs_[index]);
    }

    void expectSameDecodedEssence() const
    {
        std::string files = "-i " + shellWord(file_);
        std::string pairs;
        std::size_t count = 0;
        for (std::size_t i = 0; i < inputs_.size(); ++i) {
            if (row_.inputs[i].stream.empty())
                continue;
            files += rawInput(i);
            // The wrapped file is ffmpeg's input 0 and the raw files count from 1. Two inputs give
            // "-map 0:0 -map 1:0 -map 0:1 -map 2:0", so the hashes come in pairs. An input that
            // was left out takes no number, hence the separate count.
            pairs += " -map 0:" + std::to_string(i) + " -map " + std::to_string(++count) + ":0";
        }
        auto const hashes = decodedHashes(files + pairs);
        ASSERT_EQ(hashes.size(), 2 * count);
        for (std::size_t i = 0; i < count; ++i)
            EXPECT_EQ(hashes[2 * i], hashes[2 * i + 1]) << "Stream " << i << " is not decoded as its input is.";
    }

    void expectSeekToFindItsPicture() const
    {
        // -ss in front of the first -i moves only the wrapped file, to 1.44 seconds for picture 36
        // at 25/1. The raw file is decoded from its start and cut by counting pictures; the second
        // trim counts anew. -an keeps sound from adding a third hash.
        auto const hashes = decodedHashes(
            "-ss " + std::to_string(seconds(row_.seekPicture)) + " -i " + shellWord(file_) + rawInput(0) +
            " -filter_complex '[0:0]trim=end_frame=1;[1:0]trim=start_frame=" + std::to_string(row_.seekPicture) +
            ",trim=end_frame=1' -an");
        ASSERT_EQ(hashes.size(), 2u);
        EXPECT_EQ(hashes[0], hashes[1]) << "The seek has found another picture.";
    }

    void expectUnwrapToGiveTheInputsBack() const
    {
        outputOf(example(L"unwrap") + " " + shellWord(file_) + " " + shellWord(folder_ / L"tracks"));
        for (std::size_t i = 0; i < inputs_.size(); ++i) {
            std::string const track = essenceOf(folder_ / (L"tracks/track-" + std::to_wstring(i + 1)));
            std::string const input = essenceOf(inputs_[i]);
            // A plain comparison keeps megabytes of essence out of the failure message.
            EXPECT_TRUE(track == input) << "Track " << i + 1 << " has " << track.size() << " bytes, and its input "
                                        << input.size() << ".";
        }
    }

    Row const& row_ = GetParam();
    TemporaryFolder folder_;
    // Members are initialized in the order of their declaration, so the folder must stay above
    // this line.
    std::wstring const file_ = folder_ / L"wrapped.mxf";
    std::vector<std::wstring> inputs_;
};

TEST_P(WrappedFile, IsReadByOtherPrograms)
{
    expectClosedAndComplete();
    expectUnwrapToGiveTheInputsBack();
    if (row_.inputs.front().stream.empty())
        return;
    expectStreamsDurationAndTimecode();
    expectSameDecodedEssence();
    if (row_.seekPicture >= 0)
        expectSeekToFindItsPicture();
}

INSTANTIATE_TEST_SUITE_P(Writing, WrappedFile, testing::ValuesIn(rows()), testing::PrintToStringParamName());

} // namespace
} // namespace Quorvel::Tests::Writing
