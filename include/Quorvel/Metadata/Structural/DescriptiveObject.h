#pragma once

#include <Quorvel/Metadata/Structural/TrackableMetadataSet.h>

namespace Quorvel::Metadata::Structural {

/// DescriptiveObject is a part of a descriptive framework.
class DescriptiveObject : public TrackableMetadataSet {
public:
    using TrackableMetadataSet::TrackableMetadataSet;

    /// Returns the DescriptiveMetadataPlugInID of the segment that the object belongs to.
    Types::UUID const* linkedDescriptivePlugInID() const;
    void linkedDescriptivePlugInID(Types::UUID const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
