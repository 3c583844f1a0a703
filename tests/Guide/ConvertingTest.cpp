/*
 * Makes short streams with ffmpeg, wraps them into MXF and checks the outcome from two sides: the
 * notes that wrap and wrapAsOPAtom return, and what ffmpeg, ffprobe, mediainfo or the library's
 * own reader find in the written files. The first function puts all tracks into one file, the
 * second makes a file for each track. The fixture moves into a temporary folder, so the tests can
 * pass plain names such as clip.mxf to ffmpeg and to the library alike, and overwrite them freely.
 * Expected durations and timecodes are worked out by hand from the rate and the length of the
 * streams.
 */
#include "Converting.h"
#include "Checking.h"

#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Utils/Text.h>
#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/Reading.h>
#include <Support/Riff.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <algorithm>
#include <array>
#include <filesystem>
#include <iterator>
#include <regex>

namespace Quorvel::Tests {
namespace {

using Jobs::Rate, Jobs::analyzerOf, Jobs::openFile, Jobs::wrap, Jobs::wrapAsOPAtom;
using testing::ElementsAre, testing::HasSubstr, testing::IsEmpty, testing::StartsWith;
using Utils::TimeCode;

// The result ends with a space, so that callers can append the options of the encoder directly.
// These options describe an input and its length only; the codec and the output have to follow.
std::string pictures(int count, std::string const& rate = "25")
{
    return "-f lavfi -i testsrc2=s=192x128:r=" + rate + " -frames:v " + std::to_string(count) + " ";
}

/// The files that the page names stand in the current folder.
class Converting : public testing::Test {
protected:
    // The body runs after both members are made, so the dictionary is loaded while the old folder
    // is still the current one. A relative path to it would no longer resolve afterwards.
    Converting() { std::filesystem::current_path(Utils::wstringToString(folder_ / L"")); }
    // The body of a destructor runs before the members go, so the process has left the folder by
    // the time folder_ is destroyed.
    ~Converting() override { std::filesystem::current_path("/"); }

    TemporaryFolder const folder_;
    Jobs::Dictionary const dictionary = Jobs::loadDictionary(dictionaryFile().c_str());
};

// Decodes to bare 16-bit little-endian samples without a header. Thus a WAVE file and an MXF file
// with the same sound compare equal, two bytes for each sample of a channel.
std::string samplesOf(std::wstring const& file)
{
    return outputOf("ffmpeg -v error -i " + shellWord(file) + " -f s16le -");
}

TEST_F(Converting, WrapsPicturesInEachForm)
{
    // The kind serves twice, as the suffix of the stream and as the name that analyzerOf gets. The
    // codec is the name by which ffmpeg knows the stream again in the finished file.
    struct {
        wchar_t const* kind;
        char const* codec;
        char const* encoder;
    } const rows[]{
        {L"m2v", "mpeg2video", "-c:v mpeg2video -bf 2"},
        {L"h264", "h264", "-c:v copy"},
        {L"m4v", "mpeg4", "-c:v mpeg4 -bf 2 -f m4v"},
        {L"dv", "dvvideo", "-s 720x480 -pix_fmt yuv411p"},
        {L"vc3", "dnxhd", "-s 1280x720 -c:v dnxhd -threads 1 -b:v 110M -pix_fmt yuv422p -f dnxhd"},
        {L"prores", "prores", "-c:v prores_ks -profile:v 4444 -f rawvideo"},
        {L"j2c", "jpeg2000", "-c:v jpeg2000 -pix_fmt yuv422p -format jp2 -f rawvideo"},
    };
    auto const pathOf = [&](std::wstring const& kind) { return folder_ / (L"pictures." + kind); };

    // ffmpeg takes longer to start than to code such pictures, so each call serves all forms. VC-3 takes a single
    // thread, as its encoder makes large tables for each.
    std::wstring const mp4 = ffmpeg(pictures(5, "30000/1001") + "-pix_fmt yuv420p -c:v libx264", pathOf(L"mp4"));
    std::string encoding = "ffmpeg -nostdin -v error -i " + shellWord(mp4);
    for (auto const& row : rows)
        encoding += " " + std::string(row.encoder) + " " + shellWord(pathOf(row.kind));
    outputOf(encoding);

    std::string files, streams;
    std::vector<std::string> codecs;
    Rate const rate{30000, 1001};
    for (auto const& row : rows) {
        for (bool const asOPAtom : {false, true}) {
            // Both forms are made from the same stream, so the names need different endings:
            // pictures.dv.mxf and pictures.dv.atom.mxf.
            std::wstring const file = pathOf(row.kind) + (asOPAtom ? L".atom.mxf" : L".mxf");
            auto const essence = openFile(pathOf(row.kind).c_str());
            // Only ProRes in an OP-Atom file is expected to bring a note. The other thirteen
            // combinations have to be silent.
            bool const hasNote = asOPAtom && row.kind == std::wstring(L"prores");
            EXPECT_EQ((asOPAtom ? wrapAsOPAtom(row.kind, essence, {}, rate, file.c_str(), dictionary)
                                : wrap({analyzerOf(row.kind, essence, rate)}, file.c_str(), dictionary))
                          .size(),
                hasNote ? 1 : 0)
                << row.codec;
            files += " -i " + shellWord(file);
            // The size is read before the codec is added, so it is the number of the input just
            // appended. Files 0 and 1 are both MPEG-2, 2 and 3 are both H.264, and so on; the
            // checks below rely on this order.
            streams += " -map " + std::to_string(codecs.size());
            codecs.emplace_back(row.codec);
        }
    }
    // One call reads all files. Packets are copied, not decoded, and framecrc writes a header with
    // codec and time base for each stream, then a line for each packet that begins with the number
    // of the stream.
    std::string const report = outputOf("ffmpeg -v fatal" + files + streams + " -c copy -f framecrc -");
    for (std::size_t i = 0; i < codecs.size(); ++i) {
        std::string const number = std::to_string(i);
        EXPECT_THAT(report, HasSubstr("#codec_id " + number + ": " + codecs[i] + "\n"));
        EXPECT_THAT(report, HasSubstr("#tb " + number + ": 1001/30000\n")) << codecs[i];
        // The line break in front keeps the numbers apart: without it, "1," would also be found at
        // the start of the lines of stream 11. Five matches mean that each of the five pictures
        // became one packet.
        std::regex const packet("\n" + number + ",");
        EXPECT_EQ(std::distance(std::sregex_iterator(report.begin(), report.end(), packet), {}), 5) << codecs[i];
    }
}

TEST_F(Converting, MakesOneFileOrAFileForEachTrack)
{
    ffmpeg("-f lavfi -i testsrc2=s=1280x720:r=30000/1001 -frames:v 3 -c:v dnxhd -threads 1 -b:v 110M -pix_fmt yuv422p "
           "-f dnxhd",
        L"pictures.vc3");
    // The left sound has 9600 samples and the right one 2400, while three pictures at 30000/1001
    // last 0.1001 s, or 4804.8 samples. So one sound is too long and the other too short.
    ffmpeg("-f lavfi -i anoisesrc=r=48000:d=0.2 -f lavfi -i sine=r=48000:d=0.05 -map 0 left.wav -map 1 -write_bext 1",
        L"right.wav");
    {
        Jobs::Rate const rate{30000, 1001}; // Many streams do not tell it.
        auto const notes = Jobs::wrap(
            {
                Jobs::analyzerOf(L"vc3", Jobs::openFile(L"pictures.vc3"), rate),
                Jobs::analyzerOf(L"wav", Jobs::openFile(L"left.wav"), rate),
                Jobs::analyzerOf(L"wav", Jobs::openFile(L"right.wav"), rate),
            },
            L"clip.mxf", dictionary);
        EXPECT_EQ(notes.size(), 2) << "One sound is longer than the pictures, and one is shorter.";
    }
    // In a common file the pictures set the length: each sound is cut or filled to three packets,
    // one for each picture.
    EXPECT_EQ(ffprobe("-count_packets -show_entries stream=codec_name,nb_read_packets", L"clip.mxf"),
        "dnxhd,3\npcm_s16le,3\npcm_s16le,3\n");

    Rate const rate{30000, 1001};
    TimeCode const start(30, 10, 0, 0, 0, /*dropFrame*/ true, false);
    auto const notes = Jobs::wrapAsOPAtom(
        {
            {L"wav", Jobs::openFile(L"left.wav"), L"left.mxf"},
            {L"wav", Jobs::openFile(L"right.wav"), L"right.mxf"},
            {L"vc3", Jobs::openFile(L"pictures.vc3"), L"pictures.mxf"},
        },
        start, rate, dictionary);
    // The right sound lacks 4804.8 - 2400 samples, which is 0.05 s. The longer left sound brings
    // no note here, as a file of its own can hold it whole.
    EXPECT_THAT(notes, ElementsAre("Track 2 ends 0.05 s before the file. It was filled up."));
    EXPECT_EQ(samplesOf(L"left.mxf"), samplesOf(L"left.wav"));
    std::string filledUp = samplesOf(L"right.wav");
    // The resize appends zero bytes, which are silence in signed 16-bit samples. The length is
    // rounded up to a whole sample, so that the sound does not end before the pictures.
    filledUp.resize(4805 * 2); // Three pictures last 4804.8 samples.
    EXPECT_TRUE(samplesOf(L"right.mxf") == filledUp);
    std::string const whole = "OP-Atom, Closed / Complete";
    EXPECT_EQ(
        outputOf("mediainfo --Inform='General;%Format_Profile%, %Format_Settings%' left.mxf right.mxf pictures.mxf"),
        whole + whole + whole + "\n");
    // Each of the three files describes the whole programme with all tracks, not only the track
    // that it stores. Tracks 1 and 2 count samples and track 3 counts pictures, hence 9600, 4805
    // and 3 for lengths that belong together.
    for (wchar_t const* const file : {L"left.mxf", L"right.mxf", L"pictures.mxf"}) {
        OpenFile const opened(file);
        auto const& programme = opened.materialPackage();
        EXPECT_EQ(Metadata::Structural::startTimecode(programme), start);
        for (auto const& [track, duration] : {std::pair(1, 9600), std::pair(2, 4805), std::pair(3, 3)})
            EXPECT_EQ(programme.track(track)->sequence()->duration()->value(), duration) << track;
    }
}

TEST_F(Converting, FillsUpSoundOf8BitsWithItsOwnSilence)
{
    // One frame of sound stands beside three pictures. The options up to pictures.m2v belong to
    // that output, and the rest to sound.wav.
    ffmpeg("-f lavfi -i sine=r=48000:d=0.04 " + pictures(3) + "-c:v mpeg2video pictures.m2v -c:a pcm_u8", L"sound.wav");
    wrapAsOPAtom({{L"m2v", openFile(L"pictures.m2v"), L"pictures.mxf"}, {L"wav", openFile(L"sound.wav"), L"sound.mxf"}},
        {}, 25, dictionary)
        .clear();
    OpenFile const file(L"sound.mxf");
    std::string const samples = joinedBytes(tracksOf(*file.essence()).at(0));
    // Unsigned 8-bit samples swing around 0x80, so zero bytes would be a loud step instead of
    // silence. The first 1920 bytes are the recorded frame, and the remaining two frames must be
    // filled with 0x80.
    EXPECT_TRUE(samples.substr(1920) == std::string(2 * 1920, '\x80'));
}

/// Nothing can follow it there, and the file must not claim more than it has.
TEST_F(Converting, LetsAClipOfCompressedSoundEndBeforeItsPictures)
{
    ffmpeg("-f lavfi -i sine=r=48000:d=0.2 " + pictures(50) + "-c:v mpeg2video pictures.m2v -c:a mp2", L"sound.mp2");
    auto const notes = wrapAsOPAtom(
        {{L"m2v", openFile(L"pictures.m2v"), L"pictures.mxf"}, {L"mp2", openFile(L"sound.mp2"), L"sound.mxf"}}, {}, 25,
        dictionary);
    // The dots of the expression leave the last digit open. MPEG audio at 48 kHz comes in whole
    // frames of 1152 samples, or 24 ms, so 0.2 s of sound become a little longer: nine frames last
    // 0.216 s and leave 1.78 s of the 2 s. The note must end there, without saying that anything
    // was filled up.
    EXPECT_THAT(notes, ElementsAre(testing::MatchesRegex("Track 2 ends 1.7. s before the file.")));
    EXPECT_THAT(Jobs::faultsOf(L"sound.mxf", dictionary), IsEmpty());
}

TEST_F(Converting, JoinsPicturesOnlyWhenAllAreThereAndAlike)
{
    // The pattern makes ffmpeg number the pictures from 1, so 1.j2c to 3.j2c arise. The deep
    // picture differs from them in its bit depth alone.
    ffmpeg(pictures(3) + "-pix_fmt yuv422p -c:v jpeg2000 -format j2k", folder_ / L"%d.j2c");
    ffmpeg(pictures(1) + "-pix_fmt yuv422p10 -c:v jpeg2000 -format j2k", folder_ / L"deep.j2c");
    writeFile(folder_ / L"empty.j2c", {});
    // The file in question stands between two good ones, so a fault has to be noticed after the
    // first picture was accepted.
    auto const join = [&](std::wstring const& second) {
        return wrap({analyzerOf(L"j2c", Jobs::openFiles({L"1.j2c", second, L"3.j2c"}), 25)}, L"clip.mxf", dictionary);
    };
    EXPECT_THAT(join(L"2.j2c"), IsEmpty());
    EXPECT_EQ(ffprobe("-count_packets -show_entries stream=codec_name,r_frame_rate,nb_read_packets", L"clip.mxf"),
        "jpeg2000,25/1,3\n");
    for (wchar_t const* const second : {L"missing.j2c", L"empty.j2c", L"deep.j2c"})
        EXPECT_ANY_THROW(join(second).clear()) << Utils::wstringToString(second);
}

TEST_F(Converting, TellsWhatIsMissingOrLeftOut)
{
    // One slice for each picture and a fixed pattern of B pictures make the H.264 stream
    // predictable. The search for start codes below would otherwise hit several slices of one
    // picture.
    ffmpeg(pictures(12) +
               "-c:v mpeg2video -bf 2 pictures.m2v -frames:v 12 -c:v libx264 -x264-params slices=1:bframes=2:b-adapt=0",
        L"pictures.h264");
    ffmpeg("-f lavfi -i anoisesrc=r=48000:d=0.1", L"sound.wav");
    auto const whole = readFile(L"sound.wav");
    // The sound is 4800 samples long, or 9600 bytes. Taking 5000 bytes off the end leaves the
    // header as it was, so it promises more than the file has.
    writeFile(L"cut.wav", {whole.begin(), whole.end() - 5000});
    std::string stopped = readString(L"sound.wav"); // A recorder has left the sizes of an empty file.
    // Everything before the 9600 bytes of samples is header. Its last four bytes are the size of
    // the data chunk, which becomes 0, and the size of the RIFF chunk at offset 4 leaves out its
    // own first 8 bytes.
    std::size_t const headerSize = stopped.size() - 9600;
    stopped.replace(4, 4, le32(headerSize - 8)).replace(headerSize - 4, 4, le32(0));
    writeString(L"stopped.wav", stopped);
    // In MPEG-2 these bytes start any picture. In H.264 the last byte stands for a slice of a
    // reference picture that is no IDR picture, so the hole there runs from one such picture to
    // the next and may take B pictures with it.
    for (auto const& [kind, startOfPicture] : {std::pair(L"m2v", std::array<std::uint8_t, 4>{0, 0, 1, 0}),
             std::pair(L"h264", std::array<std::uint8_t, 4>{0, 0, 1, 0x41})}) {
        auto stream = readFile(std::wstring(L"pictures.") + kind);
        // The search begins one byte further on, as it would otherwise find the start code at
        // which it stands again.
        auto const next = [&stream, &start = startOfPicture](
                              auto from) { return std::search(from + 1, stream.end(), start.begin(), start.end()); };
        auto const second = next(next(stream.begin()));
        // Both ends of the hole lie at the same place of a start code. If a code has a further
        // zero in front, the one before the hole stays and serves the picture behind it.
        stream.erase(second, next(second));
        writeFile(std::wstring(L"hole.") + kind, stream);
    }
    struct {
        wchar_t const* kind;
        std::vector<std::wstring> files;
        testing::Matcher<Jobs::Notes> notes;
    } const rows[]{
        {L"m2v", {L"hole.m2v"}, ElementsAre(StartsWith("Pictures are missing 0."))},
        {L"h264", {L"hole.h264"}, ElementsAre(StartsWith("Pictures are missing 0."))},
        {L"wav", {L"cut.wav"}, ElementsAre("The WAVE file is cut short. It lacks 5000 bytes.")},
        {L"wav", {L"sound.wav", L"sound.wav"}, ElementsAre(StartsWith("Behind the end of the WAVE file come "))},
        {L"wav", {L"stopped.wav"}, IsEmpty()},
    };
    for (auto const& row : rows) {
        auto const analyzer = analyzerOf(row.kind, Jobs::openFiles(row.files), 25);
        EXPECT_THAT(wrap({analyzer}, L"clip.mxf", dictionary), row.notes) << Utils::wstringToString(row.files[0]);
    }
}

TEST_F(Converting, StartsAtTheSameTimeOfDayAtEachRate)
{
    // The time reference of a broadcast WAVE file counts samples since midnight, so 3723 s are
    // multiplied by the sampling rate.
    ffmpeg("-f lavfi -i sine=r=48000:d=0.1 -write_bext 1 -metadata time_reference=" + std::to_string(3723 * 48000),
        L"broadcast.wav");
    ffmpeg("-f lavfi -i sine=r=48000:d=0.1", L"sound.mp2");
    struct Row {
        Rate rate;
        char const* recorded; // 3723 s behind midnight
        char const* start;    // 10:01:00:00 at 25 frames per second
    };
    TimeCode const start(25, 10, 1, 0, 0, false, false);
    std::string expected, files;
    // A recorded time is turned into the nearest frame: at 24000/1001, 3723 s are 89262.7 frames,
    // and frame 89263 is 01:01:59:07 when counted by 24. A given start keeps its hours, minutes
    // and seconds instead. Drop frame has no numbers 0 and 1 at the start of minute 10:01, so it
    // becomes ;02, and ;04 at the double rate.
    for (Row const& row : {Row{{24000, 1001}, "01:01:59:07 ", "10:01:00:00 "}, Row{25, "01:02:03:00 ", "10:01:00:00 "},
             Row{{30000, 1001}, "01:02:03;00 ", "10:01:00;02 "}, Row{50, "01:02:03:00 ", "10:01:00:00 "},
             Row{{60000, 1001}, "01:02:03;01 ", "10:01:00;04 "}}) {
        // Each call lengthens the list of files, whose length is the next name, so no name comes
        // twice. The list also keeps the files in the order in which the expected timecodes are
        // appended.
        auto const nextFile = [&] {
            std::wstring const name = std::to_wstring(files.size()) + L".mxf";
            files += " " + shellWord(name);
            return name;
        };
        Jobs::WrapOptions options{.rate = row.rate};
        wrap({analyzerOf(L"wav", openFile(L"broadcast.wav"), row.rate)}, nextFile().c_str(), dictionary, options)
            .clear();
        // The start is set only now, because the first file has to take the time from the
        // broadcast WAVE file. The MP2 sound gets the given one.
        options.start = start;
        wrap({analyzerOf(L"mp2", openFile(L"sound.mp2"), row.rate)}, nextFile().c_str(), dictionary, options).clear();
        wrapAsOPAtom(L"mp2", openFile(L"sound.mp2"), start, row.rate, nextFile().c_str(), dictionary).clear();
        for (char const* const timecode : {row.recorded, row.start, row.start})
            expected += std::string(timecode) + timecode; // Both packages have it.
    }
    EXPECT_EQ(outputOf("mediainfo --Inform='Other;%TimeCode_FirstFrame% '" + files), expected + "\n");
}

TEST_F(Converting, TellsOfSoundThatWasRecordedAtAnotherTime)
{
    // Differences are taken the short way round midnight: 86399 s lie 2 s before 00:00:01:00, not
    // almost a day after it. Drop frame is off by about 0.07 s at 20:00:00;00, and that much must
    // not bring a note.
    struct {
        int recorded; // in seconds from midnight
        Rate rate;
        TimeCode start;
        testing::Matcher<Jobs::Notes> notes;
    } const rows[]{
        {36000, 25, {25, 10, 0, 0, 0, false, false}, IsEmpty()},
        {36001, 25, {25, 9, 59, 59, 13, false, false}, ElementsAre(StartsWith("Track 1 was recorded 1.48 s after"))},
        {86399, 25, {25, 0, 0, 1, 0, false, false}, ElementsAre(StartsWith("Track 1 was recorded 2.00 s before"))},
        {1, {24000, 1001}, {24, 23, 59, 59, 0, false, false},
            ElementsAre(StartsWith("Track 1 was recorded 2.00 s after"))},
        {72000, {30000, 1001}, {30, 20, 0, 0, 0, /*dropFrame*/ true, false}, IsEmpty()},
    };
    // The file is named after its time, so the times of the rows have to differ.
    auto const fileOf = [](auto const& row) { return std::to_wstring(row.recorded) + L".wav"; };
    std::string command = "ffmpeg -v error -f lavfi -i sine=r=8000:d=0.1";
    for (auto const& row : rows)
        command += " -write_bext 1 -metadata time_reference=" + std::to_string(row.recorded * 8000) + " " +
                   shellWord(fileOf(row));
    outputOf(command);
    for (auto const& row : rows) {
        auto const sound = openFile(fileOf(row).c_str());
        EXPECT_THAT(wrapAsOPAtom(L"wav", sound, row.start, row.rate, L"clip.mxf", dictionary), row.notes);
    }
}

TEST_F(Converting, SaysOfPicturesOnlyWhatTheyDoNotTell)
{
    // Options count for the next output alone. Hence only the MPEG-2 stream gets the ratio of 4:3
    // and a timecode, which the start given below has to outrank.
    ffmpeg("-f lavfi -i testsrc2=s=720x480:r=30000/1001 -frames:v 2 -aspect 4:3 -c:v mpeg2video -timecode 00:00:01:00 "
           "pictures.m2v -frames:v 2 -pix_fmt yuv411p pictures.dv -frames:v 2 -c:v prores_ks -pix_fmt yuv422p10 -f "
           "rawvideo",
        L"pictures.prores");
    Rate const rate(30000, 1001);
    Jobs::WrapOptions options{.describe = [](auto& source) {
        Jobs::describePictures(source);
        Jobs::startAt(source, Utils::TimeCode(/*rate*/ 30, 1, 0, 58, 0, /*dropFrame*/ false, /*fieldPhase*/ false));
    }};
    Types::UUID const productUID(L"5d0c3a52-7f4e-4b39-9a86-1e2f7c8b9d04", Types::RFC4122_REPRESENTATION);
    options.file.application = {L"Company", L"Product", L"1.0", productUID};
    // describePictures runs for both kinds, yet the 4:3 that the MPEG-2 stream was coded with has
    // to stay. ProRes comes out as 16:9.
    for (auto const& [kind, ratio] : {std::pair(L"m2v", "4:3"), std::pair(L"prores", "16:9")}) {
        std::wstring const file = std::wstring(L"pictures.") + kind;
        wrap({analyzerOf(kind, openFile(file.c_str()), rate)}, L"clip.mxf", dictionary, options).clear();
        wrapAsOPAtom(kind, openFile(file.c_str()), {}, rate, L"atom.mxf", dictionary, options).clear();
        std::string const colours = std::string(ratio) + ", BT.709, BT.709, BT.709";
        // mediainfo writes the text once for each file without a break between them, so the same
        // words are expected twice.
        EXPECT_EQ(outputOf("mediainfo --Inform='Video;%DisplayAspectRatio/String%, %colour_primaries%, "
                           "%transfer_characteristics%, %matrix_coefficients%' clip.mxf atom.mxf"),
            colours + colours + "\n");
        EXPECT_EQ(outputOf("mediainfo --Inform='Other;%TimeCode_FirstFrame% ' clip.mxf"), "01:00:58:00 01:00:58:00 \n")
            << "Both packages have the timecode as it was given, without drop frame.";
        EXPECT_EQ(
            outputOf("mediainfo --Inform='General;%Encoded_Application/String%' clip.mxf"), "Company Product 1.0\n");
    }

    using namespace Metadata::Structural;
    // Colours that are passed along take the place of the usual BT.709.
    Jobs::WrapOptions const hdr{.describe = [](auto& source) {
        Jobs::describePictures(source, {.colorPrimaries = ColorPrimariesULs::itu2020(),
                                           .transferCharacteristic = TransferCharacteristicsULs::st2084(),
                                           .codingEquations = CodingEquationsULs::itu2020_ncl()});
    }};
    wrap({analyzerOf(L"dv", openFile(L"pictures.dv"), rate)}, L"clip.mxf", dictionary, hdr).clear();
    EXPECT_EQ(outputOf("mediainfo --Inform='Video;%colour_primaries%, %transfer_characteristics%' clip.mxf"),
        "BT.2020, PQ\n");
}

} // namespace
} // namespace Quorvel::Tests
