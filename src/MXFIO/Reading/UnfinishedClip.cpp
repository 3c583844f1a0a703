#include "UnfinishedClip.h"

#include "FileLayout.h"
#include "Lookup.h"

#include <Quorvel/MXFIO/Reader2.h>
#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>

namespace Quorvel::MXFIO {

namespace {

/// A key and its length take at most this many bytes.
constexpr std::uint64_t MAX_KL_SIZE = 25;
/// What follows a clip, such as a footer with its index, is looked for in so many bytes at the end of the file.
constexpr std::uint64_t SEARCH_WINDOW = 64 * 1024 * 1024;

/// Returns where the next partition starts. No walk gets through the clip, so that is searched from the end.
std::optional<std::uint64_t> startOfNextPartition(Reader& reader, Partition& partition)
{
    if (Partition const* const next = reader.nextPartition(&partition))
        return next->partitionAbsoluteOffset();
    Reader2 fromEnd(reader.source(), reader.dictionary(), reader.maximumToSkip(), reader.partitionFlags());
    std::vector<Partition*> const later = partitionsBehind(fromEnd, &partition, fromEnd.lastPartition(SEARCH_WINDOW));
    return later.empty() ? std::nullopt : std::optional(later.front()->partitionAbsoluteOffset());
}

/// Returns where the fill item starts that ends at `end`, or `end` when there is none from `begin` on.
std::uint64_t startOfLastFill(Reader& reader, std::uint64_t begin, std::uint64_t end)
{
    moveSource(reader, begin);
    try {
        while (reader.source().absoluteOffset() < end) {
            std::uint64_t skipped = 0;
            KLV::PacketHeader const header = reader.klvReader().nextHeader(skipped, end - begin);
            if (KLV::isFillItem(header.key) && header.endOffset() == end)
                return header.keyOffset;
        }
    } catch (Exceptions::InvalidFormat const&) {
        // Essence may hold bytes that only begin like a packet.
    } catch (Exceptions::KeyNotFound const&) {
    } catch (Exceptions::NotEnoughData const&) {
    }
    return end;
}

} // namespace

bool isUnfinishedClip(Reader& reader, KLV::PacketHeader const& clip)
{
    if (clip.length != 0 || !moveSource(reader, clip.valueOffset()))
        return false;
    try {
        std::uint64_t skipped = 0;
        reader.klvReader().peekNextKey(skipped, 0);
    } catch (Exceptions::KeyNotFound const&) {
        return true;
    } catch (Exceptions::NotEnoughData const&) {
    }
    return false;
}

std::uint64_t lengthOfUnfinishedClip(Reader& reader, Partition& partition, KLV::PacketHeader const& clip)
{
    Lookup const lookup(reader);
    std::optional<std::uint64_t> const end = startOfNextPartition(reader, partition);
    std::uint64_t const length = Templates::saturatingDifference(end.value_or(dataEnd(reader)), clip.valueOffset());
    if (!end || length == 0)
        return length;
    std::uint64_t const longestFill = std::min(partition.partitionPack().kagSize() + MAX_KL_SIZE, length);
    return startOfLastFill(reader, *end - longestFill, *end) - clip.valueOffset();
}

} // namespace Quorvel::MXFIO
