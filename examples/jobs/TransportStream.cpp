#include "TransportStream.h"

#include "Slices.h"
#include "TransportPackets.h"

#include <Quorvel/Essence/MPEG/PESHeader.h>

#include <cstddef>
#include <cstring>
#include <deque>
#include <iterator>
#include <utility>

namespace Jobs {

using namespace Quorvel;
using Templates::SharedPtr;

namespace {

/// So many bytes wait for a stream that is late.
constexpr std::uint64_t MOST_WAITING = 20'000'000;
/// So many packets are searched for the tables, and for a clock.
constexpr std::size_t LONGEST_SEARCH = 100'000;

/// Returns the name that `analyzerOf` has for a stream type of ISO/IEC 13818-1, or an empty one.
std::wstring kindOf(int streamType)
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

struct PESPacket {
    DataIO::Chain bytes = {};
    bool isBehindLoss = false;
};

/// The PES packets of a stream that wait to be read. One starts only where the transport stream says so, since sound
/// may have bytes that look like a start.
struct PacketQueue {
    std::deque<PESPacket> packets = {}; // The last one may still grow.
    bool isBroken = false;

    /// Returns how many bytes were added.
    std::uint64_t add(TransportPacket& packet)
    {
        isBroken |= packet.isBehindLoss;
        if (packet.startsUnit)
            packets.push_back({.isBehindLoss = std::exchange(isBroken, false)});
        if (packets.empty() || isBroken)
            return 0; // This is the rest of a packet whose start was lost.
        std::uint64_t const size = packet.payload->size();
        packets.back().bytes.push_back(std::move(packet.payload));
        return size;
    }
};

/// Splits a transport stream into its recordings, and these into their streams. Another recording begins where the
/// clock of the program goes back, or the tables announce other streams.
///
/// It does not stand on the library's demultiplexer, since the clock and the tables only tell later to which recording
/// a packet belongs.
class TransportStream {
public:
    TransportStream(Bytes const& source, std::set<int> const& wanted) : packets_(source), wanted_(wanted) {}
    TransportStream(TransportStream const&) = delete;
    TransportStream& operator=(TransportStream const&) = delete;

    std::optional<OpenedStreams> openNext()
    {
        while (queues_.empty() && readOn()) { // Nobody has read a recording without pictures.
        }
        startRecording();
        if (ahead_.empty())
            return std::nullopt;
        OpenedStreams opened = openStreams();
        held_.push_back(*nextPacket()); // This one belongs to the recording, whatever the next ones tell.
        release(1);
        return opened;
    }

    /// Returns the next packet of a stream without taking it, or null when there is none, or none for long.
    PESPacket const* next(PacketQueue const& queue)
    {
        while (queue.packets.size() < 2 && readOn()) {
        }
        bool const isWhole = queue.packets.size() > 1 || hasEnded_;
        return isWhole && !queue.packets.empty() ? &queue.packets.front() : nullptr;
    }

    PESPacket take(PacketQueue& queue)
    {
        PESPacket packet = std::move(queue.packets.front());
        queue.packets.pop_front();
        waitingBytes_ -= packet.bytes.size();
        return packet;
    }

private:
    void startRecording()
    {
        ahead_.insert(ahead_.begin(), std::move_iterator(held_.begin()), std::move_iterator(held_.end()));
        held_.clear();
        joint_ = endOfStreams_ = 0;
        loss_.reset();
        clock_ = {};
        queues_.clear();
        waitingBytes_ = 0;
        hasEnded_ = false;
        findTables();
        program_ = picturesPID_ = -1;
        kinds_ = kindsToWrap();
    }

    /// Reads ahead until the tables of all programs have come. A recording without any has those of the one before.
    void findTables()
    {
        ProgramTables tables;
        for (std::size_t i = 0; !tables.areWhole() && i < LONGEST_SEARCH; ++i) {
            if (i == ahead_.size()) {
                auto packet = packets_.next();
                if (!packet)
                    break;
                ahead_.push_back(std::move(*packet));
            }
            tables.read(ahead_[i]);
        }
        if (!tables.streams().empty())
            tables_ = std::move(tables);
        tables_.startAnew();
    }

    /// Returns the kinds of the streams to wrap by their PIDs, as the tables now have them.
    std::map<int, std::wstring> kindsToWrap() const
    {
        auto const announced = tables_.streams();
        int program = tables_.hasProgram(program_) ? program_ : -1;
        for (auto const& [pid, stream] : announced)
            if (program < 0 && isPicture(kindOf(stream.type)))
                program = stream.program;
        std::map<int, std::wstring> kinds;
        for (auto const& [pid, stream] : announced)
            if (std::wstring const kind = kindOf(stream.type);
                !kind.empty() && (wanted_.empty() ? stream.program == program : wanted_.contains(pid)))
                kinds[pid] = kind;
        return kinds;
    }

    OpenedStreams openStreams()
    {
        OpenedStreams opened;
        std::string leftOut;
        for (auto const& [pid, stream] : tables_.streams()) {
            if (kinds_.contains(pid)) {
                opened.streams.push_back({pid, kinds_[pid]});
                continue;
            }
            leftOut.append(leftOut.empty() ? "" : ", ").append(std::to_string(pid));
            leftOut.append(" of type ").append(std::to_string(stream.type));
        }
        keepOnePicture(opened);
        for (ElementaryStream& stream : opened.streams)
            stream.nextPiece = [this, &queue = queues_[stream.id]] { return nextPiece(queue); };
        if (!opened.streams.empty()) {
            picturesPID_ = opened.streams[0].id;
            program_ = tables_.streams().at(picturesPID_).program;
        }
        if (!leftOut.empty())
            opened.leftOut.push_back("The streams with these PIDs were left out: " + leftOut +
                                     (opened.streams.size() == 1 ? ". So there is no sound." : "."));
        return opened;
    }

    SharedPtr<StreamPiece> nextPiece(PacketQueue& queue);

    /// Reads another packet. Returns false at the end of the recording, and while much waits for a stream that is late.
    bool readOn()
    {
        if (hasEnded_ || waitingBytes_ > MOST_WAITING)
            return false;
        auto packet = nextPacket();
        if (!packet) {
            endBefore(held_.size());
            return false;
        }
        if (packet->pid == picturesPID_ && packet->isBehindLoss)
            loss_ = endOfStreams_;
        std::size_t const end = endOfStreams_;
        bool const hasOtherStreams = tables_.read(*packet) && kindsToWrap() != kinds_;
        bool const hasClock = packet->clock && packet->pid == tables_.clockPID(program_);
        TimeStamp const time = packet->clock.value_or(0);
        held_.push_back(std::move(*packet));
        if (queues_.contains(held_.back().pid))
            endOfStreams_ = held_.size();
        if (hasOtherStreams)
            endBefore(end);
        else if (hasClock && clock_.hasGoneBack(time))
            endBefore(joint_);
        else if (hasClock || held_.size() > LONGEST_SEARCH)
            goOnBehind(loss_.value_or(end));
        return !hasEnded_;
    }

    std::optional<TransportPacket> nextPacket()
    {
        if (ahead_.empty())
            return packets_.next();
        std::optional<TransportPacket> packet = std::move(ahead_.front());
        ahead_.pop_front();
        return packet;
    }

    /// Releases what lies in front of the clock that was read before, since that belongs to this recording.
    void goOnBehind(std::size_t joint)
    {
        release(joint_);
        endOfStreams_ -= joint_;
        joint_ = joint - joint_;
        loss_.reset();
    }

    void endBefore(std::size_t place)
    {
        release(place);
        hasEnded_ = true;
    }

    /// Gives the first packets that are held to their streams.
    void release(std::size_t count)
    {
        for (; count > 0; --count) {
            TransportPacket& packet = held_.front();
            if (auto const queue = queues_.find(packet.pid); queue != queues_.end() && packet.payload)
                waitingBytes_ += queue->second.add(packet);
            held_.pop_front();
        }
    }

    TransportPackets packets_;
    std::set<int> const wanted_;
    std::deque<TransportPacket> ahead_; // These were read to find the tables.

    ProgramTables tables_;
    std::map<int, std::wstring> kinds_; // of the streams to wrap when the recording began
    int program_ = -1;
    int picturesPID_ = -1;
    std::map<int, PacketQueue> queues_;
    std::uint64_t waitingBytes_ = 0; // in the queues
    bool hasEnded_ = true;

    RecordingClock clock_;
    std::deque<TransportPacket> held_; // These may belong to the next recording. The other members are places in here:
    std::size_t joint_ = 0;            // where that begins if the clock that was read last belongs to it
    std::size_t endOfStreams_ = 0;     // behind the last packet of a stream that is wrapped
    std::optional<std::size_t> loss_;  // where pictures were lost since the clock was read
};

/// Reads one PES packet after the other, up to a loss.
class TransportPiece : public StreamPiece {
public:
    TransportPiece(TransportStream& stream, PacketQueue& queue) : stream_(stream), queue_(queue) {}

private:
    void makePiece() override
    {
        PESPacket const* const next = stream_.next(queue_);
        if (!next || (next->isBehindLoss && !isNew_))
            return close();
        isNew_ = false;
        try {
            readPacket(stream_.take(queue_).bytes);
        } catch (Exceptions::InvalidFormat const&) { // The header is damaged,
            close();
        } catch (Exceptions::NotEnoughData const&) { // or has been cut.
            close();
        }
    }

    void readPacket(DataIO::Chain const& pieces)
    {
        constexpr std::uint64_t NO_TIME = UINT64_MAX;
        DataIO::Chain bytes; // One copy costs less than to pass on hundreds of small slices.
        bytes.push_back(pieces.makeSlice(0, pieces.size()));
        DataIO::SliceReader reader(streamOf(std::move(bytes)));
        Essence::MPEG::header_PACKET packet;
        std::memcpy(&packet, reader.readAligned(sizeof packet)->data(), sizeof packet);
        std::uint64_t time = NO_TIME;
        std::uint32_t const headerSize = readHeader(reader, &packet, time);
        if (time != NO_TIME)
            stamp(time);
        write(reader.nextSlice(packet.packetLength() == 0 ? UINT64_MAX : packet.packetLength() - headerSize));
    }

    TransportStream& stream_;
    PacketQueue& queue_;
    bool isNew_ = true;
};

SharedPtr<StreamPiece> TransportStream::nextPiece(PacketQueue& queue)
{
    return SharedPtr<StreamPiece>(next(queue) ? new TransportPiece(*this, queue) : nullptr);
}

} // namespace

Recordings recordingsOfTransportStream(Bytes const& source, std::set<int> const& wanted)
{
    SharedPtr<TransportStream> const stream(new TransportStream(source, wanted));
    return [=] { return stream->openNext(); };
}

} // namespace Jobs
