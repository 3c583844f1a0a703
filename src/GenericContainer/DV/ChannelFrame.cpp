/*
 * Gives access to the DIF blocks of a DV channel frame by index, without copying those that lie
 * whole in one slice. The constructor walks the chain and stores a pointer for each block in
 * blocks_, and a block that is split between slices is put together in joinedBlocks_.
 * hasValidBlockIDs compares the blocks with a table of IDs that is built at compile time. Many
 * pointers refer to the chain's memory, so the chain must outlive the frame.
 */
#include <Quorvel/GenericContainer/DV/ChannelFrame.h>

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/Chain.h>

#include <algorithm>

namespace Quorvel::GenericContainer::DV {

namespace {

enum SectionType : std::uint32_t { HEADER, SUBCODE, VAUX, AUDIO, VIDEO };

/// The first four bytes of a block with this ID, as a big-endian number whose other bits are 0.
constexpr std::uint32_t blockID(std::uint32_t sct, std::uint32_t dseq, std::uint32_t dbn)
{
    return sct << 29 | dseq << 20 | dbn << 8;
}

constexpr std::uint32_t ID_MASK = blockID(0x07, 0x0F, 0xFF);

/// The IDs of the blocks of sequence 0.
constexpr auto BLOCK_IDS = [] {
    std::array<std::uint32_t, BLOCKS_PER_SEQUENCE> ids{};
    std::array<std::uint32_t, VIDEO + 1> nextNumber{};
    auto next = ids.begin();
    auto const add = [&](SectionType section, int count) {
        for (; count > 0; --count)
            *next++ = blockID(section, 0, nextNumber[section]++);
    };
    add(HEADER, 1);
    add(SUBCODE, 2);
    add(VAUX, 3);
    // Each section has its own counter: block 6 is audio block 0, blocks 7 to 21 are video blocks
    // 0 to 14, and block 22 is audio block 1.
    while (next != ids.end()) {
        add(AUDIO, 1);
        add(VIDEO, 15);
    }
    return ids;
}();

} // namespace

ChannelFrame::ChannelFrame(DataIO::Chain const& chain) : blocks_(chain.size() / DIF_BLOCK_SIZE)
{
    auto next = blocks_.begin();
    std::size_t missing = 0; // of the block that an earlier slice has begun
    for (DataIO::Slice const* slice : chain) {
        std::span<std::uint8_t const> bytes(slice->data(), slice->size());
        // With blocks of 80 bytes, slices of 100 and 60 bytes give one pointer into the first
        // slice and one joined block, which takes 20 bytes, leaves 60 missing and is filled from
        // the second slice.
        if (missing > 0) {
            std::size_t const count = std::min(missing, bytes.size());
            std::copy_n(bytes.begin(), count, joinedBlocks_.back().end() - missing);
            missing -= count;
            bytes = bytes.subspan(count);
        }
        for (; bytes.size() >= DIF_BLOCK_SIZE; bytes = bytes.subspan(DIF_BLOCK_SIZE))
            *next++ = bytes.data();
        if (!bytes.empty()) {
            // blocks_ keeps the address of this array, so joinedBlocks_ must not move its elements
            // when it grows.
            std::copy(bytes.begin(), bytes.end(), joinedBlocks_.emplace_back().begin());
            *next++ = joinedBlocks_.back().data();
            missing = DIF_BLOCK_SIZE - bytes.size();
        }
    }
}

bool ChannelFrame::hasValidBlockIDs() const
{
    // The index alone gives the expected ID, so a frame that holds just the beginning of a
    // sequence can be checked too.
    for (std::uint32_t i = 0; i < blocks_.size(); ++i) {
        auto const id = ByteCoders::loadBigEndian<std::uint32_t>(blocks_[i]);
        if ((id & ID_MASK) != (BLOCK_IDS[i % BLOCKS_PER_SEQUENCE] | blockID(0, i / BLOCKS_PER_SEQUENCE, 0)))
            return false;
    }
    return true;
}

} // namespace Quorvel::GenericContainer::DV
