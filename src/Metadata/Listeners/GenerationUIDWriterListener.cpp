/*
 * Writes the generation UID of one Identification into the sets that have changed. New sets are
 * recorded like changed ones, and mark receives them at commit. It looks for the Identification by
 * the remembered InstanceUID and, when there is none, adds one to the preface and remembers that
 * for later commits.
 */
#include <Quorvel/Metadata/Listeners/GenerationUIDWriterListener.h>

#include <Quorvel/Metadata/Elements.h>
#include <Quorvel/Metadata/MetadataULs.h>
#include <Quorvel/Metadata/NewSets.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/ExistingPreface.h>
#include <Quorvel/Metadata/Structural/Identification.h>
#include <Quorvel/Metadata/Structural/Preface.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataULs.h>
#include <Quorvel/Types/Factories/UID.h>

namespace Quorvel::Metadata::Listeners {

using Structural::Identification;

namespace {

/// The Identification that the partition has under that InstanceUID, or null.
Identification const* findIdentification(PartitionMetadata const& metadata, Types::UUID const& instanceUID)
{
    auto const found = metadata.find(MetadataULs::instanceUID(), instanceUID);
    // A set of another class under that InstanceUID also gives null, and mark then adds an
    // Identification.
    return found.empty() ? nullptr : dynamic_cast<Identification const*>(found.front());
}

Identification const& addIdentification(PartitionMetadata& metadata)
{
    Structural::Preface& preface = Structural::existingPreface(metadata);
    NewSets sets(metadata);
    auto& identification = sets.create<Identification>(Structural::StructuralMetadataKeys::identification());
    using namespace Types::Factories;
    Types::UUID const generation = UID::generateUUID(UID::TIME_SNAP_VERSION_1);
    identification.thisGenerationUID(&generation);
    preface.addIdentification(preface.identificationsCount(), &identification);
    // Comes after the steps that can throw, so that the new set is kept when it is complete and
    // the preface refers to it.
    sets.keep();
    return identification;
}

/// Sets of a class without the property are passed over.
void setGeneration(MetadataSet& set, Types::UUID const* generation)
{
    if (auto* const element =
            dynamic_cast<SimpleElement*>(set.findOrNull(Structural::StructuralMetadataULs::generationUID())))
        element->set(generation ? generation->clone() : nullptr);
}

} // namespace

void GenerationUIDWriterListener::setIdentification(Identification const* identification)
{
    // An Identification without an InstanceUID counts as none, because it could not be found
    // again.
    Types::UUID const* const instanceUID = identification ? identification->instanceUID() : nullptr;
    identification_ = instanceUID ? std::optional(*instanceUID) : std::nullopt;
}

void GenerationUIDWriterListener::createdMetadataSet(MetadataSet* set) { record(*set); }

void GenerationUIDWriterListener::mark(PartitionMetadata& metadata, std::vector<MetadataSet*> const& changedSets)
{
    Identification const* identification = identification_ ? findIdentification(metadata, *identification_) : nullptr;
    if (!identification) {
        identification = &addIdentification(metadata);
        setIdentification(identification);
        // The preface has just got a new reference, but may not be among changedSets, which was
        // put together before.
        setGeneration(Structural::existingPreface(metadata), identification->thisGenerationUID());
    }
    for (MetadataSet* const set : changedSets)
        setGeneration(*set, identification->thisGenerationUID());
}

} // namespace Quorvel::Metadata::Listeners
