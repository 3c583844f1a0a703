#include "Contents.h"
#include "Names.h"
#include "Reports.h"
#include "Text.h"

#include <Quorvel/Exceptions/BaseException.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/Sets.h>

#include <algorithm>
#include <cstdio>

using namespace Quorvel;
using namespace Quorvel::Metadata::Structural;

namespace {

constexpr std::size_t VALUES = 21; // the column in which they start

/// The name of the label or, when it has none, the label itself.
std::string toName(Types::UniversalLabel const* label)
{
    std::string const name = label ? nameOf(*label) : "";
    return name.empty() ? toText(label) : name;
}

std::string quoted(Types::UTF16String const* name) { return name ? " \"" + toText(name) + "\"" : ""; }

void printPreface(Preface const& preface)
{
    printRow("Operational pattern", VALUES, toName(preface.operationalPattern()));
    for (unsigned int i = 0; i < preface.identificationsCount(); ++i)
        if (Identification const* const application = preface.identification(i))
            printRow(i == 0 ? "Written by" : "Changed by", VALUES,
                toText(application->companyName()) + " " + toText(application->productName()) + " " +
                    toText(application->versionString()) + ", date " + toText(application->modifiedDate()));
}

// Packages

using Descriptors = std::vector<GenericDescriptor const*>;

/// One for each track, or whatever else describes the package.
Descriptors descriptorsOf(SourcePackage const& package)
{
    GenericDescriptor const* const descriptor = package.descriptor();
    auto const* const multiple = dynamic_cast<MultipleDescriptor const*>(descriptor);
    Descriptors descriptors;
    for (unsigned int i = 0; multiple && i < multiple->subDescriptorsCount(); ++i)
        descriptors.push_back(multiple->subDescriptor(i));
    if (!multiple)
        descriptors.push_back(descriptor);
    std::erase(descriptors, nullptr);
    return descriptors;
}

std::string describe(GenericDescriptor const& descriptor)
{
    std::string text = nameOf(descriptor.key());
    if (auto const* const picture = dynamic_cast<GenericPictureEssenceDescriptor const*>(&descriptor))
        text += ", " + toText(picture->storedWidth()) + " x " + toText(picture->storedHeight()) + " pixels, aspect " +
                toText(picture->aspectRatio());
    if (auto const* const sound = dynamic_cast<GenericSoundEssenceDescriptor const*>(&descriptor))
        text += ", " + toText(sound->audioSamplingRate()) + " Hz, " + toText(sound->quantizationBits()) +
                " bits, channels: " + toText(sound->channelCount());
    return text;
}

bool describes(GenericDescriptor const* descriptor, Track const& track)
{
    auto const* const file = dynamic_cast<FileDescriptor const*>(descriptor);
    return file && file->linkedTrack() && track.trackID() && *file->linkedTrack() == *track.trackID();
}

std::string editRate(Track const& track)
{
    if (auto const* const timeline = dynamic_cast<TimelineTrack const*>(&track))
        return toText(timeline->editRate());
    if (auto const* const events = dynamic_cast<EventTrack const*>(&track))
        return toText(events->eventEditRate());
    return "none";
}

/// Prints the track with its descriptor, which it takes out of the others.
void printTrack(Track const& track, Descriptors& descriptors)
{
    Sequence const* const sequence = track.sequence();
    char numbers[64];
    std::snprintf(numbers, sizeof numbers, "%7s %11s %12s", toText(track.trackID()).c_str(), editRate(track).c_str(),
        toText(sequence ? sequence->duration() : nullptr).c_str());

    std::string content = toName(sequence ? sequence->dataDefinition() : nullptr) + quoted(track.trackName());
    auto const descriptor = std::find_if(descriptors.begin(), descriptors.end(),
        [&track](GenericDescriptor const* candidate) { return describes(candidate, track); });
    if (descriptor != descriptors.end()) {
        content += ": " + describe(**descriptor);
        descriptors.erase(descriptor);
    }
    printRow(numbers, 34, content);
}

std::string timecode(GenericPackage const& package, Utils::TimeCode (*find)(GenericPackage const&))
{
    try {
        Utils::TimeCode const found = find(package);
        return found.isDefined() ? Utils::wstringToString(found.toString(true, false)) : "unknown";
    } catch (Exceptions::BaseException const&) { // the timecode track makes no sense
        return "unknown";
    }
}

void printPackage(GenericPackage const& package)
{
    std::printf("\n");
    printRow("", 0, nameOf(package.key()) + quoted(package.packageName()));
    std::printf("  starts at %s, lasts %s\n", timecode(package, startTimecode).c_str(),
        timecode(package, packageDurationAsTimeCode).c_str());

    auto const* const source = dynamic_cast<SourcePackage const*>(&package);
    Descriptors descriptors = source ? descriptorsOf(*source) : Descriptors();
    std::printf("  track   edit rate     duration  content\n");
    for (unsigned int i = 0; i < package.tracksCount(); ++i)
        if (Track const* const track = package.track(i))
            printTrack(*track, descriptors);
    for (GenericDescriptor const* const descriptor : descriptors)
        printRow("", 2, describe(*descriptor));
}

std::string contentOf(Packs::PartitionPack const& pack)
{
    std::string content = nameOf(pack);
    if (pack.headerByteCount() != 0)
        content += ", header metadata";
    if (pack.bodySID() != 0)
        content += ", essence";
    if (pack.indexByteCount() != 0)
        content += ", index tables";
    return content;
}

template <typename Set>
void forEach(Metadata::PartitionMetadata const& metadata, void (*print)(Set const&))
{
    for (auto const& [key, stored] : metadata)
        if (auto const* const set = dynamic_cast<Set const*>(stored.get()))
            print(*set);
}

} // namespace

void printSummary(DataIO::RandomAccessDataSource& source)
{
    Contents const contents = readContents(source);
    printRow("Size", VALUES, grouped(contents.size) + " bytes");
    if (contents.metadata) {
        forEach(*contents.metadata, printPreface);
        forEach(*contents.metadata, printPackage);
    }
    std::printf("\nPartitions\n");
    for (auto const& [offset, pack] : contents.partitions)
        printRow("  at " + grouped(offset), VALUES, contentOf(pack));
    printFaults(contents);
}
