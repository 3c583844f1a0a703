#include "Demultiplexing.h"
#include "Recording.h"

#include <Quorvel/Utils/Text.h>
#include <Support/FullDisk.h>
#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/Reading.h>
#include <Support/Slices.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <algorithm>
#include <filesystem>
#include <map>
#include <sstream>
#include <string>

namespace Quorvel::Tests {
namespace {

using testing::Contains, testing::ElementsAre, testing::EndsWith, testing::HasSubstr, testing::IsEmpty, testing::SizeIs;
using Tracks = std::vector<std::string>;

constexpr std::size_t PACKET_SIZE = 188;
constexpr std::size_t PACK_SIZE = 2048;

Tracks essenceOf(std::wstring const& file)
{
    Tracks tracks;
    for (Deliveries const& track : tracksOf(*OpenFile(file).essence()))
        tracks.push_back(joinedBytes(track));
    return tracks;
}

/// The pictures and the sound of a file, as ffmpeg sees them.
class WholeFile {
public:
    explicit WholeFile(std::wstring const& file)
        : packets_(ffprobe("-show_entries packet=codec_type,pts_time,duration_time,size", file))
    {
        TemporaryFolder const folder;
        std::wstring const pictures = folder / L"pictures";
        std::wstring const sound = ffmpeg(
            "-i " + shellWord(file) + " -map 0:v -c copy -f data " + shellWord(pictures) + " -map 0:a -c copy -f data",
            folder / L"sound");
        streams_ = {{"video", readString(pictures)}, {"audio", readString(sound)}};
    }

    /// Returns the second at which a part of a stream begins. All of it must be there in one piece, but for the end,
    /// which may be damaged.
    double startOf(std::string const& part, std::string const& stream) const
    {
        std::size_t const start = streams_.at(stream).find(part.substr(0, part.size() * 9 / 10));
        EXPECT_NE(start, std::string::npos);
        // Not every packet has a time stamp. Those that begin a GOP are shown when all before them have been.
        std::istringstream packets(packets_);
        double time = 0;
        std::size_t end = 0;
        for (std::string type, stamp, duration, size;
             std::getline(packets >> std::ws, type, ',') && std::getline(packets, stamp, ',') &&
             std::getline(packets, duration, ',') && std::getline(packets, size);) {
            if (type != stream)
                continue;
            if (end == 0)
                time = std::stod(stamp);
            end += std::stoul(size);
            if (end > start)
                return time;
            time += std::stod(duration);
        }
        return time;
    }

private:
    std::string packets_;
    std::map<std::string, std::string> streams_;
};

int pidAt(std::string const& stream, std::size_t at)
{
    return (stream[at + 1] & 0x1F) << 8 | static_cast<std::uint8_t>(stream[at + 2]);
}

/// Leaves out all packets of a PID.
void removePackets(std::wstring const& file, int pid)
{
    std::string const stream = readString(file);
    std::string rest;
    for (std::size_t at = 0; at < stream.size(); at += PACKET_SIZE)
        if (pid != pidAt(stream, at))
            rest += stream.substr(at, PACKET_SIZE);
    writeString(file, rest);
}

/// Leaves out the clock, and makes the CRC of all tables wrong.
std::string withoutClockAndCRC(std::string stream)
{
    for (std::size_t at = 0; at < stream.size(); at += PACKET_SIZE) {
        bool const isTable = pidAt(stream, at) == 0 || pidAt(stream, at) >= 0x1000;
        bool const hasField = (stream[at + 3] & 0x20) && stream[at + 4] > 0;
        if (isTable)
            stream[at + 10] ^= 2; // This is the version_number.
        else if (hasField)
            stream[at + 5] &= ~0x10; // This is the PCR_flag.
    }
    return stream;
}

/// Returns how many frames of 384 kbit/s are silent at the start of MPEG audio.
int silentFramesIn(std::string const& sound)
{
    constexpr std::size_t FRAME_SIZE = 1152, HEADER_SIZE = 4;
    int count = 0;
    while (sound.find_first_not_of('\0', count * FRAME_SIZE + HEADER_SIZE) >= (count + 1) * FRAME_SIZE)
        ++count;
    return count;
}

/// Expects pictures and sound to begin at the same time in the file that they come from.
void expectInStep(Tracks const& tracks, WholeFile const& whole)
{
    constexpr double FRAME = 0.024, HALF_A_FRAME = 0.0121; // of sound, in seconds
    ASSERT_EQ(tracks.size(), 2U);
    int const silent = silentFramesIn(tracks[1]);
    EXPECT_NEAR(whole.startOf(tracks[0], "video"),
        whole.startOf(tracks[1].substr(silent * 1152), "audio") - silent * FRAME, HALF_A_FRAME);
}

class Demultiplexing : public testing::Test {
protected:
    /// Wraps a stream, and returns the essence of each file.
    std::vector<Tracks> wrapParts(std::string const& stream, bool isTransportStream = true)
    {
        std::filesystem::remove_all(parts_);
        notes_ = isTransportStream ? Jobs::wrapTransportStream(pieces({stream}), parts_, dictionary_)
                                   : Jobs::splitProgramStream([&] { return pieces({stream}); }, parts_, dictionary_);
        std::vector<Tracks> parts;
        for (std::wstring file;
             std::filesystem::exists(file = parts_ + L"/" + std::to_wstring(parts.size()) + L".mxf");)
            parts.push_back(essenceOf(file));
        return parts;
    }

    Jobs::Dictionary const dictionary_ = Jobs::loadDictionary(dictionaryFile().c_str());
    TemporaryFolder const folder_;
    std::wstring const parts_ = folder_ / L"parts";
    std::wstring const output_ = folder_ / L"output.mxf";
    Jobs::Notes notes_;
};

TEST_F(Demultiplexing, BringsSoundIntoStepWithPicturesWhereverAStreamIsJoined)
{
    struct {
        char const* label;
        std::string coding;
        wchar_t const* name;
    } const rows[] = {
        {"an open GOP of MPEG-2", "-vf fps=30000/1001 -c:v mpeg2video -g 12 -bf 2 -c:a mp2", L"1.ts"},
        {"an open GOP of H.264, whose time stamps begin again",
            "-c:v libx264 -g 12 -bf 3 -x264-params open-gop=1:scenecut=0 -c:a aac -output_ts_offset 95441", L"2.ts"},
        {"a program stream", "-c:v mpeg2video -g 12 -bf 2 -c:a mp2", L"3.vob"},
        {"a program stream with many pictures in a packet", "-c:v libx264 -b:v 300k -g 12 -bf 2 -c:a mp2", L"4.vob"},
    };
    for (auto const& [label, coding, name] : rows) {
        SCOPED_TRACE(label);
        std::wstring const input =
            ffmpeg("-f lavfi -i testsrc2=s=176x144:r=25 -itsoffset 0.3 -f lavfi -i anoisesrc=r=48000 -t 4 " + coding,
                folder_ / name);
        std::string const stream = readString(input);
        WholeFile const whole(input);
        for (std::size_t const percent : {0, 37}) {
            SCOPED_TRACE(percent);
            std::string joined = stream.substr(stream.size() * percent / 100);
            bool const isTransportStream = input.ends_with(L".ts");
            if (std::size_t const middle = joined.size() / PACKET_SIZE / 2 * PACKET_SIZE;
                isTransportStream && percent == 0)
                joined.insert(middle, joined.substr(middle, PACKET_SIZE)); // This packet is sent twice.
            auto const parts = wrapParts(joined, isTransportStream);
            ASSERT_EQ(parts.size(), 1U);
            expectInStep(parts[0], whole);
        }
    }
}

TEST_F(Demultiplexing, GoesOnInStepInANewFileWherePacketsWereLost)
{
    std::wstring const file =
        ffmpeg("-f lavfi -i testsrc2=s=176x144:r=25 -itsoffset 0.015 -f lavfi -i anoisesrc=r=48000:seed=1 -t 4 "
               "-c:v mpeg2video -g 12 -bf 2 -c:a aac -b:a 256k",
            folder_ / L"whole.ts");
    std::string const bytes = readString(file);
    WholeFile const whole(file);
    // AAC often has bytes that look like the start of a packet, here with a time 13 hours later.
    std::string const start("\0\0\1\xC0\0\0\x80\x80\5\x29\0\1\0\1", 14);
    struct {
        char const* label;
        char pid;
        std::size_t parityBytes;
        std::size_t lostPackets;
        std::string damage; // in the others of five
    } const rows[] = {
        {"lost pictures", 0x00, 0, 5, ""},
        {"lost sound, in a stream with parity bytes", 0x01, 16, 5, ""},
        {"damaged sound", 0x01, 0, 0, std::string(180, '\xFF')},
        {"lost sound in front of what looks like a packet", 0x01, 0, 1, start},
    };
    for (auto const& [label, pid, parityBytes, lostPackets, damage] : rows) {
        SCOPED_TRACE(label);
        std::string stream;
        for (std::size_t at = 0, hits = 0; at < bytes.size(); at += PACKET_SIZE) {
            std::string packet = bytes.substr(at, PACKET_SIZE) + std::string(parityBytes, 0);
            if (at > bytes.size() / 3 && packet[1] == 0x01 && packet[2] == pid && ++hits <= 5)
                packet = hits <= lostPackets ? "" : packet.replace(8, damage.size(), damage);
            stream += packet;
        }
        auto const parts = wrapParts(stream);
        ASSERT_EQ(parts.size(), 2U);
        expectInStep(parts[0], whole);
        expectInStep(parts[1], whole);
    }
}

TEST_F(Demultiplexing, BeginsANewFileForEachRecordingAndLosesNothing)
{
    std::string const coding = " -c:v mpeg2video -g 100 -bf 2 -c:a mp2 "; // Each has a single group of pictures.
    std::string const twoPrograms = " -map 0 -map 1 -map 0" + coding + "-program st=0:st=1 -program st=2:st=1 ";
    std::wstring const narrow = folder_ / L"narrow.vob", wide = folder_ / L"wide.vob", first = folder_ / L"first.ts",
                       silent = folder_ / L"silent.ts", brief = folder_ / L"brief.ts", one = folder_ / L"one.ts",
                       later = folder_ / L"later.ts", last = folder_ / L"last.ts";
    std::wstring const second = ffmpeg(
        "-f lavfi -i testsrc2=s=352x288:r=25:d=2 -f lavfi -i anoisesrc=r=48000:d=2" + coding + "-aspect 4:3 " +
            shellWord(narrow) + coding + "-aspect 16:9 " + shellWord(wide) + coding + shellWord(first) + coding +
            "-an " + shellWord(silent) + coding + "-t 1.2 -c:a aac -output_ts_offset 2 " + shellWord(later) + coding +
            "-an -output_ts_offset 3.2 " + shellWord(last) + coding + "-pat_period 9 " + shellWord(brief) +
            twoPrograms + shellWord(one) + twoPrograms + "-mpegts_start_pid 0x200 -mpegts_pmt_start_pid 0x1100",
        folder_ / L"second.ts");
    EXPECT_EQ(wrapParts(readString(one)).at(0).size(), 2U) << "The second program has the same sound.";
    removePackets(one, 0x1001); // These are the tables of programs that were not recorded.
    removePackets(second, 0x1101);
    std::wstring const bare = folder_ / L"bare.ts",
                       moved = ffmpeg("-i " + shellWord(first) + " -c copy -streamid 1:0x300", folder_ / L"moved.ts");
    writeString(bare, withoutClockAndCRC(readString(first)));
    EXPECT_TRUE(wrapParts(readString(bare)) == wrapParts(readString(first)));
    struct {
        char const* label;
        std::vector<std::wstring> recordings;
    } const rows[] = {
        {"program streams with other pictures", {narrow, wide}},
        {"the same program stream twice", {narrow, narrow}},
        {"one without sound between two others", {first, silent, first}},
        {"one with other PIDs between two with the same", {first, second, first}},
        {"some with other sound and a clock that goes on", {first, later, last}},
        {"some with a single table", {brief, brief, second}},
        {"one program of several", {one, second}},
        {"one without a clock and a right CRC between two with other PIDs", {second, bare, second}},
        {"one like that between two with other sound", {moved, bare, moved}},
    };
    for (auto const& [label, recordings] : rows) {
        SCOPED_TRACE(label);
        bool const isTransportStream = recordings[0].ends_with(L".ts");
        std::string joined;
        std::vector<Tracks> expected;
        for (std::wstring const& recording : recordings) {
            joined += readString(recording);
            expected.push_back(wrapParts(readString(recording), isTransportStream).at(0));
        }
        EXPECT_TRUE(wrapParts(joined, isTransportStream) == expected);
    }

    std::string const whole = readString(first);
    EXPECT_THAT(wrapParts(whole + whole.substr(whole.size() / PACKET_SIZE / 2 * PACKET_SIZE)), SizeIs(1));
    EXPECT_THAT(notes_, Contains(HasSubstr("Behind 0.mxf"))) << "The second one has only the end of a group.";

    std::wstring const late =
        ffmpeg("-f lavfi -i testsrc2=d=1 -itsoffset 0.3 -f lavfi -i anoisesrc=d=1 -c:v mpeg2video -g 100 -c:a aac",
            folder_ / L"late.ts");
    EXPECT_EQ(wrapParts(readString(late)).at(0).size(), 1U) << "The only group has to do without sound.";

    std::filesystem::remove_all(parts_);
    wchar_t const* const input = first.c_str();
    std::wstring const& folder = parts_;
    Jobs::Dictionary const& dictionary = dictionary_;
    Jobs::Notes const notes = Jobs::wrapTransportStream(Jobs::openFile(input), folder, dictionary);
    EXPECT_THAT(notes, IsEmpty());
}

TEST_F(Demultiplexing, LosesNoPicturesWhenTheTablesChange)
{
    auto const isTable = [](std::string const& packets, std::size_t at) {
        return packets.compare(at + 1, 2, std::string("\x50\0", 2)) == 0;
    };
    auto const findTable = [&](std::string const& packets, std::size_t at) {
        while (!isTable(packets, at))
            at += PACKET_SIZE;
        return at + 4;
    };
    auto const tableOf = [&](std::wstring const& file) {
        std::string const packets = readString(file);
        return packets.substr(findTable(packets, 0), PACKET_SIZE - 4);
    };
    // Each digit is a part of the stream, which gets the table where it is 1.
    auto const withTable = [&](std::string stream, std::string const& table, std::string const& places) {
        for (std::size_t at = 0; at < stream.size(); at += PACKET_SIZE)
            if (isTable(stream, at) && places[at * places.size() / stream.size()] == '1')
                stream.replace(at + 4, table.size(), table);
        return stream;
    };

    std::wstring const none = folder_ / L"none.ts", one = folder_ / L"one.ts", late = folder_ / L"late.ts";
    std::string const coding = " -c:v mpeg2video -g 25 -bf 2 -c:a mp2 ";
    std::string const two = readString(
        ffmpeg("-f lavfi -i testsrc2=s=176x144:r=25:d=4 -f lavfi -i anoisesrc=r=48000:d=4 -itsoffset 1.4 -f lavfi -i "
               "anoisesrc=d=2 -itsoffset 2.5 -f lavfi -i anoisesrc=d=1 -map 0" +
                   coding + shellWord(none) + " -map 0 -map 1" + coding + shellWord(one) + " -map 0 -map 2 -map 3" +
                   coding + "-c:a aac " + shellWord(late) + " -map 0 -map 1 -map 1" + coding,
            folder_ / L"two.ts"));
    constexpr std::size_t PICTURE_TYPE = 13; // This is its place in the payload.
    auto const withDamagedTable = [&](std::size_t start) {
        std::string stream = two;
        stream[findTable(stream, start) + PICTURE_TYPE] ^= 0x10;
        return stream;
    };
    std::string otherKind = tableOf(one);
    otherKind[PICTURE_TYPE] ^= 0x10;
    otherKind.replace(1, 1, "\xC0").replace(23, 4, "\x38\x39\x84\x52"); // These are the table_id and the CRC.

    struct {
        char const* label;
        std::string stream;
        std::vector<std::size_t> trackCounts; // of each file
    } const rows[] = {
        {"a sound ends", withTable(two, tableOf(one), "001"), {3}},
        {"a sound begins", withTable(two, tableOf(one), "110"), {2, 3}},
        {"a sound comes and goes", withTable(two, tableOf(one), "0101010"), {3}},
        {"two sounds begin one after the other", withTable(readString(late), tableOf(none), "1000"), {1, 2, 3}},
        {"a section is no table of streams", withTable(two, otherKind, "01"), {3}},
        {"a table is damaged", withDamagedTable(two.size() / PACKET_SIZE / 2 * PACKET_SIZE), {3}},
        {"the first table is damaged", withDamagedTable(0), {3}},
        {"a sound begins, and there is neither a clock nor a right CRC",
            withoutClockAndCRC(withTable(two, tableOf(one), "110")), {2, 3}},
    };
    std::string const pictures = wrapParts(two).at(0).at(0);
    for (auto const& [label, stream, trackCounts] : rows) {
        SCOPED_TRACE(label);
        std::string found;
        std::vector<std::size_t> foundCounts;
        for (Tracks const& tracks : wrapParts(stream)) {
            found += tracks.at(0);
            foundCounts.push_back(tracks.size());
        }
        EXPECT_EQ(foundCounts, trackCounts);
        EXPECT_TRUE(found == pictures);
    }

    EXPECT_THAT(wrapParts(rows[0].stream).at(0).at(2), EndsWith(std::string(500, '\0')))
        << "The PID may have the sound of another program by then.";
    std::string const cut = two.substr(two.size() / PACKET_SIZE / 3 * PACKET_SIZE);
    EXPECT_THAT(wrapParts(withTable(cut, tableOf(one), "1000000000")), ElementsAre(SizeIs(3)))
        << "The sound is announced in front of the first group of pictures.";
}

TEST_F(Demultiplexing, KeepsProgramStreamsInStepThatHaveLostPackets)
{
    std::wstring const file = ffmpeg("-f lavfi -i testsrc2=s=352x288:r=25:d=4 -f lavfi -i anoisesrc=r=48000:d=4 "
                                     "-c:v mpeg2video -g 12 -bf 2 -c:a mp2 -f vob",
        folder_ / L"whole.vob");
    std::string bytes = readString(file);
    WholeFile const whole(file);
    bytes.erase(bytes.size() / PACK_SIZE / 2 * PACK_SIZE, 50 * PACK_SIZE);
    auto const parts = wrapParts(bytes, /*isTransportStream*/ false);
    ASSERT_EQ(parts.size(), 2U);
    expectInStep(parts[1], whole);
    EXPECT_THAT(notes_, Contains(HasSubstr("1.mxf begins where pictures are missing")));

    writeString(file, bytes);
    EXPECT_THROW(
        static_cast<void>(Jobs::wrapProgramStream(file.c_str(), output_.c_str(), dictionary_)), std::runtime_error);
    EXPECT_FALSE(std::filesystem::exists(output_));

    std::string group = readString(
        ffmpeg("-f lavfi -i testsrc2=s=352x288:r=25:d=4 -c:v mpeg2video -g 100 -bf 2 -f vob", folder_ / L"group.vob"));
    std::size_t const middle = group.size() / PACK_SIZE / 2 * PACK_SIZE;
    group.erase(middle, 50 * PACK_SIZE);
    auto const start = wrapParts(group, /*isTransportStream*/ false);
    ASSERT_EQ(start.size(), 1U);
    EXPECT_LT(start[0][0].size(), middle + 10 * PACK_SIZE) << "The later pictures would come too early.";
    EXPECT_THAT(notes_, Contains(HasSubstr("pictures were left out")));
}

TEST_F(Demultiplexing, KeepsInOneFileWhatIsHalfAFrameLate)
{
    std::wstring const even =
        ffmpeg("-f lavfi -i testsrc2=s=176x144:r=30000/1001:d=2 -c:v mpeg2video -g 12 -bf 2", folder_ / L"even.ts");
    std::wstring const film = // The time stamps of film are such that frames last two or three fields.
        ffmpeg(
            "-i " + shellWord(even) + " -c copy -bsf:v 'setts=pts=PTS+gte(N\\,12)*1503:dts=DTS'", folder_ / L"film.ts");
    EXPECT_EQ(wrapParts(readString(film)).size(), 1U);

    std::string damaged = readString(even);
    std::size_t const middle = damaged.size() / PACKET_SIZE / 2;
    for (std::size_t packet = middle; packet > 0; --packet) {
        std::string_view const header = std::string_view(damaged).substr(packet * PACKET_SIZE);
        bool const hasClock = (header[3] & 0x20) && header[4] > 0 && (header[5] & 0x10);
        if (hasClock) {
            damaged.replace(packet * PACKET_SIZE + 6, 5, 5, '\0');
            break;
        }
    }
    EXPECT_EQ(wrapParts(damaged).size(), 1U) << "A single damaged clock begins no recording.";

    std::string clocks = readString(even);
    for (std::size_t at = 0; at < clocks.size(); at += PACKET_SIZE)
        if (clocks.compare(at + 1, 2, std::string("\x50\0", 2)) == 0) // This table names the PID of the clock.
            clocks.replace(at + 13, 2, "\xE1\xF0").replace(at + 22, 4, "\xAB\xC3\x27\x4A"); // That is the CRC.
    for (char const time : {5, 4, 3, 2, 1})
        clocks += std::string("\x47\x01\xF0\x20\xB7\x10", 6) + time + std::string(181, '\0');
    EXPECT_EQ(wrapParts(clocks).size(), 1U) << "A clock that only goes back comes to an end, too.";
}

TEST_F(Demultiplexing, KeepsWhatItHasRecordedWhenTheDiskIsFull)
{
    std::string const stream = readString(
        ffmpeg("-f lavfi -i testsrc2=s=352x288:r=25:d=4 -f lavfi -i anoisesrc=r=48000:d=4 -c:v mpeg2video -c:a mp2",
            folder_ / L"live.ts"));
    std::wstring const& folder = parts_;
    Jobs::Dictionary const& dictionary = dictionary_;
    Jobs::Recorder recorder({.wrapStreams = [=](Jobs::LiveStreams const& streams, long long first) {
        return Jobs::wrapTransportStream(streams[0], folder + L"/" + std::to_wstring(first), dictionary);
    }});
    {
        FullDisk const disk(300'000);
        EXPECT_THROW(
            {
                recorder.add(0, stream);
                static_cast<void>(recorder.stop());
            },
            Exceptions::IOError);
    }
    EXPECT_EQ(std::filesystem::file_size(parts_ + L"/0/0.mxf"), 300'000U);

    {
        FullDisk const disk(0);
        EXPECT_THROW(wrapParts(stream), Exceptions::IOError);
    }
    EXPECT_FALSE(std::filesystem::exists(parts_)) << "A recorder that goes on would leave a folder for each group.";
}

TEST_F(Demultiplexing, TellsWhatItCannotWrapOfADisc)
{
    std::string const essence = "-f lavfi -i testsrc2=s=352x288:r=25:d=1 -f lavfi -i anoisesrc=r=48000:d=1 ";
    std::string const coding = "-map 0 -map 1 -c:v mpeg2video ";
    std::wstring const ac3 = folder_ / L"ac3.vob", camcorder = folder_ / L"camcorder.ts", brief = folder_ / L"short.ts";
    std::wstring const both = ffmpeg(essence + coding + "-c:a ac3 " + shellWord(ac3) + " " + coding + "-c:a ac3 " +
                                         shellWord(camcorder) + " " + coding + "-frames:v 5 -c:a mp2 " +
                                         shellWord(brief) + " " + coding + "-map 1 -c:a ac3 -c:a:1 mp2",
        folder_ / L"both.vob");
    EXPECT_THROW(wrapParts(readString(ac3), false), std::runtime_error) << "The sound would be missing.";
    EXPECT_THAT(wrapParts(readString(both), false), ElementsAre(SizeIs(2)));
    EXPECT_THAT(wrapParts(readString(camcorder)), ElementsAre(SizeIs(1)));
    EXPECT_THAT(notes_, ElementsAre(HasSubstr("no sound")));
    EXPECT_THAT(wrapParts(readString(brief)), ElementsAre(SizeIs(2)));
    EXPECT_THAT(notes_, ElementsAre(HasSubstr("goes on for 0.79 s")));

    wchar_t const *const input = both.c_str(), *const output = output_.c_str();
    Jobs::Dictionary const& dictionary = dictionary_;
    Jobs::Notes const notes = Jobs::wrapProgramStream(input, output, dictionary);
    EXPECT_THAT(notes, ElementsAre(HasSubstr("AC-3")));
    EXPECT_THAT(essenceOf(output_), SizeIs(2));

    Jobs::DemultiplexingOptions const others{.streams = {0xE0, 0xC7}};
    EXPECT_THAT(Jobs::wrapProgramStream(input, output, dictionary, others), ElementsAre(HasSubstr("Stream 199")));
    std::filesystem::remove_all(parts_);
    EXPECT_THAT(Jobs::wrapTransportStream(Jobs::openFile(brief.c_str()), parts_, dictionary, {.streams = {256, 999}}),
        Contains(HasSubstr("Stream 999")));
}

TEST_F(Demultiplexing, ThrowsWhenThereIsNothingToWrap)
{
    EXPECT_ANY_THROW(wrapParts(std::string(5000, 'G')));
    EXPECT_FALSE(std::filesystem::exists(parts_)) << "The folder would keep the next call from writing there.";
}

TEST_F(Demultiplexing, KeepsTheFilesOfAnEarlierStream)
{
    EXPECT_THROW(
        static_cast<void>(Jobs::wrapTransportStream(pieces({""}), folder_ / L"", dictionary_)), std::runtime_error);
}

} // namespace
} // namespace Quorvel::Tests
