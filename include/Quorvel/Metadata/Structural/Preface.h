#pragma once

#include <Quorvel/Metadata/Structural/TrackableMetadataSet.h>

namespace Quorvel::Metadata::Structural {

/// Preface is the root of the header metadata: what kind of file this is, who wrote it, and where all other sets are
/// found.
class Preface : public TrackableMetadataSet {
public:
    Preface(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// Returns when the file was last written.
    Types::Timestamp const* lastModifiedDate() const;
    void lastModifiedDate(Types::Timestamp const* value);

    /// Returns the version of SMPTE ST 377-1 that the header metadata follows, such as 1.3.
    Types::VersionType const* version() const;
    void version(Types::VersionType const* value);

    Types::UInt32 const* objectModelVersion() const;
    void objectModelVersion(Types::UInt32 const* value);

    /// Tells whether a random index pack ends the file.
    Types::Boolean const* isRIPPresent() const;
    void isRIPPresent(Types::Boolean const* value);

    Types::UniversalLabel const* operationalPattern() const;
    void operationalPattern(Types::UniversalLabel const* value);

    /// Returns the package that a player starts with, even when the content storage does not list it.
    GenericPackage* primaryPackage() const;
    void primaryPackage(GenericPackage const* package);

    ContentStorage* contentStorage() const;
    void contentStorage(ContentStorage const* storage);

    /// There is one Identification for each application that has written the file, the earliest first.
    unsigned int identificationsCount() const;
    Identification* identification(unsigned int index) const;
    void addIdentification(unsigned int index, Identification const* identification);
    void removeIdentification(unsigned int index);

    /// These properties list the labels of the essence containers that the file has or refers to.
    unsigned int essenceContainersCount() const;
    Types::UniversalLabel const* essenceContainer(unsigned int index) const;
    void appendEssenceContainer(Types::UniversalLabel const& value);
    void removeEssenceContainer(unsigned int index);

    /// These properties list the schemes of the descriptive metadata in the file.
    unsigned int dmSchemesCount() const;
    Types::UniversalLabel const* dmScheme(unsigned int index) const;
    void appendDMScheme(Types::UniversalLabel const& value);
    void removeDMScheme(unsigned int index);

    unsigned int applicationMetadataSchemesCount() const;
    Types::UniversalLabel const* applicationMetadataScheme(unsigned int index) const;
    void appendApplicationMetadataScheme(Types::UniversalLabel const& value);
    void removeApplicationMetadataScheme(unsigned int index);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
