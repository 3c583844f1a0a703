#pragma once

// What all jobs that read essence have to know of its tracks.

#include "Common.h"

#include <Quorvel/MXFIO/ContentStorageProfile.h>
#include <Quorvel/MXFIO/EssenceReader.h>

#include <list>

namespace Jobs {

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

/// These are the bytes of a packet that play.
struct PlayedBytes {
    std::uint64_t begin;
    std::uint64_t end;
};

/// PCM needs no precharge and no rollout, so it is cut to the sample. All else is decoded whole. The bool is the
/// `readRollout` of the reader.
PlayedBytes playedBytes(Quorvel::MXFIO::EssenceReader::ElementEditUnit const& unit, bool playsRollout);

} // namespace Jobs
