/*
 * Reads bytes from a value whose stated length may exceed what the source delivers. readRest()
 * insists on all of them and hands over those it got inside the exception, while readSome() is
 * content with fewer.
 */
#include <Quorvel/KLV/ReadRest.h>

#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/KLV/Value.h>

#include <algorithm>
#include <utility>

namespace Quorvel::KLV {

std::vector<std::uint8_t> readRest(Value& value)
{
    std::vector<std::uint8_t> bytes;
    if (!readMore(value, value.remaining(), bytes))
        throw Exceptions::InvalidLength(std::move(bytes), "Invalid data size in Value", __FILE__, __LINE__);
    return bytes;
}

std::uint64_t readSome(Value& value, std::uint8_t* buffer, std::uint64_t size)
{
    std::uint64_t const got = value.readUpTo(buffer, std::min(size, value.remaining()));
    // Nothing read is an error only if the value has not reached its end; a short read is returned
    // as it is.
    if (got == 0 && !value.endOfStream())
        throw Exceptions::InvalidLength("Invalid data size in Value", __FILE__, __LINE__);
    return got;
}

// Appends in pieces, so that memory grows with the data that arrives and not with the size asked
// for. On false the bytes read so far stay in the vector.
bool readMore(Value& value, std::uint64_t size, std::vector<std::uint8_t>& bytes)
{
    constexpr std::uint64_t PIECE = 64 * 1024;
    if (size > PIECE) // room for one more piece, which finds out that there is none
        bytes.reserve(bytes.size() + std::min(size, value.available() + PIECE));
    while (size > 0) {
        std::uint64_t const count = std::min(size, PIECE);
        bytes.resize(bytes.size() + count);
        std::uint64_t const got = value.readUpTo(bytes.data() + bytes.size() - count, count);
        // Drops the part that was not filled: if 1000 of 65536 bytes came, 64536 go, and the loop
        // asks for the rest.
        bytes.resize(bytes.size() - (count - got));
        if (got == 0)
            return false;
        size -= got;
    }
    return true;
}

} // namespace Quorvel::KLV
