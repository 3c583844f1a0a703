/*
 * Carries the MPEG-4 visual parameters in a sub-descriptor, whereas MPEG2VideoDescriptor is itself
 * a kind of picture descriptor. Getter and setter share a name and are told apart by the argument.
 */
#pragma once

#include <Quorvel/Metadata/Structural/SubDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// MPEG4VisualSubDescriptor adds the parameters of MPEG-4 visual. They mean what those of MPEG2VideoDescriptor do, with
/// video object planes in place of pictures.
class MPEG4VisualSubDescriptor : public SubDescriptor {
public:
    MPEG4VisualSubDescriptor(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    Types::Boolean const* mpeg4VisualSingleSequence() const;
    void mpeg4VisualSingleSequence(Types::Boolean const* value);
    Types::Boolean const* mpeg4VisualConstantBVOPs() const;
    void mpeg4VisualConstantBVOPs(Types::Boolean const* value);
    // The values are those of codedContentType in MPEG2VideoDescriptor, so 2 stands for interlaced
    // and 3 for mixed.
    Types::UInt8 const* mpeg4VisualCodedContentType() const;
    void mpeg4VisualCodedContentType(Types::UInt8 const* value);
    Types::Boolean const* mpeg4VisualLowDelay() const;
    void mpeg4VisualLowDelay(Types::Boolean const* value);
    Types::Boolean const* mpeg4VisualClosedGOV() const;
    void mpeg4VisualClosedGOV(Types::Boolean const* value);
    Types::Boolean const* mpeg4VisualIdenticalGOV() const;
    void mpeg4VisualIdenticalGOV(Types::Boolean const* value);
    Types::UInt16 const* mpeg4VisualMaxGOV() const;
    void mpeg4VisualMaxGOV(Types::UInt16 const* value);
    // This is the most B planes between two others: a stream that runs I B B P throughout has 2.
    Types::UInt16 const* mpeg4VisualBVOPCount() const;
    void mpeg4VisualBVOPCount(Types::UInt16 const* value);
    // The rate is in bits per second, so 8 Mbit/s is 8000000, and 32 bits reach to about 4.29
    // Gbit/s.
    Types::UInt32 const* mpeg4VisualBitRate() const;
    void mpeg4VisualBitRate(Types::UInt32 const* value);
    Types::UInt8 const* mpeg4VisualProfileAndLevel() const;
    void mpeg4VisualProfileAndLevel(Types::UInt8 const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
