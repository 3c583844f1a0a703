#include <Quorvel/DataIO/SyncWordFinder.h>

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/SliceReader.h>

#include <algorithm>
#include <bit>
#include <cstddef>

namespace Quorvel::DataIO {

namespace {

constexpr std::uint64_t PIECE_SIZE = 65'536; // asked of the source at a time
constexpr std::uint64_t WORD_SIZE = 4;
constexpr std::uint64_t BLOCK_SIZE = 256; // searched at a time

/// Two neighbouring bytes of the word.
constexpr std::uint16_t pairOf(std::uint32_t word, int index) { return static_cast<std::uint16_t>(word >> 8 * index); }

/// The pair that is rarest in ordinary data: one of which the mask leaves most, and not 00 00 if that can be helped.
int findRarestPair(std::uint32_t syncWord, std::uint32_t mask)
{
    auto const rarity = [=](int index) {
        return 2 * std::popcount(pairOf(mask, index)) + (pairOf(syncWord, index) != 0);
    };
    return std::max({0, 1, 2}, [=](int left, int right) { return rarity(left) < rarity(right); });
}

/// Whether a pair stands anywhere in the next BLOCK_SIZE positions. Without a branch, so that it becomes vector code.
bool blockHasPair(std::uint8_t const* bytes, std::uint16_t pair, std::uint16_t mask)
{
    std::uint8_t const first = pair & 0xFF, second = pair >> 8;
    std::uint8_t const firstMask = mask & 0xFF, secondMask = mask >> 8;
    std::uint8_t least = 0xFF;
    for (std::size_t i = 0; i < BLOCK_SIZE; ++i) {
        std::uint8_t const difference = ((bytes[i] & firstMask) ^ first) | ((bytes[i + 1] & secondMask) ^ second);
        least = std::min(least, difference);
    }
    return least == 0;
}

} // namespace

SyncWordFinder::SyncWordFinder(SliceReader& reader, std::uint32_t syncWord, std::uint32_t mask)
    : reader_(reader),
      syncWord_(syncWord),
      mask_(mask),
      pair_(findRarestPair(syncWord, mask))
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

/// The first position of the word or, when it is not there, the first at which it may still begin in what follows.
std::uint64_t SyncWordFinder::search(Bytes bytes) const
{
    if (bytes.size() < WORD_SIZE)
        return bytes.size();
    std::uint64_t const end = bytes.size() - WORD_SIZE + 1;
    for (std::uint64_t position = 0; position < end;) {
        std::uint64_t const blockEnd = std::min(position + BLOCK_SIZE, end);
        if (blockEnd - position == BLOCK_SIZE &&
            !blockHasPair(&bytes[position] + pair_, pairOf(syncWord_, pair_), pairOf(mask_, pair_)))
            position = blockEnd;
        for (; position < blockEnd; ++position)
            if ((ByteCoders::loadLittleEndian<std::uint32_t>(&bytes[position]) & mask_) == syncWord_)
                return position;
    }
    return end;
}

} // namespace Quorvel::DataIO
