#pragma once

#include <Quorvel/Metadata/Structural/TrackableMetadataSet.h>

namespace Quorvel::Metadata::Structural {

/// Adds to a descriptor what that has no properties for. It is no descriptor itself.
class SubDescriptor : public TrackableMetadataSet {
public:
    using TrackableMetadataSet::TrackableMetadataSet;

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
