/*
 * Changes track IDs, track numbers and edit rates while keeping the references between packages
 * intact. Clips and descriptors name a track by its ID, so each change of an ID goes through
 * changeTrackID, which updates them too. The sound tracks of the material package are found the
 * other way round, from the descriptors over the source track IDs to the clips that play them.
 * orderedSoundTracks does this without changing anything, so it can also serve as a check
 * beforehand.
 */
#include "FixSteps.h"
#include "Lookups.h"

#include <Quorvel/Metadata/DescriptiveTracks.h>
#include <Quorvel/Metadata/SetProperty.h>
#include <Quorvel/Metadata/Structural/GenericSoundEssenceDescriptor.h>
#include <Quorvel/Metadata/Structural/MaterialPackage.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/SourceClip.h>
#include <Quorvel/Metadata/Structural/SourcePackage.h>
#include <Quorvel/Metadata/Structural/TimelineTrack.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Types/ValueOr.h>
#include <Quorvel/Types/Values.h>

#include <algorithm>

namespace Quorvel::MXFIO::AS11 {

using namespace Metadata::Structural;

namespace {

// An absent number matches nothing, not even 0.
bool has(Types::UInt32 const* number, unsigned int value) { return number && number->value() == value; }

// Track IDs are unique only within a package, so the package has to match as well. Otherwise a
// change of ID 0 would also catch clips with source track 0 that point elsewhere.
std::vector<SourceClip*> clipsReferringTo(
    PartitionMetadata const& metadata, GenericPackage const& source, unsigned int trackID)
{
    std::vector<SourceClip*> clips;
    for (GenericPackage const* const package : packagesOf(metadata))
        for (Track const* const track : tracksOf(*package))
            for (SourceClip* const clip : componentsOf<SourceClip>(*track))
                if (has(clip->sourceTrack(), trackID) && clip->sourcePackage() == &source)
                    clips.push_back(clip);
    return clips;
}

/// Gives the track the first free ID from `wanted` on. The clips and the descriptor that refer to it follow.
void changeTrackID(PartitionMetadata& metadata, GenericPackage const& package, Track& track, unsigned int wanted)
{
    // The old ID has to be read first, since the clips and the descriptor still refer to the track
    // by it.
    unsigned int const oldID = valueOr(track.trackID(), 0U);
    // The lower limit keeps 0 from being used as an ID, even when the caller's addition wraps
    // around: 4294967295 + 1 gives 0, and the search starts at 1.
    setProperty(track, &Track::trackID, Metadata::freeTrackID(package, std::max(wanted, 1U), &track));
    // The clips are handed the track and not a number, so the track must have its new ID by now.
    for (SourceClip* const clip : clipsReferringTo(metadata, package, oldID))
        clip->sourceTrack(&track);
    auto const* const source = dynamic_cast<SourcePackage const*>(&package);
    FileDescriptor* const descriptor = source ? fileDescriptorForTrack(*source, oldID) : nullptr;
    // A descriptor that is not linked to a track does not get a link here.
    if (descriptor && descriptor->linkedTrack())
        descriptor->linkedTrack(&track);
}

// The first track in the order of the package wins when several play the same source track.
Track& trackThatPlays(MaterialPackage const& package, unsigned int sourceTrackID)
{
    for (Track* const track : tracksOf(package))
        for (SourceClip const* const clip : componentsOf<SourceClip>(*track))
            if (has(clip->sourceTrack(), sourceTrackID))
                return *track;
    QUORVEL_THROW(
        NotFound, L"No track of the material package plays the sound track " + std::to_wstring(sourceTrackID) + L".");
}

} // namespace

void correctTrackIds(PartitionMetadata& metadata, MaterialPackage& package)
{
    Track* timecodeTrack = nullptr;
    unsigned int lastOtherID = 0;
    for (Track* const track : tracksOf(package)) {
        if (isTimeCodeTrack(track))
            timecodeTrack = track;
        else
            lastOtherID = valueOr(track->trackID(), 0U);
    }
    // The ID wanted follows that of the last other track in the package, which need not be the
    // highest. With the timecode track at 1, pictures at 2 and sound at 3, the timecode track gets
    // 4. If the ID is taken, the next free one is used.
    if (timecodeTrack)
        changeTrackID(metadata, package, *timecodeTrack, lastOtherID + 1);
}

void correctTimeCodeSourceTrackId(PartitionMetadata& metadata)
{
    for (SourcePackage const* const package : packagesOf<SourcePackage>(metadata))
        for (Track* const track : tracksOf(*package))
            if (has(track->trackID(), 0))
                changeTrackID(metadata, *package, *track, 1);
}

std::vector<Track*> orderedSoundTracks(
    PartitionMetadata const& metadata, MaterialPackage const& package, FixOptions const& options)
{
    std::vector<unsigned int> const& order = options.trackOrder;
    // An empty result tells relateAndUpdateAudioTracks that there is nothing to do. The test also
    // makes sure that max_element below has an element to point to.
    if (order.empty() || !multipleDescriptorOf(metadata))
        return {};
    std::vector<unsigned int> sourceTrackIDs;
    for (FileDescriptor const* const sound : trackDescriptorsOf<GenericSoundEssenceDescriptor>(metadata))
        if (sound->linkedTrack())
            sourceTrackIDs.push_back(sound->linkedTrack()->value());
    // The n-th sound track is the one with the n-th lowest source track ID, whatever the order of
    // the descriptors.
    std::sort(sourceTrackIDs.begin(), sourceTrackIDs.end());

    std::size_t const count = sourceTrackIDs.size();
    // The order may be shorter than the number of sound tracks, and the tracks beyond it then keep
    // their numbers. With four tracks, 2, 1 is accepted and a 5 throws.
    if (order.size() > count || *std::max_element(order.begin(), order.end()) > count)
        QUORVEL_THROW(IndexOutOfBounds,
            L"The track order goes beyond the " + std::to_wstring(count) + L" sound tracks of the file.");
    std::vector<Track*> tracks;
    for (unsigned int const sourceTrackID : sourceTrackIDs)
        tracks.push_back(&trackThatPlays(package, sourceTrackID));
    return tracks;
}

void relateAndUpdateAudioTracks(PartitionMetadata& metadata, MaterialPackage& package, FixOptions const& options)
{
    auto const tracks = orderedSoundTracks(metadata, package, options);
    if (tracks.empty())
        return;
    // All numbers are read before the first one is written. With the numbers 10 and 11 and the
    // order 2, 1, the tracks get 11 and 10; reading them during the loop would give 11 twice.
    std::vector<unsigned int> oldNumbers;
    for (Track const* const track : tracks)
        oldNumbers.push_back(valueOr(track->trackNumber(), 0U));

    // The order n stands for the number that the n-th track had, and for n itself when that had none.
    for (std::size_t i = 0; i < options.trackOrder.size(); ++i) {
        unsigned int const order = options.trackOrder[i];
        // An order of 0 has no entry to look up, and the track gets the number 0.
        unsigned int const oldNumber = order == 0 ? 0 : oldNumbers[order - 1];
        setProperty(*tracks[i], &Track::trackNumber, oldNumber == 0 ? order : oldNumber);
    }
}

void adjustSegmentationTrackEditRate(MaterialPackage& package)
{
    // Each timeline track without a rate takes that of the nearest track before it that has one,
    // whatever their names. Those ahead of the first real rate get 0/1.
    Types::Rational lastRate(0, 1);
    for (TimelineTrack* const track : tracksOf<TimelineTrack>(package)) {
        if (track->editRate() && track->editRate()->numerator() != 0)
            lastRate = *track->editRate();
        else
            track->editRate(&lastRate);
    }
}

} // namespace Quorvel::MXFIO::AS11
