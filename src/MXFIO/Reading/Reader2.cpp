/*
 * Finds the last partition, above all the footer, of a file that may be cut short or still
 * growing. Cheap hints come first: the footer offset in the header partition, then the last entry
 * of the random index pack, and only then a search backwards through the bytes for partition pack
 * keys. A footer once found is kept in footer_, while a last partition of another kind is looked
 * for anew, since data may have arrived behind it. From there previousPartition() leads back
 * through the file, to choose metadata or to build a random index pack.
 */
#include <Quorvel/MXFIO/Reader2.h>

#include "FileLayout.h"
#include "Lookup.h"

#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/KLV/Sizes.h>
#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>
#include <cstring>
#include <utility>

namespace Quorvel::MXFIO {

namespace {

using Templates::saturatingDifference;
using Templates::saturatingSum;

constexpr std::uint8_t KEY_PREFIX[] = {0x06, 0x0E, 0x2B, 0x34};
constexpr std::uint64_t SEARCH_BLOCK_SIZE = 64 * 1024;
/// Two searches of a file that grows overlap by this much, so that a pack which straddles them is found.
constexpr std::uint64_t MAX_PACK_SIZE = 4096;

/// Returns the offsets at which whole keys start in the bytes, in ascending order.
std::vector<std::size_t> keyOffsets(std::vector<std::uint8_t> const& bytes)
{
    std::vector<std::size_t> offsets;
    for (std::size_t offset = 0; offset + KLV::KEY_SIZE <= bytes.size(); ++offset) {
        // Only starts at which a whole key still fits are scanned: if KEY_SIZE is 16, 20 bytes
        // give a count of 5 at offset 0. The loop condition keeps the count at 1 or more, so the
        // unsigned subtraction does not wrap.
        void const* const match = std::memchr(&bytes[offset], KEY_PREFIX[0], bytes.size() - KLV::KEY_SIZE + 1 - offset);
        if (!match)
            break;
        offset = static_cast<std::uint8_t const*>(match) - bytes.data();
        if (std::memcmp(match, KEY_PREFIX, sizeof KEY_PREFIX) == 0)
            offsets.push_back(offset);
    }
    return offsets;
}

/// Calls `isWanted` with each key that starts at or behind `begin`, and its offset, from the end of the data backwards.
/// Returns true as soon as that does.
template <typename Predicate>
bool searchKeysBackwards(Reader& reader, std::uint64_t begin, Predicate isWanted)
{
    std::vector<std::uint8_t> block;
    // The end is taken once, so data that arrive during the search are left out. With 150000 bytes
    // and a begin of 0, the blocks start at 84464, 18928 and 0.
    for (std::uint64_t end = dataEnd(reader); end > begin;) {
        std::uint64_t const start = std::max(begin, saturatingDifference(end, SEARCH_BLOCK_SIZE));
        block.resize(end - start + KLV::KEY_SIZE - 1); // The last key may reach into the block searched before.
        reader.source().seek(start);
        KLV::Value value(reader.klvReader().source(), block.size());
        std::size_t size = 0;
        // A read may deliver less than asked for, so it is repeated until it returns 0. At the end
        // of the data the extra KEY_SIZE - 1 bytes do not exist, and the block shrinks.
        while (std::uint64_t const count = value.readUpTo(block.data() + size, block.size() - size))
            size += count;
        block.resize(size);
        std::vector<std::size_t> const offsets = keyOffsets(block);
        for (auto offset = offsets.rbegin(); offset != offsets.rend(); ++offset) {
            if (isWanted(KLV::Key(&block[*offset]), start + *offset))
                return true;
        }
        end = start;
    }
    return false;
}

} // namespace

Reader2::Reader2(DataIO::RandomAccessDataSource& source, Templates::SharedPtr<MetaMetadata::Dictionary> dictionary,
    std::uint64_t maximumToSkip, Partition::Flags flags)
    : Reader(source, std::move(dictionary), maximumToSkip, flags)
{
}

Reader2::Reader2(Reader2 const& other, DataIO::RandomAccessDataSource& source) : Reader(other, source)
{
    rememberIfFooter(lastLoadedPartition());
}

Partition* Reader2::rememberIfFooter(Partition* partition)
{
    // A partition of another kind, or null, leaves footer_ as it is and is still returned, so this
    // can be wrapped around a lookup.
    if (isFooter(partition))
        footer_ = partition;
    return partition;
}

Partition* Reader2::footerPartition()
{
    if (footer_ || isFooter(rememberIfFooter(indicatedLastPartition())))
        return footer_;
    // In a clip that is cut short the search goes a long way, so it is not made twice.
    std::uint64_t const size = dataEnd(*this);
    // The size of the data serves as the mark of a failed search: only when it has changed is the
    // search made again.
    if (size != sizeWithoutFooter_ && !searchLastPartition(true))
        sizeWithoutFooter_ = size;
    return footer_;
}

Partition* Reader2::lastPartition()
{
    if (footer_)
        return footer_;
    Partition* const last = indicatedLastPartition();
    return rememberIfFooter(last ? last : searchLastPartition(false));
}

Partition* Reader2::lastPartition(std::uint64_t searchWindow)
{
    Partition* const last = indicatedLastPartition();
    return rememberIfFooter(last ? last : searchLastPartition(searchWindow));
}

void Reader2::findNewPartitions(std::uint64_t searchWindow)
{
    std::uint64_t const end = dataEnd(*this);
    // If 10000 bytes have arrived, the last 14096 are searched, unless searchWindow is smaller.
    // Data that became shorter give 0 and no search.
    std::uint64_t const arrived = saturatingDifference(end, std::exchange(searchedEnd_, end));
    if (arrived > 0)
        lastPartition(std::min(saturatingSum(arrived, MAX_PACK_SIZE), searchWindow));
}

Partition* Reader2::indicatedLastPartition()
{
    Partition* const footer = lastPartitionFromHeaderFooterOffset();
    return footer ? footer : lastPartitionFromRIP();
}

Partition* Reader2::lastPartitionFromHeaderFooterOffset()
{
    std::uint64_t const footerOffset = requiredHeaderPartition().partitionPack().footerPartition();
    std::uint64_t const offset = saturatingSum(runInLength(), footerOffset);
    if (Partition* const known = find(offset); isFooter(known))
        return known;
    if (footerOffset == 0)
        return nullptr;

    Lookup const lookup(*this);
    // The end is taken before the read. Otherwise data that arrive meanwhile could make a pack
    // that was cut short look like a wrong footer offset, which throws below.
    std::uint64_t const end = dataEnd(*this);
    Partition* const partition = readPartitionAt(offset);
    if (!partition && source().absoluteOffset() >= end)
        return nullptr; // The data do not reach the end of the footer's pack.
    if (!isFooter(partition))
        QUORVEL_THROW(InvalidFormat, "Footer not found where indicated in header partition");
    return partition;
}

Partition* Reader2::lastPartitionFromRIP()
{
    if (!rip() || rip()->size() == 0)
        return nullptr;
    std::uint64_t const lastOffset = rip()->offsetIndexedMap().rbegin()->first;
    Partition* const known = find(saturatingSum(runInLength(), lastOffset));
    // The pack must itself name the offset that the random index pack gives. If it names another,
    // partitionAtOffset() makes the same test and reads that place anew.
    if (known && known->partitionPack().thisPartition() == lastOffset) {
        QUORVEL_ENFORCE(InvalidFormat, isFooter(known),
            "partition -> partitionPack ().partitionKind () == PartitionPack::FOOTER_PARTITION",
            "Last Partition indicated by RIP is not a Footer Partition");
        return known;
    }
    Lookup const lookup(*this);
    return partitionAtOffset(lastOffset);
}

Partition* Reader2::searchLastPartition(bool footerOnly)
{
    Lookup const lookup(*this);
    Partition* last = nullptr;
    // Seen from the end, essence before any readable partition pack means that the last partition
    // has a body and is no footer, so a search for the footer can stop there. A pack that cannot
    // be read leaves `last` null, and the search goes on towards the start.
    bool const ended = searchKeysBackwards(*this, 0, [&](KLV::Key const& key, std::uint64_t offset) {
        if (Packs::isPartitionPack(key))
            last = partitionInsideEssenceAt(offset);
        return last || (footerOnly && KLV::isEssence(key));
    });
    QUORVEL_ENFORCE(InvalidFormat, ended, "partition != 0", "No partition found");
    // The whole `||` expression is the condition of `?:`, so a partition that is no footer is
    // returned only if footerOnly is false.
    return isFooter(rememberIfFooter(last)) || !footerOnly ? last : nullptr;
}

Partition* Reader2::searchLastPartition(std::uint64_t searchWindow)
{
    Lookup const lookup(*this);
    Partition* last = nullptr;
    std::uint64_t const begin = saturatingDifference(dataEnd(*this), searchWindow);
    searchKeysBackwards(*this, begin, [&](KLV::Key const& key, std::uint64_t offset) {
        return Packs::isPartitionPack(key) && (last = partitionInsideEssenceAt(offset));
    });
    return last;
}

// Essence may hold any bytes, so what only looks like a partition pack is no failure.
Partition* Reader2::partitionInsideEssenceAt(std::uint64_t absoluteOffset)
{
    // Only the two exceptions caught here mean a chance match. Others end the search and reach its
    // caller.
    try {
        source().seek(absoluteOffset);
        std::uint64_t skipped = 0;
        bool essenceFound = false;
        return readPartition(maximumToSkip(), false, skipped, essenceFound);
    } catch (Exceptions::InvalidPartitionStatus const&) {
    } catch (Exceptions::InvalidLength const&) {
    }
    return nullptr;
}

Partition* Reader2::partitionAtOffset(std::uint64_t offset)
{
    headerPartition(); // That settles the length of the run-in.
    std::uint64_t const absoluteOffset = saturatingSum(runInLength(), offset);
    Partition* const known = find(absoluteOffset);
    return known && known->partitionPack().thisPartition() == offset ? known : readPartitionAt(absoluteOffset);
}

Partition* Reader2::backwardFirstPartitionWithFinalMetadata()
{
    if (Partition& header = requiredHeaderPartition(); hasFinalMetadata(header))
        return &header;
    Partition* const last = lastPartition();
    for (Partition* partition = last; partition; partition = previousPartition(partition)) {
        // An open partition counts too if its metadata are whole, and the one nearest to the end
        // wins. If there is none, the last partition is returned.
        if (hasWholeMetadata(*partition))
            return partition;
    }
    return last;
}

bool Reader2::loadRipFromFooter()
{
    if (loadRIP())
        return true;
    // Without the footer the walk back might start too early, and the pack built from it would
    // lack the partitions behind, so none is built.
    Partition* partition = footerPartition();
    if (!partition)
        return false;
    auto built = std::make_unique<Packs::RandomIndexPack>();
    for (; partition; partition = previousPartition(partition))
        built->add(partition->partitionPack().bodySID(), partition->partitionPack().thisPartition());
    return loadRIP(std::move(built));
}

} // namespace Quorvel::MXFIO
