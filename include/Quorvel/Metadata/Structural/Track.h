#pragma once

#include <Quorvel/Metadata/Structural/TrackableMetadataSet.h>

namespace Quorvel::Metadata::Structural {

/// Track is a track of a package: its identity, its name and the sequence that it owns.
class Track : public TrackableMetadataSet {
public:
    using TrackableMetadataSet::TrackableMetadataSet;

    /// Returns the TrackID, which is unique within the package.
    virtual Types::UInt32 const* trackID() const;
    virtual void trackID(Types::UInt32 const* value);

    /// Returns the TrackNumber. It ties the track of a source package to its essence elements, whose keys end in these
    /// four bytes. Other tracks have 0.
    virtual Types::UInt32 const* trackNumber() const;
    virtual void trackNumber(Types::UInt32 const* value);

    virtual Types::UTF16String const* trackName() const;
    virtual void trackName(Types::UTF16String const* value);

    virtual Sequence* sequence() const;
    void sequence(Sequence const* sequence);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
