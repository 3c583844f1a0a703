/*
 * Computes an MD5 sum in one pass, without holding the whole source in memory. md5Of appends each
 * read to a buffer, and addBlocks mixes the whole blocks into the four state words and leaves a
 * tail for the next read to extend. Blocks must come in order, since each starts from the state
 * that the one before left. Padding completes the last one or two blocks.
 */
#include "MD5.h"

#include <Quorvel/ByteCoders/Endian.h>

#include <array>
#include <bit>
#include <cmath>
#include <cstdint>
#include <vector>

using namespace Quorvel;

namespace {

using State = std::array<std::uint32_t, 4>;

constexpr std::size_t BLOCK_SIZE = 64;
constexpr std::size_t READ_SIZE = 4096 * BLOCK_SIZE;
constexpr int ROTATIONS[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};

void addBlock(State& state, std::uint8_t const* block)
{
    // The table is built on the first call and then kept. Entry i is the whole part of |sin(i +
    // 1)| * 2^32, with the angle in radians, so entry 0 is 0xD76AA478.
    static auto const sines = [] {
        std::array<std::uint32_t, 64> table;
        for (std::size_t i = 0; i < table.size(); ++i)
            table[i] = static_cast<std::uint32_t>(std::abs(std::sin(static_cast<double>(i + 1))) * 0x1p32);
        return table;
    }();
    auto [a, b, c, d] = state;
#pragma GCC unroll 64
    for (std::size_t step = 0; step < 64; ++step) {
        std::size_t const round = step / 16;
        std::uint32_t const mixes[] = {(b & c) | (~b & d), (b & d) | (c & ~d), b ^ c ^ d, c ^ (b | ~d)};
        // Each round walks the 16 words of the block in its own order. Step 17 is in round 1 and
        // takes word (5 * 17 + 1) % 16 = 6.
        std::size_t const words[] = {step, 5 * step + 1, 3 * step + 5, 7 * step};
        auto const word = ByteCoders::loadLittleEndian<std::uint32_t>(block + words[round] % 16 * 4);
        std::uint32_t const next = b + std::rotl(a + mixes[round] + word + sines[step], ROTATIONS[round][step % 4]);
        a = d;
        d = c;
        c = b;
        b = next;
    }
    state = {state[0] + a, state[1] + b, state[2] + c, state[3] + d};
}

/// Adds the whole blocks to the sum, and leaves the rest of the bytes.
void addBlocks(State& state, std::vector<std::uint8_t>& bytes)
{
    std::size_t used = 0;
    for (; bytes.size() - used >= BLOCK_SIZE; used += BLOCK_SIZE)
        addBlock(state, &bytes[used]);
    bytes.erase(bytes.begin(), bytes.begin() + static_cast<std::ptrdiff_t>(used));
}

} // namespace

std::wstring md5Of(DataIO::DataSource& source)
{
    State state{0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476};
    std::uint64_t size = 0;
    std::vector<std::uint8_t> bytes;
    while (!source.endOfStream()) {
        std::size_t const rest = bytes.size();
        bytes.resize(rest + READ_SIZE);
        // A read may give fewer bytes than it was asked for, so the buffer is cut back to what
        // came.
        bytes.resize(rest + source.read(&bytes[rest], READ_SIZE));
        size += bytes.size() - rest;
        addBlocks(state, bytes);
    }

    // The message ends with a set bit, zeros, and its length in bits as the last bytes of a block.
    bytes.push_back(0x80);
    // The tail has at most 63 bytes, and resize fills up with zeros. A tail of 55 bytes needs 55 +
    // 1 + 8 = 64 and fits one block, but one of 56 needs 65 and takes two.
    bytes.resize(bytes.size() + sizeof size <= BLOCK_SIZE ? BLOCK_SIZE : 2 * BLOCK_SIZE);
    ByteCoders::storeLittleEndian(size * 8, &bytes[bytes.size() - sizeof size]);
    addBlocks(state, bytes);

    // The sum lists the bytes of each word from the lowest up, with the high digit of a byte
    // first, hence the odd order of shifts: the word 0x67452301 gives "01234567".
    std::wstring text;
    for (std::uint32_t const word : state)
        for (int const shift : {4, 0, 12, 8, 20, 16, 28, 24})
            text += L"0123456789abcdef"[word >> shift & 0xF];
    return text;
}
