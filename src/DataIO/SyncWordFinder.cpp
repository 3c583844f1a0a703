#include <Quorvel/DataIO/SyncWordFinder.h>

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/SliceReader.h>

#include <algorithm>
#include <cstddef>
#include <cstring>

namespace Quorvel::DataIO {

namespace {

constexpr std::uint64_t PIECE_SIZE = 65'536; // asked of the source at a time
constexpr std::uint64_t WORD_SIZE = 4;

constexpr std::uint8_t byteOf(std::uint32_t word, int index) { return static_cast<std::uint8_t>(word >> 8 * index); }

/// The byte of the word that finds it fastest: one that the mask leaves whole, and not 0 if that can be helped, since
/// data is full of zeros. -1 when there is none.
int findAnchor(std::uint32_t syncWord, std::uint32_t mask)
{
    int anchor = -1;
    for (int i = 0; i < 4; ++i)
        if (byteOf(mask, i) == 0xFF && (anchor < 0 || byteOf(syncWord, anchor) == 0))
            anchor = i;
    return anchor;
}

} // namespace

SyncWordFinder::SyncWordFinder(SliceReader& reader, std::uint32_t syncWord, std::uint32_t mask)
    : reader_(reader),
      syncWord_(syncWord),
      mask_(mask),
      anchor_(findAnchor(syncWord, mask))
{
}

bool SyncWordFinder::find(std::uint64_t maxSkip, SyncResult& result)
{
    result.foundSync = false;
    for (std::uint64_t left = maxSkip;;) {
        Bytes bytes = lookAhead();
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
SyncWordFinder::Bytes SyncWordFinder::lookAhead()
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
    for (std::uint64_t position = 0; position < end; ++position) {
        if (anchor_ >= 0) {
            std::uint8_t const* const from = &bytes[position] + anchor_;
            void const* const hit = std::memchr(from, byteOf(syncWord_, anchor_), end - position);
            if (hit == nullptr)
                break;
            position += static_cast<std::uint8_t const*>(hit) - from;
        }
        if ((ByteCoders::loadLittleEndian<std::uint32_t>(&bytes[position]) & mask_) == syncWord_)
            return position;
    }
    return end;
}

} // namespace Quorvel::DataIO
