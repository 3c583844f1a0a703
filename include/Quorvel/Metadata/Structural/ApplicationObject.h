#pragma once

#include <Quorvel/Metadata/Structural/TrackableMetadataSet.h>

namespace Quorvel::Metadata::Structural {

/// ApplicationObject holds properties that an application has added for itself.
class ApplicationObject : public TrackableMetadataSet {
public:
    using TrackableMetadataSet::TrackableMetadataSet;

    /// Returns the class whose properties these go with.
    virtual Types::UniversalLabel const* baseClass() const;
    virtual void baseClass(Types::UniversalLabel const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
