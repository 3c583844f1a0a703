#pragma once

#include <Quorvel/DataIO/SyncWordFinder.h>

#include <array>
#include <cstdint>
#include <optional>

namespace Quorvel::GenericContainer::MPEG::MPEGTS {

inline constexpr std::uint32_t PACKET_SIZE = 188;
/// Between two packets there may be the arrival time of the second in 4 bytes, or 16 parity bytes.
inline constexpr std::array<std::uint32_t, 3> PACKET_DISTANCES = {PACKET_SIZE, PACKET_SIZE + 4, PACKET_SIZE + 16};

/// Finds the packets of a transport stream, and what distance they have. The reader must outlive it.
class PacketSynchronizer {
public:
    explicit PacketSynchronizer(DataIO::SliceReader& reader);

    /// Moves to the sync byte of the next packet, and returns the number of bytes that it had to search, or nothing at
    /// the end. The caller reads the 188 bytes. Throws InvalidFormat after `maximumToSkip` bytes that are not all 0.
    std::optional<std::uint64_t> findPacket(std::uint64_t maximumToSkip);
    /// Passes over the bytes between the packet that has been read and the next.
    void endPacket();

private:
    bool findSyncByte(std::uint64_t maximumToSkip);
    std::optional<std::uint32_t> moveToConfirmedSyncByte();
    void measureDistance();
    bool isDistanceDecided() const;

    DataIO::SliceReader& reader_;
    DataIO::SyncWordFinder finder_;
    DataIO::SyncResult search_; // It is kept, since making one costs more than most searches.
    std::uint64_t lastSyncPosition_ = 0;
    std::array<int, PACKET_DISTANCES.size()> measuredDistances_{}; // These are counts.
    std::uint32_t distance_ = PACKET_SIZE;
};

} // namespace Quorvel::GenericContainer::MPEG::MPEGTS
