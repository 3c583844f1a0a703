#pragma once

#include <Quorvel/OPBuilders/TrackProxy.h>
#include <Quorvel/Templates/Rational.h>

#include <list>

namespace Quorvel::Metadata::Structural {
class MaterialPackage;
}

namespace Quorvel::OPBuilders {

/// The handle through which a host adds tracks to a material package. It belongs to the builder, as do the handles that
/// it returns, and is valid as long as that lives.
class MaterialPackageProxy {
public:
    virtual ~MaterialPackageProxy() = default;

    /// Adds a track without clips. Its TrackID is the first free one behind those of the timecode track and the tracks
    /// added before. `origin` counts edit units. Without an edit rate, the track takes that of its first clip's source
    /// track.
    virtual TrackProxy* addTrack(long long origin, Templates::Rational<int> const* editRate) = 0;

    /// Adds a track for each picture, sound and data track of the package, with one clip that plays the whole of it.
    virtual std::list<TrackProxy*> addPackage(long long origin, Metadata::Structural::SourcePackage const& package) = 0;

    virtual Metadata::Structural::MaterialPackage* materialPackage() const = 0;
};

} // namespace Quorvel::OPBuilders
