#pragma once

#include <Quorvel/Metadata/Structural/TrackableMetadataSet.h>

namespace Quorvel::Metadata::Structural {

/// UnknownChunkSet is a chunk of a broadcast wave file for which no property exists.
class UnknownChunkSet : public TrackableMetadataSet {
public:
    UnknownChunkSet(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// Returns the four characters that name the chunk.
    Types::UInt32 const* chunkID() const;
    void chunkID(Types::UInt32 const* value);
    Types::UInt32 const* chunkLength() const;
    void chunkLength(Types::UInt32 const* value);
    Types::DataStream const* chunkData() const;
    void chunkData(Types::DataStream const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
