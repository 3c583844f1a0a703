/*
 * Searches a SliceReader for MPEG start codes and collects the bytes in front of them in a chain.
 * The first find() stops at the next start code of whatever value and leaves it unread. The second
 * repeats that search until a predicate accepts the value, moving rejected codes into the same
 * chain.
 */
#include <Quorvel/Essence/MPEG/StartCodeScanner.h>

#include <Quorvel/DataIO/SliceReader.h>

namespace Quorvel::Essence::MPEG {

namespace {

// The finder reads four bytes as a little-endian number, so the value is the top byte.
constexpr std::uint32_t PREFIX = 0x00010000;
// The bytes 00 00 01 E0 are read as 0xE0010000: the mask leaves 0x00010000, and the shift gives
// 0xE0.
constexpr std::uint32_t PREFIX_MASK = 0x00FFFFFF;
constexpr int VALUE_SHIFT = 24;

} // namespace

StartCodeScanner::StartCodeScanner(DataIO::SliceReader& reader) : reader_(reader), finder_(reader, PREFIX, PREFIX_MASK)
{
}

std::optional<std::uint8_t> StartCodeScanner::find(std::uint64_t limit, DataIO::Chain& passed)
{
    DataIO::SyncResult result;
    bool const found = finder_.find(limit, result);
    passed.push_back(result.skipped);
    if (!found)
        return std::nullopt;
    return static_cast<std::uint8_t>(result.syncWord >> VALUE_SHIFT);
}

std::optional<std::uint8_t> StartCodeScanner::find(Predicate accepts, std::uint64_t limit, DataIO::Chain& passed)
{
    for (;;) {
        std::uint64_t const sizeBefore = passed.size();
        auto const value = find(limit, passed);
        if (!value || accepts(*value))
            return value;
        // Taken before the rejected code joins the chain, so the limit counts just the bytes
        // between codes: 100 less 30 passed leaves 70.
        limit -= passed.size() - sizeBefore;
        // Without this read the next search would find the same code again.
        reader_.read(START_CODE_SIZE, passed);
    }
}

} // namespace Quorvel::Essence::MPEG
