#pragma once

#include <Quorvel/Metadata/Structural/ApplicationObject.h>

namespace Quorvel::Metadata::Structural {

/// ApplicationReferencedObject is a set that an application has added and that other sets refer to.
class ApplicationReferencedObject : public ApplicationObject {
public:
    ApplicationReferencedObject(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// Returns the plug-in object that it belongs to.
    Types::UUID const* linkedApplicationPlugInInstanceID() const;
    void linkedApplicationPlugInInstanceID(Types::UUID const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
