#pragma once

#include <Quorvel/Types/Collection.h>

#include <memory>

namespace Quorvel::Metadata {
class PartitionMetadata;
}

namespace Quorvel::Types {
class UniversalLabel;
}

namespace Quorvel::Metadata::Structural {

class Preface;

// All of these functions throw NotFound for header metadata without a Preface.

/// Returns the first set with the key of a preface; null when it is of another class.
Preface* findPreface(PartitionMetadata const& metadata);
/// Returns the label of the operational pattern, or null when the Preface has none.
Types::UniversalLabel const* operationalPattern(PartitionMetadata const& metadata);
/// Returns a copy of the Preface's list of essence container labels.
std::unique_ptr<Types::Batch> essenceContainers(PartitionMetadata const& metadata);

} // namespace Quorvel::Metadata::Structural
