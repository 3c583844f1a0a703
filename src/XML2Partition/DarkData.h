#pragma once

#include <Quorvel/KLV/Key.h>
#include <Quorvel/Types/LocalTag.h>
#include <Quorvel/Types/UniversalLabel.h>
#include <Quorvel/XMLBuilder/TextForms.h>
#include <Quorvel/XMLUtils/Xerces.h>

#include <map>
#include <optional>

namespace Quorvel::Metadata {
class MetadataSet;
class PartitionDictionary;
class PartitionMetadata;
} // namespace Quorvel::Metadata

// What a document holds as plain bytes. The local tags in it are those of the partition that it was exported from, so
// those with a label get the tag that the label has in the new partition.
namespace Quorvel::XML2Partition {

/// A set whose class the dictionary does not know.
class DarkSet {
public:
    /// Throws InvalidFormat, or what the text forms of identifiers do, for a malformed element.
    explicit DarkSet(xercesc::DOMElement const& element);

    XMLBuilder::ByteView bytes() const { return bytes_; }

    /// Keeps the tags that have no label from being given to one.
    void reserveTags(Metadata::PartitionDictionary& dictionary) const;

    void addTo(Metadata::PartitionMetadata& metadata) const;

private:
    KLV::Key key_;
    std::uint8_t berLength_;
    XMLBuilder::Bytes bytes_;
    std::map<Types::LocalTag, Types::UniversalLabel> labels_;
};

/// A property that the dictionary does not know.
class DarkProperty {
public:
    /// Maps a dynamic tag that has no label in the document, but has one in the partition, to the tag that replaces it.
    using Replacements = std::map<Types::LocalTag, Types::LocalTag>;

    /// Throws InvalidFormat, or what the text forms of identifiers do, for a malformed element.
    explicit DarkProperty(xercesc::DOMElement const& element);

    XMLBuilder::ByteView bytes() const { return bytes_; }

    /// Keeps a tag that has no label from being given to one.
    void reserveTags(Metadata::PartitionDictionary& dictionary) const;

    void addTo(Metadata::MetadataSet& set, Metadata::PartitionDictionary& dictionary, Replacements& replacements) const;

private:
    Types::LocalTag tagIn(Metadata::PartitionDictionary& dictionary, Replacements& replacements) const;

    // At least one of these two is there.
    std::optional<Types::LocalTag> tag_;
    std::optional<Types::UniversalLabel> label_;
    XMLBuilder::Bytes bytes_;
};

} // namespace Quorvel::XML2Partition
