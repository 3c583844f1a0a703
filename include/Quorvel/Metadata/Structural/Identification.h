#pragma once

#include <Quorvel/Metadata/MetadataSet.h>
#include <Quorvel/Types/Values.h>

namespace Quorvel::Metadata::Structural {

/// Identification is an application that has written or changed the file. Its properties behave as those of a
/// TrackableMetadataSet.
class Identification : public MetadataSet {
public:
    Identification(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// Returns the identifier by which the sets that this application has changed refer to it.
    Types::UUID const* thisGenerationUID() const;
    void thisGenerationUID(Types::UUID const* value);

    Types::UTF16String const* companyName() const;
    void companyName(Types::UTF16String const* value);
    Types::UTF16String const* productName() const;
    void productName(Types::UTF16String const* value);
    Types::ProductVersion const* productVersion() const;
    void productVersion(Types::ProductVersion const* value);
    /// Returns the product's version as a text for people to read.
    Types::UTF16String const* versionString() const;
    void versionString(Types::UTF16String const* value);
    Types::UUID const* productUID() const;
    void productUID(Types::UUID const* value);

    Types::Timestamp const* modifiedDate() const;
    void modifiedDate(Types::Timestamp const* value);

    /// Returns the version of the library with which the application has written the file.
    Types::ProductVersion const* toolkitVersion() const;
    void toolkitVersion(Types::ProductVersion const* value);
    /// Returns the system that the application ran on.
    Types::UTF16String const* platform() const;
    void platform(Types::UTF16String const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
