#include <Quorvel/ByteCoders/GolombCoder.h>

#include <Quorvel/DataIO/BitWriter.h>
#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/Templates/Enforcement.h>

#include <bit>

namespace Quorvel::ByteCoders {

void encodeExpGolomb(std::uint8_t* buffer, std::uint64_t bufferSize, std::uint64_t value, std::uint8_t bitOffset)
{
    QUORVEL_ENFORCE(
        IndexOutOfBounds, bitOffset < 8, "bitOffset < ByteCoders::BITS_IN_A_BYTE", "Bit offset cannot exceed 8 value");
    // The code is value + 1 behind as many zeros as it has bits after its first one. For the largest value that sum has
    // 65 bits, of which the lower 64 are left here.
    std::uint64_t const code = value + 1;
    unsigned int const zeros = code == 0 ? 64 : std::bit_width(code) - 1;
    QUORVEL_ENFORCE(InvalidLength, (bitOffset + 2 * zeros + 1 + 7) / 8 <= bufferSize,
        "bitsRequired <= bufferSize * ByteCoders::BITS_IN_A_BYTE - bitOffset",
        "Encoded Golomb value does not fit into given buffer");

    DataIO::BitWriter writer(buffer, bufferSize);
    writer.seek(bitOffset);
    writer.writeBits(0, 0, zeros);
    writer.writeBits(1, 7, 1);
    for (unsigned int bit = zeros; bit-- > 0;)
        writer.writeBits(code >> bit & 1, 7, 1);
}

} // namespace Quorvel::ByteCoders
