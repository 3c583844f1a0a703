/*
 * Walks through the items of a set's value, each a two-byte tag, a length and the data, and
 * returns where the tags begin. One broken item empties the whole result, so callers do not see a
 * partial list.
 */
#include <Quorvel/XMLBuilder/LocalTagOffsets.h>

#include <Quorvel/KLV/Key.h>

namespace Quorvel::XMLBuilder {

namespace {

constexpr std::size_t TAG_SIZE = 2;
constexpr std::uint8_t BER_LONG_FORM = 0x80;

/// Takes a big-endian number of `size` bytes off the front, if there are so many.
std::optional<std::uint64_t> takeNumber(ByteView& bytes, std::size_t size)
{
    // On failure `bytes` is left unchanged.
    if (size > bytes.size() || size > sizeof(std::uint64_t))
        return std::nullopt;
    std::uint64_t number = 0;
    for (std::uint8_t const byte : bytes.first(size))
        number = number << 8 | byte;
    bytes = bytes.subspan(size);
    return number;
}

std::optional<std::uint64_t> takeBERLength(ByteView& bytes)
{
    auto const first = takeNumber(bytes, 1);
    // A first byte below 0x80 is the length itself. 82 01 00 gives 256, and 80 alone gives 0.
    return first && *first >= BER_LONG_FORM ? takeNumber(bytes, *first - BER_LONG_FORM) : first;
}

} // namespace

std::vector<std::size_t> localTagOffsets(KLV::Key const& key, ByteView value)
{
    if (key.localTagFieldLength() != TAG_SIZE)
        return {};
    std::size_t const lengthSize = key.lengthFieldLength();
    std::vector<std::size_t> offsets;
    for (ByteView rest = value; !rest.empty();) {
        // With two-byte lengths, 3C 0A 00 01 FF 80 01 00 00 gives the offsets 0 and 5.
        offsets.push_back(value.size() - rest.size());
        auto const tag = takeNumber(rest, TAG_SIZE);
        auto const length = lengthSize == 0 ? takeBERLength(rest) : takeNumber(rest, lengthSize);
        if (!tag || !length || *length > rest.size())
            return {};
        rest = rest.subspan(*length);
    }
    return offsets;
}

} // namespace Quorvel::XMLBuilder
