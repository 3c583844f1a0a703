/*
 * Delays the parsing of a partition's index table segments until an edit unit asks for them.
 * Loading parses segments only up to the first useful one and keeps those behind it as bytes. A
 * search, or a request for the last segment, then parses single ones out of these. Each useful
 * segment also goes into the borrowed cache, from which a search behind the first segment takes
 * its answer.
 */
#include "DelayedPartition.h"

#include "GuessThenBisect.h"
#include "SegmentCoverage.h"
#include "UntilDamage.h"

#include <Quorvel/DataIO/BorrowedDataSource.h>
#include <Quorvel/KLV/ReadRest.h>
#include <Quorvel/MXFIO/Partition.h>

#include <utility>

namespace Quorvel::MXFIO {

DelayedPartition::DelayedPartition(Partition const& partition, IndexTableCache& cache) : cache_(cache)
{
    untilDamage([&] { load(partition); });
}

void DelayedPartition::load(Partition const& partition)
{
    partition.rewind();
    while (std::unique_ptr<KLV::Packet> const packet = partition.nextIndexTableSegmentsKLV()) {
        KLV::PacketHeader const header{
            packet->key(), packet->berLength(), packet->length(), packet->keyAbsoluteOffset()};
        // Segments in front of the first useful one are parsed and dropped, so later_ holds only
        // what lies behind first_.
        if (first_)
            later_.push_back({header, KLV::readRest(packet->value()), nullptr});
        else
            first_ = parseIfUseful(*packet);
    }
}

SharedIndexSegment DelayedPartition::parseIfUseful(KLV::Packet& packet)
{
    SharedIndexSegment const segment(new IndexTables::IndexTableSegmentWithGOPInfo(packet, nullptr));
    if (!isSegmentUseful(segment.get()))
        return nullptr;
    cache_.cache(segment);
    return segment;
}

// The result is null for a segment that is damaged or not useful.
SharedIndexSegment const& DelayedPartition::parsed(KeptSegment& kept)
{
    if (!kept.bytes.empty()) {
        // Taking the bytes out before parsing allows one attempt only: a damaged segment stays
        // null and is not parsed again.
        std::vector<std::uint8_t> const bytes = std::exchange(kept.bytes, {});
        DataIO::BorrowedDataSource source(bytes);
        KLV::Packet packet(kept.header.key, kept.header.berLength, bytes.size(), source, kept.header.keyOffset);
        untilDamage([&] { kept.segment = parseIfUseful(packet); });
    }
    return kept.segment;
}

SharedIndexSegment DelayedPartition::lastSegment()
{
    for (auto kept = later_.rbegin(); kept != later_.rend(); ++kept) {
        if (parsed(*kept))
            return kept->segment;
    }
    return first_;
}

SharedIndexSegment DelayedPartition::findSegment(long long editUnit)
{
    if (!first_ || editUnit < startOf(*first_))
        return nullptr;
    if (covers(*first_, editUnit))
        return first_;

    // The guess takes all segments to be as long as the first.
    Templates::Int128 const length = Templates::Int128{endOf(*first_)} - startOf(*first_);
    // If the first segment runs from 0 to an end of 250 and unit 1000 is sought, 750 / 250 guesses
    // index 3, where equal segments would start at 1000. The wide type keeps the differences from
    // overflowing.
    Templates::Int128 const behindFirst = Templates::Int128{editUnit} - endOf(*first_);
    std::size_t const guess = length > 0 ? static_cast<std::size_t>(behindFirst / length) : 0;

    guessThenBisect(0, later_.size(), guess, [&](std::size_t index) {
        SharedIndexSegment const& segment = parsed(later_[index]);
        // Such a segment has no known range, so it cannot tell in which direction to go on.
        if (!segment)
            return Whereabouts::NO_IDEA;
        if (editUnit < startOf(*segment))
            return Whereabouts::EARLIER;
        return covers(*segment, editUnit) ? Whereabouts::HERE : Whereabouts::LATER;
    });
    return cache_.indexSegment(editUnit);
}

} // namespace Quorvel::MXFIO
