#pragma once

#include <Quorvel/Metadata/Structural/GenericPictureEssenceDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// CDCIEssenceDescriptor describes pictures of luma and colour difference samples.
class CDCIEssenceDescriptor : public GenericPictureEssenceDescriptor {
public:
    using GenericPictureEssenceDescriptor::GenericPictureEssenceDescriptor;
    CDCIEssenceDescriptor(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// Returns the number of bits of each sample.
    Types::UInt32 const* componentDepth() const;
    void componentDepth(Types::UInt32 const* value);

    /// Returns how many luma samples there are for each colour difference sample.
    Types::UInt32 const* horizontalSubsampling() const;
    void horizontalSubsampling(Types::UInt32 const* value);
    Types::UInt32 const* verticalSubsampling() const;
    void verticalSubsampling(Types::UInt32 const* value);

    /// Returns where the colour difference samples lie: 0 co-sited, 1 horizontal midpoint, 2 three-tap, 3 quincunx, 4
    /// as in ITU-R BT.601, 5 line-alternating, 6 vertical midpoint, 0xFF unknown.
    Types::UInt8 const* colorSiting() const;
    void colorSiting(Types::UInt8 const* value);

    /// Tells whether luma comes before colour difference.
    Types::Boolean const* reversedByteOrder() const;
    void reversedByteOrder(Types::Boolean const* value);

    /// Returns the number of bits with which each stored pixel is padded.
    Types::Int16 const* paddingBits() const;
    void paddingBits(Types::Int16 const* value);

    /// Returns the number of bits of each alpha sample.
    Types::UInt32 const* alphaSampleDepth() const;
    void alphaSampleDepth(Types::UInt32 const* value);

    /// Returns the luma samples of black and of white, and the number of colour difference levels.
    Types::UInt32 const* blackRefLevel() const;
    void blackRefLevel(Types::UInt32 const* value);
    Types::UInt32 const* whiteRefLevel() const;
    void whiteRefLevel(Types::UInt32 const* value);
    Types::UInt32 const* colorRange() const;
    void colorRange(Types::UInt32 const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
