/*
 * Turns a request for a stretch of a track into the element reader that fits the wrapping of the
 * container. The request is checked against the source package, and a custom factory of the
 * profile, if there is one, sees it first, still in the caller's edit units. Otherwise start and
 * duration are converted to the edit rate of the track, and the wrapping, the index and the
 * packets in the first content package decide which built-in reader is made. Wrapping and first
 * packet must be known by then, which the constructor of the storage reader sees to.
 */
#include <Quorvel/MXFIO/ContentStorageReader.h>

#include "ElementEssenceReaderClipWrap.h"
#include "ElementEssenceReaderClipWrapEmulated.h"
#include "ElementEssenceReaderCustomWrapped.h"
#include "ElementEssenceReaderPacketPerUnit.h"

#include <Quorvel/MXFIO/CustomElementReaderFactory.h>
#include <Quorvel/MXFIO/EssenceUtils.h>
#include <Quorvel/MXFIO/Seeker.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/EssenceContainerData.h>
#include <Quorvel/Metadata/Structural/GenericDataEssenceDescriptor.h>
#include <Quorvel/Metadata/Structural/GenericPictureEssenceDescriptor.h>
#include <Quorvel/Metadata/Structural/GenericSoundEssenceDescriptor.h>
#include <Quorvel/Metadata/Structural/MultipleDescriptor.h>
#include <Quorvel/Metadata/Structural/Sequence.h>
#include <Quorvel/Metadata/Structural/SourcePackage.h>
#include <Quorvel/Metadata/Structural/TimelineTrack.h>
#include <Quorvel/Templates/Fractions.h>

namespace Quorvel::MXFIO {

namespace {

using namespace Metadata::Structural;
using Templates::Rational;

// A descriptor that names no track matches no ID, not even 0.
bool isLinkedTo(FileDescriptor const* descriptor, std::uint32_t trackID)
{
    return descriptor && descriptor->linkedTrack() && descriptor->linkedTrack()->value() == trackID;
}

// The multiple descriptor itself is never the answer, only what lies directly below it. If several
// name the same track, the first one wins.
FileDescriptor* linkedDescriptor(FileDescriptor* descriptor, std::uint32_t trackID)
{
    auto const* const multiple = dynamic_cast<MultipleDescriptor const*>(descriptor);
    if (!multiple)
        return isLinkedTo(descriptor, trackID) ? descriptor : nullptr;
    for (unsigned int i = 0; i < multiple->subDescriptorsCount(); ++i) {
        if (isLinkedTo(multiple->subDescriptor(i), trackID))
            return multiple->subDescriptor(i);
    }
    return nullptr;
}

// A null descriptor, or a data definition other than these three, gives false.
bool describes(FileDescriptor const* descriptor, Types::UniversalLabel const& dataDefinition)
{
    if (dataDefinition == DataDefinitionULs::picture())
        return dynamic_cast<GenericPictureEssenceDescriptor const*>(descriptor);
    if (dataDefinition == DataDefinitionULs::audio())
        return dynamic_cast<GenericSoundEssenceDescriptor const*>(descriptor);
    return dataDefinition == DataDefinitionULs::data() && dynamic_cast<GenericDataEssenceDescriptor const*>(descriptor);
}

/// The only descriptor of a package need not name its track, if it is of the track's kind.
FileDescriptor* descriptorOf(SourcePackage const& package, TimelineTrack const& track, std::uint32_t trackID)
{
    auto* const descriptor = dynamic_cast<FileDescriptor*>(package.descriptor());
    if (FileDescriptor* const linked = linkedDescriptor(descriptor, trackID))
        return linked;
    Types::UniversalLabel const* const dataDefinition = track.sequence()->dataDefinition();
    if (!dataDefinition)
        return nullptr;
    // The last resort is a descriptor that states a link to track 0. One that states no link at
    // all is not found this way.
    return describes(descriptor, *dataDefinition) ? descriptor : linkedDescriptor(descriptor, 0);
}

} // namespace

// The packets of a clip start with the nearest sample. A place that counts samples, or is turned into samples, may thus
// lie up to half a sample before the packet that it means.
long long ContentStorageReader::editUnitAt(
    Rational<long long> const& place, Rational<int> const& editRate, Rational<int> const& trackEditRate) const
{
    // Negative places stay recognisable as -1. Truncation could otherwise turn a small one, such
    // as -1/2, into the valid edit unit 0.
    if (place < 0)
        return -1;
    constexpr int HIGHEST_FRAME_RATE = 1000;
    Rational<int> const finerRate = std::max(editRate, trackEditRate);
    bool const countsSamples = wrapping_ == Wrapping::CLIP && finerRate > HIGHEST_FRAME_RATE;
    // Half a sample, expressed in edit units of the track. At 30000/1001 frames and 48000 samples
    // per second a frame has 1601.6 samples, so frame 2 starts at 3203.2 and its packet at sample
    // 3203. That sample is frame 1.9999 when converted back, and only the tolerance lifts it over
    // 2 before the truncation.
    Rational<long long> const tolerance = countsSamples ? editUnitsConverter({1, 2}, finerRate, trackEditRate) : 0;
    return truncated(editUnitsConverter(place, editRate, trackEditRate) + tolerance);
}

// For a clip, both ends are converted and subtracted, so that stretches that follow each other
// join without gap or overlap. With the rates above, frame 0 gets 1602 samples and frame 1 gets
// 3203 - 1602 = 1601, whereas converting the length alone would give 1602 each time. A negative
// distance comes back as -1.
long long ContentStorageReader::distanceOnTrack(
    long long start, long long distance, Rational<int> const& editRate, Rational<int> const& trackEditRate) const
{
    if (wrapping_ != Wrapping::CLIP || distance < 0)
        return editUnitAt(distance, editRate, trackEditRate);
    return editUnitAt(Rational<long long>(start) + distance, editRate, trackEditRate) -
           editUnitAt(start, editRate, trackEditRate);
}

std::unique_ptr<ElementReader> ContentStorageReader::elementReader(
    std::uint32_t trackID, long long start, long long duration, Rational<int> const& editRate)
{
    auto const* const package = dynamic_cast<SourcePackage const*>(containerData_.linkedPackage());
    QUORVEL_ENFORCE(BrokenLink, package, "sourcePackage != 0", "Source package not found.");
    auto const* const track = dynamic_cast<TimelineTrack const*>(package->track(Types::UInt32(trackID)));
    QUORVEL_ENFORCE(NotFound, track, "track != 0", "Track not found.");
    QUORVEL_ENFORCE(InvalidElement, track->editRate(), "editRate != 0", "Track with invalid editRate");
    QUORVEL_ENFORCE(InvalidElement, track->sequence(), "sequence != 0", "Sequence not present in track.");
    // Must follow the two checks above, as it uses the edit rate and the sequence without testing
    // them.
    checkRequestedDuration(*track, duration, editRate);
    QUORVEL_ENFORCE(NotFound, track->trackNumber(), "trackNumber != 0", "Track Number not found.");
    std::uint32_t const trackNumber = track->trackNumber()->value();
    QUORVEL_ENFORCE(NotFound, seeker_->trackNumberExists(trackNumber),
        "seeker_ -> trackNumberExists (trackNumberValue)", "Track Number not found in this content Storage.");

    Rational<int> const trackEditRate = track->editRate()->value();
    long long const origin = track->origin() ? track->origin()->value() : 0;
    FileDescriptor* const descriptor = descriptorOf(*package, *track, trackID);
    // The factory gets start and duration as requested, before the clamping and conversion below.
    // If it returns null, it declines the track and a built-in reader is made.
    if (CustomElementReaderFactory* const factory = profile_ ? profile_->customElementReaderFactory() : nullptr) {
        if (std::unique_ptr<ElementReader> custom = factory->createElementReader(
                trackNumber, trackEditRate, editRate_, editRate, start, duration, descriptor, *this, origin))
            return custom;
    }
    // A negative start would become -1 in editUnitAt and would also distort the distance, which is
    // measured from it.
    start = std::max(start, 0LL);
    return createElementReader({trackNumber, trackEditRate, editRate_, editUnitAt(start, editRate, trackEditRate),
        distanceOnTrack(start, duration, editRate, trackEditRate), origin, descriptor, *seeker_, *this, *walker_});
}

void ContentStorageReader::checkRequestedDuration(
    TimelineTrack const& track, long long duration, Rational<int> const& editRate) const
{
    Types::Length const* const trackDuration = track.sequence()->duration();
    // Nothing can be compared while either duration or the request is open, as on a source that
    // still grows. A clip is not checked either.
    if (duration_ <= 0 || duration <= 0 || !trackDuration || trackDuration->value() <= 0 || wrapping_ == Wrapping::CLIP)
        return;
    // Rounding between the rates may exceed the track by less than one of its edit units. For a
    // track of 100 units at 25, a request of 201 units at 50 makes 100.5 and passes, but 202 makes
    // 101 and is refused.
    Rational<long long> const requested = editUnitsConverter(duration, editRate, track.editRate()->value());
    QUORVEL_ENFORCE(InvalidElement, requested - trackDuration->value() < 1,
        "(sourcePackageDuration - trackDurationRational) < 1", "SourcePackage duration is inconsistent.");
}

// An element comes once in each content package, or else as often as an edit unit of its track starts there.
bool ContentStorageReader::hasPacketPerEditUnit(ElementSetup const& setup) const
{
    KLV::Key const key = trackNumber2Key(Types::UInt32(setup.trackNumber));
    std::uint32_t const packets = seeker_->packetsInFirstPackage(seeker_->elementIndexForTrack(key, false));
    // Edit units of the track in one content package, such as 2 for a track at 50 in packages at
    // 25.
    Rational<long long> const editUnits = editUnitsConverter(1, editRate_, setup.trackEditRate);
    // With an index, an element that is missing from the first package is taken to start in a
    // later one and is read as one packet for each package.
    bool const startsLater = packets == 0 && editUnits >= 1 && hasIndexingInformation();
    if (packets == 1 || startsLater)
        return false;
    // Where the other tracks have ended, only sound that is timed in samples has many of its edit units in a packet.
    if (!seeker_->firstPackageEnds())
        return editUnits != 1 && packets > editUnits;
    // The index knows the key frames of one picture for each content package.
    bool const isPicture = dynamic_cast<GenericPictureEssenceDescriptor const*>(setup.descriptor);
    // The first package must hold a packet for each edit unit that starts in it: 1.2 units need 2
    // packets, as units start at 0 and at 5/6 of the package. Other patterns are refused rather
    // than read from wrong places.
    if (isPicture || packets != (editUnits < 1 ? 0 : roundedUp(editUnits)))
        QUORVEL_THROW(NotImplemented, "The track does not have one packet in each content package.");
    return true;
}

std::unique_ptr<ElementReader> ContentStorageReader::createElementReader(ElementSetup const& setup) const
{
    // Asked only for frame wrapping, as the question may throw for packet patterns that mean
    // nothing in the other wrappings.
    if (wrapping_ == Wrapping::FRAME && hasPacketPerEditUnit(setup))
        return std::make_unique<ElementEssenceReaderPacketPerUnit>(setup);
    if (wrapping_ == Wrapping::FRAME)
        return std::make_unique<ElementEssenceReader>(setup);
    if (wrapping_ == Wrapping::CUSTOM)
        return std::make_unique<ElementEssenceReaderCustomWrapped>(setup);
    // Both clip readers get the first packet, whose length has already been corrected if the clip
    // was unfinished.
    if (hasIndexingInformation())
        return std::make_unique<ElementEssenceReaderClipWrapEmulated>(setup, *firstPacket_);
    return std::make_unique<ElementEssenceReaderClipWrap>(setup, *firstPacket_);
}

} // namespace Quorvel::MXFIO
