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

// All throw NotFound for header metadata without a preface.

/// The first set with the key of a preface; null when it is of another class.
Preface* findPreface(PartitionMetadata const& metadata);
/// Null when the preface does not say.
Types::UniversalLabel const* operationalPattern(PartitionMetadata const& metadata);
/// Copies of the preface's labels.
std::unique_ptr<Types::Batch> essenceContainers(PartitionMetadata const& metadata);

} // namespace Quorvel::Metadata::Structural
