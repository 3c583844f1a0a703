#pragma once

namespace Quorvel::Metadata {
class PartitionMetadata;
}

namespace Quorvel::Metadata::Structural {

/// Moves the material packages to the front of the content storage, and the timecode tracks to the front of each
/// package. Throws NotFound or InvalidFormat when there are no packages.
void putMaterialPackagesFirst(PartitionMetadata const& metadata);

} // namespace Quorvel::Metadata::Structural
