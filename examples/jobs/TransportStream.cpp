#include "TransportStream.h"

#include "Slices.h"
#include "TransportPackets.h"

#include <Quorvel/Essence/MPEG/PESHeader.h>

#include <cstddef>
#include <cstring>
#include <deque>
#include <utility>

namespace Jobs {

using namespace Quorvel;
using Templates::SharedPtr;

namespace {

/// So many bytes wait for a stream that is late.
constexpr std::uint64_t MOST_WAITING = 20'000'000;
/// So many packets wait for the tables, or for a clock.
constexpr std::size_t MOST_HELD = 100'000;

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
        if (packet.isRepeated)
            return 0;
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
/// clock of the program goes back, or the tables announce other streams. Only the next clock tells that it did, so the
/// packets behind a clock are held until then.
class TransportStream {
public:
    TransportStream(Bytes const& source, std::set<int> const& wanted) : packets_(source), wanted_(wanted) {}
    TransportStream(TransportStream const&) = delete;
    TransportStream& operator=(TransportStream const&) = delete;

    std::optional<OpenedStreams> openNext()
    {
        while (queues_.empty() && readOn()) { // Nobody has read what has no pictures, or comes before the first tables.
        }
        if (!packets_.hasNext())
            return std::nullopt;
        clock_ = {};
        queues_.clear();
        waitingBytes_ = 0;
        hasEnded_ = false;
        return openStreams();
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
    using Kinds = std::map<int, std::wstring>; // of streams, by their PIDs

    /// Returns the streams to wrap, as the tables now have them.
    Kinds kindsToWrap() const
    {
        Kinds kinds;
        int program = program_;
        auto const streams = tables_.streams();
        for (auto const& [pid, stream] : streams)
            if (program < 0 && isPicture(kindOf(stream.type)))
                program = stream.program;
        for (auto const& [pid, stream] : streams)
            if (std::wstring const kind = kindOf(stream.type);
                !kind.empty() && (wanted_.empty() ? stream.program == program : wanted_.contains(pid)))
                kinds[pid] = kind;
        return kinds;
    }

    OpenedStreams openStreams()
    {
        program_ = picturesPID_ = -1;
        announced_ = tables_.streams();
        kinds_ = kindsToWrap();
        OpenedStreams opened;
        std::string leftOut;
        for (auto const& [pid, stream] : announced_) {
            if (kinds_->contains(pid)) {
                opened.streams.push_back({pid, kinds_->at(pid)});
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
            program_ = announced_.at(picturesPID_).program;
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
        auto packet = packets_.next();
        if (!packet) {
            endBefore(held_.size());
        } else if (tables_.read(*packet)) {
            if (tables_.areWhole() && kindsToWrap() != kinds_)
                endBefore(jointBefore(*packet));
        } else if (hasClock(*packet) && clock_.hasGoneBack(*packet->clock)) {
            held_.push_back(std::move(*packet));
            endBefore(0);
        } else {
            if (hasClock(*packet))
                release(jointBefore(*packet));
            if (held_.size() > MOST_HELD)
                release(held_.size());
            held_.push_back(std::move(*packet));
        }
        return !hasEnded_;
    }

    bool hasClock(TransportPacket const& packet) const
    {
        return packet.clock && packet.pid == tables_.clockPID(program_);
    }

    /// Returns the place in `held_` at which another recording begins if this packet has its first clock or table. That
    /// is where pictures were lost, or else behind the last packet of this recording.
    std::size_t jointBefore(TransportPacket const& packet) const
    {
        auto const isBehindLoss = [this](auto const& each) { return each.pid == picturesPID_ && each.isBehindLoss; };
        std::size_t joint = held_.size();
        while (joint > 0 && !announced_.contains(held_[joint - 1].pid))
            --joint;
        if (isBehindLoss(packet))
            return joint;
        for (std::size_t i = joint; i > 0 && !hasClock(held_[i - 1]); --i)
            if (isBehindLoss(held_[i - 1]))
                return i - 1;
        return joint;
    }

    void endBefore(std::size_t place)
    {
        release(place);
        packets_.putBack(held_);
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
    ProgramTables tables_;
    std::deque<TransportPacket> held_; // These may belong to the next recording, which then begins with the first.

    // The recording:
    std::map<int, ProgramTables::Stream> announced_;
    std::optional<Kinds> kinds_; // of the streams to wrap, once the tables have come
    int program_ = -1;
    int picturesPID_ = -1;
    RecordingClock clock_;
    std::map<int, PacketQueue> queues_;
    std::uint64_t waitingBytes_ = 0; // in the queues
    bool hasEnded_ = false;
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
