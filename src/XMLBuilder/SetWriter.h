#pragma once

#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/XMLBuilder/DictionaryNames.h>
#include <Quorvel/XMLBuilder/Nodes.h>
#include <Quorvel/XMLBuilder/SchemaOrder.h>

#include <deque>
#include <unordered_set>

namespace Quorvel::XMLBuilder {

struct Layout {
    bool nestStrongReferences;
    bool structuralMetadataOnly;
};

/// Writes the sets of one export in the library's own XML form, each of them once. It borrows the header metadata, the
/// dictionary with their local tags, the root element of the document and the map to which it adds the namespaces that
/// it uses.
class SetWriter {
public:
    SetWriter(Metadata::PartitionMetadata const& metadata, Metadata::PartitionDictionary const& dictionary,
        Layout layout, xercesc::DOMElement& root, NamespaceMap& namespaces);

    /// Writes the set, and all that it owns, under the root element.
    void writeRootSet(Metadata::MetadataSet const& set) { writeTree(set, root_); }

    /// Writes the dark sets of the partition into the floating container.
    void writeDarkSets();

    /// Writes into the floating container the sets that found no place with their owners, and then those of the list
    /// that are not written yet.
    void writeFloatingSets(std::vector<Metadata::MetadataSet const*> const& sets);

private:
    using Set = Metadata::MetadataSet;

    // In all of these, `depth` is the number of sets that the new nodes stand in.
    void writeTree(Set const& top, xercesc::DOMElement& parent);
    void writeSet(Set const& set, xercesc::DOMElement& parent, unsigned int depth);
    void writeDarkGroup(Set const& group);
    void writeInvalidProperties(Set const& set, xercesc::DOMElement& setElement, unsigned int depth);
    void writeDarkProperty(Metadata::Element const& property, xercesc::DOMElement& container);
    bool writeAsAttribute(Property const& property, xercesc::DOMElement& setElement);
    void writeProperty(Property const& property, xercesc::DOMElement& parent, unsigned int depth);
    void writeReference(Types::Reference const& reference, xercesc::DOMElement& property, unsigned int depth);
    void writeNestedReference(
        Types::Reference const& reference, Set const& target, xercesc::DOMElement& property, unsigned int depth);
    void writeFlatReference(Types::Reference const& reference, Set const& target, xercesc::DOMElement& property);
    void writeLink(Types::Reference const& reference, Set const* target, xercesc::DOMElement& property);

    Set const* find(Types::UUID const& instanceUID) const;
    bool isFilteredOut(Set const& set) const;
    XMLName const& declaredName(MetaMetadata::PropertyMap const& entry);
    xercesc::DOMElement& floatingContainer();

    Metadata::PartitionMetadata const& metadata_;
    Metadata::PartitionDictionary const& dictionary_;
    Layout const layout_;
    xercesc::DOMElement& root_;
    NamespaceMap& namespaces_;

    DictionaryNames names_;
    SchemaOrder order_{SchemaOrder::NegativeIndexes::LAST};
    xercesc::DOMElement* floatingContainer_ = nullptr;
    std::unordered_set<Set const*> written_;
    std::unordered_set<Set const*> ambiguous_; // Other sets have the same InstanceUID as these.
    std::vector<Set const*> siblings_;         // The flat layout writes these next, the last one first.
    std::deque<Set const*> displaced_;         // These are nested too deep, or owned by dark groups.
};

} // namespace Quorvel::XMLBuilder
