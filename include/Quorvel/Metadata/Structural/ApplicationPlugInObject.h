#pragma once

#include <Quorvel/Metadata/Structural/ApplicationObject.h>

namespace Quorvel::Metadata::Structural {

/// ApplicationPlugInObject adds an application's properties to a set, which owns it.
class ApplicationPlugInObject : public ApplicationObject {
public:
    ApplicationPlugInObject(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// Returns the identity by which referenced objects name this one.
    Types::UUID const* applicationPlugInInstanceID() const;
    void applicationPlugInInstanceID(Types::UUID const* value);

    /// Returns the scheme of the properties, and the application that they are meant for.
    Types::UniversalLabel const* applicationScheme() const;
    void applicationScheme(Types::UniversalLabel const* value);
    Types::UTF16String const* applicationEnvironmentID() const;
    void applicationEnvironmentID(Types::UTF16String const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
