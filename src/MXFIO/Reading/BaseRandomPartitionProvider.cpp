/*
 * Finds the partition of one essence container that holds a given stream offset, working from the
 * partition offsets that the random index pack lists for the BodySID. The search starts at a
 * predicted index and narrows down from there, while each partition it looks at tells whether the
 * offset lies in it, before it or behind it. Damage in the listed offsets is reported as
 * InvalidFormat, but an offset that no partition holds gives null.
 */
#include <Quorvel/MXFIO/BaseRandomPartitionProvider.h>

#include "FileLayout.h"
#include "GuessThenBisect.h"

#include <Quorvel/MXFIO/Reader2.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Utils/Hexadecimal.h>

namespace Quorvel::MXFIO {

BaseRandomPartitionProvider::BaseRandomPartitionProvider(
    Reader2& reader, Packs::RandomIndexPack const& rip, std::uint32_t bodySID)
    : reader_(reader),
      bodySID_(bodySID)
{
    // For a BodySID that the pack does not list, the offsets stay empty, and `partition` then
    // returns null without a search.
    if (rip.sidIndexedMap().contains(bodySID))
        partitionOffsets_ = rip.find(bodySID);
}

Partition* BaseRandomPartitionProvider::partition(std::uint64_t streamOffset, std::uint64_t editUnit)
{
    if (partitionOffsets_.empty())
        return nullptr;
    // Each probe leaves its partition here, so after a hit this is the one that was found.
    Partition* partition = nullptr;
    auto const probe = [&](std::size_t index) {
        partition = partitionAt(index);
        QUORVEL_ENFORCE(
            InvalidFormat, partition, "partition != 0", "Unable to find a partition in an offset indicated in RIP.");
        adjustPredictionIfRequired(partition);
        if (!belongsToContainer(*partition, index))
            return Whereabouts::NO_IDEA;
        std::uint64_t const size = partitionBodySize(partition);
        std::uint64_t const bodyOffset = partition->partitionPack().bodyOffset();
        // A partition without essence cannot hold the offset, and its body offset does not tell on
        // which side to go on.
        if (size == 0)
            return Whereabouts::NO_IDEA;
        if (streamOffset < bodyOffset)
            return Whereabouts::EARLIER;
        // The subtraction cannot wrap, because smaller offsets have returned above. With a body
        // offset of 1000 and a size of 500, offset 1499 is here and 1500 is later.
        return streamOffset - bodyOffset < size ? Whereabouts::HERE : Whereabouts::LATER;
    };
    return guessThenBisect(0, partitionCount(), predictedIndex(streamOffset, editUnit), probe) ? partition : nullptr;
}

// Some writers list the header or the footer under the BodySID although it has none.
bool BaseRandomPartitionProvider::belongsToContainer(Partition const& partition, std::size_t index) const
{
    using Utils::hexadecimal;
    std::uint32_t const bodySID = partition.partitionPack().bodySID();
    // Another BodySID is accepted only in the first and the last entry of the list, where a header
    // or a footer can stand.
    QUORVEL_ENFORCE(InvalidFormat, bodySID == bodySID_ || index == 0 || index + 1 == partitionCount(),
        "partition -> partitionPack ().bodySID () == bodySID_",
        L"Partition offset (0x" + hexadecimal(partitionOffsets_[index]) +
            L") in RIP points to PartitionPack of unexpected bodySID (" + hexadecimal(bodySID) + L" instead of " +
            hexadecimal(bodySID_) + L").");
    return bodySID == bodySID_;
}

Partition* BaseRandomPartitionProvider::partitionAt(std::size_t index) const
{
    return reader_.partitionAtOffset(partitionOffsets_[index]);
}

std::uint64_t BaseRandomPartitionProvider::partitionBodySize(Partition* partition) const
{
    if (!partition || partition->partitionPack().bodySID() != bodySID_)
        return 0;
    Body const body(reader_, *partition);
    // A body needs a partition behind it, so a last body partition without a footer throws here.
    QUORVEL_ENFORCE(InvalidFormat, body.next, "partitionAfter != 0",
        "File has no footer. No partition found after the last body partition for this bodySID.");
    return body.checkedSize();
}

} // namespace Quorvel::MXFIO
