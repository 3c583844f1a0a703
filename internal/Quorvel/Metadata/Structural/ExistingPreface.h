#pragma once

namespace Quorvel::Metadata {
class PartitionMetadata;
}

namespace Quorvel::Metadata::Structural {

class Preface;

/// Throws NotFound when there is no preface, or a set of another class in its place.
Preface& existingPreface(PartitionMetadata const& metadata);

} // namespace Quorvel::Metadata::Structural
