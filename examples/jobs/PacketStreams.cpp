#include "PacketStreams.h"

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/SyncWordFinder.h>
#include <Quorvel/GenericContainer/MPEG/MPEGTS/Demultiplexer.h>
#include <Quorvel/GenericContainer/MPEG/MPEGTS/TSListener.h>

#include <algorithm>
#include <deque>
#include <stdexcept>
#include <string_view>
#include <utility>

namespace Jobs {

using namespace Quorvel;
using namespace Quorvel::GenericContainer::MPEG;
using Templates::SharedPtr;

Seconds secondsBetween(TimeStamp from, TimeStamp to)
{
    constexpr int UNUSED_BITS = 31;
    return {static_cast<std::int64_t>((to - from) << UNUSED_BITS) >> UNUSED_BITS, 90'000};
}

TimeStamp later(TimeStamp start, Seconds const& duration)
{
    return start + duration.numerator() * 90'000 / duration.denominator();
}

StreamPiece::StreamPiece(Bytes const& packets) : packets_(packets, MAXIMUM_TO_SKIP, /*keepSkippedBytes*/ false) {}

std::vector<StreamPiece::Stamp> StreamPiece::takeStamps(std::uint64_t end)
{
    auto const next =
        std::find_if(stamps_.begin(), stamps_.end(), [=](Stamp const& stamp) { return stamp.offset > end; });
    std::vector<Stamp> const taken(stamps_.begin(), next);
    stamps_.erase(stamps_.begin(), next);
    return taken;
}

std::unique_ptr<DataIO::Slice> StreamPiece::read(std::uint64_t size)
{
    std::uint64_t const offset = packets_.absoluteOffset();
    auto slice = packets_.read(size);
    TimeStamp const time = packets_.pts();
    if (std::exchange(lastTime_, time) != time && time != 0)
        stamps_.push_back({offset, time});
    return slice;
}

namespace {

/// So many bytes are searched for what a stream must have.
constexpr std::uint64_t SEARCH_LIMIT = 20'000'000;

/// Returns null when there is no packet in the input.
SharedPtr<StreamPiece> openPiece(Bytes const& packets)
{
    SharedPtr<StreamPiece> const piece(new StreamPiece(packets));
    try {
        piece->absoluteOffset(); // This reads the first packet.
        return piece;
    } catch (Exceptions::InvalidFormat const&) {
        return nullptr;
    }
}

// Transport streams

/// The input of a demultiplexer, from which what lies behind a place can be read again. It ends when that place has
/// been the same for long.
class ReplayedInput : public DataIO::SliceSource {
public:
    ReplayedInput(SharedPtr<DataIO::SliceReader> const& input, std::uint64_t largestPiece)
        : input_(input),
          largestPiece_(largestPiece),
          place_(input->absoluteOffset())
    {
    }

    void place(std::uint64_t offset) { place_ = offset; }
    void goBack()
    {
        forgetEarlierBytes();
        input_->unget(kept_);
    }

    std::unique_ptr<DataIO::Slice> read(std::uint64_t size) override
    {
        if (hasEnded())
            return nullptr;
        forgetEarlierBytes();
        auto slice = input_->nextSlice(std::min(size, largestPiece_));
        if (slice)
            kept_.push_back(std::make_unique<DataIO::Slice>(*slice));
        return slice;
    }
    std::uint64_t skip(std::uint64_t size) override
    {
        auto const slice = read(size);
        return slice ? slice->size() : 0;
    }
    std::uint64_t absoluteOffset() const override { return input_->absoluteOffset(); }
    bool endOfStream() const override { return hasEnded() || input_->endOfStream(); }

private:
    bool hasEnded() const { return absoluteOffset() - place_ > SEARCH_LIMIT; }
    void forgetEarlierBytes()
    {
        DataIO::Chain earlier;
        kept_.chopBegin(kept_.size() - (absoluteOffset() - place_), earlier);
    }

    SharedPtr<DataIO::SliceReader> const input_;
    std::uint64_t const largestPiece_;
    std::uint64_t place_;
    DataIO::Chain kept_;
};

/// The payload of one PID. It ends where packets were lost, and can go on behind that.
class Payload : public DataIO::SliceSource, MPEGTS::TSListener {
public:
    /// The input gets to know where the last packet was, if it is not null.
    Payload(MPEGTS::Demultiplexer& demultiplexer, std::uint16_t pid, ReplayedInput* input)
        : reader_(demultiplexer.enableSliceSource(pid, this)),
          input_(input)
    {
    }

    /// Returns false when nothing comes any more, or nothing while much is waiting for the other streams.
    bool goOn()
    {
        isAtLoss_ = false;
        return hasData(1);
    }

    std::unique_ptr<DataIO::Slice> read(std::uint64_t size) override
    {
        while (!isAtLoss_ && hasData(size)) {
            std::uint64_t const end = suspects_.empty() ? UINT64_MAX : suspects_.front().offset;
            if (end > reader_.absoluteOffset()) {
                auto slice = reader_.nextSlice(std::min(size, end - reader_.absoluteOffset()));
                keep(*slice);
                return slice;
            }
            passSuspect();
        }
        return nullptr;
    }
    std::uint64_t skip(std::uint64_t size) override
    {
        auto const slice = read(size);
        return slice ? slice->size() : 0;
    }
    std::uint64_t absoluteOffset() const override { return reader_.absoluteOffset(); }
    bool endOfStream() const override { return isAtLoss_ || reader_.endOfStream(); }

private:
    /// The payload of a packet that does not follow the one before it.
    struct Suspect {
        std::uint64_t offset;
        std::uint64_t size;
        bool isDamaged;
        bool mayBeRepeated;
    };

    void transportPacketRead(std::uint64_t position, TS_Header const* header, std::uint32_t adaptationFieldSize,
        std::unique_ptr<DataIO::Slice>& /*adaptationField*/, std::uint64_t payloadSize) override
    {
        if (input_)
            input_->place(position + adaptationFieldSize + payloadSize);
        if (payloadSize == 0)
            return; // Such packets are not counted.
        bool const transport_error_indicator = header->bytes[1] & 0x80;
        int const continuity_counter = header->bytes[3] & 0x0F;
        int const last = std::exchange(continuity_counter_, continuity_counter);
        if (transport_error_indicator || (last >= 0 && continuity_counter != ((last + 1) & 0x0F)))
            suspects_.push_back({arrived_, payloadSize, transport_error_indicator, continuity_counter == last});
        arrived_ += payloadSize;
    }

    bool hasData(std::uint64_t wish)
    {
        try {
            return reader_.hasData(1, wish);
        } catch (Exceptions::InvalidFormat const&) {
            return false;
        }
    }

    void keep(DataIO::Slice const& slice)
    {
        constexpr std::uint64_t LARGEST_PAYLOAD = 184;
        DataIO::Chain earlier;
        last_.push_back(std::make_unique<DataIO::Slice>(slice));
        last_.chopBegin(last_.size() - std::min(last_.size(), LARGEST_PAYLOAD), earlier);
    }

    /// Drops a packet that was sent twice. Otherwise some were lost in front of it.
    void passSuspect()
    {
        Suspect const suspect = suspects_.front();
        suspects_.pop_front();
        auto payload = reader_.readAligned(suspect.size);
        if (suspect.mayBeRepeated && last_.size() >= suspect.size) {
            auto const last = last_.makeSlice(last_.size() - suspect.size, suspect.size);
            if (std::equal(last->data(), last->data() + last->size(), payload->data()))
                return;
        }
        isAtLoss_ = true;
        if (!suspect.isDamaged)
            reader_.unget(std::move(payload));
    }

    DataIO::SliceReader reader_;
    ReplayedInput* const input_;
    std::deque<Suspect> suspects_;
    std::uint64_t arrived_ = 0;
    int continuity_counter_ = -1;
    DataIO::Chain last_; // the end of what was read
    bool isAtLoss_ = false;
};

/// Returns the name that `analyzerOf` has for a stream type of ISO/IEC 13818-1, or an empty one.
std::wstring kindOf(std::uint8_t streamType)
{
    switch (streamType) {
    case 0x01:
    case 0x02:
        return L"m2v";
    case 0x03:
    case 0x04:
        return L"mp2";
    case 0x0F:
        return L"aac";
    case 0x1B:
        return L"h264";
    default:
        return L"";
    }
}

bool isPicture(std::wstring const& kind) { return kind == L"m2v" || kind == L"h264"; }

/// Returns the number of the first program that has pictures of a known kind, or -1.
int programOf(MPEGTS::Demultiplexer::ElementaryStreams const& streams)
{
    for (auto const& [pid, stream] : streams)
        if (isPicture(kindOf(stream.streamType)))
            return stream.programNumber;
    return -1;
}

/// Puts the pictures first. Of several, only the first ones are kept. Without any, nothing is.
void keepOnePicture(OpenedStreams& opened)
{
    auto& streams = opened.streams;
    auto const sound = std::stable_partition(
        streams.begin(), streams.end(), [](ElementaryStream const& stream) { return isPicture(stream.kind); });
    if (sound == streams.begin())
        return streams.clear();
    if (sound > streams.begin() + 1)
        opened.leftOut.push_back("Only the first of several streams of pictures was wrapped.");
    streams.erase(streams.begin() + 1, sound);
}

// Program streams

constexpr int PRIVATE_STREAM_1 = 0xBD, FIRST_SOUND = 0xC0, FIRST_PICTURES = 0xE0, LAST_PICTURES = 0xEF;

/// Returns the stream_ids of the packets at the start of the input.
std::set<int> streamIdsIn(Opener const& open)
{
    constexpr int START_CODE_SIZE = 4, LENGTH_SIZE = 2, FIRST_WITH_LENGTH = 0xBB;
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
    return DataIO::SyncWordFinder(*input, startCode, 0xFFFFFFFF).find(SEARCH_LIMIT, passed) ? openPiece(input)
                                                                                            : nullptr;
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

} // namespace

OpenedStreams openProgramStream(Opener const& open, std::set<int> const& wanted)
{
    OpenedStreams opened;
    bool hasSound = false, hasPrivateStream = false;
    for (int const id : streamIdsIn(open)) {
        if (!wanted.empty() && !wanted.contains(id))
            continue;
        hasPrivateStream |= id == PRIVATE_STREAM_1;
        std::wstring const kind = id >= FIRST_SOUND && id <= LAST_PICTURES ? kindOf(id, open) : L"";
        if (kind.empty())
            continue;
        hasSound |= !isPicture(kind);
        opened.streams.push_back({kind,
            [=, isOpen = false]() mutable { return std::exchange(isOpen, true) ? nullptr : openPieceAt(id, open); }});
    }
    keepOnePicture(opened);
    if (hasPrivateStream && !hasSound)
        throw std::runtime_error("The sound of the program stream is AC-3 or PCM, which cannot be wrapped from there. "
                                 "ffmpeg makes MP2 of it that keeps its time: "
                                 "ffmpeg -i in.vob -map 0:v -map 0:a -c:v copy -c:a mp2 -f dvd out.vob");
    if (hasPrivateStream)
        opened.leftOut.push_back("The private stream, which may have AC-3, PCM or subtitles, was left out.");
    return opened;
}

OpenedStreams openTransportStream(SharedPtr<DataIO::SliceReader> const& input, std::set<int> const& wanted)
{
    constexpr std::uint64_t SMALL_PIECE = 4096, LARGE_PIECE = 65536;
    SharedPtr<ReplayedInput> const tables(new ReplayedInput(input, SMALL_PIECE));
    auto const announced = MPEGTS::Demultiplexer(tables, MAXIMUM_TO_SKIP).initialize(SEARCH_LIMIT);
    std::uint64_t const endOfTables = input->absoluteOffset();
    tables->goBack();

    OpenedStreams opened;
    SharedPtr<ReplayedInput> const replayed(new ReplayedInput(input, LARGE_PIECE));
    MPEGTS::Demultiplexer demultiplexer(replayed, MAXIMUM_TO_SKIP);
    std::string leftOut;
    for (auto const& [pid, stream] : announced) {
        std::wstring const kind = kindOf(stream.streamType);
        bool const isWanted = wanted.empty() ? stream.programNumber == programOf(announced) : wanted.contains(pid);
        if (!isWanted || kind.empty()) {
            leftOut.append(leftOut.empty() ? "" : ", ").append(std::to_string(pid));
            leftOut.append(" of type ").append(std::to_string(stream.streamType));
            continue;
        }
        SharedPtr<Payload> const payload(new Payload(demultiplexer, pid, isPicture(kind) ? replayed.get() : nullptr));
        opened.streams.push_back({kind, [payload] {
                                      SharedPtr<StreamPiece> piece;
                                      while (!piece && payload->goOn())
                                          piece = openPiece(payload);
                                      return piece;
                                  }});
    }
    keepOnePicture(opened);
    if (!leftOut.empty())
        opened.leftOut.push_back("The streams with these PIDs were left out: " + leftOut +
                                 (opened.streams.size() == 1 ? ". So there is no sound." : "."));
    opened.goOn = [=] {
        replayed->goBack();
        if (input->absoluteOffset() < endOfTables) // There were no pictures at all.
            input->skip(endOfTables - input->absoluteOffset());
    };
    return opened;
}

} // namespace Jobs
