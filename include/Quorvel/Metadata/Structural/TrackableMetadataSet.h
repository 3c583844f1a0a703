#pragma once

#include <Quorvel/Metadata/MetadataSet.h>
#include <Quorvel/Metadata/Structural/SetList.h>
#include <Quorvel/Types/Values.h>

namespace Quorvel::Metadata::Structural {

/// The base of the structural set classes: packages, tracks, descriptors. They are made by
/// PartitionMetadata::createMetadataSet and hold nothing but what every MetadataSet holds; they give it names and
/// types. So they always show the present state, whoever has changed it.
///
/// - A getter returns null when the set has no such property, no value for it, or refers to a set that is not there.
///   The pointer is good until the property is set again.
/// - A setter stores a copy, or the identity of the set that it is given. Null removes the property, which throws
///   InvalidChange for a value that is required.
/// - `add...` inserts before the item of the index, or at the end when the index is the count; `append...` always adds
///   at the end. Both do nothing for a null set. An index beyond the end throws IndexOutOfBounds.
/// - `remove...` only takes an item off the list. A set that was on it is still written with the header metadata, until
///   `Listeners::MetadataSetRelationshipManager::cascadeDelete` removes it.
/// - What changes a property throws NotFound when the class of the set does not declare it; `add...` for values and the
///   setters of references then throw Assertion.
class TrackableMetadataSet : public MetadataSet {
public:
    using MetadataSet::MetadataSet;

    /// Returns the Identification of the application that has last changed this set.
    virtual Identification* generation() const;
    void generation(Identification const* identification);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
