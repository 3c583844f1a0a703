#include "PacketSynchronizer.h"

#include <Quorvel/DataIO/CompareBytes.h>
#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/GenericContainer/MPEG/TS_Header.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Utils/Hexadecimal.h>

#include <algorithm>
#include <numeric>
#include <utility>

namespace Quorvel::GenericContainer::MPEG::MPEGTS {

namespace {

constexpr std::uint8_t SYNC_BYTE = 0x47;
constexpr std::uint64_t ARRIVAL_TIME_SIZE = 4;
constexpr std::uint32_t LARGEST_DISTANCE = PACKET_DISTANCES.back();
constexpr int DISTANCES_TO_DECIDE = 4;

} // namespace

PacketSynchronizer::PacketSynchronizer(DataIO::SliceReader& reader) : reader_(reader), finder_(reader, SYNC_BYTE, 0xFF)
{
}

std::optional<std::uint64_t> PacketSynchronizer::findPacket(std::uint64_t maximumToSkip)
{
    std::uint64_t const start = reader_.absoluteOffset();
    // The first packet may have its arrival time in front.
    if (!findSyncByte(start == 0 ? std::max(maximumToSkip, ARRIVAL_TIME_SIZE) : maximumToSkip))
        return std::nullopt;
    if (!isDistanceDecided()) {
        distance_ = moveToConfirmedSyncByte().value_or(PACKET_SIZE);
        measureDistance();
    } else if (reader_.absoluteOffset() != start) {
        moveToConfirmedSyncByte();
    }
    return reader_.absoluteOffset() - start;
}

void PacketSynchronizer::endPacket()
{
    if (distance_ > PACKET_SIZE)
        reader_.skip(distance_ - PACKET_SIZE);
}

bool PacketSynchronizer::findSyncByte(std::uint64_t maximumToSkip)
{
    for (;;) {
        search_.skipped.clear();
        if (finder_.find(maximumToSkip, search_))
            return true;
        if (!reader_.hasData(sizeof(TS_Header)))
            return false;
        // The search has also seen that the next byte is no sync byte. With a maximum of 0 it has passed no other.
        DataIO::Chain next;
        reader_.read(1, next);
        if (!DataIO::isAllZero(search_.skipped.empty() ? next : search_.skipped))
            QUORVEL_THROW(InvalidFormat, L"Unable to find MPEG-2 Transport Stream data after " +
                                             std::to_wstring(maximumToSkip) + L" bytes.  Current Offset: 0x" +
                                             Utils::hexadecimal(reader_.absoluteOffset()));
    }
}

/// Payload and the bytes between packets may hold the value of the sync byte too. This moves to the first one, within
/// the largest distance, that comes again twice at one of the distances, as far as the input reaches, and returns that.
/// Without such a byte the reader stays where it is.
std::optional<std::uint32_t> PacketSynchronizer::moveToConfirmedSyncByte()
{
    DataIO::Chain peeked;
    reader_.read(3 * LARGEST_DISTANCE, peeked);
    auto const ahead = peeked.makeSlice(0, peeked.size());
    reader_.unget(peeked);

    auto const mayBeSync = [&](std::uint64_t i) { return i >= ahead->size() || ahead->data()[i] == SYNC_BYTE; };
    for (std::uint64_t i = 0; i < std::min<std::uint64_t>(ahead->size(), LARGEST_DISTANCE); ++i) {
        for (std::uint32_t const distance : PACKET_DISTANCES) {
            if (mayBeSync(i) && mayBeSync(i + distance) && mayBeSync(i + 2 * distance)) {
                // Arrival times keep the value of their second byte for many packets. When that is the value of the
                // sync byte, the real one comes 3 bytes later, where no packet has such a value.
                bool const isArrivalTime =
                    distance == PACKET_SIZE + ARRIVAL_TIME_SIZE && mayBeSync(i + 3) && mayBeSync(i + 3 + distance);
                reader_.skip(isArrivalTime ? i + 3 : i);
                return distance;
            }
        }
    }
    return std::nullopt;
}

void PacketSynchronizer::measureDistance()
{
    std::uint64_t const position = reader_.absoluteOffset();
    std::uint64_t const distance = position - std::exchange(lastSyncPosition_, position);
    for (std::size_t i = 0; i < PACKET_DISTANCES.size(); ++i)
        measuredDistances_[i] += distance == PACKET_DISTANCES[i];
    if (isDistanceDecided()) {
        auto const mostFrequent = std::max_element(measuredDistances_.begin(), measuredDistances_.end());
        distance_ = PACKET_DISTANCES[mostFrequent - measuredDistances_.begin()];
    }
}

bool PacketSynchronizer::isDistanceDecided() const
{
    return std::accumulate(measuredDistances_.begin(), measuredDistances_.end(), 0) >= DISTANCES_TO_DECIDE;
}

} // namespace Quorvel::GenericContainer::MPEG::MPEGTS
