#pragma once

#include <Quorvel/Metadata/Structural/GenericPictureEssenceDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// RGBAEssenceDescriptor describes pictures of red, green and blue samples, or of a palette's.
class RGBAEssenceDescriptor : public GenericPictureEssenceDescriptor {
public:
    RGBAEssenceDescriptor(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// Returns the range of the samples.
    Types::UInt32 const* componentMaxRef() const;
    void componentMaxRef(Types::UInt32 const* value);
    Types::UInt32 const* componentMinRef() const;
    void componentMinRef(Types::UInt32 const* value);
    Types::UInt32 const* alphaMaxRef() const;
    void alphaMaxRef(Types::UInt32 const* value);
    Types::UInt32 const* alphaMinRef() const;
    void alphaMinRef(Types::UInt32 const* value);

    Types::Orientation const* scanningDirection() const;
    void scanningDirection(Types::Orientation const* value);

    /// Returns the components of a pixel in the order in which they are stored, and those of a palette entry.
    Types::RGBALayout const* pixelLayout() const;
    void pixelLayout(Types::RGBALayout const* value);
    Types::RGBALayout const* paletteLayout() const;
    void paletteLayout(Types::RGBALayout const* value);
    Types::DataValue const* palette() const;
    void palette(Types::DataValue const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
