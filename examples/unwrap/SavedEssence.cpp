#include "SavedEssence.h"

#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/MXFIO/EssenceUtils.h>

#include <algorithm>
#include <limits>

using namespace Quorvel;
using Jobs::ElementName, Jobs::isEssenceElement, Jobs::PartlyPlayedTrack;

void SavedEssence::add(KLV::Packet const& packet)
{
    std::uint64_t const start = packet.keyAbsoluteOffset();
    std::uint32_t const bodySID = reader_.find(start)->partitionPack().bodySID();
    std::uint64_t& savedEnd = savedEnds_[{bodySID, MXFIO::key2TrackNumber(packet.key())}];
    // An edit unit that spans several packets is a copy, whose offsets do not count from the start of the file.
    savedEnd = std::max({savedEnd, start + 1, packet.value().absoluteOffset()});
}

SavedEssence::Rest SavedEssence::findRest(std::vector<PartlyPlayedTrack> const& partlyPlayed, bool searchesAll)
{
    std::set<ElementName> unsaved;
    for (auto* partition = reader_.headerPartition(); partition; partition = reader_.nextPartition(partition)) {
        std::uint64_t const start = partition->bodyAbsoluteOffset();
        std::uint64_t const earliestEnd = searchesAll ? 0 : earliestSavedEnd(partition->partitionPack().bodySID());
        search(*partition, start, /*toEnd*/ earliestEnd <= start, unsaved);
        if (earliestEnd > start && reader_.find(earliestEnd) == partition)
            search(*partition, earliestEnd, /*toEnd*/ true, unsaved);
    }
    for (PartlyPlayedTrack const& track : partlyPlayed)
        unsaved.erase(track.element);

    Rest rest;
    for (ElementName const& element : unsaved)
        if (savedEnds_.contains(element))
            rest.goesOn = true;
        else
            rest.elements.push_back(element);
    return rest;
}

std::uint64_t SavedEssence::earliestSavedEnd(std::uint32_t bodySID) const
{
    std::uint64_t earliest = std::numeric_limits<std::uint64_t>::max();
    for (auto const& [element, end] : savedEnds_) {
        if (element.bodySID == bodySID)
            earliest = std::min(earliest, end);
    }
    return earliest;
}

/// Looks at the packets from an offset on, either to the end of the partition or until an element comes again.
void SavedEssence::search(MXFIO::Partition& partition, std::uint64_t offset, bool toEnd, std::set<ElementName>& unsaved)
{
    std::set<ElementName> met;
    reader_.source().seek(offset);
    try {
        while (auto const header = partition.nextBodyHeader(0)) {
            if (isEssenceElement(header->key)) {
                ElementName const element{partition.partitionPack().bodySID(), MXFIO::key2TrackNumber(header->key)};
                if (!met.insert(element).second && !toEnd)
                    return;
                if (hasUnsavedBytes(element, *header))
                    unsaved.insert(element);
            }
            reader_.klvReader().skipValue(*header);
        }
    } catch (Exceptions::KeyNotFound const&) {
        // No packet follows, but other bytes, such as room that a recorder has not used.
    } catch (Exceptions::NotEnoughData const&) {
        // The file is cut short inside a key or a length.
    }
}

bool SavedEssence::hasUnsavedBytes(ElementName const& element, KLV::PacketHeader const& packet) const
{
    auto const saved = savedEnds_.find(element);
    if (saved == savedEnds_.end() || packet.keyOffset >= saved->second)
        return packet.length > 0;
    // Of a clip, the end may be missing.
    std::uint64_t const fileEnd = reader_.source().absoluteOffset() + reader_.source().remaining();
    return packet.valueOffset() < saved->second && saved->second < std::min(packet.endOffset(), fileEnd);
}
