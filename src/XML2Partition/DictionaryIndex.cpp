/*
 * Matches the elements of a document with the definitions of a dictionary by their XML names. The
 * constructor fills one index of classes and one of properties, both sorted by local name, and a
 * search then compares the namespaces among entries of that name. The properties of a single class
 * get an index of their own when that class is first asked for. Entries point into the dictionary,
 * which dictionary_ keeps alive.
 */
#include "DictionaryIndex.h"

#include <Quorvel/Metadata/MetadataULs.h>
#include <Quorvel/XMLBuilder/TextForms.h>
#include <Quorvel/XMLBuilder/Vocabulary.h>

#include <xercesc/dom/DOMElement.hpp>

namespace Quorvel::XML2Partition {

using MetaMetadata::MetaElement;
using MetaMetadata::MetaMetadataSet;
using XMLBuilder::utf16Of;

namespace {

// The constructor asks this before it adds a definition, because add reads both names as required
// properties. The value in `text` is not used, only whether it was found.
bool hasXMLName(MetaElement const& definition)
{
    wchar_t const* text = nullptr;
    return definition.getOptionalProperty(L"XMLTagName", text) &&
           definition.getOptionalProperty(L"XMLNamespaceURI", text);
}

/// Throws NotFound when the export could not write the property. Such a dictionary is not the one that the document was
/// written with, and the import would drop properties without a word.
void requireWhatTheExportNeeds(MetaMetadata::MetaAttribute const& attribute)
{
    // The values are dropped, as the calls serve only to throw.
    attribute.getProperty(L"SchemaIndex");
    attribute.metaElement().getProperty(L"XMLDefaultPrefix");
}

} // namespace

DictionaryIndex::DictionaryIndex(Templates::SharedPtr<MetaMetadata::Dictionary> dictionary)
    : dictionary_(std::move(dictionary))
{
    for (auto it = dictionary_->metaMetadataSetBegin(); it != dictionary_->metaMetadataSetEnd(); ++it)
        if (it->second.metaAttributeCount() > 0) // The others are the type definitions of RegXML.
            add(it->second);
    for (auto it = dictionary_->metaElementBegin(); it != dictionary_->metaElementEnd(); ++it)
        if (hasXMLName(*it->second))
            add(*it->second, properties_);
    // The namespace of the InstanceUID serves for both identifiers that findIdentifier looks for.
    // It stays empty if the dictionary gives none.
    MetaElement const* const instanceUID = dictionary_->findMetaElement(Metadata::MetadataULs::instanceUID());
    if (instanceUID && hasXMLName(*instanceUID))
        identifierURI_ = utf16Of(instanceUID->getProperty(L"XMLNamespaceURI"));
}

MetaMetadataSet const* DictionaryIndex::findClass(xercesc::DOMElement const& element) const
{
    if (MetaMetadataSet const* const exact = findIn(classes_, element))
        return exact;
    // Without an exact match the namespace is ignored. If the one class named "Preface" has
    // another namespace than the element, it is still returned.
    auto const [first, end] = classes_.equal_range(std::u16string_view(element.getLocalName()));
    return first == end ? nullptr : first->second.definition;
}

MetaElement const* DictionaryIndex::findProperty(xercesc::DOMElement const& element) const
{
    return findIn(properties_, element);
}

MetaElement const* DictionaryIndex::findProperty(xercesc::DOMElement const& element, MetaMetadataSet const& setClass)
{
    // `isNew` is true on the first search in a class, so the loop fills its index then and is
    // skipped later.
    auto const [declared, isNew] = declaredProperties_.try_emplace(&setClass);
    for (auto it = setClass.metaAttributesBegin(); isNew && it != setClass.metaAttributesEnd(); ++it) {
        MetaMetadata::MetaAttribute const& attribute = *it->second;
        requireWhatTheExportNeeds(attribute);
        add(attribute.metaElement(), declared->second);
    }
    return findIn(declared->second, element);
}

std::optional<std::u16string> DictionaryIndex::findIdentifier(
    xercesc::DOMElement const& element, char16_t const* qualifiedName) const
{
    return XMLBuilder::findAttribute(element, identifierURI_.c_str(), qualifiedName);
}

void DictionaryIndex::add(MetaMetadataSet const& setClass)
{
    // A class without a namespace is stored with an empty one, which is also what findIn uses for
    // an element without a namespace.
    wchar_t const* uri = L"";
    setClass.getOptionalProperty(L"XMLNamespaceURI", uri);
    // A multimap keeps equal keys in the order of insertion, so the order of the dictionary
    // decides which class of a name comes first.
    classes_.emplace(utf16Of(setClass.getProperty(L"XMLTagName")), Entry<MetaMetadataSet>{utf16Of(uri), &setClass});
}

void DictionaryIndex::add(MetaElement const& definition, Properties& properties)
{
    std::u16string tag = utf16Of(definition.getProperty(L"XMLTagName"));
    properties.emplace(
        std::move(tag), Entry<MetaElement>{utf16Of(definition.getProperty(L"XMLNamespaceURI")), &definition});
}

template <typename Definition>
Definition const* DictionaryIndex::findIn(Entries<Definition> const& entries, xercesc::DOMElement const& element)
{
    std::u16string_view const tag = element.getLocalName();
    // Xerces returns null for an element without a namespace, and a view must not be made from
    // null.
    std::u16string_view const uri = element.getNamespaceURI() ? element.getNamespaceURI() : u"";
    for (auto it = entries.lower_bound(tag); it != entries.end() && it->first == tag; ++it)
        if (it->second.uri == uri)
            return it->second.definition;
    return nullptr;
}

} // namespace Quorvel::XML2Partition
