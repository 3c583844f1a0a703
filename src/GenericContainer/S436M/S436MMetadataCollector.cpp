/*
 * Creates the essence track and the file descriptor for an S436M analyzer, and fills in their
 * durations at the end. The constructor runs inside the analyzer's setMetadata and calls back for
 * the label, the descriptor set and any additions. The durations come from positionCounter_, so
 * finish belongs after the last edit unit.
 */
#include <Quorvel/GenericContainer/S436M/S436MMetadataCollector.h>

#include <Quorvel/GenericContainer/DescriptorValues.h>
#include <Quorvel/GenericContainer/S436M/S436MBaseAnalyzer.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/Sequence.h>
#include <Quorvel/Metadata/Structural/TimelineTrack.h>

#include <utility>

namespace Quorvel::GenericContainer::S436M {

using namespace Metadata::Structural;

S436MMetadataCollector::S436MMetadataCollector(Setup const& setup, S436MBaseAnalyzer& owner)
    : MetadataBuilder(setup),
      owner_(owner)
{
    editRate_ = owner.editRate();
    Track const* const track = createEssenceTrack(DataDefinitionULs::data(), trackNumber());
    descriptor_ = owner.createMetadataSet(partitionMetadata());
    if (!descriptor_)
        QUORVEL_THROW(InvalidMetadataSet, "The analyzer has made no descriptor.");
    setProperty(*descriptor_, &FileDescriptor::sampleRate, editRate_);
    setProperty(*descriptor_, &FileDescriptor::essenceContainer, owner.universalLabel());
    descriptor_->linkedTrack(track);
    setDescriptorToPackage(descriptor_);
    owner.customizeDescriptor(*descriptor_);
}

void S436MMetadataCollector::finish()
{
    // The flag is raised and its old value tested in one step, so a second call changes nothing.
    if (std::exchange(finished_, true))
        return;
    setProperty(*lastTrack()->sequence(), &Sequence::duration, positionCounter_);
    closeTrack(*lastTrack(), positionCounter_);
    setProperty(*descriptor_, &FileDescriptor::containerDuration, positionCounter_);
    // This second call lets the analyzer add what it has learned from the payloads since
    // construction.
    owner_.customizeDescriptor(*descriptor_);
}

} // namespace Quorvel::GenericContainer::S436M
