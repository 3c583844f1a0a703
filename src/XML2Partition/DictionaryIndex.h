#pragma once

#include <Quorvel/MetaMetadata/Dictionary.h>
#include <Quorvel/XMLUtils/Xerces.h>

#include <map>
#include <optional>
#include <string>
#include <unordered_map>

namespace Quorvel::XML2Partition {

/// Finds the set classes and properties that the elements of a document stand for. It lives for one import. Of entries
/// with the same name, that with the lowest key or label counts. A search that finds nothing returns null.
class DictionaryIndex {
public:
    /// Throws NotFound when a set class has no "XMLTagName".
    explicit DictionaryIndex(Templates::SharedPtr<MetaMetadata::Dictionary> dictionary);

    /// A class is known by its local name. Where several have the same, that of the element's namespace goes first.
    MetaMetadata::MetaMetadataSet const* findClass(xercesc::DOMElement const& element) const;

    /// A property is known by its namespace and its local name.
    MetaMetadata::MetaElement const* findProperty(xercesc::DOMElement const& element) const;

    /// Looks only at the properties that the class declares. Throws NotFound when one of them lacks what the export
    /// would need to write it.
    MetaMetadata::MetaElement const* findProperty(
        xercesc::DOMElement const& element, MetaMetadata::MetaMetadataSet const& setClass);

    /// Finds one of the two identifiers that stand as attributes of their set.
    std::optional<std::u16string> findIdentifier(
        xercesc::DOMElement const& element, char16_t const* qualifiedName) const;

private:
    template <typename Definition>
    struct Entry {
        std::u16string uri;
        Definition const* definition;
    };
    /// The key is the local name.
    template <typename Definition>
    using Entries = std::multimap<std::u16string, Entry<Definition>, std::less<>>;
    using Properties = Entries<MetaMetadata::MetaElement>;

    void add(MetaMetadata::MetaMetadataSet const& setClass);
    static void add(MetaMetadata::MetaElement const& definition, Properties& properties);
    template <typename Definition>
    static Definition const* findIn(Entries<Definition> const& entries, xercesc::DOMElement const& element);

    Templates::SharedPtr<MetaMetadata::Dictionary> dictionary_;
    std::u16string identifierURI_;
    Entries<MetaMetadata::MetaMetadataSet> classes_;
    Properties properties_;
    std::unordered_map<MetaMetadata::MetaMetadataSet const*, Properties> declaredProperties_;
};

} // namespace Quorvel::XML2Partition
