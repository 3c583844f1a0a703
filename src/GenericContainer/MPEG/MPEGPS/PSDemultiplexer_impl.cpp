#include "PSDemultiplexer_impl.h"

#include <Quorvel/DataIO/GuardInput.h>
#include <Quorvel/DataIO/MemoryBitReader.h>
#include <Quorvel/Essence/MPEG/PESPacket.h>
#include <Quorvel/GenericContainer/MPEG/MPEGPS/PSListener.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Utils/BitField.h>

#include <mutex>
#include <utility>

namespace Quorvel::GenericContainer::MPEG::MPEGPS {

using namespace Essence::MPEG;
using Utils::readBits;

namespace {

constexpr std::uint64_t SCAN_LIMIT = 10 * 1024 * 1024;
constexpr std::uint64_t SCAN_MARGIN = 65'536; // A scan reads this much beyond the buffers of all streams.

constexpr std::uint64_t HEADER_START_SIZE = 12; // The listener sees as much of a pack header and a system header.
constexpr std::uint64_t MPEG1_PACK_HEADER_SIZE = 12;
constexpr std::uint64_t MPEG2_PACK_HEADER_SIZE = 14;
constexpr unsigned int MPEG2_PACK_PREFIX = 0b01;
constexpr unsigned int SYSTEM_HEADER_FIXED_SIZE = 6; // This is a part of header_length.
constexpr unsigned int STREAM_ENTRY_SIZE = 3;

// A system header may list these in place of single streams.
constexpr std::uint8_t ALL_AUDIO_STREAMS = 0xB8;
constexpr std::uint8_t ALL_VIDEO_STREAMS = 0xB9;

bool isSystemStartCode(std::uint8_t code) { return code >= PROGRAM_END_CODE; }

DataIO::MemoryBitReader bitsOf(DataIO::Slice const& slice)
{
    return DataIO::MemoryBitReader({slice.data(), slice.size()});
}

} // namespace

PSDemultiplexer_impl::PSDemultiplexer_impl(Templates::SharedPtr<DataIO::SliceSource> input, std::uint64_t maximumToSkip)
    : StreamDemultiplexer(std::move(input), maximumToSkip),
      scanner_(reader())
{
}

void PSDemultiplexer_impl::listener(PSListener* listener)
{
    std::lock_guard const lock(mutex());
    listener_ = listener;
}

// Packs and packets

std::optional<std::uint64_t> PSDemultiplexer_impl::readPacket(unsigned int item)
{
    if (isScanExhausted())
        return std::nullopt;
    if (auto const code = findStartCode(maximumToSkip()))
        return readFromStartCode(*code, item);
    if (reader().hasData(START_CODE_SIZE))
        QUORVEL_THROW(NotFound, "Maximum bytes skipped before finding next sync word.");
    skipRestOfInput();
    if (listener_)
        listener_->endOfStreamReached();
    return std::nullopt;
}

std::optional<std::uint8_t> PSDemultiplexer_impl::findStartCode(std::uint64_t limit)
{
    // Behind a cut the search may begin within a packet of video, whose start codes have no length behind them.
    DataIO::Chain passed;
    return scanner_.find(isSystemStartCode, limit, passed);
}

/// Reads what begins at the start code, and returns how many bytes of it count for the item.
std::uint64_t PSDemultiplexer_impl::readFromStartCode(std::uint8_t startCode, unsigned int item)
{
    switch (startCode) {
    case PROGRAM_END_CODE:
        reader().skip(START_CODE_SIZE);
        return 0;
    case PACK_START_CODE:
        readPackHeader();
        return 0;
    case SYSTEM_HEADER_START_CODE:
        readSystemHeader();
        return 0;
    default:
        return readPESPacket(item);
    }
}

/// Each search ends at the next start code, which a pack header holds only if it has lost bytes.
void PSDemultiplexer_impl::readPackHeader()
{
    auto start = reader().readAligned(HEADER_START_SIZE);
    auto bits = bitsOf(*start);
    bits.skipBits(32); // pack_start_code
    bool const isMPEG2 = readBits(bits, 2) == MPEG2_PACK_PREFIX;
    if (listener_ && isMPEG2)
        listener_->mpeg2PackHeaderRead(start->data());
    else if (listener_)
        listener_->mpeg1PackHeaderRead(start->data());
    reader().unget(std::move(start));

    DataIO::Chain header;
    reader().read(START_CODE_SIZE, header);
    scanner_.find((isMPEG2 ? MPEG2_PACK_HEADER_SIZE : MPEG1_PACK_HEADER_SIZE) - START_CODE_SIZE, header);
    if (header.size() < MPEG2_PACK_HEADER_SIZE)
        return;
    auto const last = header.makeSlice(MPEG2_PACK_HEADER_SIZE - 1, 1);
    bits = bitsOf(*last);
    bits.skipBits(5);                         // reserved
    scanner_.find(readBits(bits, 3), header); // pack_stuffing_length
}

PSDemultiplexer_impl::SystemHeader PSDemultiplexer_impl::readSystemHeader()
{
    auto const start = reader().readAligned(HEADER_START_SIZE);
    auto bits = bitsOf(*start);
    bits.skipBits(32); // system_header_start_code
    unsigned int const header_length = readBits(bits, 16);
    if (header_length < SYSTEM_HEADER_FIXED_SIZE)
        QUORVEL_THROW(InvalidFormat, L"Invalid system header length: " + std::to_wstring(header_length));
    bits.skipBits(1 + 22 + 1); // marker_bit, rate_bound, marker_bit
    unsigned int const audio_bound = readBits(bits, 6);
    bits.skipBits(4 + 1); // fixed_flag, CSPS_flag, system_audio_lock_flag, system_video_lock_flag, marker_bit
    unsigned int const video_bound = readBits(bits, 5);
    if (listener_)
        listener_->systemHeaderRead(start->data());

    SystemHeader header;
    header.announcesStreams = audio_bound != 0 || video_bound != 0;
    auto const entries = reader().readAligned(header_length - SYSTEM_HEADER_FIXED_SIZE);
    for (bits = bitsOf(*entries); bits.bitsLeft() >= 8 * STREAM_ENTRY_SIZE;) {
        header.streamIds.insert(readBits<std::uint8_t>(bits, 8)); // stream_id
        bits.skipBits(2);
        unsigned int const scale = Utils::readFlag(bits) ? 1024 : 128; // P-STD_buffer_bound_scale
        header.bufferBoundTotal += scale * readBits(bits, 13);         // P-STD_buffer_size_bound
    }
    return header;
}

std::uint64_t PSDemultiplexer_impl::readPESPacket(unsigned int item)
{
    PacketHead const head = readPacketHead(reader());
    if (!head.payloadSize && head.headerSize != 0)
        QUORVEL_THROW(InvalidFormat, "Invalid program stream. A packet with a PES header has the length 0.");
    DataIO::Chain payload;
    readPacketBytes(reader(), head.payloadSize.value_or(0), PACK_START_CODE, payload);
    std::uint64_t const size = payload.size();

    if (ItemOutput* const output = findOutput(head.streamId)) {
        output->push_data(payload);
        return head.streamId == item ? size : 0;
    }
    bool const isPrivate = head.streamId == PRIVATE_STREAM_1 || head.streamId == PRIVATE_STREAM_2;
    if (isPrivate && listener_ && listener_->privateStreamPacketRead(item, head.streamId, payload, streamIds_))
        return size;
    if (scanStart_)
        cache_[head.streamId].push_back(payload);
    else
        cache_.erase(head.streamId); // What was read ahead is of no use behind a gap.
    return 0;
}

// Finding the streams

std::set<std::uint8_t> PSDemultiplexer_impl::findStreamIds(std::uint64_t limit)
{
    std::lock_guard const lock(mutex());
    try {
        DataIO::guardInput(inputFailed(), [&] {
            auto const header = readUpToSystemHeader(limit);
            addCachedStreamIds();
            if (header)
                scanBehind(*header);
        });
    } catch (...) {
        scanStart_.reset();
        throw;
    }
    scanStart_.reset();
    return streamIds_;
}

/// Caches the packets in front of the first system header, and reads that. A stream need not have one.
std::optional<PSDemultiplexer_impl::SystemHeader> PSDemultiplexer_impl::readUpToSystemHeader(std::uint64_t limit)
{
    startScanning();
    try {
        while (!isScanExhausted()) {
            auto const code = findStartCode(limit);
            if (!code)
                break;
            if (code == SYSTEM_HEADER_START_CODE)
                return readSystemHeader();
            readFromStartCode(*code, PROGRAM_STREAM_DIRECTORY);
        }
    } catch (Exceptions::NotEnoughData const&) {
        if (cache_.empty())
            throw;
        skipRestOfInput(); // The stream was cut behind packets that are worth having.
    }
    return std::nullopt;
}

/// Takes the streams of the system header, and reads ahead for those that it does not name one by one.
void PSDemultiplexer_impl::scanBehind(SystemHeader const& header)
{
    auto const& listed = header.streamIds;
    streamIds_.insert(listed.begin(), listed.end());
    if (listener_)
        listener_->scanStarted();
    if (listed.contains(ALL_AUDIO_STREAMS) || listed.contains(ALL_VIDEO_STREAMS) ||
        (listed.empty() && header.announcesStreams)) {
        // Streams rarely have a directory, so this reads up to the limit unless the listener takes packets.
        scan(PROGRAM_STREAM_DIRECTORY, header.bufferBoundTotal + SCAN_MARGIN);
        addCachedStreamIds();
    }
    for (std::uint8_t const streamId : {PRIVATE_STREAM_2, PRIVATE_STREAM_1}) {
        if (listener_ && streamIds_.contains(streamId))
            scan(streamId, 0);
    }
    if (listener_)
        listener_->scanFinished();
}

void PSDemultiplexer_impl::scan(unsigned int item, std::uint64_t size)
{
    startScanning();
    readPackets(item, static_cast<long long>(size));
}

void PSDemultiplexer_impl::startScanning() { scanStart_ = reader().absoluteOffset(); }

bool PSDemultiplexer_impl::isScanExhausted()
{
    return scanStart_ && reader().absoluteOffset() - *scanStart_ > SCAN_LIMIT;
}

void PSDemultiplexer_impl::addCachedStreamIds()
{
    for (auto const& [streamId, payload] : cache_)
        streamIds_.insert(static_cast<std::uint8_t>(streamId));
}

} // namespace Quorvel::GenericContainer::MPEG::MPEGPS
