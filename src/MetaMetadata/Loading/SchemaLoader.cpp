/*
 * Holds the steps that the schema loaders share for turning XSD declarations into MetaElement and
 * MetaAttribute objects. valueTypeOf works out the data type of a declaration, makeMetaElement
 * picks the class that fits it, and addProperties attaches names and optional texts. Which
 * annotations are read depends on vocabulary_, so the same code serves schemas that label their
 * annotations differently. add must run on a schema before its namespaces can be turned into
 * prefixes.
 */
#include <Quorvel/MetaMetadata/Loading/SchemaLoader.h>

#include <Quorvel/MetaMetadata/MetaElements.h>
#include <Quorvel/MetaMetadata/Visitors.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Types/IdentifierKinds.h>
#include <Quorvel/XMLUtils/Query.h>

namespace Quorvel::MetaMetadata::Loading {

using xercesc::DOMElement;
using namespace Types::Identifiers;

namespace {

Identifier typeOf(std::wstring const& qualifiedName)
{
    return stringToIdentifier(XSDLoaderUtils::getLocalName(qualifiedName).c_str());
}

/// The name of the type that an inline type extends.
std::wstring baseTypeOf(DOMElement const& declaration)
{
    // The deeper path is tried first. It fits xs:complexType/xs:complexContent/xs:extension, while
    // the shorter one fits xs:simpleType/xs:restriction, which has one level less.
    std::wstring base = XMLUtils::firstText(declaration, u"./*/*/*/@base");
    if (base.empty())
        base = XMLUtils::firstText(declaration, u"./*/*/@base");
    return XSDLoaderUtils::getLocalName(base);
}

void addUnlessEmpty(PropertyMap& properties, wchar_t const* name, std::wstring const& value)
{
    if (!value.empty())
        properties.addProperty(name, value.c_str());
}

} // namespace

// A type attribute settles the type by itself and leaves the sub type at its default. Without one
// the inline type is examined: a collection takes its sub type from its first item element, and a
// base that is no known identifier is tried as a reference type. The result may still be Unknown,
// which callers have to check.
ValueType valueTypeOf(DOMElement const& declaration)
{
    std::wstring const name = attribute(declaration, u"type");
    if (!name.empty())
        return {typeOf(name)};

    std::wstring const base = baseTypeOf(declaration);
    ValueType type{stringToIdentifier(base.c_str())};
    if (isCollection(type.dataType))
        type.dataSubType =
            typeOf(XMLUtils::firstText(declaration, u"./xs:complexType/xs:complexContent/*[@base]/*/xs:element/@type"));
    else if (type.dataType == Unknown)
        XSDLoaderUtils::getReferenceMetaElementTypeInfo(base, type.dataType, type.dataSubType);
    return type;
}

// Callers hold on to the returned reference while later calls add more schemas, so schemas_ must
// be a container that does not move its elements when it grows.
Schema const& SchemaLoader::add(xercesc::DOMDocument const& document)
{
    Schema const& schema = schemas_.emplace_back(document);
    // Stored the other way round, from namespace to prefix, because the loaders know the namespace
    // and need the prefix for it.
    for (auto const& [prefix, uri] : schema.prefixes())
        prefixes_.emplace(uri, prefix);
    return schema;
}

std::unique_ptr<MetaElement> SchemaLoader::makeMetaElement(DOMElement const& declaration,
    Types::UniversalLabel const& label, ValueType type, std::vector<KLV::Key> const& allowedSets) const
{
    // Reference holders are tested first. A collection of references is a collection too and would
    // otherwise end up as a plain MetaCollection without its allowed sets.
    auto const [dataType, dataSubType] = type;
    if (XSDLoaderUtils::isReferenceHolder(dataType, dataSubType)) {
        if (isCollection(dataType))
            return std::make_unique<MetaReferenceCollection>(
                label, MetaCollectionElement::CollectionSizeLimits(), allowedSets, dataType, dataSubType);
        return std::make_unique<MetaReferenceElement>(label, allowedSets, dataType);
    }
    if (!isCollection(dataType))
        return std::make_unique<MetaSimpleElement>(label, dataType);

    if (dataSubType == Unknown)
        QUORVEL_THROW(
            InvalidMetaElementDeclaration, L"MetaElement Declaration of type collection with unknown sub data type: " +
                                               attribute(declaration, u"name"));
    // The name of the first element in the sequence becomes the tag name for the items: an inner
    // xs:element with name="Item" gives XMLChildTagName "Item". A collection without it is
    // refused.
    std::wstring const itemName =
        XMLUtils::firstText(declaration, u"./xs:complexType/xs:complexContent/*[@base]/xs:sequence/xs:element/@name");
    if (itemName.empty())
        QUORVEL_THROW(InvalidMetaElementDeclaration, L"Empty name attribute");
    auto collection =
        std::make_unique<MetaCollection>(label, MetaCollectionElement::CollectionSizeLimits(), dataType, dataSubType);
    collection->addProperty(L"XMLChildTagName", itemName.c_str());
    return collection;
}

// Returns null when there is no distinguished value, and also for an RGBALayout element if the
// vocabulary has no layouts, even where the annotation has text.
std::unique_ptr<Types::BaseType> SchemaLoader::distinguishedValueOf(
    DOMElement const& declaration, MetaElement const& element) const
{
    std::wstring const text = annotation(declaration, vocabulary_->distinguishedValue);
    if (text.empty() || (element.dataType() == RGBALayout && !vocabulary_->hasLayouts))
        return nullptr;
    // The visitor yields null for an element that is no collection; its item type is then passed
    // on as Unknown.
    Visitors::GetMetaElementVisitor<MetaCollectionElement> collection;
    element.accept(collection);
    Identifier const itemType = collection.get() ? collection.get()->dataSubType() : Unknown;
    return XSDLoaderUtils::resolveDataType(element.dataType(), itemType, text);
}

// The index is stored as decimal text. RequiresSemanticsValidation is added even when its
// annotation is absent, with an empty value, unlike the optional texts in addProperties.
Templates::SharedPtr<MetaAttribute> SchemaLoader::makeMetaAttribute(DOMElement const& declaration, std::size_t index,
    MetaElement const& element, AttributeRequiredStatus::Status status, Types::LocalTag const* tag) const
{
    Templates::SharedPtr<MetaAttribute> made(
        new MetaAttribute(element, status, distinguishedValueOf(declaration, element), tag));
    made->addProperty(L"SchemaIndex", std::to_wstring(index).c_str());
    made->addProperty(
        L"RequiresSemanticsValidation", annotation(declaration, vocabulary_->requiresSemanticsValidation).c_str());
    return made;
}

// An absent or empty annotation gives an empty optional, so each loader decides whether a set
// without a key is skipped or is an error.
std::optional<KLV::Key> SchemaLoader::keyOf(DOMElement const& set) const
{
    std::wstring const text = annotation(set, vocabulary_->setKey);
    if (text.empty())
        return {};
    return readUL<KLV::Key>(text);
}

std::optional<Types::LocalTag> SchemaLoader::localTagOf(DOMElement const& declaration) const
{
    std::wstring const text = annotation(declaration, vocabulary_->localTag);
    if (text.empty())
        return {};
    return Types::LocalTag(text.c_str(), Types::DOTTED_HEXADECIMAL_REPRESENTATION);
}

// The name comes from an annotation, whereas XMLTagName is the name attribute in the schema.
// XSDLoaderImpl later finds elements again by XMLNamespaceURI and XMLTagName together, so both
// must stay as the schema has them.
void SchemaLoader::addProperties(PropertyMap& properties, DOMElement const& declaration, std::wstring const& name,
    std::wstring const& uri, std::wstring const& prefix) const
{
    properties.addProperty(L"name", name.c_str());
    if (loadsDocumentation)
        addUnlessEmpty(
            properties, L"Documentation", XMLUtils::firstText(declaration, u"./xs:annotation/xs:documentation/text()"));
    if (loadsLengthDescription)
        addUnlessEmpty(properties, L"LengthDescription", annotation(declaration, vocabulary_->length));
    addUnlessEmpty(properties, L"XMLTagName", attribute(declaration, u"name"));
    properties.addProperty(L"XMLNamespaceURI", uri.c_str());
    properties.addProperty(L"XMLDefaultPrefix", prefix.c_str());
}

} // namespace Quorvel::MetaMetadata::Loading
