#pragma once

#include <Quorvel/XMLUtils/Documents.h>
#include <Quorvel/XMLUtils/UnicodeString.h>

#include <memory>
#include <string>

namespace Quorvel::Metadata {
class MetadataSet;
class PartitionMetadata;
} // namespace Quorvel::Metadata

/// The export of header metadata in the library's own XML form, which XML2Partition reads back.
///
/// The root element holds the root set and what it owns, each set once. With `nestStrongReferences` an owned set stands
/// inside the property that owns it; without, all sets stand side by side and "_REF" elements link them. Dark sets, and
/// the sets that the Preface does not own, go into the element "FloatingDarkMetadata". With `structuralMetadataOnly`,
/// references to sets that are not structural metadata are not followed.
///
/// A nested export cannot be imported when a set owns one of a class that the dictionary does not allow there. One
/// without nesting can.
///
/// An export throws NotFound when the dictionary lacks the XML name or the "SchemaIndex" of something that is written.
/// One export runs at a time in the process.
namespace Quorvel::XMLBuilder {

struct ReleaseDocument {
    void operator()(xercesc::DOMNode* document) const noexcept;
};

/// Owns a document by its document node. The functions of XMLUtils/Documents.h write it out.
using OwnedDocument = std::unique_ptr<xercesc::DOMNode, ReleaseDocument>;

/// Starts at the Preface. The result is empty when there is no header metadata or no Preface.
OwnedDocument partition2XML(
    Metadata::PartitionMetadata* partitionMetadata, bool nestStrongReferences, bool structuralMetadataOnly);

/// Starts at another set. The result is empty when one of the pointers is null. Throws NotFound when there is no
/// Preface.
OwnedDocument partition2XML(Metadata::PartitionMetadata* partitionMetadata, Metadata::MetadataSet const* rootSet,
    bool nestStrongReferences, bool structuralMetadataOnly);

// These two append the document to the buffer as `domToBuffer` does, or nothing where the others return no document.
void partition2XML(Metadata::PartitionMetadata* partitionMetadata, bool nestStrongReferences,
    bool structuralMetadataOnly, XMLUtils::EncodingType encoding, std::u16string& buffer);
void partition2XML(Metadata::PartitionMetadata* partitionMetadata, Metadata::MetadataSet const* rootSet,
    bool nestStrongReferences, bool structuralMetadataOnly, XMLUtils::EncodingType encoding, std::u16string& buffer);

// These two return the prefix and the namespace of the root element.
XMLUtils::UnicodeString const& getPrefix();
XMLUtils::UnicodeString const& getNamespaceURI();

} // namespace Quorvel::XMLBuilder
