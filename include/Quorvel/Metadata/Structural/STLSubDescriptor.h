#pragma once

#include <Quorvel/Metadata/Structural/SubDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// STLSubDescriptor adds the number and the language of a line of EBU STL subtitles.
class STLSubDescriptor : public SubDescriptor {
public:
    using SubDescriptor::SubDescriptor;
    STLSubDescriptor(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    Types::UInt8 const* stlLineNumber() const;
    void stlLineNumber(Types::UInt8 const* value);
    Types::UTF16String const* eventTextLanguageCode() const;
    void eventTextLanguageCode(Types::UTF16String const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
