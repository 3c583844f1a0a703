#pragma once

#include <Quorvel/DataIO/SliceReader.h>

#include <cstdint>

namespace Quorvel::DataIO {

/// BitSliceReader reads bit fields, the most significant bit first, and keeps the bytes they came from. Reading past
/// the end throws NotEnoughData.
///
/// What SliceReader itself reads or skips goes on behind the last byte of which a bit was read.
class BitSliceReader : public SliceReader {
public:
    using SliceReader::SliceReader;

    /// Reads `count` modulo 256 bits. The first becomes the top bit of `out`; the rest of the last byte becomes 0.
    void readBits(unsigned int count, unsigned char* out);
    /// Reads `count` bits, at most 64, as an unsigned number. No bits give 0.
    std::uint64_t readUnsigned(unsigned int count);
    /// Works as readBits does, but the reader stays where it is. Both this and the read that follows show the bytes to
    /// discardEmulationPreventionByte, so a subclass that keeps a state there must not peek.
    void peekBits(unsigned int count, unsigned char* out) const;
    void skipBits(unsigned int count);
    void skipToByteBoundary() { bitsUsed_ = 8; }
    /// Returns the number of bits that were read of the current byte, 0 to 7.
    unsigned int bitOffset() const { return bitsUsed_ % 8; }

    /// Moves the bytes loaded since the last call, discarded ones included, to the end of `out` and goes on at the next
    /// byte boundary.
    virtual void readCache(Chain& out);
    /// Works as readCache does, but drops the bytes.
    virtual void releaseCache();

    /// Is asked about every byte that is loaded. A byte for which it returns true is passed over.
    virtual bool discardEmulationPreventionByte(unsigned char byte);
    std::uint64_t emulationPreventionBytesDiscarded() const { return discarded_; }

private:
    class Peek;

    void loadByte();

    unsigned int bitsUsed_ = 8; // of the current byte
    std::uint8_t current_ = 0;
    std::uint64_t discarded_ = 0;
};

} // namespace Quorvel::DataIO
