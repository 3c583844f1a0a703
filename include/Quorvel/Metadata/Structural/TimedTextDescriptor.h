#pragma once

#include <Quorvel/Metadata/Structural/GenericDataEssenceDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// TimedTextDescriptor describes subtitles and the like as XML documents.
class TimedTextDescriptor : public GenericDataEssenceDescriptor {
public:
    using GenericDataEssenceDescriptor::GenericDataEssenceDescriptor;
    TimedTextDescriptor(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// Identifies the document.
    Types::UUID const* resourceID() const;
    void resourceID(Types::UUID const* value);

    /// Returns the character encoding of the document, such as UTF-8, and its XML namespace.
    Types::UTF16String const* ucsEncoding() const;
    void ucsEncoding(Types::UTF16String const* value);
    Types::UTF16String const* namespaceURI() const;
    void namespaceURI(Types::UTF16String const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
