/*
 * Prints a line for each partition that the reader hands over, from the header partition on, and
 * below it the index table segments found there, on request with their entries. Each segment is
 * parsed from its packet, printed and dropped before the next is read. At the end come the random
 * index pack, if there is one, and a note when the footer partition is missing.
 */
#include "Reports.h"
#include "Text.h"

#include <Quorvel/IndexTables/IndexTableSegment.h>
#include <Quorvel/KLV/Packet.h>

#include <iomanip>
#include <iostream>

using namespace Quorvel;
using IndexTables::IndexTableSegment;
using Packs::PartitionPack;

namespace {

void printPack(PartitionPack const& pack)
{
    char const* const kinds[] = {"Header", "Body", "Footer"};
    // The kind less HEADER_PARTITION is the index, so the array must keep the order of the
    // constants.
    std::cout << kinds[pack.partitionKind() - PartitionPack::HEADER_PARTITION] << " partition at "
              << pack.thisPartition() << (pack.isOpen() ? ", open" : ", closed")
              << (pack.isComplete() ? " and complete" : " and incomplete");
    if (pack.headerByteCount() != 0)
        std::cout << ", header metadata";
    if (pack.bodySID() != 0)
        std::cout << (pack.isGenericStreamsPartition() ? ", generic stream " : ", essence of BodySID ")
                  << pack.bodySID();
    std::cout << '\n';
}

void printSegment(IndexTableSegment const& segment)
{
    std::cout << "  Index of BodySID " << segment.bodySID().value() << " at " << toText(&segment.indexEditRate())
              << ": ";
    if (segment.indexDuration().value() == 0)
        std::cout << "all";
    else
        std::cout << segment.indexDuration().value();
    std::cout << " edit units from " << segment.indexStartPosition().value();
    // The size is left out when it is absent or 0, as there is then no fixed size to tell.
    if (Types::UInt32 const* const size = segment.editUnitByteCount(); size && size->value() != 0)
        std::cout << ", " << size->value() << " bytes each";
    std::cout << '\n';
}

void printEntries(IndexTableSegment const& segment)
{
    for (std::uint32_t i = 0; i < segment.indexEntryCount(); ++i) {
        IndexTables::IndexEntry const& entry = segment.indexEntry(i);
        // Key frames are tested first; what is neither a key frame nor predicted backward counts
        // as P.
        char const pictureType = entry.isKeyFrame() ? 'I' : entry.backwardPrediction() ? 'B' : 'P';
        // i counts from the segment's start position: entry 3 of a segment from 250 is edit unit
        // 253. int{} has small integer types print as numbers and not as characters.
        std::cout << std::setw(10) << i << ": " << pictureType << " at " << entry.streamOffset() << ", temporal offset "
                  << int{entry.temporalOffset()} << ", key frame offset " << int{entry.keyFrameOffset()}
                  << (entry.randomAccess() ? ", random access\n" : "\n");
    }
}

} // namespace

void printPartitions(MXFIO::Reader2& reader, bool withEntries)
{
    for (auto* partition = reader.headerPartition(); partition; partition = reader.nextPartition(partition)) {
        printPack(partition->partitionPack());
        partition->rewind();
        while (auto const packet = partition->nextIndexTableSegmentsKLV()) {
            IndexTableSegment const segment(*packet, nullptr);
            printSegment(segment);
            if (withEntries)
                printEntries(segment);
        }
    }
    if (reader.rip())
        std::cout << "Random index pack of " << reader.rip()->size() << " partitions\n";
    if (!reader.footerPartition())
        std::cout << "There is no footer partition: the file is cut short or still being written.\n";
}
