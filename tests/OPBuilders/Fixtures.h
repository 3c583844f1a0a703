/*
 * Builds small pieces of header metadata for the builder tests and reads results back from them.
 * Tests call addSourcePackage, then addSourceTrack, and later setDuration when the length of the
 * essence is to become known. The reading helpers follow pointers without a check, so the
 * sequence, duration or label they ask for has to exist.
 */
#pragma once

#include <Support/Failure.h>
#include <Support/StandardDictionary.h>

#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/SetProperty.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/PrefaceFunctions.h>
#include <Quorvel/Metadata/Structural/Sets.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Types/Factories/UID.h>
#include <Quorvel/Utils/SMPTETimeCode.h>

#include <gmock/gmock.h>

namespace Quorvel::Tests {

using namespace Metadata::Structural;
using Metadata::PartitionMetadata;
using Rate = Templates::Rational<int>;
namespace Keys = StructuralMetadataKeys;

inline constexpr KLV::ValueLabel<"01.0d.01.03.01.02.06.01.00"> WAVE_CONTAINER;
inline constexpr KLV::ValueLabel<"02.0d.01.03.01.02.04.60.01"> MPEG_CONTAINER;
// Generated once at start-up; inline makes the test sources that include it share one value.
inline Types::UUID const PRODUCT_UID = Types::Factories::UID::generateUUID(Types::Factories::UID::TIME_SNAP_VERSION_4);
inline Utils::TimeCode const TEN_O_CLOCK(25, 10, 0, 0, 0, false, false);

template <typename Set>
Set& create(PartitionMetadata& metadata, KLV::Key const& key)
{
    // The cast to a reference throws std::bad_cast when the key stands for a class that is not a
    // Set.
    return dynamic_cast<Set&>(*metadata.createMetadataSet(key));
}

/// Adds a source package without tracks or a descriptor to the content storage.
inline SourcePackage& addSourcePackage(PartitionMetadata& metadata)
{
    using namespace Types::Factories::UID;
    auto& package = create<SourcePackage>(metadata, Keys::sourcePackage());
    setProperty(package, &SourcePackage::packageUID,
        generateBasicUMID(MATERIAL_MIXED, MNMI_UUID, INSTANCE_RANDOM, TIME_SNAP_VERSION_4, 0));
    findPreface(metadata)->contentStorage()->appendPackage(&package);
    return package;
}

/// Adds a track with one clip. The TrackIDs of a package are 256, 257 and so on.
inline TimelineTrack& addSourceTrack(PartitionMetadata& metadata, SourcePackage& package,
    Types::UniversalLabel const& kind, long long duration, Rate rate = 25, long long origin = 0)
{
    TimelineTrack& track = *createTimelineTrack(
        metadata, package, kind, 256 + package.tracksCount(), 0, Types::Position(origin), rate, duration);
    // Sequence and clip start with the same duration; tests pass -1 for one that is not known yet.
    addSourceClip(metadata, track.sequence(), kind, 0, duration);
    return track;
}

// The descriptor is not attached to a package or track here; callers do that. The default key also
// serves for sound containers where a test needs just the container label.
inline FileDescriptor& newDescriptor(PartitionMetadata& metadata, Types::UniversalLabel const& container,
    KLV::Key const& key = Keys::cdciEssenceDescriptor())
{
    auto& descriptor = create<FileDescriptor>(metadata, key);
    descriptor.essenceContainer(&container);
    return descriptor;
}

inline SourceClip& clipOf(Track const& track, unsigned int index = 0)
{
    // Throws std::bad_cast if the component at index is not a SourceClip.
    return dynamic_cast<SourceClip&>(*track.sequence()->structuralComponent(index));
}

inline long long durationOf(Track const& track) { return track.sequence()->duration()->value(); }

/// Does what the end of the essence does to a source track.
inline void setDuration(Track const& track, long long duration)
{
    // Writes to the sequence and its first clip alone, so the durations of a track with more clips
    // would no longer add up.
    setProperty(*track.sequence(), &Sequence::duration, duration);
    setProperty(clipOf(track), &SourceClip::duration, duration);
}

inline std::vector<unsigned int> trackIDs(GenericPackage const& package)
{
    std::vector<unsigned int> ids;
    // Keeps the order of the package, which need not be ascending: one test expects 1, 2, 0.
    for (unsigned int i = 0; i < package.tracksCount(); ++i)
        ids.push_back(package.track(i)->trackID()->value());
    return ids;
}

/// The three bytes of the Preface's OperationalPattern that tell the patterns apart.
inline std::vector<int> patternBytes(PartitionMetadata const& metadata)
{
    Types::UniversalLabel const& label = *operationalPattern(metadata);
    return {label[12], label[13], label[14]};
}

} // namespace Quorvel::Tests
