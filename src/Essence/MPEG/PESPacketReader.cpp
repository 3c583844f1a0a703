#include "PESPacketReader.h"

#include <Quorvel/DataIO/GuardInput.h>
#include <Quorvel/DataIO/NewSlice.h>
#include <Quorvel/Essence/MPEG/PESPacket.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Utils/Hexadecimal.h>

#include <algorithm>
#include <utility>

namespace Quorvel::Essence::MPEG {

namespace {

constexpr std::uint64_t MAX_UNBOUNDED_SIZE = 0x10'0000'0000;
constexpr char const* NO_START_CODE = "Invalid PES stream. Could not find PES startcode.";

std::unique_ptr<DataIO::Slice> zeros(std::uint64_t size)
{
    auto slice = DataIO::newSlice(size);
    std::fill_n(slice->data(), size, std::uint8_t{0});
    return slice;
}

/// Gives a payload of private stream 1 that has lost bytes its stated size again. Sound in it, as that of SMPTE 302M,
/// has no sync words, so the packets behind keep their time only then.
void makeUpForLostBytes(DataIO::Chain& payload, std::uint64_t size)
{
    // The payload of SMPTE 302M is one audio packet, whose header begins with audio_packet_size. Samples behind the gap
    // are out of step and would be loud noise, and nothing tells where it is, so all of them become silence.
    constexpr std::uint64_t AUDIO_HEADER_SIZE = 4;
    if (payload.size() > AUDIO_HEADER_SIZE) {
        auto const header = payload.makeSlice(0, AUDIO_HEADER_SIZE);
        DataIO::Chain samples;
        if (AUDIO_HEADER_SIZE + ByteCoders::loadBigEndian<std::uint16_t>(header->data()) == size)
            payload.chopEnd(payload.size() - AUDIO_HEADER_SIZE, samples);
    }
    payload.push_back(zeros(size - payload.size()));
}

} // namespace

PESPacketReader::PESPacketReader(
    Templates::SharedPtr<DataIO::SliceSource> input, std::uint64_t maximumToSkip, bool keepSkippedBytes)
    : reader_(std::move(input)),
      scanner_(reader_),
      maximumToSkip_(maximumToSkip),
      keepSkippedBytes_(keepSkippedBytes)
{
}

void PESPacketReader::start()
{
    if (!streamId_)
        DataIO::guardInput(inputFailed_, [this] { loadFirstPacket(); });
}

void PESPacketReader::loadFirstPacket()
{
    if (startFailure_)
        std::rethrow_exception(startFailure_);
    try {
        streamId_ = findFirstStream();
    } catch (Exceptions::InvalidFormat const&) {
        startFailure_ = std::current_exception();
        throw;
    }
    loadPacket();
}

std::uint8_t PESPacketReader::findFirstStream()
{
    for (std::uint64_t passedBefore = 0;;) {
        DataIO::Chain passed;
        auto const code = findStartCode(passed);
        QUORVEL_ENFORCE(InvalidFormat, code || reader_.hasData(), "!reader_.endOfStream ()", NO_START_CODE);
        bool const isPacket = code >= PROGRAM_STREAM_MAP;
        if (!isPacket)
            reader_.read(code ? START_CODE_SIZE : 1, passed);
        if (passedBefore > maximumToSkip_)
            QUORVEL_THROW(InvalidFormat, L"Skipped too many bytes to search for the PES header. PES position: 0x" +
                                             Utils::hexadecimal(reader_.absoluteOffset()) +
                                             L" - Configured maximum to skip " + std::to_wstring(maximumToSkip_));
        if (isPacket)
            return *code;
        passedBefore += passed.size();
    }
}

/// Asks the input for a start code before it searches, since a search asks for much more at once, and the next packet
/// would have to wait until all of that has come.
std::optional<std::uint8_t> PESPacketReader::findStartCode(DataIO::Chain& passed)
{
    reader_.hasData(START_CODE_SIZE);
    return scanner_.find(maximumToSkip_, passed);
}

PESPacketReader::Outcome PESPacketReader::loadPayload()
{
    return DataIO::guardInput(inputFailed_, [this] {
        while (payload_.empty()) {
            if (!findPacket())
                return reader_.hasData() ? Outcome::SEARCH_FAILED : Outcome::END_OF_INPUT;
            loadPacket();
        }
        return Outcome::PAYLOAD;
    });
}

/// Moves to the next packet of the stream, and tells whether the search found one.
bool PESPacketReader::findPacket()
{
    for (;;) {
        if (!keepSkippedBytes_)
            skipped_.clear();
        auto const code = findStartCode(skipped_);
        if (code == streamId_)
            return true;
        if (!code) {
            reader_.read(1, skipped_); // The search has seen that no start code begins here.
            return false;
        }
        passOver(*code);
    }
}

/// Passes over a start code, or over the whole packet that it begins: payload may hold what looks like a start code.
void PESPacketReader::passOver(std::uint8_t startCode)
{
    std::uint64_t size = START_CODE_SIZE;
    if (startCode >= SYSTEM_HEADER_START_CODE && reader_.hasData(sizeof(header_PACKET))) {
        auto prefix = reader_.readAligned(sizeof(header_PACKET));
        size = sizeof(header_PACKET) + ByteCoders::loadBigEndian<std::uint16_t>(prefix->data() + START_CODE_SIZE);
        reader_.unget(std::move(prefix));
    }
    readPacketBytes(reader_, size, *streamId_, skipped_);
}

void PESPacketReader::loadPacket()
{
    DataIO::Chain skipped = std::move(skipped_);
    PacketHead const head = readPacketHead(reader_);
    pts_ = head.pts;
    if (!head.payloadSize)
        return loadUnboundedPayload();
    readPacketBytes(reader_, *head.payloadSize, *streamId_, payload_);
    if (streamId_ == PRIVATE_STREAM_1 && payload_.size() < *head.payloadSize && reader_.hasData())
        makeUpForLostBytes(payload_, *head.payloadSize);
    if (keepSkippedBytes_)
        payload_.push_front(skipped);
}

/// Takes all bytes up to the next packet of the same stream.
void PESPacketReader::loadUnboundedPayload()
{
    bool const found = readUpToStartCode(reader_, *streamId_, MAX_UNBOUNDED_SIZE, payload_);
    QUORVEL_ENFORCE(
        InvalidFormat, found || !reader_.hasData(START_CODE_SIZE), "endcode.data_size () < 4", NO_START_CODE);
}

} // namespace Quorvel::Essence::MPEG
