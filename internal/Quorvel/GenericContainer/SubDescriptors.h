#pragma once

#include <Quorvel/Metadata/NewSets.h>
#include <Quorvel/Metadata/Structural/GenericDescriptor.h>

namespace Quorvel::GenericContainer {

/// Makes a sub-descriptor and appends it to those of the descriptor. Throws InvalidMetadataSet when the key does not
/// stand for a set of that class.
template <typename SubDescriptor>
SubDescriptor& appendSubDescriptor(
    Metadata::PartitionMetadata& metadata, Metadata::Structural::GenericDescriptor& descriptor, KLV::Key const& key)
{
    Metadata::NewSets sets(metadata);
    auto& subDescriptor = sets.create<SubDescriptor>(key);
    descriptor.addLinkedSubDescriptor(descriptor.linkedSubDescriptorsCount(), &subDescriptor);
    sets.keep();
    return subDescriptor;
}

} // namespace Quorvel::GenericContainer
