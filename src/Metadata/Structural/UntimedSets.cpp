/*
 * Decides whether a sequence or descriptive segment may lack its duration because it belongs to a
 * static or event track. The sets concerned are searched once for a PartitionMetadata and
 * remembered until another one is asked about, so the answers reflect the metadata at the time of
 * that search.
 */
#include <Quorvel/Metadata/Structural/UntimedSets.h>

#include <Quorvel/MetaMetadata/MetaElement.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/Sets.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataULs.h>

namespace Quorvel::Metadata::Structural {

namespace {

namespace Keys = StructuralMetadataKeys;

bool isDuration(MetadataSet const& set, MetaMetadata::MetaAttribute const& attribute)
{
    return attribute.metaElement().universalLabel() == StructuralMetadataULs::duration() && set.metaMetadataSet() &&
           (set.key() == Keys::sequence() || set.key() == Keys::dmSegment());
}

} // namespace

// A set whose owner is not a PartitionMetadata gets false, as does any attribute other than the
// duration.
bool UntimedSets::mayLack(MetadataSet const& set, MetaMetadata::MetaAttribute const& attribute)
{
    auto const* const metadata =
        isDuration(set, attribute) ? dynamic_cast<PartitionMetadata const*>(set.owner()) : nullptr;
    if (!metadata)
        return false;
    if (metadata != metadata_)
        find(*metadata);
    return sets_.contains(&set);
}

void UntimedSets::find(PartitionMetadata const& metadata)
{
    metadata_ = &metadata;
    sets_.clear();
    // The tracks must come first, because the loop over the sequences looks up in sets_ which of
    // them are untimed.
    for (KLV::Key const& key : {Keys::staticTrack(), Keys::eventTrack()})
        for (MetadataSet const* const set : metadata.find(key))
            if (auto const* const track = dynamic_cast<Track const*>(set); track && track->sequence())
                sets_.insert(track->sequence());

    std::unordered_set<MetadataSet const*> components; // the first sequence that lists one has it
    for (MetadataSet const* const set : metadata.find(Keys::sequence())) {
        auto const* const sequence = dynamic_cast<Sequence const*>(set);
        for (unsigned int i = 0; sequence && i < sequence->structuralComponentsCount(); ++i) {
            StructuralComponent const* const component = sequence->structuralComponent(i);
            // The insertion stands first so that timed sequences claim components too: one listed
            // by a timed sequence and later by an untimed one stays out.
            if (components.insert(component).second && sets_.contains(sequence))
                sets_.insert(component);
        }
    }
}

} // namespace Quorvel::Metadata::Structural
