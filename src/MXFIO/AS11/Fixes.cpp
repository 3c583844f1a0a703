// This file has the order of the fixes, and those that fill the frameworks.

#include "Fixes.h"

#include "FixSteps.h"
#include "Lookups.h"

#include <Quorvel/Metadata/AS11/CoreMetadataKeys.h>
#include <Quorvel/Metadata/AS11/UKDPPMetadataKeys.h>
#include <Quorvel/Metadata/Accessors.h>
#include <Quorvel/Metadata/SetProperty.h>
#include <Quorvel/Metadata/Structural/DMSegment.h>
#include <Quorvel/Metadata/Structural/MaterialPackage.h>
#include <Quorvel/Metadata/Structural/TimelineTrack.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Types/Values.h>

namespace Quorvel::MXFIO::AS11 {

using namespace Metadata::Structural;
using namespace Metadata::AS11::CoreMetadataKeys;
using namespace Metadata::AS11::UKDPPMetadataKeys;
using Metadata::MetadataSet;

namespace {

// Both a null segment and a segment without a framework end in the same exception, so callers can
// hand over the result of firstSegmentOf unchecked.
MetadataSet& existingFramework(std::wstring_view trackName, DMSegment const* segment)
{
    MetadataSet* const framework = segment ? segment->dmFramework() : nullptr;
    if (!framework)
        QUORVEL_THROW(NotFound, L"The track \"" + std::wstring(trackName) + L"\" has no descriptive framework.");
    return *framework;
}

void store(MetadataSet& framework, KLV::Key const& property, Types::SimpleDataType const& value)
{
    setValue(framework, Types::UniversalLabel(property), &value);
}

/// Stores an option as one byte in the framework of the first track with that name, if there is such a track.
void storeOption(
    MaterialPackage const& package, std::wstring_view trackName, KLV::Key const& property, std::uint32_t option)
{
    auto const tracks = tracksNamed(package, trackName);
    // Without a track of that name nothing is stored, but a track that has no framework throws.
    // The cast keeps the low eight bits of the option.
    if (!tracks.empty())
        store(existingFramework(trackName, firstSegmentOf(*tracks.front())), property,
            Types::UInt8(static_cast<std::uint8_t>(option)));
}

/// Returns the edit rate without its fraction, or nothing for a track that has no rate.
std::optional<long long> wholeFramesPerSecond(Track const& track)
{
    // The cast gives null for anything but a timeline track, which then counts as a track without
    // a rate.
    auto const* const timeline = dynamic_cast<TimelineTrack const*>(&track);
    Types::Rational const* const rate = timeline ? timeline->editRate() : nullptr;
    if (!rate || rate->numerator() == 0 || rate->isUndefined())
        return std::nullopt;
    // Integer division drops the fraction: 25/1 gives 25, and 30000/1001 gives 29.
    return static_cast<long long>(rate->numerator()) / rate->denominator();
}

void fillInTotalPartsandDuration(MaterialPackage& package, FixOptions const& options)
{
    // The totals come first, so that an unknown part duration throws before this function has
    // written to a framework.
    PartTotals const totals = partTotalsOf(package);
    std::optional<long long> frames; // These are the frames per second of the last track so far that has a rate.
    for (Track const* const track : tracksOf(package)) {
        // The track's own rate is taken before its name is tested, so it wins over the rate of an
        // earlier track. If a 25/1 track stands ahead of a UKDPP track that has no rate, a clock
        // start of 10 seconds is stored as position 250.
        if (auto const ownFrames = wholeFramesPerSecond(*track))
            frames = ownFrames;
        if (!isNamed(*track, UKDPP_TRACK))
            continue;
        for (DMSegment const* const segment : componentsOf<DMSegment>(*track)) {
            MetadataSet& framework = existingFramework(UKDPP_TRACK, segment);
            store(framework, ukdpp_total_number_of_parts(), Types::UInt16(static_cast<std::uint16_t>(totals.count)));
            store(framework, ukdpp_total_programme_duration(), Types::Length(totals.duration));
            // Without a rate, seconds cannot be turned into edit units, and both start positions
            // stay as they are.
            if (frames) {
                store(framework, ukdpp_ident_clock_start(), Types::Position(options.identClockStartSeconds * *frames));
                store(framework, ukdpp_line_up_start(), Types::Position(options.lineUpStartSeconds * *frames));
            }
        }
    }
}

void synchronizeTitle(MaterialPackage& package, FixOptions const& options)
{
    Types::UTF16String const title(options.title.c_str());
    package.packageName(&title);
    // Each track of that name gets the title, but only in the framework of its first segment.
    for (Track const* const track : tracksNamed(package, CORE_TRACK))
        store(existingFramework(CORE_TRACK, firstSegmentOf(*track)), as11ProgrammeTitle(), title);
}

} // namespace

// The results of find are dropped, because the calls matter only for their failure. Other track
// names pass without a look at the segment.
void checkFramework(std::wstring_view trackName, DMSegment const* segment)
{
    // A framework of another class does not have the property.
    if (trackName == CORE_TRACK)
        existingFramework(trackName, segment).find(Types::UniversalLabel(as11AudioTrackLayout()));
    else if (trackName == UKDPP_TRACK)
        existingFramework(trackName, segment).find(Types::UniversalLabel(ukdpp_fpa_pass()));
}

// These calls run the same lookups and sums as the fixes and drop the results, so that the
// exceptions come before the first change.
void checkFixesApply(PartitionMetadata const& metadata, MaterialPackage const& package, FixOptions const& options)
{
    for (Track const* const track : tracksOf(package))
        if (track->trackName())
            checkFramework(track->trackName()->value(), firstSegmentOf(*track));
    orderedSoundTracks(metadata, package, options);
    partTotalsOf(package);
}

// The fixes must not be repeated: relateAndUpdateAudioTracks reads the track numbers that it also
// writes, so a second run with the order 2, 1 would swap them back.
void applyFixes(PartitionMetadata& metadata, MaterialPackage& package, FixOptions const& options)
{
    correctVideoDescriptor(metadata, options);
    storeOption(package, CORE_TRACK, as11AudioTrackLayout(), options.audioAllocation);
    storeOption(package, UKDPP_TRACK, ukdpp_fpa_pass(), options.fpaPass);
    correctTrackIds(metadata, package);
    relateAndUpdateAudioTracks(metadata, package, options);
    // This reads the durations of the parts, so it has to come before
    // eraseEventStartPositionInNonEventTracks, which clears those of segments on static tracks.
    fillInTotalPartsandDuration(package, options);
    insertFillers(metadata, package);
    modifySampleRateforAudioDescriptors(metadata);
    eraseAudioRefLevelandAudioNorm(metadata);
    cleanEventInformationFromDMSegments(package);
    setProperty(existingPreface(metadata), &Preface::version, Types::VersionType(1, options.minorVersion));
    correctTimeCodeSourceTrackId(metadata);
    adjustSegmentationTrackEditRate(package);
    eraseEventStartPositionInNonEventTracks(package); // The fillers have taken over what the positions said.
    synchronizeTitle(package, options);
    updateD10Descriptor(metadata);
}

} // namespace Quorvel::MXFIO::AS11
