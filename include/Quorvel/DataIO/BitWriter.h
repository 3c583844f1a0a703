#pragma once

#include <Quorvel/Utils/ClassAllocation.h>

#include <cstdint>

namespace Quorvel::DataIO {

/// BitWriter writes bit fields, the most significant bit first, into a buffer that the caller owns. Bits around them
/// stay as they are. Leaving the buffer throws IOError.
class BitWriter {
public:
    QUORVEL_CLASS_ALLOCATION;

    BitWriter(unsigned char* buffer, unsigned long size) : buffer_(buffer), size_(size) {}

    /// Writes `count` bits of `value` from bit `firstBit` on, where 0 is its top bit. What lies beyond its last bit is
    /// 0.
    void writeBits(unsigned char value, unsigned long firstBit, unsigned long count);
    void seek(unsigned long bitPosition);
    /// Returns the position in bits from the start of the buffer.
    unsigned long bitOffset() const { return position_; }

private:
    unsigned char* buffer_;
    std::uint64_t size_;
    std::uint64_t position_ = 0;
};

} // namespace Quorvel::DataIO
