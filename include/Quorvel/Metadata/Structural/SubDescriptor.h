#pragma once

#include <Quorvel/Metadata/Structural/TrackableMetadataSet.h>

namespace Quorvel::Metadata::Structural {

/// SubDescriptor adds details for which a descriptor has no properties. It is no descriptor itself.
class SubDescriptor : public TrackableMetadataSet {
public:
    using TrackableMetadataSet::TrackableMetadataSet;

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
