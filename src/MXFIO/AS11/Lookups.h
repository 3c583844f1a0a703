#pragma once

#include <Quorvel/Metadata/Structural/Children.h>

#include <optional>
#include <string_view>
#include <vector>

namespace Quorvel::Metadata::Structural {
class DMSegment;
class SourcePackage;
} // namespace Quorvel::Metadata::Structural

// These functions find the sets of an AS-11 file, for the fixes and for the side-car.
namespace Quorvel::MXFIO::AS11 {

inline constexpr wchar_t CORE_TRACK[] = L"AS_11_Core";
inline constexpr wchar_t UKDPP_TRACK[] = L"UKDPP";
inline constexpr wchar_t SEGMENTATION_TRACK[] = L"AS_11_Segmentation";

/// Returns the last source package that has a MultipleDescriptor, or null. A package that follows it may describe the
/// physical source of a broadcast WAVE.
Metadata::Structural::SourcePackage* filePackageOf(Metadata::PartitionMetadata const& metadata);

/// Returns the descriptor of that package, or null.
Metadata::Structural::MultipleDescriptor* multipleDescriptorOf(Metadata::PartitionMetadata const& metadata);

/// Returns the descriptors of class T in that descriptor.
template <typename T>
std::vector<T*> trackDescriptorsOf(Metadata::PartitionMetadata const& metadata)
{
    return Metadata::Structural::descriptorsIn<T>(multipleDescriptorOf(metadata));
}

bool isNamed(Metadata::Structural::Track const& track, std::wstring_view name);
std::vector<Metadata::Structural::Track*> tracksNamed(
    Metadata::Structural::GenericPackage const& package, std::wstring_view name);

/// Returns the first component of the track if that is a segment, and else null.
Metadata::Structural::DMSegment* firstSegmentOf(Metadata::Structural::Track const& track);

/// A count of edit units, or nothing when it is not known.
using EditUnits = std::optional<long long>;

/// Returns nothing for a length that is absent or negative.
EditUnits known(Types::Length const* length);

/// Returns nothing when a term is not known or the sum does not fit.
EditUnits sumOf(EditUnits const& a, EditUnits const& b);

} // namespace Quorvel::MXFIO::AS11
