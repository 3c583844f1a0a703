/*
 * Pads a sink with KLV fill items so that the next item starts on a multiple of the KAG size.
 * kagAlign() asks alignBytes() for the gap and has writeFillKLV() fill it with a key, a BER length
 * and zeros.
 */
#include <Quorvel/Utils/Padding.h>

#include <Quorvel/ByteCoders/BERCoder.h>
#include <Quorvel/DataIO/DataSink.h>
#include <Quorvel/KLV/Key.h>
#include <Quorvel/KLV/Sizes.h>
#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>

namespace Quorvel::Utils {

namespace {

constexpr std::uint8_t ZEROS[65'536] = {};

} // namespace

std::uint64_t alignBytes(std::uint32_t kagSize, std::uint64_t position, std::uint32_t minimumSize)
{
    // A KAG size of 0 turns alignment off.
    if (kagSize == 0 || position % kagSize == 0)
        return 0;
    std::uint64_t const gap = kagSize - position % kagSize;
    if (gap >= minimumSize)
        return gap;
    // A gap too small for a fill item grows by whole KAG lines. With size 512, position 500 and
    // minimum 20, the gap 12 becomes 12 + 512 = 524, which ends at 1024.
    std::uint64_t const furtherLines = (minimumSize - gap + kagSize - 1) / kagSize;
    return gap + furtherLines * kagSize;
}

void writeFillKLV(DataIO::DataSink& sink, std::uint64_t fillSize, std::uint8_t berSize)
{
    if (berSize == 0 || fillSize < KLV::KEY_SIZE + berSize)
        QUORVEL_THROW(InvalidValue, "Is not possible to make a KLV Fill item which is less than 17 bytes in length");
    std::uint64_t valueSize = fillSize - KLV::KEY_SIZE - berSize;
    // Coded first, so that a length that does not fit leaves no lone key behind.
    std::uint8_t length[ByteCoders::MAX_BER_SIZE];
    ByteCoders::codeBER(valueSize, berSize, length);

    sink.write(KLV::fillItemKey().rawBuffer(), KLV::KEY_SIZE);
    sink.write(length, berSize);
    while (valueSize > 0) {
        // Long values are written in pieces no larger than the zero block.
        std::uint64_t const piece = std::min<std::uint64_t>(valueSize, sizeof ZEROS);
        sink.write(ZEROS, piece);
        valueSize -= piece;
    }
}

void kagAlign(DataIO::DataSink& sink, std::uint32_t kagSize, std::uint8_t berSize)
{
    // The minimum covers key and length, so a gap that is not 0 has room for both.
    if (std::uint64_t const gap = alignBytes(kagSize, sink.absoluteOffset(), KLV::KEY_SIZE + berSize); gap != 0)
        writeFillKLV(sink, gap, berSize);
}

} // namespace Quorvel::Utils
