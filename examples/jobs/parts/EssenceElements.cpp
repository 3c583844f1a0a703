/*
 * Works out which stored essence a programme leaves partly or wholly unplayed, and sorts elements
 * by the type in their track number. `partlyPlayedTracks` adds up how long the clips play each
 * source track, and compares the sums with the durations of the source tracks. It works in
 * seconds, since a programme and its sources may have different edit rates. Names of elements
 * compare without their element count, which lets them match although writers count differently.
 */
#include "EssenceElements.h"

#include "EssenceTracks.h"

#include <Quorvel/MXFIO/ContentStorageReader.h>
#include <Quorvel/MXFIO/EssenceUtils.h>

#include <iomanip>
#include <map>
#include <sstream>
#include <utility>

namespace Jobs {

using namespace Quorvel;
using namespace Quorvel::Metadata::Structural;

std::list<TimelineTrack*> timedEssenceTracks(GenericPackage const& package)
{
    std::list<TimelineTrack*> tracks = essenceTracksOf(package);
    // The functions below follow the track ID and divide by the edit rate without asking again, so
    // tracks without an ID or with a rate of zero or less must go.
    tracks.remove_if([](TimelineTrack const* track) {
        return !track->trackID() || !track->editRate() || track->editRate()->value() <= 0;
    });
    return tracks;
}

namespace {

/// The first is the PackageUID of a source package, and the second the ID of one of its tracks.
using SourceTrack = std::pair<Types::UMID32, std::uint32_t>;

/// Returns for how long the clips of a package play each source track.
std::map<SourceTrack, Seconds> playedTimes(GenericPackage const& package)
{
    // In seconds, this is longer than any real track, so subtracting it always leaves less than
    // nothing unplayed.
    constexpr long long FOREVER = 1LL << 40;
    std::map<SourceTrack, Seconds> times;
    for (TimelineTrack const* const track : timedEssenceTracks(package)) {
        for (unsigned int i = 0; i < track->sequence()->structuralComponentsCount(); ++i) {
            auto const* const clip = dynamic_cast<SourceClip const*>(track->sequence()->structuralComponent(i));
            if (!clip || !clip->sourcePackageUID() || !clip->sourceTrack() || !clip->duration())
                continue;
            Seconds const time = MXFIO::editUnits2Seconds(clip->duration()->value(), track->editRate()->value());
            // Several clips may play the same source track, so their times add up: clips of 4 and
            // 6 seconds make 10.
            Seconds& sum = times[{*clip->sourcePackageUID(), clip->sourceTrack()->value()}];
            sum = sum + (time < 0 ? FOREVER : time); // A clip of unknown duration plays to the end.
        }
    }
    return times;
}

constexpr std::uint32_t SYSTEM_ITEM = 4;
constexpr std::uint32_t PICTURE_ITEM = 5;
constexpr std::uint32_t DATA_ITEM = 7;
constexpr std::uint32_t COMPOUND_ITEM = 8;

/// The lower half of the first byte of a track number is the type of the item.
std::uint32_t itemTypeOf(std::uint32_t trackNumber) { return trackNumber >> 24 & 0x0F; }

} // namespace

bool isEssenceElement(KLV::Key const& key)
{
    // The mask accepts 0x0C to 0x0F in the ninth byte. The tenth is not looked at.
    bool const isElement = (key[8] & 0xFC) == 0x0C && key[10] == 0x03 && key[11] == 0x01;
    return isElement && itemTypeOf(MXFIO::key2TrackNumber(key)) != SYSTEM_ITEM;
}

Seconds durationOf(TimelineTrack const& track)
{
    Types::Length const* const duration = track.sequence() ? track.sequence()->duration() : nullptr;
    // The track must have an edit rate. A negative length stays negative, so callers need only
    // test for less than zero.
    return duration ? MXFIO::editUnits2Seconds(duration->value(), track.editRate()->value()) : -1;
}

std::strong_ordering operator<=>(ElementName const& left, ElementName const& right)
{
    // With the same BodySID, 0x15010500 and 0x15020500 are equal, as both become 0x15000500. A
    // sorted set or map would keep only one of them.
    constexpr std::uint32_t ELEMENT_COUNT = 0x00FF0000;
    return std::pair(left.bodySID, left.trackNumber & ~ELEMENT_COUNT) <=>
           std::pair(right.bodySID, right.trackNumber & ~ELEMENT_COUNT);
}

std::vector<PartlyPlayedTrack> partlyPlayedTracks(ContentStorage const& storage, GenericPackage const& programme)
{
    std::vector<PartlyPlayedTrack> partlyPlayed;
    std::map<SourceTrack, Seconds> times = playedTimes(programme);
    for (unsigned int i = 0; i < storage.essenceContainerDataCount(); ++i) {
        EssenceContainerData const* const container = storage.essenceContainerData(i);
        GenericPackage const* const source = container ? container->linkedPackage() : nullptr;
        if (!source || !container->bodySID() || container->bodySID()->value() == 0)
            continue; // This essence is in another file.
        for (TimelineTrack const* const track : timedEssenceTracks(*source)) {
            std::uint32_t const trackID = track->trackID()->value();
            // A track that no clip plays gets a sum of zero here, so its whole duration is
            // unplayed. If the duration is unknown, the difference is negative and the track is
            // not listed.
            Seconds const unplayed = durationOf(*track) - times[{*container->linkedPackageUID(), trackID}];
            std::uint32_t const trackNumber = track->trackNumber() ? track->trackNumber()->value() : 0;
            // Less than one edit unit may come from rounding between rates, and is ignored. Of 10
            // seconds at 25 Hz, 9.96 played leave 0.04, which is one whole unit, so the track is
            // listed.
            if (unplayed >= MXFIO::editUnits2Seconds(1, track->editRate()->value()))
                partlyPlayed.push_back({trackID, {container->bodySID()->value(), trackNumber}});
        }
    }
    return partlyPlayed;
}

std::string tellOfUnsaved(ElementName const& element)
{
    std::ostringstream sentence;
    // The BodySID must be written before std::hex, which stays in force for later numbers. The
    // zeros keep all eight digits, as in 05010500.
    sentence << "No track was saved from the essence with the BodySID " << element.bodySID << " and the track number "
             << std::hex << std::setw(8) << std::setfill('0') << element.trackNumber << '.';
    return sentence.str();
}

bool hasPictures(ElementName const& element)
{
    // Only the lower half of the first byte counts, so that 0x05 and 0x15 both mean pictures.
    std::uint32_t const type = itemTypeOf(element.trackNumber);
    return type == PICTURE_ITEM || type == COMPOUND_ITEM;
}

bool isData(ElementName const& element) { return itemTypeOf(element.trackNumber) == DATA_ITEM; }

} // namespace Jobs
