#include "PacketSynchronizer.h"

#include <Quorvel/DataIO/CompareBytes.h>
#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/GenericContainer/MPEG/TS_Header.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Utils/Hexadecimal.h>

#include <algorithm>
#include <utility>

namespace Quorvel::GenericContainer::MPEG::MPEGTS {

namespace {

constexpr std::uint8_t SYNC_BYTE = 0x47;
constexpr std::uint32_t PARITY_SIZE = 16;
constexpr std::uint32_t LONG_PACKET_SIZE = PACKET_SIZE + PARITY_SIZE;
constexpr int DISTANCES_TO_DECIDE = 4;

} // namespace

PacketSynchronizer::PacketSynchronizer(DataIO::SliceReader& reader) : reader_(reader), finder_(reader, SYNC_BYTE, 0xFF)
{
}

std::optional<std::uint64_t> PacketSynchronizer::findPacket(std::uint64_t maximumToSkip)
{
    std::uint64_t const start = reader_.absoluteOffset();
    if (!findSyncByte(maximumToSkip))
        return std::nullopt;
    if (!isSizeDecided()) {
        hasParity_ = moveToConfirmedSyncByte() == LONG_PACKET_SIZE;
        measureDistance();
    } else if (reader_.absoluteOffset() != start) {
        moveToConfirmedSyncByte();
    }
    return reader_.absoluteOffset() - start;
}

void PacketSynchronizer::endPacket()
{
    if (hasParity_)
        reader_.skip(PARITY_SIZE);
}

bool PacketSynchronizer::findSyncByte(std::uint64_t maximumToSkip)
{
    for (;;) {
        DataIO::SyncResult result;
        if (finder_.find(maximumToSkip, result))
            return true;
        if (!reader_.hasData(sizeof(TS_Header)))
            return false;
        // The search has also seen that the next byte is no sync byte. With a maximum of 0 it has passed no other.
        DataIO::Chain next;
        reader_.read(1, next);
        if (!DataIO::isAllZero(result.skipped.empty() ? next : result.skipped))
            QUORVEL_THROW(InvalidFormat, L"Unable to find MPEG-2 Transport Stream data after " +
                                             std::to_wstring(maximumToSkip) + L" bytes.  Current Offset: 0x" +
                                             Utils::hexadecimal(reader_.absoluteOffset()));
    }
}

/// Payload and parity may hold the value of the sync byte too. This moves to the first one within a long packet that
/// comes again twice at the size of a packet, as far as the input reaches, and returns that size. Without such a byte
/// the reader stays where it is.
std::optional<std::uint32_t> PacketSynchronizer::moveToConfirmedSyncByte()
{
    DataIO::Chain peeked;
    reader_.read(3 * LONG_PACKET_SIZE, peeked);
    auto const ahead = peeked.makeSlice(0, peeked.size());
    reader_.unget(peeked);

    auto const mayBeSync = [&](std::uint64_t i) { return i >= ahead->size() || ahead->data()[i] == SYNC_BYTE; };
    for (std::uint64_t i = 0; i < std::min<std::uint64_t>(ahead->size(), LONG_PACKET_SIZE); ++i) {
        for (std::uint32_t const size : {PACKET_SIZE, LONG_PACKET_SIZE}) {
            if (mayBeSync(i) && mayBeSync(i + size) && mayBeSync(i + 2 * size)) {
                reader_.skip(i);
                return size;
            }
        }
    }
    return std::nullopt;
}

void PacketSynchronizer::measureDistance()
{
    std::uint64_t const position = reader_.absoluteOffset();
    std::uint64_t const distance = position - std::exchange(lastSyncPosition_, position);
    shortDistances_ += distance == PACKET_SIZE;
    longDistances_ += distance == LONG_PACKET_SIZE;
    if (isSizeDecided())
        hasParity_ = longDistances_ > shortDistances_;
}

bool PacketSynchronizer::isSizeDecided() const { return shortDistances_ + longDistances_ >= DISTANCES_TO_DECIDE; }

} // namespace Quorvel::GenericContainer::MPEG::MPEGTS
