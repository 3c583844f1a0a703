#pragma once

#include <cstdint>
#include <span>

namespace Quorvel::DataIO {

/// Reads bit fields, the most significant bit first, from bytes in memory that outlive the reader. Reading or skipping
/// past the end throws NotEnoughData and consumes nothing. A copy of the reader goes on by itself, so it serves to
/// peek.
class MemoryBitReader {
public:
    explicit MemoryBitReader(std::span<std::uint8_t const> bytes) : bytes_(bytes) {}

    /// Reads `count` bits, at most 64, as an unsigned number. No bits give 0.
    std::uint64_t readUnsigned(unsigned int count)
    {
        require(count);
        std::uint64_t value = 0;
        while (count > 0) {
            unsigned int const used = bitOffset();
            unsigned int const step = count < 8 - used ? count : 8 - used;
            value = value << step | (bytes_[position_ / 8] << used & 0xFFu) >> (8 - step);
            position_ += step;
            count -= step;
        }
        return value;
    }

    void skipBits(std::uint64_t count)
    {
        require(count);
        position_ += count;
    }
    void skipToByteBoundary() { position_ = (position_ + 7) / 8 * 8; }

    /// The number of bits that were read of the current byte, 0 to 7.
    unsigned int bitOffset() const { return position_ % 8; }
    /// The number of bits that were read or skipped so far.
    std::uint64_t bitPosition() const { return position_; }
    std::uint64_t bitsLeft() const { return bytes_.size() * 8 - position_; }

private:
    void require(std::uint64_t count) const
    {
        if (count > bitsLeft()) [[unlikely]]
            throwNotEnoughData();
    }
    [[noreturn]] static void throwNotEnoughData();

    std::span<std::uint8_t const> bytes_;
    std::uint64_t position_ = 0; // in bits
};

} // namespace Quorvel::DataIO
