#pragma once

// What all jobs that read essence have to know of its tracks.

#include "Common.h"

#include <Quorvel/GenericContainer/RP224UniversalLabels.h>
#include <Quorvel/MXFIO/ContentStorageProfile.h>
#include <Quorvel/MXFIO/EssenceReader.h>

#include <list>
#include <optional>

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

/// Returns the data definition of MXF for one of AAF. Any other stays as it is.
Quorvel::Types::UniversalLabel mxfDefinitionOf(Quorvel::Types::UniversalLabel const& dataDefinition);

/// Returns the timeline tracks that carry picture, sound or data by the definitions of MXF or AAF.
std::list<Quorvel::Metadata::Structural::TimelineTrack*> essenceTracksOf(
    Quorvel::Metadata::Structural::GenericPackage const& package);

/// Returns the first track with a timecode, or null.
Quorvel::Metadata::Structural::TimelineTrack* timecodeTrackOf(
    Quorvel::Metadata::Structural::GenericPackage const& package);

/// Returns the timecode of the first frame, whatever definitions the tracks have. It is undefined where there is none.
Quorvel::Utils::TimeCode startTimecodeOf(Quorvel::Metadata::Structural::GenericPackage const& package);

/// Returns when the first frame was recorded by that timecode, in seconds from midnight.
std::optional<Seconds> startTimeOf(Quorvel::Metadata::Structural::GenericPackage const& package);

/// Tells whether a track with this edit rate counts samples of sound, and not frames.
inline bool countsSamples(Seconds const& editRate) { return editRate > 1000; }

/// Returns the first clip of a track that plays a source package of this file, or null.
Quorvel::Metadata::Structural::SourceClip const* sourceClipOf(
    Quorvel::Metadata::Structural::TimelineTrack const& track);

/// Tells how the essence is coded and wrapped. The descriptor may be null.
Quorvel::GenericContainer::RP224UniversalLabels::EssenceContainerInfo containerInfoOf(
    Quorvel::Metadata::Structural::FileDescriptor const* descriptor);

/// Tells whether pictures are MPEG-4 visual, whose container label is that of MPEG-2. The descriptor may be null.
bool isMPEG4(Quorvel::Metadata::Structural::FileDescriptor const* descriptor);

/// The format of PCM. All other essence has the sample size 0.
struct PCMFormat {
    std::uint64_t sampleSize = 0; // in bytes, of all channels together
    Seconds samplingRate = 0;
};
PCMFormat pcmFormatOf(Quorvel::Metadata::Structural::FileDescriptor const* descriptor);

/// Returns the byte that repeats in silent PCM. The descriptor may be null.
std::uint8_t silentByteOf(Quorvel::Metadata::Structural::FileDescriptor const* descriptor);

/// These are the bytes of a packet that play.
struct PlayedBytes {
    std::uint64_t begin;
    std::uint64_t end;
};

/// PCM needs no precharge and no rollout, so it is cut to the sample. All else is decoded whole. The bool is the
/// `readRollout` of the reader.
PlayedBytes playedBytes(Quorvel::MXFIO::EssenceReader::ElementEditUnit const& unit, bool playsRollout);

/// Reads the next unit, and returns false at the end. Essence may follow behind any number of bytes that are no KLV
/// packet, such as the zeros that a loss of power leaves. These are passed over, and `isDamaged` becomes true.
bool readNext(
    Quorvel::MXFIO::EssenceReader& essence, Quorvel::MXFIO::EssenceReader::ElementEditUnit& unit, bool& isDamaged);

} // namespace Jobs
