#pragma once

#include <Quorvel/Metadata/Structural/SubDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// AVCSubDescriptor adds the parameters of AVC video (SMPTE ST 381-3).
class AVCSubDescriptor : public SubDescriptor {
public:
    using SubDescriptor::SubDescriptor;
    AVCSubDescriptor(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// Returns the decoding delay in access units, which is the most that a decoder has to hold back. 0xFF means
    /// unknown.
    Types::UInt8 const* avcDecodingDelay() const;
    void avcDecodingDelay(Types::UInt8 const* value);

    /// Tells whether the number of B pictures between two I or P pictures is constant.
    Types::Boolean const* avcConstantBPictureFlag() const;
    void avcConstantBPictureFlag(Types::Boolean const* value);

    /// Returns the coded content kind: 0 unknown, 1 progressive frame pictures, 2 interlaced field pictures, 3
    /// interlaced frame pictures, 4 interlaced frame and field pictures.
    Types::UInt8 const* avcCodedContentKind() const;
    void avcCodedContentKind(Types::UInt8 const* value);

    /// Tells whether every group of pictures can be decoded without the one before, and whether they all have the same
    /// structure.
    Types::Boolean const* avcClosedGOPIndicator() const;
    void avcClosedGOPIndicator(Types::Boolean const* value);
    Types::Boolean const* avcIdenticalGOPIndicator() const;
    void avcIdenticalGOPIndicator(Types::Boolean const* value);

    /// Returns the longest group of pictures, and the most B pictures between two others.
    Types::UInt16 const* avcMaximumGOPSize() const;
    void avcMaximumGOPSize(Types::UInt16 const* value);
    Types::UInt16 const* avcMaximumBPictureCount() const;
    void avcMaximumBPictureCount(Types::UInt16 const* value);

    /// Returns the highest bit rate, in bits per second.
    Types::UInt32 const* avcMaximumBitrate() const;
    void avcMaximumBitrate(Types::UInt32 const* value);
    Types::UInt32 const* avcAverageBitrate() const;
    void avcAverageBitrate(Types::UInt32 const* value);

    /// These properties repeat profile_idc, the constraint flags and level_idc of the sequence parameter sets.
    Types::UInt8 const* avcProfile() const;
    void avcProfile(Types::UInt8 const* value);
    Types::UInt8 const* avcProfileConstraint() const;
    void avcProfileConstraint(Types::UInt8 const* value);
    Types::UInt8 const* avcLevel() const;
    void avcLevel(Types::UInt8 const* value);
    Types::UInt8 const* avcMaximumRefFrames() const;
    void avcMaximumRefFrames(Types::UInt8 const* value);

    /// These flags describe the sequence and the picture parameter sets. Bit 7 is set when the sets never change. Bits
    /// 6 to 4 say where they stand in the stream: 0 unknown, 1 in the first access unit, 2 in every access unit, 3 in
    /// every GOP.
    Types::UInt8 const* avcSequenceParameterSetFlag() const;
    void avcSequenceParameterSetFlag(Types::UInt8 const* value);
    Types::UInt8 const* avcPictureParameterSetFlag() const;
    void avcPictureParameterSetFlag(Types::UInt8 const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
