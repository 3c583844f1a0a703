#pragma once

#include <cstdint>
#include <string>

namespace Quorvel::Metadata {

class MetadataSet;
class PartitionMetadata;

namespace Structural {
class TimelineTrack;
}

} // namespace Quorvel::Metadata

/// This namespace holds Descriptive Metadata Scheme 1 (SMPTE ST 380).
namespace Quorvel::Metadata::DMS1 {

/// ClipFrameworkClipKind tells what a clip is, apart from what it shows.
enum class ClipFrameworkClipKind : std::uint32_t { Still = 1, Graphic, MovingPictures, Sound, Other };

/// Returns the text that stands in a file for the kind, or "Unknown".
std::wstring clipKindToWString(ClipFrameworkClipKind kind);

/// Adds a framework about a clip to the front of a track, and returns it for more properties to be set. The track must
/// have a sequence, or else InvalidValue is thrown. The language is that of the texts, such as "en".
///
/// The segment that holds the framework becomes the first component of the sequence and has no duration yet. The host
/// sets that of the segment and that of the sequence.
MetadataSet* createClipFramework(PartitionMetadata& metadata, Structural::TimelineTrack* track,
    std::string const& languageCode, ClipFrameworkClipKind kind);

} // namespace Quorvel::Metadata::DMS1
