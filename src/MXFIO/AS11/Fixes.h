#pragma once

#include <Quorvel/MXFIO/AS11/FixOptions.h>

#include <string_view>

namespace Quorvel::Metadata {
class PartitionMetadata;
}

namespace Quorvel::Metadata::Structural {
class DMSegment;
class MaterialPackage;
} // namespace Quorvel::Metadata::Structural

// The fixes turn the header metadata that the builder and the multiplexer have made into that of an AS-11 file.
namespace Quorvel::MXFIO::AS11 {

/// Throws NotFound when a track of that name needs a framework that the segment, which may be null, does not have.
void checkFramework(std::wstring_view trackName, Metadata::Structural::DMSegment const* segment);

/// Changes nothing, but throws what a host's mistake would make `applyFixes` throw: NotFound for a missing framework or
/// sound track, IndexOutOfBounds for the track order, and InvalidFormat for the durations of the parts.
void checkFixesApply(Metadata::PartitionMetadata const& metadata, Metadata::Structural::MaterialPackage const& package,
    Detail::FixOptions const& options);

/// Applies all fixes, once, when the durations are final.
void applyFixes(Metadata::PartitionMetadata& metadata, Metadata::Structural::MaterialPackage& package,
    Detail::FixOptions const& options);

/// Labels pictures and sound of 625-line D-10 as the one container that they are, and any other file as one of
/// multiple wrappings. This fix also runs before the first unit, since the partition packs repeat the labels.
void updateD10Descriptor(Metadata::PartitionMetadata& metadata);

} // namespace Quorvel::MXFIO::AS11
