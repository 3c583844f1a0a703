#pragma once

#include <Quorvel/Metadata/Structural/SubDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// Adds the parameters of AVC video.
class AVCSubDescriptor : public SubDescriptor {
public:
    using SubDescriptor::SubDescriptor;
    AVCSubDescriptor(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// The most access units that a decoder has to hold back.
    Types::UInt8 const* avcDecodingDelay() const;
    void avcDecodingDelay(Types::UInt8 const* value);

    /// Whether there are always as many B pictures between the others.
    Types::Boolean const* avcConstantBPictureFlag() const;
    void avcConstantBPictureFlag(Types::Boolean const* value);

    /// Whether the pictures are frames or fields, progressive or interlaced.
    Types::UInt8 const* avcCodedContentKind() const;
    void avcCodedContentKind(Types::UInt8 const* value);

    /// Whether every group of pictures can be decoded without the one before, and whether they all have the same
    /// structure.
    Types::Boolean const* avcClosedGOPIndicator() const;
    void avcClosedGOPIndicator(Types::Boolean const* value);
    Types::Boolean const* avcIdenticalGOPIndicator() const;
    void avcIdenticalGOPIndicator(Types::Boolean const* value);

    /// The longest group of pictures, and the most B pictures between two others.
    Types::UInt16 const* avcMaximumGOPSize() const;
    void avcMaximumGOPSize(Types::UInt16 const* value);
    Types::UInt16 const* avcMaximumBPictureCount() const;
    void avcMaximumBPictureCount(Types::UInt16 const* value);

    /// Bits per second.
    Types::UInt32 const* avcMaximumBitrate() const;
    void avcMaximumBitrate(Types::UInt32 const* value);
    Types::UInt32 const* avcAverageBitrate() const;
    void avcAverageBitrate(Types::UInt32 const* value);

    /// As in the sequence parameter sets.
    Types::UInt8 const* avcProfile() const;
    void avcProfile(Types::UInt8 const* value);
    Types::UInt8 const* avcProfileConstraint() const;
    void avcProfileConstraint(Types::UInt8 const* value);
    Types::UInt8 const* avcLevel() const;
    void avcLevel(Types::UInt8 const* value);
    Types::UInt8 const* avcMaximumRefFrames() const;
    void avcMaximumRefFrames(Types::UInt8 const* value);

    /// Where the parameter sets stand and whether they change.
    Types::UInt8 const* avcSequenceParameterSetFlag() const;
    void avcSequenceParameterSetFlag(Types::UInt8 const* value);
    Types::UInt8 const* avcPictureParameterSetFlag() const;
    void avcPictureParameterSetFlag(Types::UInt8 const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
