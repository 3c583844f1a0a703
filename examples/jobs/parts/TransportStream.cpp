#include "TransportStream.h"

#include "Slices.h"
#include "TransportPackets.h"

#include <Quorvel/Essence/MPEG/PESHeader.h>

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <deque>
#include <functional>
#include <numeric>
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

/// An elementary stream up to the next loss, which grows while the transport stream is read.
class TransportPiece : public StreamPiece {
public:
    /// `readOn` returns false when there is no more, or none for long.
    explicit TransportPiece(std::function<bool()> const& readOn) : readOn_(readOn) {}

    /// Adds the payload of a PES packet.
    void add(DataIO::Chain const& packet)
    {
        constexpr std::uint64_t NO_TIME = UINT64_MAX;
        DataIO::Chain bytes; // One copy costs less than to pass on hundreds of small slices.
        bytes.push_back(packet.makeSlice(0, packet.size()));
        DataIO::SliceReader reader(streamOf(std::move(bytes)));
        Essence::MPEG::header_PACKET start;
        std::memcpy(&start, reader.readAligned(sizeof start)->data(), sizeof start);
        std::uint64_t time = NO_TIME;
        std::uint32_t const headerSize = readHeader(reader, &start, time);
        if (time != NO_TIME)
            stamp(time);
        write(reader.nextSlice(start.packetLength() == 0 ? UINT64_MAX : start.packetLength() - headerSize));
    }

private:
    void makePiece() override
    {
        if (!readOn_())
            close();
    }

    std::function<bool()> const readOn_;
};

/// Makes an elementary stream of its transport packets. A PES packet starts only where these say so, since sound may
/// have bytes that look like a start.
class PacketJoiner {
public:
    explicit PacketJoiner(std::function<bool()> const& readOn) : readOn_(readOn) {}

    void add(TransportPacket& packet)
    {
        if (packet.isRepeated)
            return;
        if (packet.startsUnit || packet.isBehindLoss)
            endPacket();
        if (packet.isBehindLoss && !pieces_.empty())
            pieces_.back()->close();
        if (packet.startsUnit || !begun_.empty())
            begun_.push_back(std::move(packet.payload));
    }

    void endPacket()
    {
        if (begun_.empty())
            return;
        if (pieces_.empty() || pieces_.back()->closed())
            pieces_.emplace_back(new TransportPiece(readOn_));
        try {
            pieces_.back()->add(begun_);
        } catch (Exceptions::BaseException const&) { // The header is damaged or has been cut.
            pieces_.back()->close();
        }
        begun_.clear();
    }

    /// Returns the next piece when the one before it has been read, or null when there is none, or none for long.
    SharedPtr<StreamPiece> nextPiece()
    {
        do
            std::erase_if(pieces_, [](auto const& piece) { return piece->endOfStream(); });
        while (pieces_.empty() && readOn_());
        return pieces_.empty() ? SharedPtr<StreamPiece>() : pieces_.front();
    }

    /// Returns how many bytes have not been read.
    std::uint64_t size() const
    {
        return std::accumulate(pieces_.begin(), pieces_.end(), begun_.size(),
            [](std::uint64_t size, auto const& piece) { return size + piece->accessible(); });
    }

private:
    std::function<bool()> const readOn_;
    DataIO::Chain begun_; // This PES packet is not whole yet.
    std::deque<SharedPtr<TransportPiece>> pieces_;
};

/// Splits a transport stream into its recordings, and these into their streams. Another recording begins where the
/// clock of the program goes back, or the tables announce other pictures or another coding of a stream. Where they
/// announce other sound, it does only if the clock jumps or pictures are missing as well. The next clock tells that, so
/// the packets behind a clock are held until then. In a stream without a clock, the next pictures tell it.
class TransportStream {
public:
    TransportStream(Bytes const& source, std::set<int> const& wanted) : packets_(source), wanted_(wanted) {}
    TransportStream(TransportStream const&) = delete;
    TransportStream& operator=(TransportStream const&) = delete;

    OpenedStreams const* openNext()
    {
        // Nobody has read what has no pictures, or comes before the first tables.
        while (joiners_.empty() && readOn()) {
        }
        if (!packets_.hasNext())
            return nullptr;
        clock_ = {};
        isClockHeld_ = false;
        newTables_.reset();
        joiners_.clear();
        hasEnded_ = false;
        program_ = picturesPID_ = -1;
        announced_.clear();
        opened_ = {};
        openStreams();
        return &opened_;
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

    /// Opens the streams that the tables now have, as far as they are not open yet.
    void openStreams()
    {
        kinds_ = kindsToWrap();
        auto const streams = tables_.streams();
        announced_.insert(streams.begin(), streams.end());
        std::string leftOut;
        for (auto const& [pid, stream] : streams) {
            if (!kinds_->contains(pid))
                leftOut +=
                    (leftOut.empty() ? "" : ", ") + std::to_string(pid) + " of type " + std::to_string(stream.type);
            else if (!joiners_.contains(pid))
                opened_.streams.push_back({pid, kinds_->at(pid)});
        }
        keepOnePicture(opened_);
        for (ElementaryStream& stream : opened_.streams) {
            auto const readOnFor = [this, pid = stream.id] { return kinds_->contains(pid) && readOn(); };
            PacketJoiner& joiner = joiners_.try_emplace(stream.id, readOnFor).first->second;
            stream.nextPiece = [&joiner] { return joiner.nextPiece(); };
        }
        if (!opened_.streams.empty()) {
            picturesPID_ = opened_.streams[0].id;
            program_ = announced_.at(picturesPID_).program;
        }
        announced_.try_emplace(tables_.clockPID(program_)); // The packets of the clock belong to the recording as well.
        if (!leftOut.empty())
            opened_.leftOut.push_back("The streams with these PIDs were left out: " + leftOut +
                                      (opened_.streams.size() == 1 ? ". So there is no sound." : "."));
    }

    /// Tells whether the tables still have the pictures in their program, and no stream in another coding.
    bool canGoOn() const
    {
        auto const streams = tables_.streams();
        auto const isCodedAsBefore = [&](ElementaryStream const& stream) {
            auto const found = streams.find(stream.id);
            return found == streams.end() || kindOf(found->second.type) == stream.kind;
        };
        auto const pictures = streams.find(picturesPID_);
        return pictures != streams.end() && pictures->second.program == program_ &&
               std::all_of(opened_.streams.begin(), opened_.streams.end(), isCodedAsBefore);
    }

    /// Goes on with the sound that the tables now have.
    void changeSound()
    {
        release(*newTables_);
        newTables_.reset();
        openStreams();
        opened_.hasChanged = true;
        for (auto& [pid, joiner] : joiners_)
            if (!kinds_->contains(pid))
                joiner.endPacket();
    }

    /// Remembers where new tables have come, and ends the recording if they already show that another has begun.
    void followNewTables(TransportPacket const& packet)
    {
        if (!newTables_)
            newTables_ = jointBefore(packet);
        else // They have come again before the next clock, and may name a PID that has none.
            isClockHeld_ = std::any_of(held_.begin(), held_.end(), [this](auto const& each) { return hasClock(each); });
        if (!canGoOn() || isLossBehindTables(packet))
            endBefore(*newTables_);
    }

    /// Reads another packet. Returns false at the end of the recording, and while much waits for a stream that is late.
    bool readOn()
    {
        std::uint64_t waitingBytes = 0;
        for (auto const& [pid, joiner] : joiners_)
            waitingBytes += joiner.size();
        if (hasEnded_ || waitingBytes > MOST_WAITING)
            return false;
        auto packet = packets_.next();
        if (!packet) {
            endBefore(held_.size());
        } else if (tables_.read(*packet)) {
            if (tables_.areWhole() && kindsToWrap() != kinds_)
                followNewTables(*packet);
        } else if (hasClock(*packet) && clock_.hasGoneBack(*packet->clock)) {
            held_.push_back(std::move(*packet));
            endBefore(0);
        } else if (newTables_ && tellsOfJoint(*packet) && (clock_.hasJumped() || isLossBehindTables(*packet))) {
            held_.push_back(std::move(*packet));
            endBefore(*newTables_);
        } else {
            if (tellsOfJoint(*packet) || held_.size() > MOST_HELD) {
                if (newTables_)
                    changeSound();
                release(hasClock(*packet) ? jointBefore(*packet) : held_.size());
                isClockHeld_ = hasClock(*packet);
            }
            held_.push_back(std::move(*packet));
        }
        return !hasEnded_;
    }

    bool hasClock(TransportPacket const& packet) const
    {
        return packet.clock && packet.pid == tables_.clockPID(program_);
    }

    /// Tells whether the packet has the next clock or, while none is held, the next pictures.
    bool tellsOfJoint(TransportPacket const& packet) const
    {
        return hasClock(packet) || (!isClockHeld_ && packet.pid == picturesPID_);
    }

    bool isBehindLoss(TransportPacket const& packet) const { return packet.pid == picturesPID_ && packet.isBehindLoss; }

    /// Tells whether pictures are missing between the new tables and this packet.
    bool isLossBehindTables(TransportPacket const& packet) const
    {
        return isBehindLoss(packet) || std::any_of(held_.begin() + *newTables_, held_.end(),
                                           [this](TransportPacket const& each) { return isBehindLoss(each); });
    }

    /// Returns the place in `held_` at which another recording begins if this packet has its first clock or table. That
    /// is where pictures were lost, or else behind the last packet of this recording.
    std::size_t jointBefore(TransportPacket const& packet) const
    {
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
        for (auto& [pid, joiner] : joiners_)
            joiner.endPacket();
        packets_.putBack(held_);
        hasEnded_ = true;
    }

    /// Gives the first packets that are held to their streams.
    void release(std::size_t count)
    {
        for (; count > 0; --count) {
            TransportPacket& packet = held_.front();
            if (auto const joiner = joiners_.find(packet.pid);
                joiner != joiners_.end() && packet.payload && kinds_->contains(packet.pid))
                joiner->second.add(packet);
            held_.pop_front();
        }
    }

    TransportPackets packets_;
    std::set<int> const wanted_;
    ProgramTables tables_;
    std::deque<TransportPacket> held_; // These may belong to the next recording, which then begins with the first.

    // The recording:
    OpenedStreams opened_;
    std::map<int, ProgramTables::Stream> announced_;
    std::optional<Kinds> kinds_; // of the streams to wrap, once the tables have come
    int program_ = -1;
    int picturesPID_ = -1;
    RecordingClock clock_;
    bool isClockHeld_ = false;             // Then the next clock tells of a joint, not the next pictures.
    std::optional<std::size_t> newTables_; // This is the place in `held_` at which others have come.
    std::map<int, PacketJoiner> joiners_;  // by PID
    bool hasEnded_ = false;
};

} // namespace

Recordings recordingsOfTransportStream(Bytes const& source, std::set<int> const& wanted)
{
    SharedPtr<TransportStream> const stream(new TransportStream(source, wanted));
    return [=] { return stream->openNext(); };
}

} // namespace Jobs
