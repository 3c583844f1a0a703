#pragma once

#include <Quorvel/DataIO/SyncWordFinder.h>

#include <cstdint>
#include <optional>

namespace Quorvel::GenericContainer::MPEG::MPEGTS {

inline constexpr std::uint32_t PACKET_SIZE = 188;

/// Finds the packets of a transport stream, and whether parity bytes follow them. The reader must outlive it.
class PacketSynchronizer {
public:
    explicit PacketSynchronizer(DataIO::SliceReader& reader);

    /// Moves to the sync byte of the next packet, and returns the number of bytes that it had to search, or nothing at
    /// the end. The caller reads the 188 bytes. Throws InvalidFormat after `maximumToSkip` bytes that are not all 0.
    std::optional<std::uint64_t> findPacket(std::uint64_t maximumToSkip);
    /// Passes over the parity bytes behind the packet that has been read, if it has any.
    void endPacket();

private:
    bool findSyncByte(std::uint64_t maximumToSkip);
    std::optional<std::uint32_t> moveToConfirmedSyncByte();
    void measureDistance();
    bool isSizeDecided() const;

    DataIO::SliceReader& reader_;
    DataIO::SyncWordFinder finder_;
    std::uint64_t lastSyncPosition_ = 0;
    int shortDistances_ = 0;
    int longDistances_ = 0;
    bool hasParity_ = false;
};

} // namespace Quorvel::GenericContainer::MPEG::MPEGTS
