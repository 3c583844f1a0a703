#include <Quorvel/DataIO/BitWriter.h>

#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>

namespace Quorvel::DataIO {

void BitWriter::writeBits(unsigned char value, unsigned long firstBit, unsigned long count)
{
    unsigned int bits = firstBit < 8 ? value << firstBit & 0xFF : 0; // what is still to write, from the top bit on
    while (count > 0) {
        QUORVEL_ENFORCE(IOError, position_ / 8 < size_, "byteOffset < m_bufferSize",
            "Attempting to use BitWriter to write bits outside of the buffer capacity.");
        unsigned int const start = position_ % 8;
        unsigned int const step = static_cast<unsigned int>(std::min<unsigned long>(count, 8 - start));
        unsigned int const mask = (0xFF00 >> step & 0xFF) >> start;
        unsigned char& target = buffer_[position_ / 8];
        target = static_cast<unsigned char>((target & ~mask) | (bits >> start & mask));
        bits = bits << step & 0xFF;
        position_ += step;
        count -= step;
    }
}

void BitWriter::seek(unsigned long bitPosition)
{
    QUORVEL_ENFORCE(IOError, bitPosition / 8 < size_, "bitPos < m_bufferSize * BITS_IN_A_BYTE",
        "Attempting to seek BitWriter outside the buffer capacity.");
    position_ = bitPosition;
}

} // namespace Quorvel::DataIO
