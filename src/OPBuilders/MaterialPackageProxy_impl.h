#pragma once

#include "ProxyBase.h"
#include "TimeCodeTrack.h"
#include "TrackProxy_impl.h"

#include <Quorvel/Metadata/Structural/MaterialPackage.h>
#include <Quorvel/OPBuilders/MaterialPackageProxy.h>

#include <memory>
#include <vector>

namespace Quorvel::OPBuilders {

/// Builds a material package and keeps its durations. It owns the proxies of its tracks.
class MaterialPackageProxy_impl final : public MaterialPackageProxy, private ProxyBase {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// Makes the package with its timecode track. The caller puts it into the content storage.
    MaterialPackageProxy_impl(ProxyBase const& base, Metadata::NewSets& sets, TimeCodeTrack::Settings const& timecode,
        Types::UMID32 const& packageUID, Types::Timestamp const& date);

    TrackProxy* addTrack(long long origin, EditRate const* editRate) override;
    std::list<TrackProxy*> addPackage(long long origin, Structural::SourcePackage const& package) override;
    Structural::MaterialPackage* materialPackage() const override { return &package_; }

    /// Whether the first clips of the tracks play different source packages.
    bool playsSeveralPackages() const;

    /// Updates the tracks, and lets the timecode track last from the first beginning to the last end among them.
    void update();

private:
    TimeCodeTrack timeCodeTrack_;
    Structural::MaterialPackage& package_;
    unsigned int firstTrackID_;
    std::vector<std::unique_ptr<TrackProxy_impl>> tracks_;
};

} // namespace Quorvel::OPBuilders
