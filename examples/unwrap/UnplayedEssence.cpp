#include "UnplayedEssence.h"

#include <Quorvel/MXFIO/ContentStorageReader.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>

#include <iostream>
#include <list>
#include <map>
#include <utility>

using namespace Quorvel;
using namespace Quorvel::Metadata::Structural;

namespace {

/// Returns the essence tracks that can be told apart and measured.
std::list<TimelineTrack*> timedEssenceTracks(GenericPackage const& package)
{
    std::list<TimelineTrack*> tracks;
    getAllEssenceTracks(package, tracks);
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

} // namespace

Seconds durationOf(TimelineTrack const& track)
{
    Types::Length const* const duration = track.sequence() ? track.sequence()->duration() : nullptr;
    return duration ? MXFIO::editUnits2Seconds(duration->value(), track.editRate()->value()) : -1;
}

bool nameUnplayedEssence(ContentStorage const& storage, GenericPackage const& package)
{
    bool isNamed = false;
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
            isNamed = true;
            std::cout << "Not all essence with the BodySID " << container->bodySID()->value()
                      << " was saved. The package plays only a part of its track " << track->trackID()->value()
                      << ".\n";
        }
    }
    return isNamed;
}
