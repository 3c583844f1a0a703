/*
 * Assembles a material package from a timecode track and one track proxy for each added track, and
 * derives the timecode duration from the others. Tracks and clips are added first; update() then
 * brings each track up to date, collects the time it covers and passes the overall span to the
 * timecode track. The proxies live as long as this object, so the pointers handed to the host do
 * too.
 */
#include "MaterialPackageProxy_impl.h"

#include <Quorvel/Metadata/DescriptiveTracks.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>

#include <algorithm>

namespace Quorvel::OPBuilders {

using namespace Structural;

namespace {

// Two distinct packages count as different when either has no UID.
bool haveSameUID(GenericPackage const& left, GenericPackage const& right)
{
    return &left == &right || (left.packageUID() && right.packageUID() && *left.packageUID() == *right.packageUID());
}

} // namespace

MaterialPackageProxy_impl::MaterialPackageProxy_impl(ProxyBase const& base, Metadata::NewSets& sets,
    TimeCodeTrack::Settings const& timecode, Types::UMID32 const& packageUID, Types::Timestamp const& date)
    : ProxyBase(base),
      timeCodeTrack_(base, sets, timecode),
      package_(create<MaterialPackage>(sets, StructuralMetadataKeys::materialPackage())),
      firstTrackID_(timecode.trackID + 1)
{
    package_.packageUID(&packageUID);
    package_.packageCreationDate(&date);
    package_.packageModifiedDate(&date);
    package_.addTrack(0, &timeCodeTrack_.track());
}

TrackProxy* MaterialPackageProxy_impl::addTrack(long long origin, EditRate const* editRate)
{
    auto const index = static_cast<unsigned int>(tracks_.size());
    // ProxyBase is a private base, so the conversion has to happen here; make_unique could not do
    // it from *this.
    ProxyBase const& base = *this;
    Metadata::NewSets sets(metadata_);
    unsigned int const trackID = Metadata::freeTrackID(package_, firstTrackID_ + index);
    auto proxy = std::make_unique<TrackProxy_impl>(base, sets, trackID, origin, editRate);
    package_.addTrack(index, proxy->track()); // The timecode track stays the last one.
    sets.keep();
    return tracks_.emplace_back(std::move(proxy)).get();
}

// Each essence track gets its own material track, which takes the source's edit rate and plays the
// source as a whole. If an exception ends the loop, the tracks added so far remain in the package.
std::list<TrackProxy*> MaterialPackageProxy_impl::addPackage(long long origin, SourcePackage const& package)
{
    std::list<TrackProxy*> added;
    for (unsigned int i = 0; i < package.tracksCount(); ++i) {
        Track const* const source = package.track(i);
        QUORVEL_ENFORCE(InvalidFormat, source, "track != nullptr", "Track is null");
        if (isEssenceDataDefinition(dataDefinitionOf(*source))) {
            added.push_back(addTrack(origin, nullptr));
            added.back()->addClip(package, *source);
        }
    }
    return added;
}

bool MaterialPackageProxy_impl::playsSeveralPackages() const
{
    SourcePackage const* first = nullptr;
    for (auto const& track : tracks_) {
        // This is null for a track without clips, which is then left out of the comparison.
        SourcePackage const* const package = track->firstSourcePackage();
        if (!first)
            first = package;
        else if (package && !haveSameUID(*package, *first))
            return true;
    }
    return false;
}

void MaterialPackageProxy_impl::update()
{
    std::vector<Seconds> bounds;
    bool isKnown = !tracks_.empty();
    // The loop goes on after an unknown extent, because each track still needs its own update.
    for (auto const& track : tracks_) {
        if (auto const extent = track->update())
            bounds.insert(bounds.end(), {extent->start, extent->end});
        else
            isKnown = false;
    }
    auto const [first, last] = std::minmax_element(bounds.begin(), bounds.end());
    // Tracks covering 0 to 10 s and 2 to 12 s give 12 s. The iterators may be dereferenced only
    // when isKnown holds, since bounds can be empty otherwise.
    timeCodeTrack_.update(isKnown ? Duration(*last - *first) : std::nullopt);
}

} // namespace Quorvel::OPBuilders
