#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <span>
#include <vector>

namespace Quorvel::DataIO {
class Chain;
}

namespace Quorvel::GenericContainer::DV {

inline constexpr std::size_t DIF_BLOCK_SIZE = 80;
inline constexpr std::size_t DIF_BLOCK_ID_SIZE = 3;
inline constexpr std::size_t BLOCKS_PER_SEQUENCE = 150;
inline constexpr std::size_t DIF_SEQUENCE_SIZE = BLOCKS_PER_SEQUENCE * DIF_BLOCK_SIZE;
inline constexpr std::uint8_t SEQUENCES_525_60 = 10;
inline constexpr std::uint8_t SEQUENCES_625_50 = 12;

/// The places of the nine audio blocks among the blocks of a DIF sequence.
inline constexpr std::array<std::size_t, 9> AUDIO_BLOCK_TO_BLOCK = {6, 22, 38, 54, 70, 86, 102, 118, 134};

using DIFBlock = std::span<std::uint8_t const, DIF_BLOCK_SIZE>;

/// The DIF blocks of one channel frame, found in one walk over its slices. Only a block that lies in several slices is
/// copied, so the chain must outlive this view.
class ChannelFrame {
public:
    /// The chain must hold whole DIF blocks.
    explicit ChannelFrame(DataIO::Chain const& chain);
    ChannelFrame(ChannelFrame const&) = delete;
    ChannelFrame& operator=(ChannelFrame const&) = delete;

    std::size_t sequenceCount() const { return blocks_.size() / BLOCKS_PER_SEQUENCE; }
    DIFBlock block(std::size_t sequence, std::size_t number) const
    {
        return DIFBlock(blocks_[sequence * BLOCKS_PER_SEQUENCE + number], DIF_BLOCK_SIZE);
    }

    /// Tells whether the ID of every block has the section type, sequence number and block number of its place.
    bool hasValidBlockIDs() const;

private:
    std::vector<std::uint8_t const*> blocks_;
    std::deque<std::array<std::uint8_t, DIF_BLOCK_SIZE>> joinedBlocks_;
};

} // namespace Quorvel::GenericContainer::DV
