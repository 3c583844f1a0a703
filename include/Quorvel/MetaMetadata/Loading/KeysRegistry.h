#pragma once

#include <Quorvel/Types/LocalTag.h>
#include <Quorvel/Types/Numbers.h>
#include <Quorvel/Types/UniversalLabel.h>

namespace Quorvel::MetaMetadata::Loading {

/// The version of the binary form of dictionaries. Files of another major version cannot be read.
extern Types::UInt16 const MAJOR_VERSION;
extern Types::UInt16 const MINOR_VERSION;

/// The keys of the packets of which a binary dictionary is made.
struct RegistryULs {
    static Types::UniversalLabel const& metaCollection();
    static Types::UniversalLabel const& metaReferenceCollection();
    static Types::UniversalLabel const& metaReferenceElement();
    static Types::UniversalLabel const& metaSimpleElement();
    static Types::UniversalLabel const& metaMetadataSet();
    static Types::UniversalLabel const& metaAttributeSet();
    static Types::UniversalLabel const& localTagToULMap();
};

/// The tags of their items.
struct RegistryLocalTags {
    static Types::LocalTag const& propertyName();
    static Types::LocalTag const& propertyValue();
    static Types::LocalTag const& ul();
    static Types::LocalTag const& dataType();
    static Types::LocalTag const& collectionSizeLimitsMax();
    static Types::LocalTag const& collectionSizeLimitsMin();
    static Types::LocalTag const& dataSubType();
    static Types::LocalTag const& allowedMetadataSetReference();
    static Types::LocalTag const& valueEnumeration();
    static Types::LocalTag const& metaAttribute();
    static Types::LocalTag const& metaElementUL();
    static Types::LocalTag const& requiredStatus();
    static Types::LocalTag const& distinguishedValue();
    static Types::LocalTag const& staticLocalTagValue();
};

} // namespace Quorvel::MetaMetadata::Loading
