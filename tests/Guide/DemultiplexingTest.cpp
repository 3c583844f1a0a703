// The functions of this file are the code of docs/demultiplexing.md. They use the library as a host does.

#include "Guide.h"

#include <Quorvel/DataIO/BufferSliceSource.h>
#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/DataIO/SyncWordFinder.h>
#include <Quorvel/Essence/MPEG/PESParser.h>
#include <Quorvel/GenericContainer/MPEG/AAC/AACEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/AVC/AVCEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/ESAudio/ESAudioEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/MPEGTS/Demultiplexer.h>

#include <filesystem>
#include <map>
#include <string>
#include <utility>

#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/Reading.h>
#include <Support/Slices.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <algorithm>
#include <sstream>

namespace {

using namespace GenericContainer;

constexpr std::uint64_t SEARCH_LIMIT = 20'000'000;

// These are the stream types of ISO/IEC 13818-1.
enum StreamType : std::uint8_t { MPEG_VIDEO = 0x02, MPEG1_AUDIO = 0x03, MPEG2_AUDIO = 0x04, AAC = 0x0F, H264 = 0x1B };

struct Stream {
    Stream(StreamType streamType, SharedPtr<DataIO::SliceSource> const& input)
        : type(streamType),
          packets(new Essence::MPEG::PESParser(input, MAXIMUM_TO_SKIP, false)),
          bytes(new DataIO::SliceReader(packets))
    {
    }

    StreamType type;
    SharedPtr<Essence::MPEG::PESParser> packets;
    SharedPtr<DataIO::SliceReader> bytes;
    bool endsAtDamage = false; // Otherwise it throws there.
};

std::vector<Stream> openTransportStream(DataIO::SliceReader& input);
Stream openProgramStream(wchar_t const* path, std::uint8_t streamId, StreamType type);
std::vector<Analyzer> inStep(std::vector<Stream> const& streams);

// Writes 0.mxf, 1.mxf and so on into a new folder. A file ends where packets were lost or another recording begins, and
// the next one starts with the next GOP. Packets are counted in four bits, so a few losses go unnoticed.
void wrapTransportStream(
    SharedPtr<DataIO::SliceSource> const& source, std::wstring const& folder, Dictionary const& dictionary)
{
    if (!std::filesystem::create_directories(folder))
        throw std::runtime_error("A transport stream needs a new folder.");

    constexpr std::uint64_t SHORTEST = 1000; // Fewer bytes make no file.
    DataIO::SliceReader input(source);
    std::uint64_t end = 0; // of the last file
    for (int number = 0; input.hasData(SHORTEST);) {
        std::vector<Analyzer> analyzers;
        try {
            analyzers = inStep(openTransportStream(input));
        } catch (...) { // Between two losses there may be no whole GOP.
            if (input.absoluteOffset() - end > SEARCH_LIMIT || (end == 0 && !input.hasData(SHORTEST)))
                throw;
            continue;
        }
        wrap(analyzers, (folder + L"/" + std::to_wstring(number++) + L".mxf").c_str(), dictionary);
        end = input.absoluteOffset();
    }
}

void wrapProgramStream(wchar_t const* path, wchar_t const* output, Dictionary const& dictionary)
{
    Stream const pictures = openProgramStream(path, 0xE0, MPEG_VIDEO);
    Stream const sound = openProgramStream(path, 0xC0, MPEG1_AUDIO);
    wrap(inStep({pictures, sound}), output, dictionary);
}

// Moves to the next place where the masked bytes are `word`, the lowest first, and returns what comes before it.
DataIO::Chain moveTo(DataIO::SliceReader& bytes, std::uint32_t word, std::uint32_t mask)
{
    DataIO::SyncResult result;
    if (!DataIO::SyncWordFinder(bytes, word, mask).find(SEARCH_LIMIT, result))
        throw std::runtime_error("The stream has no place to start at.");
    return std::move(result.skipped);
}

// A transport stream up to the next lost packet.
class UpToLoss : public DataIO::BufferSliceSource {
public:
    explicit UpToLoss(DataIO::SliceReader& input) : input_(input)
    {
        moveTo(input, SYNC_BYTE, 0xFF);
        auto start = input.readAligned(PACKET_SIZE + 17);
        while (gap_ < 16 && start->data()[PACKET_SIZE + gap_] != SYNC_BYTE)
            gap_ += 4;
        input.unget(std::move(start));
    }

    std::unique_ptr<DataIO::Slice> read(std::uint64_t size) override
    {
        while (!closed() && accessible() == 0) {
            auto packet = input_.readAligned(PACKET_SIZE);
            input_.skip(gap_);
            if (isRepeated(packet->data()))
                continue;
            if (isNext(packet->data()))
                write(std::move(packet));
            else
                close();
        }
        return BufferSliceSource::read(size);
    }

private:
    static constexpr std::uint32_t SYNC_BYTE = 0x47;
    static constexpr std::uint64_t PACKET_SIZE = 188;

    // A packet may be sent twice in a row. Only its clock reference differs then, which ends before byte 12.
    bool isRepeated(std::uint8_t const* packet)
    {
        bool const hasPayload = packet[3] & 0x10;
        std::string content(1, static_cast<char>(packet[3]));
        content.append(packet + 12, packet + PACKET_SIZE);
        std::string const last = std::exchange(contents_[(packet[1] & 0x1F) << 8 | packet[2]], content);
        return hasPayload && content == last;
    }

    bool isNext(std::uint8_t const* header)
    {
        int const pid = (header[1] & 0x1F) << 8 | header[2];
        bool const hasError = header[0] != SYNC_BYTE || header[1] & 0x80;
        bool const hasPayload = header[3] & 0x10;
        // Some recorders leave out tables, and stuffing is not counted.
        if (hasError || !hasPayload || pid < 0x20 || pid == 0x1FFF)
            return !hasError;
        int const counter = header[3] & 0x0F;
        auto const [known, isFirst] = counters_.try_emplace(pid, counter);
        int const last = std::exchange(known->second, counter);
        return isFirst || counter == ((last + 1) & 0x0F);
    }

    DataIO::SliceReader& input_;
    std::uint64_t gap_ = 0; // Some streams have 4 or 16 bytes between packets.
    std::map<int, int> counters_;
    std::map<int, std::string> contents_; // of the last packets
};

// Returns the streams of the first program that this code knows, pictures first.
std::vector<Stream> openTransportStream(DataIO::SliceReader& input)
{
    MPEG::MPEGTS::Demultiplexer demultiplexer(SharedPtr<DataIO::SliceSource>(new UpToLoss(input)), MAXIMUM_TO_SKIP);
    auto const found = demultiplexer.initialize(SEARCH_LIMIT);
    std::vector<Stream> streams;
    int program = 0;
    for (StreamType const type : {MPEG_VIDEO, H264, MPEG1_AUDIO, MPEG2_AUDIO, AAC})
        for (auto const& [pid, stream] : found)
            if (stream.streamType == type && (program == 0 || program == stream.programNumber)) {
                streams.emplace_back(type, demultiplexer.enableSliceSource(pid, nullptr)).endsAtDamage = true;
                program = stream.programNumber;
            }
    return streams;
}

// The file is read once for each of its streams.
Stream openProgramStream(wchar_t const* path, std::uint8_t streamId, StreamType type)
{
    SharedPtr<DataIO::SliceReader> const input(new DataIO::SliceReader(openFile(path)));
    moveTo(*input, 0x00010000U | streamId << 24, 0xFFFFFFFF);
    return {type, input};
}

// Time stamps count periods of 90 kHz in 33 bits, and so begin again every 26 hours.
long long ticksBetween(std::uint64_t from, std::uint64_t to)
{
    return static_cast<std::int64_t>((to - from) << 31) >> 31;
}

// Moves to the next GOP whose time is known, and returns that of its I picture.
std::uint64_t moveToGOP(Stream const& pictures)
{
    bool const isH264 = pictures.type == H264;
    for (std::uint64_t timeOfLastPicture = 0;;) {
        DataIO::Chain before = moveTo(*pictures.bytes, 0x00010000, 0x00FFFFFF);
        auto startCode = pictures.bytes->readAligned(4);
        int const value = startCode->data()[3];

        // A GOP begins with a sequence header, or with a parameter set in H.264. The time of its packet is that of the
        // first picture that begins there, which may be one of the GOP before.
        std::uint64_t const time = pictures.packets->pts();
        bool const isGOP = isH264 ? (value & 0x1F) == 7 : value == 0xB3;
        if (isGOP && time != 0 && time != timeOfLastPicture) {
            DataIO::Chain zeroByte; // It belongs to the start codes of H.264.
            before.chopEnd(isH264 ? 1 : 0, zeroByte);
            pictures.bytes->unget(std::move(startCode));
            pictures.bytes->unget(zeroByte);
            return time;
        }
        if (isH264 ? (value & 0x1B) == 1 : value == 0)
            timeOfLastPicture = time;
    }
}

// Returns when the first picture of the GOP is shown. In an open GOP that is a B picture, stored behind the I picture.
std::uint64_t startOfGOP(Stream const& pictures, std::uint64_t timeOfI)
{
    DataIO::SliceReader& bytes = *pictures.bytes;
    if (pictures.type == H264) {
        // The first packet with a later time is behind those B pictures.
        std::uint64_t start = timeOfI;
        while (bytes.hasData(bytes.cachedSize() + 1) && ticksBetween(timeOfI, pictures.packets->pts()) <= 0)
            if (pictures.packets->pts() != 0 && ticksBetween(start, pictures.packets->pts()) < 0)
                start = pictures.packets->pts();
        return start;
    }
    constexpr int TICKS_PER_FRAME[16] = {0, 3754, 3750, 3600, 3003, 3000, 1800, 1502, 1500};
    DataIO::Chain headers = moveTo(bytes, 0x00010000, 0xFFFFFFFF);
    auto picture = bytes.readAligned(6);
    int const frame_rate_code = headers.makeSlice(7, 1)->data()[0] & 0x0F;
    int const temporal_reference = picture->data()[4] << 2 | picture->data()[5] >> 6;
    bytes.unget(std::move(picture));
    bytes.unget(headers);
    return timeOfI - temporal_reference * TICKS_PER_FRAME[frame_rate_code];
}

// Ends where the essence is damaged, so that its file is closed.
template <typename Kind>
class UpToDamage : public Kind {
public:
    using Kind::Kind;

    bool nextEditUnit(EditUnit& unit) override { return !done() && Kind::nextEditUnit(unit); }

    bool done() override
    {
        try {
            return isDamaged_ || Kind::done();
        } catch (Exceptions::IOError const&) {
            throw;
        } catch (Exceptions::BaseException const&) {
            return isDamaged_ = true;
        }
    }

private:
    bool isDamaged_ = false;
};

template <typename Kind, typename... Arguments>
Analyzer analyze(Stream const& stream, Arguments... arguments)
{
    if (stream.endsAtDamage)
        return Analyzer(new UpToDamage<Kind>(stream.bytes, arguments...));
    return Analyzer(new Kind(stream.bytes, arguments...));
}

Analyzer analyzerOf(Stream const& stream)
{
    switch (stream.type) {
    case MPEG_VIDEO:
        return analyze<MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer>(stream, false, 0xE0);
    case H264:
        return analyze<MPEG::AVC::AVCEssenceAnalyzer>(stream, 0xE0, true);
    case AAC:
        return analyze<MPEG::AAC::AACEssenceAnalyzer>(stream);
    default:
        return analyze<MPEG::ESAudio::ESAudioEssenceAnalyzer>(stream, false, 0xC0);
    }
}

// The first stream has the pictures. The analyzers begin with the first GOP for which there is all sound.
std::vector<Analyzer> inStep(std::vector<Stream> const& streams)
{
    Stream const& pictures = streams.at(0);
    std::uint64_t start = startOfGOP(pictures, moveToGOP(pictures));
    std::vector<std::uint64_t> times{start};
    for (std::size_t i = 1; i < streams.size(); ++i) {
        streams[i].bytes->hasData();
        if (streams[i].type == AAC)
            moveTo(*streams[i].bytes, 0x0040F0FF, 0x00C0F6FF); // Here is an ADTS header.
        times.push_back(streams[i].packets->pts());
        while (ticksBetween(times[i], start) < 0) {
            pictures.bytes->skip(5); // This passes over the start code.
            start = startOfGOP(pictures, moveToGOP(pictures));
        }
    }

    std::vector<Analyzer> analyzers{analyzerOf(pictures)};
    if (!analyzers[0]->preload())
        throw std::runtime_error("The pictures cannot be read.");
    for (std::size_t i = 1; i < streams.size(); ++i) {
        Analyzer const& sound = analyzers.emplace_back(analyzerOf(streams[i]));
        sound->editRate(analyzers[0]->editRate());
        sound->maximumToSkip(MAXIMUM_TO_SKIP); // It may begin within a frame.

        // Frames from before the start are dropped. Then done() reads one ahead, for the header metadata.
        Templates::Rational<int> const halfAFrame(12, 1000);
        Templates::Rational<int> early(static_cast<int>(ticksBetween(times[i], start)), 90'000);
        for (EditUnit frame; early > halfAFrame && sound->nextEditUnit(frame); frame.data.clear())
            early = early - frame.duration;
        if (sound->done())
            throw std::runtime_error("There is no sound for the pictures.");
    }
    return analyzers;
}

// The tests begin here.

using Tracks = std::vector<std::string>;

Tracks essenceOf(std::wstring const& file)
{
    Tracks tracks;
    for (Tests::Deliveries const& track : Tests::tracksOf(*Tests::OpenFile(file).essence()))
        tracks.push_back(Tests::joinedBytes(track));
    return tracks;
}

/// The pictures and the sound of a file, as ffmpeg sees them.
class WholeFile {
public:
    explicit WholeFile(std::wstring const& file)
        : packets_(Tests::ffprobe("-show_entries packet=codec_type,pts_time,size", file))
    {
        Tests::TemporaryFolder const folder;
        std::wstring const pictures = folder / L"pictures";
        std::wstring const sound = Tests::ffmpeg("-i " + Tests::shellWord(file) + " -map 0:v -c copy -f data " +
                                                     Tests::shellWord(pictures) + " -map 0:a -c copy -f data",
            folder / L"sound");
        streams_ = {{"video", Tests::readString(pictures)}, {"audio", Tests::readString(sound)}};
    }

    /// Returns the second at which a part of a stream begins. All of it must be there in one piece, but for the end,
    /// which may be damaged.
    double startOf(std::string const& part, std::string const& stream) const
    {
        std::size_t const start = streams_.at(stream).find(part.substr(0, part.size() * 9 / 10));
        EXPECT_NE(start, std::string::npos);
        std::istringstream packets(packets_);
        double earliest = 1000;
        std::size_t end = 0;
        for (std::string type, time, size; std::getline(packets >> std::ws, type, ',') &&
                                           std::getline(packets, time, ',') && std::getline(packets, size);) {
            if (type != stream)
                continue;
            end += std::stoul(size);
            if (end > start && !time.ends_with("N/A"))
                earliest = std::min(earliest, std::stod(time));
        }
        return earliest;
    }

private:
    std::string packets_;
    std::map<std::string, std::string> streams_;
};

/// Expects pictures and sound to begin at the same time in the file that they come from.
void expectInStep(Tracks const& tracks, WholeFile const& whole)
{
    constexpr double HALF_A_FRAME_OF_SOUND = 0.0121; // in seconds
    ASSERT_EQ(tracks.size(), 2U);
    EXPECT_NEAR(whole.startOf(tracks[0], "video"), whole.startOf(tracks[1], "audio"), HALF_A_FRAME_OF_SOUND);
}

class Demultiplexing : public testing::Test {
protected:
    /// Wraps a transport stream, and returns the essence of each file.
    std::vector<Tracks> wrapParts(std::string const& stream)
    {
        std::wstring const folder = folder_ / L"parts";
        std::filesystem::remove_all(folder);
        wrapTransportStream(Tests::pieces({stream}), folder, dictionary_);
        std::vector<Tracks> parts;
        for (std::wstring file;
             std::filesystem::exists(file = folder + L"/" + std::to_wstring(parts.size()) + L".mxf");)
            parts.push_back(essenceOf(file));
        return parts;
    }

    Dictionary const dictionary_ = loadDictionary(Tests::dictionaryFile().c_str());
    Tests::TemporaryFolder const folder_;
};

TEST_F(Demultiplexing, BringsSoundIntoStepWithPicturesWhereverAStreamIsJoined)
{
    struct {
        char const* label;
        std::string coding;
        wchar_t const* name;
        StreamType pictures;
    } const rows[] = {
        {"an open GOP of MPEG-2", "-r 30000/1001 -c:v mpeg2video -g 12 -bf 2 -c:a mp2", L"1.ts", MPEG_VIDEO},
        {"an open GOP of H.264, whose time stamps begin again",
            "-c:v libx264 -g 12 -bf 3 -x264-params open-gop=1:scenecut=0 -c:a aac -output_ts_offset 95441", L"2.ts",
            H264},
        {"a program stream", "-c:v mpeg2video -g 12 -bf 2 -c:a mp2", L"3.vob", MPEG_VIDEO},
        {"a program stream with many pictures in a packet", "-c:v libx264 -b:v 300k -g 12 -bf 2 -c:a mp2", L"4.vob",
            H264},
    };
    for (auto const& [label, coding, name, type] : rows) {
        SCOPED_TRACE(label);
        std::wstring const input = Tests::ffmpeg(
            "-f lavfi -i testsrc2=s=176x144:r=25 -itsoffset 0.3 -f lavfi -i anoisesrc=r=48000 -t 4 " + coding,
            folder_ / name);
        std::string const stream = Tests::readString(input);
        WholeFile const whole(input);
        for (std::size_t const percent : {0, 37}) {
            SCOPED_TRACE(percent);
            std::string joined = stream.substr(stream.size() * percent / 100);
            if (input.ends_with(L".ts")) {
                if (std::size_t const middle = joined.size() / 188 / 2 * 188; percent == 0)
                    joined.insert(middle, joined.substr(middle, 188)); // This packet is sent twice.
                auto const parts = wrapParts(joined);
                ASSERT_EQ(parts.size(), 1U);
                expectInStep(parts[0], whole);
            } else {
                std::wstring const file = folder_ / L"joined", output = folder_ / L"output.mxf";
                Tests::writeFile(file, {joined.begin(), joined.end()});
                if (type == H264)
                    wrap(inStep({openProgramStream(file.c_str(), 0xE2, H264),
                             openProgramStream(file.c_str(), 0xC0, MPEG1_AUDIO)}),
                        output.c_str(), dictionary_);
                else
                    wrapProgramStream(file.c_str(), output.c_str(), dictionary_);
                expectInStep(essenceOf(output), whole);
            }
        }
    }
}

TEST_F(Demultiplexing, GoesOnInStepInANewFileWherePacketsWereLost)
{
    constexpr std::size_t PACKET_SIZE = 188;
    std::wstring const file =
        Tests::ffmpeg("-f lavfi -i testsrc2=s=176x144:r=25 -itsoffset 0.015 -f lavfi -i anoisesrc=r=48000:seed=1 -t 4 "
                      "-c:v mpeg2video -g 12 -bf 2 -c:a aac -b:a 256k",
            folder_ / L"whole.ts");
    std::string const bytes = Tests::readString(file);
    WholeFile const whole(file);
    struct {
        char const* label;
        char pid;
        std::size_t parityBytes;
        bool isLost;
    } const rows[] = {
        {"lost pictures", 0x00, 0, true},
        {"lost sound, in a stream with parity bytes", 0x01, 16, true},
        {"damaged sound", 0x01, 0, false},
    };
    for (auto const& [label, pid, parityBytes, isLost] : rows) {
        SCOPED_TRACE(label);
        std::string stream;
        for (std::size_t at = 0, hits = 0; at < bytes.size(); at += PACKET_SIZE) {
            std::string packet = bytes.substr(at, PACKET_SIZE) + std::string(parityBytes, 0);
            if (at > bytes.size() / 3 && packet[1] == 0x01 && packet[2] == pid && ++hits <= 5)
                packet = isLost ? "" : packet.replace(8, 180, 180, '\xFF');
            stream += packet;
        }
        auto const parts = wrapParts(stream);
        ASSERT_EQ(parts.size(), 2U);
        expectInStep(parts[0], whole);
        expectInStep(parts[1], whole);
    }
}

TEST_F(Demultiplexing, ThrowsWhenThereIsNothingToWrap)
{
    EXPECT_THROW(wrapParts(std::string(5000, 'G')), Exceptions::BaseException);
}

TEST_F(Demultiplexing, KeepsTheFilesOfAnEarlierStream)
{
    EXPECT_THROW(wrapTransportStream(Tests::pieces({""}), folder_ / L"", dictionary_), std::runtime_error);
}

} // namespace
