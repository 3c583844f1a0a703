#pragma once

#include <Quorvel/Types/LocalTag.h>
#include <Quorvel/Types/Numbers.h>
#include <Quorvel/Types/UniversalLabel.h>

// A binary dictionary is its major and minor version, 2 bytes each, and then KLV packets to the end of the file: those
// of the meta elements before those of the set classes that use them. The value of a packet is a run of items: a tag
// and a length of 2 bytes each, then the value. Texts have 16-bit units and end with a zero one.
//
// Other than that: valueEnumeration, metaAttribute and distinguishedValue have BER lengths; the first two stand last in
// their packets. A metaAttribute is a run of metaAttributeSet packets; a valueEnumeration is a run of values, each
// after its type and length of 2 bytes. The local tags of localTagToULMap stand before their labels, with nothing else.

/// QUORVEL_DICTIONARY_PACKETS lists the packets of a binary dictionary with the last bytes of their keys.
#define QUORVEL_DICTIONARY_PACKETS(X)                                                                                  \
    X(metaCollection, 0x01)                                                                                            \
    X(metaReferenceCollection, 0x02)                                                                                   \
    X(metaReferenceElement, 0x03)                                                                                      \
    X(metaSimpleElement, 0x04)                                                                                         \
    X(metaMetadataSet, 0x05)                                                                                           \
    X(metaAttributeSet, 0x06)                                                                                          \
    X(localTagToULMap, 0x07)

/// QUORVEL_DICTIONARY_ITEMS lists the items of the packets with the last bytes of their tags.
#define QUORVEL_DICTIONARY_ITEMS(X)                                                                                    \
    X(propertyName, 0x01)                                                                                              \
    X(propertyValue, 0x02)                                                                                             \
    X(ul, 0x03)                                                                                                        \
    X(dataType, 0x04)                                                                                                  \
    X(collectionSizeLimitsMax, 0x05)                                                                                   \
    X(collectionSizeLimitsMin, 0x06)                                                                                   \
    X(dataSubType, 0x07)                                                                                               \
    X(allowedMetadataSetReference, 0x08)                                                                               \
    X(valueEnumeration, 0x09)                                                                                          \
    X(metaAttribute, 0x0A)                                                                                             \
    X(metaElementUL, 0x0B)                                                                                             \
    X(requiredStatus, 0x0C)                                                                                            \
    X(distinguishedValue, 0x0D)                                                                                        \
    X(staticLocalTagValue, 0x0E)

namespace Quorvel::MetaMetadata::Loading {

/// This is the version of the binary form of dictionaries. Files of another major version cannot be read.
extern Types::UInt16 const MAJOR_VERSION;
extern Types::UInt16 const MINOR_VERSION;

struct RegistryULs {
#define X(Packet, Byte) static Types::UniversalLabel const& Packet();
    QUORVEL_DICTIONARY_PACKETS(X)
#undef X
};

struct RegistryLocalTags {
#define X(Item, Byte) static Types::LocalTag const& Item();
    QUORVEL_DICTIONARY_ITEMS(X)
#undef X
};

} // namespace Quorvel::MetaMetadata::Loading
