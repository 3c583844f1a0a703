#pragma once

#include "DarkData.h"
#include "DictionaryIndex.h"
#include "ReferenceMap.h"

#include <Quorvel/Metadata/Elements.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Types/Reference.h>

namespace Quorvel::XML2Partition {

/// Makes the sets of one import from their elements. It borrows the index and the header metadata, which owns the sets.
class SetReader {
public:
    /// The map holds the InstanceUIDs that stay as they are written. All others are renewed.
    SetReader(Metadata::PartitionMetadata& metadata, DictionaryIndex& index, ReferenceMap identities);

    /// Makes the set and those that are nested in it. Returns null for an element that names no set class.
    Metadata::MetadataSet* read(xercesc::DOMElement const& element);

private:
    using Definitions = std::vector<MetaMetadata::MetaElement const*>;

    Definitions readAttributes(Metadata::MetadataSet& set, xercesc::DOMElement const& element);
    void readProperties(Metadata::MetadataSet& set, xercesc::DOMElement const& element, Definitions done);
    void readExtensions(Metadata::MetadataSet& set, xercesc::DOMElement const& container);
    void readInstanceUID(Metadata::MetadataSet& set, std::u16string const& written);
    void readProperty(Metadata::Element& property, xercesc::DOMElement const& element);
    void readReferences(Metadata::CollectionReferenceElement& property, xercesc::DOMElement const& element);
    std::unique_ptr<Types::Reference> readReference(
        Metadata::Element const& property, Types::Identifiers::Identifier type, xercesc::DOMElement const& element);
    Types::UUID const* readLink(xercesc::DOMElement const& link);
    Types::UUID const* readNestedSet(Metadata::Element const& property, xercesc::DOMElement const& element);

    Metadata::PartitionMetadata& metadata_;
    DictionaryIndex& index_;
    ReferenceMap identities_;
    DarkProperty::Replacements replacedTags_;
};

} // namespace Quorvel::XML2Partition
