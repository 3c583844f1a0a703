#pragma once

#include <list>
#include <string>

namespace Quorvel::Metadata {
class MetadataSet;
class PartitionMetadata;
} // namespace Quorvel::Metadata

/// The import of header metadata from the library's own XML form, which `XMLBuilder::partition2XML` writes.
///
/// Each function adds the sets and dark sets of a document to the header metadata, which must not be null and owns
/// them. It returns, in the order of the document, those sets that are neither dark nor nested in another. Elements
/// that the dictionary does not know are skipped. The namespaces may have any prefixes.
///
/// The sets get new InstanceUIDs and the references follow them. A set keeps its InstanceUID only where dark data or a
/// UUID value of the document holds it too, and no set of the partition has it already.
///
/// Text that is no XML throws ParseError; a malformed value throws what its class or its property does. The sets that
/// were made before a failure stay in the header metadata.
///
/// Some files have dates that are out of range, such as 1000 milliseconds. The export writes these as they are, and the
/// import throws InvalidValue until they are corrected in the document.
namespace Quorvel::XML2Partition {

/// Throws IOError when the file cannot be read.
std::list<Metadata::MetadataSet*> getPartitionMetadataFromFile(
    wchar_t const* path, Metadata::PartitionMetadata* partitionMetadata);

std::list<Metadata::MetadataSet*> getPartitionMetadataFromBuffer(
    unsigned char const* bytes, unsigned int size, Metadata::PartitionMetadata* partitionMetadata);

/// The encoding that the text declares does not count.
std::list<Metadata::MetadataSet*> getPartitionMetadataFromString(
    std::wstring const& xml, Metadata::PartitionMetadata* partitionMetadata);

} // namespace Quorvel::XML2Partition
