/*
 * Gives the tests an empty header and a short way to fill it with typed sets. The list in Sets.def
 * is expanded into one specialisation of keyOf for each class it creates, and add uses that key to
 * have the metadata create the set.
 */
#pragma once

#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/Sets.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Support/Header.h>

namespace Quorvel::Tests {

// Declared without a general definition, so asking for the key of a class that the list does not
// create fails when the program is built.
template <typename Set>
KLV::Key const& keyOf();
#define CREATED(Class, Base, key)                                                                                      \
    template <>                                                                                                        \
    inline KLV::Key const& keyOf<Metadata::Structural::Class>()                                                        \
    {                                                                                                                  \
        return Metadata::Structural::StructuralMetadataKeys::key();                                                    \
    }
#include <Quorvel/Metadata/Structural/Sets.def>

/// Header metadata without sets that may have any of the standard dictionary.
inline std::unique_ptr<Metadata::PartitionMetadata> newHeader()
{
    return std::make_unique<Metadata::PartitionMetadata>(
        std::make_unique<Metadata::PartitionDictionary>(standardDictionary(), std::make_unique<Packs::PrimerPack>()));
}

/// A new set of that class.
template <typename Set>
Set& add(Metadata::PartitionMetadata& metadata)
{
    // The metadata owns the set, so the reference ends with the metadata or with the removal of
    // the set. The cast throws std::bad_cast if another class was created.
    return dynamic_cast<Set&>(*metadata.createMetadataSet(keyOf<Set>()));
}

} // namespace Quorvel::Tests
