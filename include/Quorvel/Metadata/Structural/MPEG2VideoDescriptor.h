#pragma once

#include <Quorvel/Metadata/Structural/CDCIEssenceDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// MPEG2VideoDescriptor describes MPEG-2 video.
class MPEG2VideoDescriptor : public CDCIEssenceDescriptor {
public:
    MPEG2VideoDescriptor(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// Tells whether the essence is a single MPEG sequence.
    Types::Boolean const* singleSequence() const;
    void singleSequence(Types::Boolean const* value);

    /// Tells whether the number of B pictures between two I or P pictures is constant.
    Types::Boolean const* constantBFrames() const;
    void constantBFrames(Types::Boolean const* value);

    /// Returns the scanning of the coded content: 0 unknown, 1 progressive, 2 interlaced, 3 mixed.
    Types::UInt8 const* codedContentType() const;
    void codedContentType(Types::UInt8 const* value);

    Types::Boolean const* lowDelay() const;
    void lowDelay(Types::Boolean const* value);

    /// Tells whether every group of pictures can be decoded without the one before, and whether they all have the same
    /// structure.
    Types::Boolean const* closedGOP() const;
    void closedGOP(Types::Boolean const* value);
    Types::Boolean const* identicalGOP() const;
    void identicalGOP(Types::Boolean const* value);

    /// Returns the longest group of pictures, and the most B pictures between two others.
    Types::UInt16 const* maxGOP() const;
    void maxGOP(Types::UInt16 const* value);
    Types::UInt16 const* bPictureCount() const;
    void bPictureCount(Types::UInt16 const* value);

    /// Returns the highest bit rate, in bits per second.
    Types::UInt32 const* bitRate() const;
    void bitRate(Types::UInt32 const* value);

    /// Returns the profile_and_level_indication of the sequence extension.
    Types::UInt8 const* profileAndLevel() const;
    void profileAndLevel(Types::UInt8 const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
