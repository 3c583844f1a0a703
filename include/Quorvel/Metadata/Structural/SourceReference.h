#pragma once

#include <Quorvel/Metadata/Structural/Segment.h>

namespace Quorvel::Metadata::Structural {

/// SourceReference is a component that takes its content from a track of another package.
class SourceReference : public Segment {
public:
    using Segment::Segment;

    /// Returns the PackageUID of that package; all zero when the essence comes from nowhere else.
    virtual Types::UMID32 const* sourcePackageUID() const;
    virtual void sourcePackageUID(Types::UMID32 const* value);

    /// Returns the TrackID of that track.
    virtual Types::UInt32 const* sourceTrack() const;
    virtual void sourceTrackID(Types::UInt32 const* value);

    /// The ChannelIDs name the channels of a multichannel track that are meant. An empty list means all.
    virtual unsigned int channelIDCount() const;
    virtual Types::UInt32 const* channelID(unsigned int index) const;
    virtual void addChannelID(unsigned int index, Types::UInt32 const& value);
    virtual void removeChannelID(unsigned int index);

    /// The MonoSourceTrackIDs name the tracks of one channel each that make up this track.
    virtual unsigned int monoSourceTrackIDCount() const;
    virtual Types::UInt32 const* monoSourceTrackID(unsigned int index) const;
    virtual void addMonoSourceTrackID(unsigned int index, Types::UInt32 const& value);
    virtual void removeMonoSourceTrackID(unsigned int index);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
