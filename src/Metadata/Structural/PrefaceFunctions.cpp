/*
 * Finds the preface of the metadata and reads the operational pattern and the essence container
 * labels from it. The readers go through existingPreface, which turns a null into an exception, so
 * they need no check of their own.
 */
#include <Quorvel/Metadata/Structural/PrefaceFunctions.h>

#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/ExistingPreface.h>
#include <Quorvel/Metadata/Structural/Preface.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Templates/Enforcement.h>

namespace Quorvel::Metadata::Structural {

namespace {

constexpr char NO_PREFACE[] = "Didn't find MetadataSet with specified key.";

} // namespace

// Throws NotFound when no set has the preface key, but returns null when the first set with that
// key is not a Preface object. Callers therefore have to expect both.
Preface* findPreface(PartitionMetadata const& metadata)
{
    auto const found = metadata.find(StructuralMetadataKeys::preface());
    if (found.empty())
        QUORVEL_THROW(NotFound, NO_PREFACE);
    return dynamic_cast<Preface*>(found.front());
}

Preface& existingPreface(PartitionMetadata const& metadata)
{
    Preface* const preface = findPreface(metadata);
    if (!preface)
        QUORVEL_THROW(NotFound, NO_PREFACE);
    return *preface;
}

Types::UniversalLabel const* operationalPattern(PartitionMetadata const& metadata)
{
    return existingPreface(metadata).operationalPattern();
}

std::unique_ptr<Types::Batch> essenceContainers(PartitionMetadata const& metadata)
{
    Preface const& preface = existingPreface(metadata);
    auto labels = std::make_unique<Types::Batch>(16);
    // Null items are left out, so the batch can be shorter than the count in the preface.
    for (unsigned int i = 0; i < preface.essenceContainersCount(); ++i)
        if (Types::UniversalLabel const* const label = preface.essenceContainer(i))
            labels->append(label->clone());
    return labels;
}

} // namespace Quorvel::Metadata::Structural
