#pragma once

#include <Quorvel/MXFIO/ContentStorageProfile.h>
#include <Quorvel/Metadata/Structural/Sets.h>

#include <list>

/// Editors take the data definitions of their tracks from AAF. With this profile the library reads those tracks too.
class EditorProfile final : public Quorvel::MXFIO::ContentStorageProfile {
public:
    Answer isEssenceDataDefinition(Quorvel::Types::UniversalLabel const& label, bool* isEssence) const override;

    // The library decides all else.
    Answer editUnitsPerPartition(std::uint64_t*) const override { return NO_ANSWER; }
    Answer editUnitsPerIndexTableSegment(std::uint64_t*) const override { return NO_ANSWER; }
    Answer lastPartitionSearchWindow(std::uint64_t*) const override { return NO_ANSWER; }
    Answer lastPartitionSearchInterval(std::uint32_t*) const override { return NO_ANSWER; }
    Answer skipSeekingCapabilityComputation(bool*) const override { return NO_ANSWER; }
};

/// Returns the timeline tracks that carry picture, sound or data by the definitions of MXF or AAF.
std::list<Quorvel::Metadata::Structural::TimelineTrack*> essenceTracksOf(
    Quorvel::Metadata::Structural::GenericPackage const& package);
