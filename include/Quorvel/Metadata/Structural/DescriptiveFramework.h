#pragma once

#include <Quorvel/Metadata/Structural/TrackableMetadataSet.h>

namespace Quorvel::Metadata::Structural {

/// DescriptiveFramework is the root of one piece of descriptive metadata. The schemes have the concrete frameworks.
class DescriptiveFramework : public TrackableMetadataSet {
public:
    using TrackableMetadataSet::TrackableMetadataSet;

    /// Returns the DescriptiveMetadataPlugInID of the segment that the framework belongs to.
    Types::UUID const* linkedDescriptivePlugInID() const;
    void linkedDescriptivePlugInID(Types::UUID const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
