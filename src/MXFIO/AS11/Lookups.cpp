/*
 * Finds the packages, descriptors, tracks and segments on which the fixes and the side-car work,
 * and does arithmetic on durations that may be unknown. A missing set gives null or an empty list
 * and not an exception, so the callers decide whether that is an error.
 */
#include "Lookups.h"

#include <Quorvel/Metadata/Structural/DMSegment.h>
#include <Quorvel/Metadata/Structural/SourcePackage.h>
#include <Quorvel/Types/Values.h>

namespace Quorvel::MXFIO::AS11 {

using namespace Metadata::Structural;

SourcePackage* filePackageOf(Metadata::PartitionMetadata const& metadata)
{
    SourcePackage* last = nullptr;
    for (SourcePackage* const package : packagesOf<SourcePackage>(metadata))
        if (dynamic_cast<MultipleDescriptor*>(package->descriptor()))
            last = package;
    return last;
}

MultipleDescriptor* multipleDescriptorOf(Metadata::PartitionMetadata const& metadata)
{
    SourcePackage const* const package = filePackageOf(metadata);
    return package ? dynamic_cast<MultipleDescriptor*>(package->descriptor()) : nullptr;
}

bool isNamed(Track const& track, std::wstring_view name)
{
    // A track without a name matches no name, not even an empty one.
    return track.trackName() && track.trackName()->value() == name;
}

std::vector<Track*> tracksNamed(GenericPackage const& package, std::wstring_view name)
{
    std::vector<Track*> tracks = tracksOf(package);
    // Only the local list gets shorter. The package keeps its tracks, and the result keeps their
    // order.
    std::erase_if(tracks, [&](Track const* track) { return !isNamed(*track, name); });
    return tracks;
}

DMSegment* firstSegmentOf(Track const& track)
{
    Sequence const* const sequence = track.sequence();
    if (!sequence || sequence->structuralComponentsCount() == 0)
        return nullptr;
    // When the first component is a filler the result is null, even if a segment follows.
    return dynamic_cast<DMSegment*>(sequence->structuralComponent(0));
}

EditUnits known(Types::Length const* length)
{
    // Zero is a known length, while -1 gives nothing.
    return length && length->value() >= 0 ? EditUnits(length->value()) : std::nullopt;
}

EditUnits sumOf(EditUnits const& a, EditUnits const& b)
{
    long long sum = 0;
    // Both terms are tested before they are dereferenced, and the built-in returns true on
    // overflow.
    return a && b && !__builtin_add_overflow(*a, *b, &sum) ? EditUnits(sum) : std::nullopt;
}

} // namespace Quorvel::MXFIO::AS11
