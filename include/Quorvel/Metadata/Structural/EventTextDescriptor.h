/*
 * Extends the data essence descriptor with a kind, given as a label, and a language code, given as
 * text. Properties such as the linked track and sample rate come from FileDescriptor.
 */
#pragma once

#include <Quorvel/Metadata/Structural/GenericDataEssenceDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// EventTextDescriptor describes text that is shown at certain times.
class EventTextDescriptor : public GenericDataEssenceDescriptor {
public:
    using GenericDataEssenceDescriptor::GenericDataEssenceDescriptor;
    // Declared beside the inherited constructors, this one hides any of them that has the same
    // parameters.
    EventTextDescriptor(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    Types::UniversalLabel const* eventTextKind() const;
    void eventTextKind(Types::UniversalLabel const* value);
    Types::UTF16String const* eventTextLanguageCode() const;
    void eventTextLanguageCode(Types::UTF16String const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
