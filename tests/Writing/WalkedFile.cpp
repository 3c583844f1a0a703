/*
 * Parses the bytes of an MXF file packet by packet into partitions and checks the partition packs
 * against what is really there. The constructor sorts each packet into the current partition and
 * closes that partition when the next pack or the end comes. Only then are the sizes and offsets
 * known that the packs are compared with. A mismatch is reported as a test failure and does not
 * stop the walk, so the layout, the essence and the index coverage can still be asked for
 * afterwards.
 */
#include "WalkedFile.h"

#include <Quorvel/DataIO/Memory/MemoryDataSource.h>
#include <Quorvel/IndexTables/IndexTableSegment.h>
#include <Quorvel/KLV/Reader.h>
#include <Quorvel/Packs/RandomIndexPack.h>

#include <gtest/gtest.h>

#include <algorithm>
#include <map>

namespace Quorvel::Tests {

namespace {

using Packs::PartitionPack;
using Partition = WalkedFile::Partition;

/// Puts a packet that is no fill item into the part of its partition that it belongs to.
void add(Partition& partition, KLV::Packet& packet, std::size_t position, std::string const& value)
{
    bool const isSegment = packet.key() == IndexTables::IndexTableSegment::key();
    constexpr int CATEGORY_BYTE = 4;
    bool const isEssence = packet.key()[CATEGORY_BYTE] == 0x01; // Sets and packs have 0x02.
    if (partition.metadataStart == 0)
        partition.metadataStart = position;
    // Zero means not seen yet, which works because the partition pack comes before these parts.
    // Essence also sets the start of the index: with essence at 500 and no segment, both starts
    // are 500 and the index has 0 bytes.
    if (partition.indexStart == 0 && (isSegment || isEssence))
        partition.indexStart = position;
    if (partition.essenceStart == 0 && isEssence)
        partition.essenceStart = position;

    if (isSegment) {
        IndexTables::IndexTableSegment const segment(packet, nullptr);
        EXPECT_EQ(segment.indexSID()->value(), partition.pack.indexSID());
        partition.segments.push_back(
            {segment.bodySID().value(), segment.indexStartPosition().value(), segment.indexDuration().value()});
    } else if (isEssence) {
        partition.elements.push_back(value);
    }
}

void close(Partition& partition, std::size_t position)
{
    partition.end = position;
    // A missing part starts at the end and so is empty. Metadata from 200 to an end of 900, with
    // nothing behind it, gives 700 header bytes, 0 index bytes and no essence.
    for (std::size_t* const start : {&partition.metadataStart, &partition.indexStart, &partition.essenceStart})
        if (*start == 0)
            *start = position;
}

void checkPacks(std::vector<Partition> const& partitions, std::size_t runIn)
{
    std::map<std::uint32_t, std::uint64_t> essenceBytes;
    std::uint64_t previous = 0;
    for (Partition const& partition : partitions) {
        SCOPED_TRACE("the partition at " + std::to_string(partition.start));
        PartitionPack const& pack = partition.pack;
        EXPECT_EQ(pack.thisPartition(), partition.start - runIn);
        // The exchange yields the offset of the partition before and stores this one for the next
        // round. Partitions at 0, 1000 and 3000 must name 0, 0 and 1000.
        EXPECT_EQ(pack.previousPartition(), std::exchange(previous, pack.thisPartition()));
        // An offset of 0 is accepted as a footer position that is not filled in.
        if (pack.footerPartition() != 0) {
            EXPECT_EQ(pack.footerPartition(), partitions.back().start - runIn);
        }
        EXPECT_EQ(pack.headerByteCount(), partition.indexStart - partition.metadataStart);
        EXPECT_EQ(pack.indexByteCount(), partition.essenceStart - partition.indexStart);
        EXPECT_EQ(pack.indexSID() != 0, !partition.segments.empty());
        EXPECT_TRUE(pack.bodySID() != 0 || partition.elements.empty()) << "There is essence without a BodySID.";
        if (!pack.isGenericStreamsPartition()) {
            EXPECT_EQ(pack.bodyOffset(), essenceBytes[pack.bodySID()]);
        }
        // Added after the check, so a pack has to give the bytes of its BodySID in the partitions
        // before it. Fill items behind the first element count too, since the measure runs to the
        // end of the partition.
        essenceBytes[pack.bodySID()] += partition.end - partition.essenceStart;
        // A KAG size of 0 is taken as 1 to avoid a division by zero.
        for (std::size_t const start : {partition.metadataStart, partition.indexStart, partition.essenceStart})
            EXPECT_EQ((start - partition.start) % std::max(pack.kagSize(), 1u), 0u) << "This is off the grid.";
    }
}

void checkRandomIndexPack(Packs::RandomIndexPack const& rip, std::vector<Partition> const& partitions)
{
    ASSERT_EQ(rip.size(), partitions.size());
    for (Partition const& partition : partitions) {
        auto const entry = rip.offsetIndexedMap().find(partition.pack.thisPartition());
        ASSERT_NE(entry, rip.offsetIndexedEnd());
        // The last partition of a stream may be listed under its BodySID although it has no essence.
        if (partition.pack.bodySID() != 0 || partition.pack.partitionKind() != PartitionPack::BODY_PARTITION) {
            EXPECT_EQ(entry->second, partition.pack.bodySID());
        }
    }
}

} // namespace

WalkedFile::WalkedFile(std::string const& bytes, std::size_t runIn)
{
    DataIO::Memory::MemoryDataSource source(reinterpret_cast<std::uint8_t const*>(bytes.data()), bytes.size());
    source.skip(runIn);
    KLV::Reader reader(source);
    std::size_t position = runIn;
    while (position < bytes.size() && !hasRandomIndexPack) {
        std::uint64_t skipped = 0;
        auto const packet = reader.nextKLV(skipped, 0);
        std::size_t const valueStart = source.absoluteOffset();
        std::size_t const length = packet->length();
        hasRandomIndexPack = Packs::isRandomIndexPack(packet->key());
        bool const isPack = Packs::isPartitionPack(packet->key());
        // The random index pack belongs to no partition, so it ends the last one just as a new
        // partition pack does. This has to come before push_back(), which changes what back()
        // refers to.
        if ((isPack || hasRandomIndexPack) && !partitions.empty())
            close(partitions.back(), position);

        if (hasRandomIndexPack)
            checkRandomIndexPack(Packs::RandomIndexPack(*packet), partitions);
        else if (isPack)
            partitions.push_back({PartitionPack(*packet), position});
        else if (!KLV::isFillItem(packet->key()))
            add(partitions.at(partitions.size() - 1), *packet, position, bytes.substr(valueStart, length));
        position = valueStart + length;
    }
    EXPECT_EQ(position, bytes.size()) << "The last packet does not end with the file.";
    if (!hasRandomIndexPack)
        close(partitions.back(), position);
    checkPacks(partitions, runIn);
}

std::string WalkedFile::layout() const
{
    std::string text;
    for (Partition const& partition : partitions) {
        PartitionPack const& pack = partition.pack;
        text += text.empty() ? "" : " | ";
        // The lookup needs the kinds header, body and footer to be consecutive numbers in this
        // order.
        text += pack.isGenericStreamsPartition() ? 'G' : "HBF"[pack.partitionKind() - PartitionPack::HEADER_PARTITION];
        text += pack.headerByteCount() != 0 ? " meta" : "";
        for (Segment const& segment : partition.segments)
            text += " index" + std::to_string(segment.bodySID) + ":" + std::to_string(segment.start) + "-" +
                    std::to_string(segment.start + segment.duration);
        // A BodySID without elements still prints, as in 1*0, which tells it from a partition that
        // has no BodySID.
        if (pack.bodySID() != 0)
            text += " " + std::to_string(pack.bodySID()) + "*" + std::to_string(partition.elements.size());
    }
    return text;
}

std::string WalkedFile::essenceOf(std::uint32_t bodySID) const
{
    std::string essence;
    for (Partition const& partition : partitions)
        if (partition.pack.bodySID() == bodySID)
            for (std::string const& element : partition.elements)
                essence += element;
    return essence;
}

long long WalkedFile::indexedEditUnitsOf(std::uint32_t bodySID) const
{
    // Segments count in file order and only if they leave no gap. 0-2, 2-4 and 4-5 give 5, but 0-2
    // and 4-5 give 2, and a repeated segment adds nothing.
    long long covered = 0;
    for (Partition const& partition : partitions)
        for (Segment const& segment : partition.segments)
            if (segment.bodySID == bodySID && segment.start <= covered)
                covered = std::max(covered, segment.start + segment.duration);
    return covered;
}

} // namespace Quorvel::Tests
