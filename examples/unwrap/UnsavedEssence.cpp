#include "UnsavedEssence.h"

#include "../jobs/EssenceTracks.h"

#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/MXFIO/ContentStorageReader.h>
#include <Quorvel/MXFIO/EssenceUtils.h>

#include <algorithm>
#include <iomanip>
#include <iostream>
#include <limits>

using namespace Quorvel;
using namespace Quorvel::Metadata::Structural;
using Jobs::essenceTracksOf;

namespace {

/// Returns the essence tracks that can be told apart and measured.
std::list<TimelineTrack*> timedEssenceTracks(GenericPackage const& package)
{
    std::list<TimelineTrack*> tracks = essenceTracksOf(package);
    tracks.remove_if([](TimelineTrack const* track) {
        return !track->trackID() || !track->editRate() || track->editRate()->value() <= 0;
    });
    return tracks;
}

/// The first is the PackageUID of a source package, and the second the ID of one of its tracks.
using SourceTrack = std::pair<Types::UMID32, std::uint32_t>;

/// Returns for how long the clips of a package play each source track.
std::map<SourceTrack, Seconds> playedTimes(GenericPackage const& package)
{
    constexpr long long FOREVER = 1LL << 40;
    std::map<SourceTrack, Seconds> times;
    for (TimelineTrack const* const track : timedEssenceTracks(package)) {
        for (unsigned int i = 0; i < track->sequence()->structuralComponentsCount(); ++i) {
            auto const* const clip = dynamic_cast<SourceClip const*>(track->sequence()->structuralComponent(i));
            if (!clip || !clip->sourcePackageUID() || !clip->sourceTrack() || !clip->duration())
                continue;
            Seconds const time = MXFIO::editUnits2Seconds(clip->duration()->value(), track->editRate()->value());
            Seconds& sum = times[{*clip->sourcePackageUID(), clip->sourceTrack()->value()}];
            sum = sum + (time < 0 ? FOREVER : time); // A clip of unknown duration plays to the end.
        }
    }
    return times;
}

constexpr std::uint32_t SYSTEM_ITEM = 4;
constexpr std::uint32_t DATA_ITEM = 7;

/// The lower half of the first byte of a track number is the type of the item.
std::uint32_t itemTypeOf(std::uint32_t trackNumber) { return trackNumber >> 24 & 0x0F; }

/// Tells whether a key names an essence element that may have a track, whatever organisation has registered it.
bool isEssenceElement(KLV::Key const& key)
{
    bool const isElement = (key[8] & 0xFC) == 0x0C && key[10] == 0x03 && key[11] == 0x01;
    return isElement && itemTypeOf(MXFIO::key2TrackNumber(key)) != SYSTEM_ITEM;
}

} // namespace

Seconds durationOf(TimelineTrack const& track)
{
    Types::Length const* const duration = track.sequence() ? track.sequence()->duration() : nullptr;
    return duration ? MXFIO::editUnits2Seconds(duration->value(), track.editRate()->value()) : -1;
}

SavedEssence::Element SavedEssence::elementOf(std::uint32_t bodySID, std::uint32_t trackNumber)
{
    constexpr std::uint32_t ELEMENT_COUNT = 0x00FF0000;
    return {bodySID, trackNumber & ~ELEMENT_COUNT};
}

void SavedEssence::add(KLV::Packet const& packet)
{
    std::uint64_t const start = packet.keyAbsoluteOffset();
    std::uint32_t const bodySID = reader_.find(start)->partitionPack().bodySID();
    std::uint64_t& savedEnd = savedEnds_[elementOf(bodySID, MXFIO::key2TrackNumber(packet.key()))];
    // An edit unit that spans several packets is a copy, whose offsets do not count from the start of the file.
    savedEnd = std::max({savedEnd, start + 1, packet.value().absoluteOffset()});
}

void SavedEssence::tellOfTheRest(std::string const& file, ContentStorage const& storage, GenericPackage const& package)
{
    std::set<Element> const unplayed = nameUnplayedElements(storage, package);
    bool const lacksTracks = savedEnds_.size() < essenceTracksOf(package).size();
    bool goesOn = false;
    for (auto const& [element, trackNumber] : findUnsavedElements(/*searchesAll*/ lacksTracks)) {
        if (unplayed.contains(element))
            continue;
        if (savedEnds_.contains(element)) {
            goesOn = true;
            continue;
        }
        // Many files have ancillary data that no track describes.
        bool const isUsual = itemTypeOf(trackNumber) == DATA_ITEM && !lacksTracks;
        std::ostream& stream = isUsual ? std::cout : std::cerr << file << ": Warning: ";
        stream << "No track was saved from the essence with the BodySID " << element.first << " and the track number "
               << std::hex << std::setw(8) << std::setfill('0') << trackNumber << std::dec << ".\n";
    }
    if (goesOn)
        std::cerr << file << ": Warning: the essence goes on behind the end of its tracks. That part was not saved.\n";
}

/// Returns the elements of which the package plays only a part: its clips may be shorter, or it is one of several.
std::set<SavedEssence::Element> SavedEssence::nameUnplayedElements(
    ContentStorage const& storage, GenericPackage const& package)
{
    std::set<Element> unplayedElements;
    std::map<SourceTrack, Seconds> times = playedTimes(package);
    for (unsigned int i = 0; i < storage.essenceContainerDataCount(); ++i) {
        EssenceContainerData const* const container = storage.essenceContainerData(i);
        GenericPackage const* const source = container ? container->linkedPackage() : nullptr;
        if (!source || !container->bodySID() || container->bodySID()->value() == 0)
            continue; // This essence is in another file.
        for (TimelineTrack const* const track : timedEssenceTracks(*source)) {
            Seconds const unplayed =
                durationOf(*track) - times[{*container->linkedPackageUID(), track->trackID()->value()}];
            if (unplayed < MXFIO::editUnits2Seconds(1, track->editRate()->value()))
                continue;
            std::uint32_t const bodySID = container->bodySID()->value();
            if (track->trackNumber())
                unplayedElements.insert(elementOf(bodySID, track->trackNumber()->value()));
            std::cout << "Not all essence with the BodySID " << bodySID
                      << " was saved. The package plays only a part of its track " << track->trackID()->value()
                      << ".\n";
        }
    }
    return unplayedElements;
}

/// Returns the elements of which the file has more than was saved, with their whole track numbers. Only keys and
/// lengths are read, and only at the start of each partition and behind the earliest end of a saved element, unless
/// everything is to be searched.
std::map<SavedEssence::Element, std::uint32_t> SavedEssence::findUnsavedElements(bool searchesAll)
{
    std::map<Element, std::uint32_t> unsaved;
    for (auto* partition = reader_.headerPartition(); partition; partition = reader_.nextPartition(partition)) {
        std::uint64_t const start = partition->bodyAbsoluteOffset();
        std::uint64_t const earliestEnd = searchesAll ? 0 : earliestSavedEnd(partition->partitionPack().bodySID());
        search(*partition, start, /*toEnd*/ earliestEnd <= start, unsaved);
        if (earliestEnd > start && reader_.find(earliestEnd) == partition)
            search(*partition, earliestEnd, /*toEnd*/ true, unsaved);
    }
    return unsaved;
}

std::uint64_t SavedEssence::earliestSavedEnd(std::uint32_t bodySID) const
{
    std::uint64_t earliest = std::numeric_limits<std::uint64_t>::max();
    for (auto const& [element, end] : savedEnds_) {
        if (element.first == bodySID)
            earliest = std::min(earliest, end);
    }
    return earliest;
}

/// Looks at the packets from an offset on, either to the end of the partition or until an element comes again.
void SavedEssence::search(
    MXFIO::Partition& partition, std::uint64_t offset, bool toEnd, std::map<Element, std::uint32_t>& unsaved)
{
    std::set<Element> met;
    reader_.source().seek(offset);
    try {
        while (auto const header = partition.nextBodyHeader(0)) {
            if (isEssenceElement(header->key)) {
                std::uint32_t const trackNumber = MXFIO::key2TrackNumber(header->key);
                Element const element = elementOf(partition.partitionPack().bodySID(), trackNumber);
                if (!met.insert(element).second && !toEnd)
                    return;
                if (hasUnsavedBytes(element, *header))
                    unsaved.emplace(element, trackNumber);
            }
            reader_.klvReader().skipValue(*header);
        }
    } catch (Exceptions::KeyNotFound const&) {
        // No packet follows, but other bytes, such as room that a recorder has not used.
    } catch (Exceptions::NotEnoughData const&) {
        // The file is cut short inside a key or a length.
    }
}

bool SavedEssence::hasUnsavedBytes(Element const& element, KLV::PacketHeader const& packet) const
{
    auto const saved = savedEnds_.find(element);
    if (saved == savedEnds_.end() || packet.keyOffset >= saved->second)
        return packet.length > 0;
    // Of a clip, the end may be missing.
    std::uint64_t const fileEnd = reader_.source().absoluteOffset() + reader_.source().remaining();
    return packet.valueOffset() < saved->second && saved->second < std::min(packet.endOffset(), fileEnd);
}
