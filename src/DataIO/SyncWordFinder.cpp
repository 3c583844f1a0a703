#include <Quorvel/DataIO/SyncWordFinder.h>

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/SliceReader.h>

#include <algorithm>
#include <cstddef>

namespace Quorvel::DataIO {

namespace {

constexpr std::uint64_t PIECE_SIZE = 65'536; // asked of the source at a time
constexpr std::uint64_t WORD_SIZE = 4;
constexpr std::uint64_t BLOCK_SIZE = 128; // positions that are compared at a time

/// Returns the start of the first block in which the word begins, or `positions` when there is none. The last block
/// overlaps the one before it, and fewer positions than a block are not compared: the result is then 0. The inner loop
/// has no branch, so that it becomes vector code.
[[gnu::always_inline]] inline std::uint64_t compareBlocks(
    std::uint8_t const* bytes, std::uint64_t positions, std::uint32_t syncWord, std::uint32_t syncMask)
{
    if (positions < BLOCK_SIZE)
        return 0;
    std::uint8_t word[WORD_SIZE], mask[WORD_SIZE];
    ByteCoders::storeLittleEndian(syncWord, word);
    ByteCoders::storeLittleEndian(syncMask, mask);

    for (std::uint64_t next = 0; next < positions; next += BLOCK_SIZE) {
        std::uint64_t const block = std::min(next, positions - BLOCK_SIZE);
        std::uint8_t const* const at = bytes + block;
        std::uint8_t leastDifference = 0xFF;
        for (std::size_t i = 0; i < BLOCK_SIZE; ++i) {
            std::uint8_t const difference = ((at[i] & mask[0]) ^ word[0]) | ((at[i + 1] & mask[1]) ^ word[1]) |
                                            ((at[i + 2] & mask[2]) ^ word[2]) | ((at[i + 3] & mask[3]) ^ word[3]);
            leastDifference = std::min(leastDifference, difference);
        }
        if (leastDifference == 0)
            return block;
    }
    return positions;
}

#ifdef __x86_64__
[[gnu::target("avx2")]] std::uint64_t compareBlocksWithAvx2(
    std::uint8_t const* bytes, std::uint64_t positions, std::uint32_t syncWord, std::uint32_t mask)
{
    return compareBlocks(bytes, positions, syncWord, mask);
}
#endif

/// Runs compareBlocks with the widest vectors that the processor has.
std::uint64_t findBlock(std::uint8_t const* bytes, std::uint64_t positions, std::uint32_t syncWord, std::uint32_t mask)
{
#ifdef __x86_64__
    if (__builtin_cpu_supports("avx2"))
        return compareBlocksWithAvx2(bytes, positions, syncWord, mask);
#endif
    return compareBlocks(bytes, positions, syncWord, mask);
}

} // namespace

SyncWordFinder::SyncWordFinder(SliceReader& reader, std::uint32_t syncWord, std::uint32_t mask)
    : reader_(reader),
      syncWord_(syncWord),
      mask_(mask)
{
}

bool SyncWordFinder::find(std::uint64_t maxSkip, SyncResult& result)
{
    result.foundSync = false;
    for (std::uint64_t left = maxSkip;;) {
        Bytes bytes = nextPiece();
        if (left < bytes.size())
            bytes = bytes.first(std::min(bytes.size(), left + WORD_SIZE));

        std::uint64_t const position = search(bytes);
        result.foundSync = position + WORD_SIZE <= bytes.size();
        if (result.foundSync)
            result.syncWord = ByteCoders::loadLittleEndian<std::uint32_t>(&bytes[position]);

        bool const last = result.foundSync || position > left || bytes.size() < WORD_SIZE;
        reader_.read(std::min(position, left), result.skipped);
        if (last)
            return result.foundSync;
        left -= position;
    }
}

/// The next bytes in one piece: those of the next slice or, where less than a word is left of it, its end and the bytes
/// that follow. Less than a word only at the end of the stream.
SyncWordFinder::Bytes SyncWordFinder::nextPiece()
{
    Slice const* const first = *reader_.lookAhead(WORD_SIZE, PIECE_SIZE).begin();
    if (first->size() >= WORD_SIZE)
        return {first->data(), first->size()};

    Chain const& ahead = reader_.lookAhead(joint_.size(), PIECE_SIZE);
    std::size_t size = 0;
    for (auto slice = ahead.begin(); slice != ahead.end() && size < joint_.size(); ++slice) {
        auto const count = std::min<std::size_t>(slice->size(), joint_.size() - size);
        std::copy_n(slice->data(), count, joint_.data() + size);
        size += count;
    }
    return {joint_.data(), size};
}

/// Returns the first position of the word or, when it is not there, the first at which it may still begin in what
/// follows. That is mostly the end of the bytes, so that a slice is passed over without being cut.
std::uint64_t SyncWordFinder::search(Bytes bytes) const
{
    if (bytes.size() < WORD_SIZE)
        return bytes.size();
    std::uint64_t const end = bytes.size() - WORD_SIZE + 1;
    for (std::uint64_t position = findBlock(bytes.data(), end, syncWord_, mask_); position < end; ++position)
        if ((ByteCoders::loadLittleEndian<std::uint32_t>(&bytes[position]) & mask_) == syncWord_)
            return position;

    auto const lastWord = ByteCoders::loadLittleEndian<std::uint32_t>(&bytes[end - 1]);
    for (std::uint64_t missing = 1; missing < WORD_SIZE; ++missing) {
        std::uint32_t const present = ~std::uint32_t{0} >> 8 * missing;
        if ((lastWord >> 8 * missing & mask_) == (syncWord_ & present))
            return end - 1 + missing;
    }
    return bytes.size();
}

} // namespace Quorvel::DataIO
