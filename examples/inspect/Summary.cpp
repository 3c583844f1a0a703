/*
 * Prints a summary from the Preface down: the operational pattern, the applications that wrote the
 * file, then the packages with their tracks and, in source packages, the descriptors of these.
 * Optional properties come as pointers and go to toText() unchecked, which writes "unknown" for
 * null; pointers that are followed here are tested first.
 */
#include "Reports.h"
#include "Text.h"

#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/PrefaceFunctions.h>
#include <Quorvel/Metadata/Structural/Sets.h>
#include <Quorvel/Utils/Text.h>

#include <iostream>

using namespace Quorvel;
using namespace Quorvel::Metadata::Structural;

namespace {

// Adds to the line that printTrack() has begun and leaves it open. A descriptor that is neither
// picture nor sound gives only its name. Sound at 48000/1 with 2 channels of 24 bits reads "48000
// Hz, 2 x 24 bits".
void printDescriptor(FileDescriptor const& descriptor)
{
    std::cout << ", " << nameOf(descriptor);
    if (auto const* const picture = dynamic_cast<GenericPictureEssenceDescriptor const*>(&descriptor))
        std::cout << ", " << toText(picture->storedWidth()) << " x " << toText(picture->storedHeight())
                  << " pixels, aspect " << toText(picture->aspectRatio());
    if (auto const* const sound = dynamic_cast<GenericSoundEssenceDescriptor const*>(&descriptor))
        std::cout << ", " << toText(sound->audioSamplingRate()) << " Hz, " << toText(sound->channelCount()) << " x "
                  << toText(sound->quantizationBits()) << " bits";
}

void printTrack(GenericPackage const& package, Track const& track)
{
    Sequence const* const sequence = track.sequence();
    std::cout << "  Track " << toText(track.trackID()) << ": "
              << toText(sequence ? sequence->dataDefinition() : nullptr);
    // The edit rate is read from a timeline track and the duration from its sequence, so both have
    // to be there.
    if (auto const* const timeline = dynamic_cast<TimelineTrack const*>(&track); timeline && sequence)
        std::cout << ", duration " << toText(sequence->duration()) << " at " << toText(timeline->editRate());

    auto const* const source = dynamic_cast<SourcePackage const*>(&package);
    // The descriptor is looked up by track ID, which must be present before value() is called on
    // it.
    if (source && track.trackID())
        if (FileDescriptor const* const descriptor = fileDescriptorForTrack(*source, track.trackID()->value()))
            printDescriptor(*descriptor);
    std::cout << '\n';
}

// Takes the function that finds the timecode, so that start and duration share one handling of
// failure: either can come out as "unknown" without spoiling the other.
std::string timecode(GenericPackage const& package, Utils::TimeCode (*find)(GenericPackage const&))
{
    try {
        Utils::TimeCode const found = find(package);
        return found.isDefined() ? Utils::wstringToString(found.toString(true, false)) : "unknown";
    } catch (Exceptions::BaseException const&) {
        return "unknown"; // The timecode track makes no sense, but the rest is still worth showing.
    }
}

void printPackage(GenericPackage const& package)
{
    std::cout << '\n' << nameOf(package);
    if (package.packageName())
        std::cout << " \"" << toText(package.packageName()) << '"';
    std::cout << ": starts at " << timecode(package, startTimecode) << ", lasts "
              << timecode(package, packageDurationAsTimeCode) << '\n';
    for (unsigned int i = 0; i < package.tracksCount(); ++i)
        if (Track const* const track = package.track(i))
            printTrack(package, *track);
}

} // namespace

void printSummary(Metadata::PartitionMetadata const& metadata)
{
    Preface const* const preface = findPreface(metadata);
    if (!preface)
        return;
    std::cout << "Operational pattern: " << toText(preface->operationalPattern()) << '\n';
    for (unsigned int i = 0; i < preface->identificationsCount(); ++i)
        if (Identification const* const application = preface->identification(i))
            std::cout << "Written by " << toText(application->companyName()) << ' '
                      << toText(application->productName()) << ' ' << toText(application->versionString()) << ", date "
                      << toText(application->modifiedDate()) << '\n';

    ContentStorage const* const storage = preface->contentStorage();
    // Without a content storage the condition ends the loop at once, and packages that come back
    // null are passed over.
    for (unsigned int i = 0; storage && i < storage->packagesCount(); ++i)
        if (GenericPackage const* const package = storage->package(i))
            printPackage(*package);
    std::cout << '\n';
}
