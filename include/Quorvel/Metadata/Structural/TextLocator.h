#pragma once

#include <Quorvel/Metadata/Structural/Locator.h>

namespace Quorvel::Metadata::Structural {

/// TextLocator names in words a place that only people can find, such as a shelf.
class TextLocator : public Locator {
public:
    TextLocator(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    Types::UTF16String const* locatorName() const;
    void locatorName(Types::UTF16String const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
