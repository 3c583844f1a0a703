#pragma once

#include "Duration.h"
#include "OPCalculator.h"

#include <Quorvel/Metadata/NewSets.h>
#include <Quorvel/Metadata/Structural/Identification.h>
#include <Quorvel/Metadata/Structural/Sequence.h>
#include <Quorvel/Metadata/Structural/TimelineTrack.h>

#include <string>

namespace Quorvel::OPBuilders {

namespace Structural = Metadata::Structural;

/// What the proxies of packages and tracks need of their builder, which outlives them.
class ProxyBase {
public:
    ProxyBase(Metadata::PartitionMetadata& metadata, Structural::Identification const& identification,
        OPCalculator& calculator)
        : metadata_(metadata),
          identification_(identification),
          calculator_(calculator)
    {
    }

protected:
    /// Makes a set that names the builder's Identification as its generation.
    template <typename Set>
    Set& create(Metadata::NewSets& sets, KLV::Key const& key) const
    {
        Set& set = sets.create<Set>(key);
        set.generation(&identification_);
        return set;
    }

    /// Makes a track that is in no package yet, with a sequence that has neither components nor a duration.
    Structural::TimelineTrack& createTimelineTrack(Metadata::NewSets& sets, unsigned int trackNumber,
        unsigned int trackID, std::wstring const& name, EditRate const& editRate, long long origin,
        Types::UniversalLabel const& dataDefinition) const;

    Metadata::PartitionMetadata& metadata_;
    Structural::Identification const& identification_;
    OPCalculator& calculator_;
};

/// These throw InvalidFormat when the track lacks what is asked for.
Structural::Sequence& sequenceOf(Structural::Track const& track);
Types::UniversalLabel const& dataDefinitionOf(Structural::Track const& track);

} // namespace Quorvel::OPBuilders
