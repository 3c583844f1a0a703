#pragma once

#include <Quorvel/Metadata/Structural/SubDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// JPEG2000PictureSubDescriptor adds the parameters of JPEG 2000 pictures, as in the main header of their code streams.
class JPEG2000PictureSubDescriptor : public SubDescriptor {
public:
    using SubDescriptor::SubDescriptor;
    JPEG2000PictureSubDescriptor(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// Returns the capabilities that a decoder needs.
    Types::UInt16 const* rsiz() const;
    void rsiz(Types::UInt16 const* value);

    /// Returns the size of the reference grid, and where on it the picture begins.
    Types::UInt32 const* xsiz() const;
    void xsiz(Types::UInt32 const* value);
    Types::UInt32 const* ysiz() const;
    void ysiz(Types::UInt32 const* value);
    Types::UInt32 const* xOsiz() const;
    void xOsiz(Types::UInt32 const* value);
    Types::UInt32 const* yOsiz() const;
    void yOsiz(Types::UInt32 const* value);

    /// Returns the size of a tile, and where the first one begins.
    Types::UInt32 const* xTsiz() const;
    void xTsiz(Types::UInt32 const* value);
    Types::UInt32 const* yTsiz() const;
    void yTsiz(Types::UInt32 const* value);
    Types::UInt32 const* xTOsiz() const;
    void xTOsiz(Types::UInt32 const* value);
    Types::UInt32 const* yTOsiz() const;
    void yTOsiz(Types::UInt32 const* value);

    /// Returns the number of components. The library does not check that the component list has as many.
    Types::UInt16 const* csiz() const;
    void csiz(Types::UInt16 const* value);
    unsigned int j2KPictureComponentCount() const;
    Types::J2KPictureComponent const* j2KPictureComponent(unsigned int index) const;
    void addJ2KPictureComponent(unsigned int index, Types::J2KPictureComponent const& value);
    void removeJ2KPictureComponent(unsigned int index);

    Types::J2KCodingStyleDefault const* codingStyleDefault() const;
    void codingStyleDefault(Types::J2KCodingStyleDefault const* value);
    Types::J2KQuantisationDefault const* quantisationDefault() const;
    void quantisationDefault(Types::J2KQuantisationDefault const* value);

    /// Returns what the components are.
    Types::RGBALayout const* j2cLayout() const;
    void j2cLayout(Types::RGBALayout const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
