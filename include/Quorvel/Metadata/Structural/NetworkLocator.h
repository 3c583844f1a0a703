#pragma once

#include <Quorvel/Metadata/Structural/Locator.h>

namespace Quorvel::Metadata::Structural {

/// NetworkLocator holds the URL at which external essence can be found.
class NetworkLocator : public Locator {
public:
    NetworkLocator(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    Types::UTF16String const* urlString() const;
    void urlString(Types::UTF16String const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
