#pragma once

#include <Quorvel/Metadata/Structural/ContentStorage.h>
#include <Quorvel/Metadata/Structural/ExistingPreface.h>
#include <Quorvel/Metadata/Structural/GenericPackage.h>
#include <Quorvel/Metadata/Structural/MultipleDescriptor.h>
#include <Quorvel/Metadata/Structural/Preface.h>
#include <Quorvel/Metadata/Structural/Sequence.h>
#include <Quorvel/Metadata/Structural/StructuralComponent.h>
#include <Quorvel/Metadata/Structural/Track.h>

#include <vector>

// These functions return the sets of class T that a set lists, in its order. Sets that are missing are left out.
namespace Quorvel::Metadata::Structural {

/// The owner may be null. `count` and `at` are the two operations of one of its lists.
template <typename T, typename Owner, typename Child>
std::vector<T*> childrenOf(
    Owner const* owner, unsigned int (Owner::*count)() const, Child* (Owner::*at)(unsigned int) const)
{
    std::vector<T*> children;
    unsigned int const size = owner ? (owner->*count)() : 0;
    for (unsigned int i = 0; i < size; ++i)
        if (auto* const child = dynamic_cast<T*>((owner->*at)(i)))
            children.push_back(child);
    return children;
}

/// Throws NotFound for header metadata without a Preface.
template <typename T = GenericPackage>
std::vector<T*> packagesOf(PartitionMetadata const& metadata)
{
    ContentStorage const* const storage = existingPreface(metadata).contentStorage();
    return childrenOf<T>(storage, &ContentStorage::packagesCount, &ContentStorage::package);
}

template <typename T = Track>
std::vector<T*> tracksOf(GenericPackage const& package)
{
    return childrenOf<T>(&package, &GenericPackage::tracksCount, &GenericPackage::track);
}

/// A track without a sequence has no components.
template <typename T = StructuralComponent>
std::vector<T*> componentsOf(Track const& track)
{
    return childrenOf<T>(track.sequence(), &Sequence::structuralComponentsCount, &Sequence::structuralComponent);
}

/// The descriptor may be null.
template <typename T = FileDescriptor>
std::vector<T*> descriptorsIn(MultipleDescriptor const* descriptor)
{
    return childrenOf<T>(descriptor, &MultipleDescriptor::subDescriptorsCount, &MultipleDescriptor::subDescriptor);
}

} // namespace Quorvel::Metadata::Structural
