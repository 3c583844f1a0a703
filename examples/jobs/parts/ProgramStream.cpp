#include "ProgramStream.h"

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/DataIO/SyncWordFinder.h>
#include <Quorvel/Essence/MPEG/PESParser.h>

#include <algorithm>
#include <deque>
#include <stdexcept>
#include <string_view>
#include <utility>

namespace Jobs {

using namespace Quorvel;
using Templates::SharedPtr;

namespace {

/// So many bytes are searched for what a stream must have.
constexpr std::uint64_t SEARCH_LIMIT = 20'000'000;

constexpr int START_CODE_SIZE = 4, CLOCK_SIZE = 5;
constexpr int PRIVATE_STREAM_1 = 0xBD, FIRST_SOUND = 0xC0, FIRST_PICTURES = 0xE0, LAST_PICTURES = 0xEF;

constexpr char const* PRIVATE_STREAM_NOTE = "The private stream, which may have AC-3, PCM or subtitles, was left out.";

class ProgramPiece : public StreamPiece {
public:
    explicit ProgramPiece(Bytes const& packets) : packets_(packets, MAXIMUM_TO_SKIP, /*keepSkippedBytes*/ false)
    {
        packets_.absoluteOffset(); // This reads the first packet.
    }

private:
    void makePiece() override
    {
        auto slice = packets_.read(0);
        if (!slice)
            return close();
        TimeStamp const time = packets_.pts();
        if (std::exchange(lastTime_, time) != time && time != 0)
            stamp(time);
        write(std::move(slice));
    }

    Essence::MPEG::PESParser packets_;
    TimeStamp lastTime_ = 0;
};

/// The part of an input from one place to another.
class InputPart : public PulledSource {
public:
    InputPart(Bytes const& input, std::uint64_t begin, std::uint64_t end) : input_(input), bytesLeft_(end - begin)
    {
        input_.skip(begin);
    }

private:
    void makePiece() override
    {
        if (bytesLeft_ == 0 || !input_.hasData())
            return close();
        auto slice = input_.nextSlice(bytesLeft_);
        bytesLeft_ -= slice->size();
        write(std::move(slice));
    }

    DataIO::SliceReader input_;
    std::uint64_t bytesLeft_;
};

/// Returns the system_clock_reference_base from the bytes behind a pack_start_code.
TimeStamp clockOf(std::uint8_t const* pack)
{
    std::uint64_t bits = std::uint64_t{pack[0]} << 32 | ByteCoders::loadBigEndian<std::uint32_t>(pack + 1);
    bool const isMPEG1 = pack[0] >> 4 == 0b0010;
    if (isMPEG1)
        bits <<= 2; // Four bits stand in front of the clock there, and two in MPEG-2.
    return (bits >> 35 & 0x7) << 30 | (bits >> 19 & 0x7FFF) << 15 | (bits >> 3 & 0x7FFF);
}

/// Returns an opener for each recording.
std::vector<Opener> recordingsIn(Opener const& open)
{
    std::vector<Opener> recordings;
    std::uint64_t begin = 0, lastPack = 0;
    auto const addRecording = [&](std::uint64_t end) {
        recordings.push_back([=] { return Bytes(new InputPart(open(), begin, end)); });
        begin = end;
    };
    RecordingClock clock;
    DataIO::SliceReader input(open());
    while (input.hasData(START_CODE_SIZE + CLOCK_SIZE)) {
        DataIO::SyncResult passed;
        if (!DataIO::SyncWordFinder(input, 0xBA010000, 0xFFFFFFFF).find(SEARCH_LIMIT, passed) ||
            !input.hasData(START_CODE_SIZE + CLOCK_SIZE))
            continue;
        std::uint64_t const pack = input.absoluteOffset();
        input.skip(START_CODE_SIZE);
        if (clock.hasGoneBack(clockOf(input.readAligned(CLOCK_SIZE)->data())))
            addRecording(lastPack);
        lastPack = pack;
    }
    addRecording(UINT64_MAX);
    return recordings;
}

/// Returns the stream_ids of the packets at the start of the input.
std::set<int> streamIdsIn(Opener const& open)
{
    constexpr int LENGTH_SIZE = 2, FIRST_WITH_LENGTH = 0xBB;
    std::set<int> ids;
    DataIO::SliceReader reader(open());
    for (DataIO::SyncResult passed; reader.absoluteOffset() < SEARCH_LIMIT; passed = {}) {
        if (!DataIO::SyncWordFinder(reader, 0x00010000, 0x00FFFFFF).find(SEARCH_LIMIT, passed) ||
            !reader.hasData(START_CODE_SIZE + LENGTH_SIZE))
            break;
        int const id = reader.readAligned(START_CODE_SIZE)->data()[3];
        if (id < FIRST_WITH_LENGTH)
            continue; // A pack header has no length.
        ids.insert(id);
        reader.skip(ByteCoders::loadBigEndian<std::uint16_t>(reader.readAligned(LENGTH_SIZE)->data()));
    }
    return ids;
}

/// Opens the input at the first packet of the stream. Returns null when it has none.
SharedPtr<StreamPiece> openPieceAt(int streamId, Opener const& open)
{
    SharedPtr<DataIO::SliceReader> const input(new DataIO::SliceReader(open()));
    DataIO::SyncResult passed;
    std::uint32_t const startCode = 0x00010000U | static_cast<std::uint32_t>(streamId) << 24;
    try {
        if (DataIO::SyncWordFinder(*input, startCode, 0xFFFFFFFF).find(SEARCH_LIMIT, passed))
            return SharedPtr<StreamPiece>(new ProgramPiece(input));
    } catch (Exceptions::InvalidFormat const&) { // The packet is damaged,
    } catch (Exceptions::NotEnoughData const&) { // or has been cut.
    }
    return nullptr;
}

/// A program stream does not tell what its streams are, but their first bytes do. Returns an empty name when it has no
/// packet of the stream.
std::wstring kindOf(int streamId, Opener const& open)
{
    constexpr std::uint64_t ENOUGH = 1'000'000;             // At least one picture begins within so many bytes.
    constexpr std::string_view MPEG_PICTURE("\0\0\1\0", 4); // H.264 has no such NAL unit.
    SharedPtr<StreamPiece> const piece = openPieceAt(streamId, open);
    if (!piece)
        return L"";
    DataIO::Chain start;
    DataIO::SliceReader(piece).read(ENOUGH, start);
    auto const bytes = start.makeSlice(0, start.size());
    std::string_view const text(reinterpret_cast<char const*>(bytes->data()), bytes->size());
    if (streamId >= FIRST_PICTURES)
        return text.find(MPEG_PICTURE) == text.npos ? L"h264" : L"m2v";
    return text.starts_with("\xFF\xF1") || text.starts_with("\xFF\xF9") ? L"aac" : L"mp2";
}

OpenedStreams openRecording(Opener const& open, std::set<int> const& wanted)
{
    OpenedStreams opened;
    for (int const id : streamIdsIn(open)) {
        if (!wanted.empty() && !wanted.contains(id))
            continue;
        if (id == PRIVATE_STREAM_1)
            opened.leftOut.push_back(PRIVATE_STREAM_NOTE);
        std::wstring const kind = id >= FIRST_SOUND && id <= LAST_PICTURES ? kindOf(id, open) : L"";
        if (kind.empty())
            continue;
        opened.streams.push_back({id, kind,
            [=, isOpen = false]() mutable { return std::exchange(isOpen, true) ? nullptr : openPieceAt(id, open); }});
    }
    keepOnePicture(opened);
    return opened;
}

/// Throws when no pictures have sound, but some have a private stream.
void checkSound(std::deque<OpenedStreams> const& recordings)
{
    auto const hasSound = [](OpenedStreams const& each) { return each.streams.size() > 1; };
    auto const hasPrivateStream = [](OpenedStreams const& each) {
        return !each.streams.empty() && std::count(each.leftOut.begin(), each.leftOut.end(), PRIVATE_STREAM_NOTE) > 0;
    };
    if (std::none_of(recordings.begin(), recordings.end(), hasSound) &&
        std::any_of(recordings.begin(), recordings.end(), hasPrivateStream))
        throw std::runtime_error("The sound of the program stream is AC-3 or PCM, which cannot be wrapped from there. "
                                 "ffmpeg makes MP2 of it that keeps its time: "
                                 "ffmpeg -i in.vob -map 0:v -map 0:a -c:v copy -c:a mp2 -f dvd out.vob");
}

} // namespace

Recordings recordingsOfProgramStream(Opener const& open, std::set<int> const& wanted)
{
    std::deque<OpenedStreams> recordings;
    for (Opener const& recording : recordingsIn(open))
        recordings.push_back(openRecording(recording, wanted));
    checkSound(recordings);
    return [=, next = std::size_t{0}]() mutable { return next < recordings.size() ? &recordings[next++] : nullptr; };
}

} // namespace Jobs
