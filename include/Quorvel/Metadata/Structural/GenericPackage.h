#pragma once

#include <Quorvel/Metadata/Structural/TrackableMetadataSet.h>

namespace Quorvel::Metadata::Structural {

/// GenericPackage is a material or a source package: tracks that run side by side.
class GenericPackage : public TrackableMetadataSet {
public:
    using TrackableMetadataSet::TrackableMetadataSet;

    /// Returns the identity by which clips refer to the package.
    virtual Types::UMID32 const* packageUID() const;
    virtual void packageUID(Types::UMID32 const* value);

    virtual Types::UTF16String const* packageName() const;
    virtual void packageName(Types::UTF16String const* value);
    virtual Types::Timestamp const* packageCreationDate() const;
    virtual void packageCreationDate(Types::Timestamp const* value);
    virtual Types::Timestamp const* packageModifiedDate() const;
    virtual void packageModifiedDate(Types::Timestamp const* value);

    virtual unsigned int tracksCount() const;
    virtual Track* track(unsigned int index) const;
    void addTrack(unsigned int index, Track const* track);
    /// Takes the track off the list. The track and all that it owns are still written with the header metadata, until
    /// `Listeners::MetadataSetRelationshipManager::cascadeDelete` removes them.
    void removeTrack(unsigned int index);

    /// Returns the first track of the package with that TrackID, or null. A plain integer is always an index.
    virtual Track* track(Types::UInt32 const& trackID) const;

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
