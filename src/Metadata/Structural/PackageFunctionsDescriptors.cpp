/*
 * Finds the file descriptor, and with it the essence container label, that belongs to a track of a
 * source package, and tells whether a package's essence lies outside the file. The search for a
 * track relies on the descriptor's link to the track first and falls back to the only descriptor
 * that suits the track's data definition. Essence counts as external when a descriptor has
 * locators and the ContentStorage names no body stream for the package. Descriptors can be nested,
 * so both descents keep a record of those they have met.
 */
#include <Quorvel/Metadata/Structural/PackageFunctions.h>

#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/DataDefinitionOf.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/EnteredDescriptors.h>
#include <Quorvel/Metadata/Structural/ExistingPreface.h>
#include <Quorvel/Metadata/Structural/Sets.h>
#include <Quorvel/Templates/Enforcement.h>

#include <unordered_set>
#include <vector>

namespace Quorvel::Metadata::Structural {

using Types::UniversalLabel;

namespace {

// A link decides alone; a descriptor without one fits only if the package has a single track. With
// two tracks, an unlinked descriptor therefore describes neither.
bool describesTrack(FileDescriptor const& descriptor, unsigned int trackID, bool isOnlyTrack)
{
    Types::UInt32 const* const linkedTrack = descriptor.linkedTrack();
    return linkedTrack ? linkedTrack->value() == trackID : isOnlyTrack;
}

// Only sound and picture have a descriptor class to test for. Any other data definition gives
// false, so the search by kind finds nothing for it.
bool isOfKind(FileDescriptor const& descriptor, UniversalLabel const& dataDefinition)
{
    if (dataDefinition == DataDefinitionULs::audio())
        return dynamic_cast<GenericSoundEssenceDescriptor const*>(&descriptor);
    return dataDefinition == DataDefinitionULs::picture() &&
           dynamic_cast<GenericPictureEssenceDescriptor const*>(&descriptor);
}

/// The descriptor itself or the one in it that is of the kind; null when there is none, or more than one.
FileDescriptor const* onlyDescriptorOfKind(
    FileDescriptor const* descriptor, UniversalLabel const& dataDefinition, EnteredDescriptors& entered)
{
    // A null descriptor comes back as null here, and a match ends the descent, so nothing inside a
    // matching descriptor is looked at.
    if (!descriptor || isOfKind(*descriptor, dataDefinition))
        return descriptor;
    auto const* const multiple = dynamic_cast<MultipleDescriptor const*>(descriptor);
    // When enter() declines, this branch ends with null, the same answer as for no match.
    if (!multiple || !entered.enter(*multiple))
        return nullptr;
    FileDescriptor const* only = nullptr;
    for (unsigned int i = 0; i < multiple->subDescriptorsCount(); ++i) {
        auto const* const found = onlyDescriptorOfKind(multiple->subDescriptor(i), dataDefinition, entered);
        // Two matches leave open which one is meant: with sound descriptors at 0 and 2, the loop
        // gives up at 2.
        if (found && only)
            return nullptr;
        if (found)
            only = found;
    }
    return only;
}

using SearchedDescriptors = std::unordered_set<FileDescriptor const*>;

/// Whether the descriptor or one in it has locators. Each is searched only once, as a damaged file may refer to it
/// again and again. The locators of a MultipleDescriptor itself do not count.
bool hasLocators(GenericDescriptor const* descriptor, SearchedDescriptors& searched)
{
    // A list of pending descriptors instead of recursion, so deep nesting does not use up the call
    // stack.
    std::vector<GenericDescriptor const*> pending{descriptor};
    while (!pending.empty()) {
        auto const* const file = dynamic_cast<FileDescriptor const*>(pending.back());
        pending.pop_back();
        // The cast fails for null and for descriptors that are no FileDescriptor, so
        // sub-descriptors can be pushed below without a check.
        if (!file || !searched.insert(file).second)
            continue;
        auto const* const multiple = dynamic_cast<MultipleDescriptor const*>(file);
        if (!multiple && file->locatorsCount() != 0)
            return true;
        for (unsigned int i = 0; multiple && i < multiple->subDescriptorsCount(); ++i)
            pending.push_back(multiple->subDescriptor(i));
    }
    return false;
}

ContentStorage& existingContentStorage(PartitionMetadata const& metadata)
{
    ContentStorage* const storage = existingPreface(metadata).contentStorage();
    QUORVEL_ENFORCE(InvalidFormat, storage, "contentStorage != 0", "Preface has no ContentStorage");
    return *storage;
}

/// Whether partitions of this file hold the essence of the package.
bool isInFile(ContentStorage const& storage, SourcePackage const& package)
{
    // The UID is the key to the container data. Without it the question cannot be answered, so
    // this is an error and not a false.
    QUORVEL_ENFORCE(InvalidFormat, package.packageUID(), "package.packageUID () != 0", "Package has no packageUID");
    EssenceContainerData const* const data = storage.essenceContainerData(*package.packageUID());
    // No container data, no body SID and a body SID of 0 all count as essence that is not in the
    // file.
    return data && data->bodySID() && data->bodySID()->value() != 0;
}

} // namespace

// Of a MultipleDescriptor only the direct sub-descriptors are compared, and the first that fits is
// taken. The MultipleDescriptor of the package is not itself a candidate, even if its own link
// names the track.
FileDescriptor* fileDescriptorForTrack(SourcePackage const& package, unsigned int trackID)
{
    bool const isOnlyTrack = package.tracksCount() == 1;
    GenericDescriptor* const descriptor = package.descriptor();
    if (auto const* const multiple = dynamic_cast<MultipleDescriptor const*>(descriptor)) {
        for (unsigned int i = 0; i < multiple->subDescriptorsCount(); ++i) {
            FileDescriptor* const candidate = multiple->subDescriptor(i);
            if (candidate && describesTrack(*candidate, trackID, isOnlyTrack))
                return candidate;
        }
        return nullptr;
    }
    auto* const file = dynamic_cast<FileDescriptor*>(descriptor);
    return file && describesTrack(*file, trackID, isOnlyTrack) ? file : nullptr;
}

UniversalLabel const* essenceULOfTrack(SourcePackage const& package, TimelineTrack const* track)
{
    Types::UInt32 const* const trackID = track ? track->trackID() : nullptr;
    if (!trackID)
        return nullptr;
    // A descriptor found this way is final: if it has no label, null is returned and the search by
    // kind is not tried.
    if (FileDescriptor const* const descriptor = fileDescriptorForTrack(package, trackID->value()))
        return descriptor->essenceContainer();
    UniversalLabel const* const dataDefinition = dataDefinitionOf(track);
    if (!dataDefinition)
        return nullptr;
    EnteredDescriptors entered;
    // Helps when the links do not. With a picture and a sound track and one unlinked
    // sub-descriptor for each, the lookup above finds nothing, but the sound track still gets the
    // label of the sound descriptor.
    FileDescriptor const* const only =
        onlyDescriptorOfKind(dynamic_cast<FileDescriptor*>(package.descriptor()), *dataDefinition, entered);
    return only ? only->essenceContainer() : nullptr;
}

bool isExternalEssence(PartitionMetadata const& metadata, SourcePackage const& package)
{
    SearchedDescriptors searched;
    // The locators are tested first, so a package without any needs neither a ContentStorage nor a
    // packageUID.
    return hasLocators(package.descriptor(), searched) && !isInFile(existingContentStorage(metadata), package);
}

bool hasExternalEssence(PartitionMetadata const& metadata)
{
    ContentStorage const& storage = existingContentStorage(metadata);
    SearchedDescriptors searched;
    for (unsigned int i = 0; i < storage.packagesCount(); ++i) {
        // The cast passes over null references and packages of other kinds.
        auto const* const package = dynamic_cast<SourcePackage const*>(storage.package(i));
        if (package && hasLocators(package->descriptor(), searched) && !isInFile(storage, *package))
            return true;
    }
    return false;
}

} // namespace Quorvel::Metadata::Structural
