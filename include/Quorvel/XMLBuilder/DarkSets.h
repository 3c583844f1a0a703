#pragma once

#include <Quorvel/XMLBuilder/Nodes.h>

namespace Quorvel::Metadata {
class DarkMetadataSet;
class PartitionDictionary;
class PartitionMetadata;
} // namespace Quorvel::Metadata

// A set whose class the dictionary does not know stands in the library's own XML form as its key, the size of its
// length field and its value in hexadecimal. A local set also names the labels that its tags stand for.
namespace Quorvel::XMLBuilder {

/// Appends the element of a dark set to the container. Only with a `dictionary` can it name the labels of local tags.
void appendDarkMetadataSet(Metadata::DarkMetadataSet const* set, xercesc::DOMDocument* document,
    xercesc::DOMElement* container, NamespaceMap& namespaceMap,
    Metadata::PartitionDictionary const* dictionary = nullptr);

/// Appends the element of a dark parsed group. Its properties must have local tags (see `generateLocalTags`), in the
/// `dictionary` or else in that of the header metadata.
void appendMetadataSetHasDark(Metadata::MetadataSet const* group, Metadata::PartitionMetadata const* partitionMetadata,
    xercesc::DOMDocument* document, xercesc::DOMElement* container, NamespaceMap& namespaceMap,
    Metadata::PartitionDictionary const* dictionary = nullptr);

} // namespace Quorvel::XMLBuilder
