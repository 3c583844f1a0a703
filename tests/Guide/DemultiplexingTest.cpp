// The functions of this file are the code of docs/demultiplexing.md. They use the library as a host does.

#include "Guide.h"

#include <Quorvel/DataIO/BufferSliceSource.h>
#include <Quorvel/DataIO/Memory/MemoryBlockFactory.h>
#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/DataIO/SyncWordFinder.h>
#include <Quorvel/Essence/Converters/PCMToWave.h>
#include <Quorvel/Essence/MPEG/PESParser.h>
#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/GenericContainer/DV/DVEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/DV/DVInfo.h>
#include <Quorvel/GenericContainer/DV/DVListener.h>
#include <Quorvel/GenericContainer/DV/DVSoundListener.h>
#include <Quorvel/GenericContainer/MPEG/AAC/AACEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/AVC/AVCEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/ESAudio/ESAudioEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/MPEG2Video/MPEG2VideoEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/MPEGTS/Demultiplexer.h>
#include <Quorvel/GenericContainer/Wave/WaveEssenceAnalyzer.h>

#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/Reading.h>
#include <Support/Slices.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <algorithm>
#include <span>
#include <sstream>
#include <string>
#include <utility>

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
};

// Moves to the next place where the masked bytes are `word`, and returns what comes before it.
DataIO::Chain moveTo(DataIO::SliceReader& bytes, std::uint32_t word, std::uint32_t mask)
{
    DataIO::SyncResult result;
    if (!DataIO::SyncWordFinder(bytes, word, mask).find(SEARCH_LIMIT, result))
        throw std::runtime_error("The stream has no place to start at.");
    return std::move(result.skipped);
}

// Returns the streams of the first program that this code knows, pictures first.
std::vector<Stream> openTransportStream(SharedPtr<DataIO::SliceSource> const& input)
{
    MPEG::MPEGTS::Demultiplexer demultiplexer(input, MAXIMUM_TO_SKIP);
    auto const found = demultiplexer.initialize(SEARCH_LIMIT);
    std::vector<Stream> streams;
    int program = 0;
    for (StreamType const type : {MPEG_VIDEO, H264, MPEG1_AUDIO, MPEG2_AUDIO, AAC})
        for (auto const& [pid, stream] : found)
            if (stream.streamType == type && (program == 0 || program == stream.programNumber)) {
                streams.emplace_back(type, demultiplexer.enableSliceSource(pid, nullptr));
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

Analyzer analyzerOf(Stream const& stream)
{
    switch (stream.type) {
    case MPEG_VIDEO:
        return Analyzer(new MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer(stream.bytes, false, 0xE0));
    case H264:
        return Analyzer(new MPEG::AVC::AVCEssenceAnalyzer(stream.bytes, 0xE0, true));
    case AAC:
        return Analyzer(new MPEG::AAC::AACEssenceAnalyzer(stream.bytes));
    default:
        return Analyzer(new MPEG::ESAudio::ESAudioEssenceAnalyzer(stream.bytes, false, 0xC0));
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
        sound->maximumToSkip(MAXIMUM_TO_SKIP); // It may begin within a frame, and lose bytes.

        // Frames from before the start are dropped. Then done() reads one ahead, for the header metadata.
        Templates::Rational<int> early(static_cast<int>(ticksBetween(times[i], start)), 90'000);
        for (EditUnit frame; early > frame.duration / 2 && sound->nextEditUnit(frame); frame.data.clear())
            early = early - frame.duration;
        sound->done();
    }
    return analyzers;
}

// The sound of one channel pair of a DV stream, with silence where there is none.
class DVSound : public DataIO::BufferSliceSource, DV::DVListener, DV::DVSoundListener {
public:
    static constexpr int SAMPLING_RATE = 48'000;
    static constexpr int SAMPLE_SIZE = 4; // This is that of two channels with 16 bits.

    DVSound(SharedPtr<DataIO::SliceSource> const& stream, unsigned int pair) : analyzer_(stream, this), pair_(pair)
    {
        analyzer_.setSoundListener(this);
    }

    std::unique_ptr<DataIO::Slice> read(std::uint64_t size) override
    {
        while (accessible() == 0 && !closed())
            readPicture();
        return BufferSliceSource::read(size);
    }

private:
    void readPicture()
    {
        EditUnit picture;
        if (!analyzer_.nextEditUnit(picture))
            return close();
        seconds_ = seconds_ + Templates::Rational<long long>(picture.duration);
        std::uint64_t const end = seconds_.numerator() * SAMPLING_RATE / seconds_.denominator() * SAMPLE_SIZE;
        if (accessible() == 0 && end > absoluteOffset()) {
            auto const silence = DataIO::Memory::MemoryBlockFactory::instance()->create(end - absoluteOffset());
            std::fill_n(silence.block()->buffer(), silence.block()->size(), 0);
            write(std::make_unique<DataIO::Slice>(silence.block()));
        }
    }

    void processEditUnit(DV::DVInfo& info) override
    {
        if (info.isAudioValid() && info.getAudioSamplingRate() != SAMPLING_RATE)
            throw std::runtime_error("The sound has another sampling rate.");
    }

    void handleSoundFrame(std::unique_ptr<DataIO::Slice> sound, unsigned int pair) override
    {
        if (pair == pair_)
            write(std::move(sound));
    }

    DV::DVEssenceAnalyzer analyzer_;
    unsigned int pair_;
    Templates::Rational<long long> seconds_;
};

std::vector<Analyzer> openDV(wchar_t const* path)
{
    SharedPtr<DV::DVEssenceAnalyzer> const pictures(new DV::DVEssenceAnalyzer(openFile(path), nullptr));
    pictures->ignoreAudio(true); // It gets tracks of its own.
    pictures->markAudioAsInvalid(true);
    pictures->preload();
    std::vector<Analyzer> analyzers{pictures};
    for (unsigned int pair = 0; pair < pictures->audioPairCount(); ++pair) {
        Essence::Converters::PCMToWave::WaveHeaderStructure const format{
            16, 2, DVSound::SAMPLE_SIZE, DVSound::SAMPLING_RATE, DVSound::SAMPLING_RATE * DVSound::SAMPLE_SIZE, 1};
        SharedPtr<DataIO::SliceSource> const sound(new DVSound(openFile(path), pair));
        SharedPtr<DataIO::SliceSource> const wave(new Essence::Converters::PCMToWave(sound, format));
        analyzers.emplace_back(new Wave::WaveEssenceAnalyzer(wave));
    }
    return analyzers;
}

// The tests begin here.

class Demultiplexing : public testing::Test {
protected:
    std::vector<std::string> wrapAndRead(std::vector<Analyzer> const& analyzers)
    {
        std::wstring const file = folder_ / L"output.mxf";
        wrap(analyzers, file.c_str(), dictionary_);
        std::vector<std::string> tracks;
        for (Tests::Deliveries const& track : Tests::tracksOf(*Tests::OpenFile(file).essence()))
            tracks.push_back(Tests::joinedBytes(track));
        return tracks;
    }

    Dictionary const dictionary_ = loadDictionary(Tests::dictionaryFile().c_str());
    Tests::TemporaryFolder const folder_;
};

constexpr double FRAME_OF_SOUND = 0.0241; // in seconds

/// Returns the second at which the essence begins in one of the elementary streams of a file, as ffmpeg sees it.
double startOf(std::string const& essence, std::wstring const& file, std::string const& stream)
{
    std::string const bytes =
        Tests::outputOf("ffmpeg -v error -i " + Tests::shellWord(file) + " -map 0:" + stream + " -c copy -f data -");
    std::size_t const start = bytes.find(essence.substr(0, 300));
    EXPECT_NE(start, std::string::npos);
    std::istringstream packets(
        Tests::ffprobe("-select_streams " + stream + " -show_entries packet=pts_time,size", file));
    double earliest = 1000;
    std::size_t end = 0;
    for (std::string time, size; std::getline(packets, time, ',') && std::getline(packets, size);) {
        end += std::stoul(size);
        if (end > start && !time.ends_with("N/A"))
            earliest = std::min(earliest, std::stod(time));
    }
    return earliest;
}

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
        std::wstring const whole = Tests::ffmpeg(
            "-f lavfi -i testsrc2=s=176x144:r=25 -itsoffset 0.3 -f lavfi -i anoisesrc=r=48000 -t 4 " + coding,
            folder_ / name);
        std::string const stream = Tests::readString(whole);
        for (std::size_t const percent : {0, 37}) {
            SCOPED_TRACE(percent);
            std::wstring const joined = folder_ / L"joined";
            std::string const rest = stream.substr(stream.size() * percent / 100);
            Tests::writeFile(joined, {rest.begin(), rest.end()});
            bool const isTransportStream = whole.ends_with(L".ts");
            auto const tracks = wrapAndRead(inStep(
                isTransportStream ? openTransportStream(openFile(joined.c_str()))
                                  : std::vector{openProgramStream(joined.c_str(), type == H264 ? 0xE2 : 0xE0, type),
                                        openProgramStream(joined.c_str(), 0xC0, MPEG1_AUDIO)}));
            ASSERT_EQ(tracks.size(), 2U);
            EXPECT_NEAR(startOf(tracks[0], whole, "v"), startOf(tracks[1], whole, "a"), FRAME_OF_SOUND);
        }
    }
}

TEST_F(Demultiplexing, GoesOnInStepInANewFileWhereBytesWereLost)
{
    std::wstring const file = Tests::ffmpeg("-f lavfi -i testsrc2=s=176x144:r=25 -f lavfi -i anoisesrc=r=48000 -t 4 "
                                            "-c:v mpeg2video -g 12 -bf 2 -c:a aac",
        folder_ / L"whole.ts");
    constexpr std::size_t PACKET_SIZE = 188;
    std::string stream = Tests::readString(file);
    std::string const startOfSoundPacket = "\x47\x41\x01"; // PID 0x101, with payload_unit_start_indicator
    std::size_t lost = stream.size() / PACKET_SIZE / 3 * PACKET_SIZE;
    while (stream.compare(lost, startOfSoundPacket.size(), startOfSoundPacket) != 0)
        lost += PACKET_SIZE;
    stream.erase(lost + PACKET_SIZE, PACKET_SIZE);

    auto const streams = openTransportStream(Tests::pieces({stream}));
    EXPECT_THROW(wrapAndRead(inStep(streams)), Exceptions::NotImplemented) << "The sound has lost bytes.";
    auto const tracks = wrapAndRead(inStep(streams));
    EXPECT_NEAR(startOf(tracks.at(0), file, "v"), startOf(tracks.at(1), file, "a"), FRAME_OF_SOUND);
}

TEST_F(Demultiplexing, PutsSilenceWhereDVHasNoSound)
{
    auto const dv = [&](std::string const& input) {
        return Tests::readString(
            Tests::ffmpeg(input + " -t 0.4 -c:v dvvideo -pix_fmt yuv422p -ac 2", folder_ / L"part.dv"));
    };
    std::string const pictures = "-f lavfi -i testsrc2=s=720x576:r=25";
    std::string const mute = dv(pictures);
    std::string const loud = dv(pictures + " -f lavfi -i anoisesrc=r=48000");
    std::string const sound =
        Tests::outputOf("ffmpeg -v error -i " + Tests::shellWord(folder_ / L"part.dv") + " -f s16le -");
    std::string const stream = mute + loud + mute;
    std::wstring const file = folder_ / L"whole.dv";
    Tests::writeFile(file, {stream.begin(), stream.end()});

    std::string const silence(sound.size(), '\0');
    EXPECT_THAT(wrapAndRead(openDV(file.c_str())),
        testing::ElementsAre(testing::SizeIs(stream.size()), silence + sound + silence, silence + silence + silence));
}

} // namespace
