/*
 * Loads properties from a dictionary schema and sets from scheme schemas that refer to them. A
 * reference can name sets that only a later scheme declares, so loadDictionary notes these names
 * in a property of the element, and each loadScheme resolves those it can and writes the rest
 * back. Base types are followed across schema files, and imports are loaded when a base type calls
 * for them. New elements and sets are collected first and added to the dictionary at the end,
 * whereas resolving references changes existing elements straight away.
 */
#include <Quorvel/MetaMetadata/Loading/XSDLoaderImpl.h>

#include <Quorvel/MetaMetadata/MetaElements.h>
#include <Quorvel/MetaMetadata/Visitors.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Utils/Dotted.h>
#include <Quorvel/XMLUtils/Query.h>

#include <algorithm>
#include <set>
#include <sstream>

namespace Quorvel::MetaMetadata::Loading {

using xercesc::DOMElement;

namespace {

using Utils::dotted;

/// The property of a reference that lists the sets which no schema has declared yet: [name,namespace];...
constexpr wchar_t UNRESOLVED_SETS[] = L"UnresolvedMetaMetadataSetsRefs";

// splitUnresolvedSets reads this form back, so the two must change together.
std::wstring unresolvedSet(std::wstring const& name, std::wstring const& uri)
{
    return L"[" + name + L"," + uri + L"];";
}

// The prefix is turned into a namespace here, because it has a meaning only within this schema,
// while the list is read when other schemas are being loaded. References with _REF in their name
// are left out.
std::wstring unresolvedSetsOf(DOMElement const& declaration, Schema const& schema)
{
    std::wstring sets;
    for (std::wstring const& reference : texts(declaration, u"./*/*/*/xs:choice/xs:element/@ref"))
        if (reference.find(L"_REF") == std::wstring::npos)
            sets += unresolvedSet(XSDLoaderUtils::getLocalName(reference), schema.namespaceOf(reference));
    return sets;
}

/// Pairs of name and namespace.
std::set<std::pair<std::wstring, std::wstring>> splitUnresolvedSets(wchar_t const* list)
{
    std::set<std::pair<std::wstring, std::wstring>> sets;
    std::wistringstream entries(list);
    // The entry "[Track,urn:a]" has its comma at 6 and its bracket at 12, which gives the name
    // from 1 to 5 and the namespace from 7 to 11. The shortest possible entry, "[,]", has three
    // characters; anything shorter ends the loop.
    for (std::wstring entry; std::getline(entries, entry, L';') && entry.size() >= 3;) {
        std::size_t const comma = entry.find(L',');
        sets.emplace(entry.substr(1, comma - 1), entry.substr(comma + 1, entry.find(L']') - comma - 1));
    }
    return sets;
}

/// Lets a reference point at those of its sets that a schema declares, whose keys these are.
void resolveSets(MetaElement& element, std::map<std::wstring, KLV::Key> const& keys, std::wstring const& uri)
{
    Visitors::GetNonConstMetaElementVisitor<MetaReferenceHolder> reference;
    element.accept(reference);
    // Elements that hold no references have nothing to resolve and stay as they are.
    if (!reference.get())
        return;

    wchar_t const* list = L"";
    element.getOptionalProperty(UNRESOLVED_SETS, list);
    std::wstring unresolved;
    // With the list "[A,urn:a];[B,urn:b];" and a scheme for urn:a that declares A, the key of A is
    // added and "[B,urn:b];" remains. Both name and namespace must match, as two schemes may use
    // the same name.
    for (auto const& [name, setUri] : splitUnresolvedSets(list)) {
        auto const key = keys.find(name);
        if (key != keys.end() && setUri == uri)
            reference.get()->addAllowedMetadataSet(key->second);
        else
            unresolved += unresolvedSet(name, setUri);
    }
    // Written back even when nothing is left, so that the next scheme doesn't add the same keys
    // again.
    element.addProperty(UNRESOLVED_SETS, unresolved.c_str());
}

bool isAbstract(DOMElement const& set) { return attribute(set, u"abstract") == L"true"; }

std::wstring targetNamespaceOf(Schema const& schema)
{
    std::wstring uri = attribute(schema.root(), u"targetNamespace");
    if (uri.empty())
        QUORVEL_THROW(SchemeDataMissingException, "Scheme document without target namespace URI.");
    return uri;
}

} // namespace

// Starts each load. The folder is kept because findSchemaOfBase looks for imported files in it; a
// path without a separator gives ".".
Schema const& XSDLoaderImpl::loadMain(std::wstring const& path)
{
    std::size_t const end = path.find_last_of(L"/\\");
    folder_ = end == std::wstring::npos ? L"." : path.substr(0, end);
    std::replace(folder_.begin(), folder_.end(), L'\\', L'/');
    return add(XMLUtils::loadDocument(path, *parser_));
}

void XSDLoaderImpl::loadDictionary(std::wstring const& path, Dictionary& dictionary)
{
    Schema const& schema = loadMain(path);
    // Collected here first, so that a faulty declaration throws before the dictionary has received
    // any element of this file.
    std::map<Types::UniversalLabel, std::unique_ptr<MetaElement>> properties;
    for (DOMElement const* declaration : annotatedElements(schema.root(), u"/xs:schema/*", vocabulary_->elementUL)) {
        std::wstring const text = annotation(*declaration, vocabulary_->elementUL);
        if (text.empty())
            QUORVEL_THROW(InvalidMetaElementDeclaration, "MetaElement without UniversalLabel.");
        auto const label = readUL<Types::UniversalLabel>(text);
        // Covers duplicates within this one file; elements that the dictionary already has are not
        // looked at here.
        if (properties.contains(label))
            QUORVEL_THROW(MetaElementAlreadyLoaded, dotted(label));
        properties.emplace(label, loadProperty({schema, *declaration}, label));
    }
    for (auto& [label, property] : properties)
        dictionary.add(label, std::move(property));
}

std::unique_ptr<MetaElement> XSDLoaderImpl::loadProperty(
    Declaration const& declaration, Types::UniversalLabel const& label) const
{
    auto const& [schema, element] = declaration;
    ValueType const type = valueTypeOf(element);
    if (type.dataType == Types::Identifiers::Unknown)
        QUORVEL_THROW(TypeNotSupportedException,
            L"MetaElement type not supported, unknown data type: " + attribute(element, u"name"));
    // No allowed sets are given, because their keys stand in schemes that are loaded later. The
    // names are kept as a property below, for resolveSets to work on.
    auto property = makeMetaElement(element, label, type, {});
    if (XSDLoaderUtils::isReferenceHolder(type.dataType, type.dataSubType))
        property->addProperty(UNRESOLVED_SETS, unresolvedSetsOf(element, schema).c_str());
    addNames(*property, declaration, vocabulary_->elementName);
    return property;
}

// The namespace is that of the schema in which the declaration stands. Its prefix must have been
// declared as xmlns:prefix on the root of a schema loaded so far; a default namespace is not
// enough.
void XSDLoaderImpl::addNames(PropertyMap& properties, Declaration const& declaration, char16_t const* nameSource) const
{
    std::wstring const name = annotation(declaration.element, nameSource);
    if (name.empty())
        QUORVEL_THROW(InvalidMetaElementDeclaration, "The property 'name' is required.");
    std::wstring const uri = targetNamespaceOf(declaration.schema);
    auto const prefix = prefixes_.find(uri);
    if (prefix == prefixes_.end())
        QUORVEL_THROW(InvalidMetaElementDeclaration, L"No default prefix defined for namespace: " + uri);
    addProperties(properties, declaration.element, name, uri, prefix->second);
}

void XSDLoaderImpl::loadScheme(std::wstring const& path, Dictionary& dictionary)
{
    Schema const& schema = loadMain(path);
    Properties properties;
    // The key joins namespace and tag name, so Duration in urn:a becomes "urn:a:Duration".
    // loadMember builds the same form from a ref attribute, and both places must agree.
    for (auto element = dictionary.metaElementBegin(); element != dictionary.metaElementEnd(); ++element)
        properties.emplace(std::wstring(element->second->getProperty(L"XMLNamespaceURI")) + L":" +
                               element->second->getProperty(L"XMLTagName"),
            element->second);

    auto declarations = annotatedElements(schema.root(), u"/xs:schema/xs:element", vocabulary_->setKey);
    // Done before the keys are gathered, so an abstract set that is not wanted is neither loaded
    // nor entered as an allowed set of a reference.
    std::erase_if(declarations, [this](DOMElement const* set) { return !loadsAbstractGroups && isAbstract(*set); });
    std::map<std::wstring, KLV::Key> keys;
    for (DOMElement const* declaration : declarations)
        keys.insert_or_assign(attribute(*declaration, u"name"), requiredKeyOf(*declaration));
    std::wstring const uri = targetNamespaceOf(schema);
    // Goes through the whole dictionary and not just one file, since references from any earlier
    // load may be waiting for the sets of this scheme.
    for (auto element = dictionary.metaElementBegin(); element != dictionary.metaElementEnd(); ++element)
        resolveSets(*element->second, keys, uri);

    std::map<KLV::Key, MetaMetadataSet> sets;
    LocalTags tags;
    for (DOMElement const* declaration : declarations) {
        KLV::Key const key = requiredKeyOf(*declaration);
        // Two declarations in this scheme with the same key are an error. The keys map above
        // doesn't notice them, as it goes by name.
        if (sets.contains(key))
            QUORVEL_THROW(MetaMetadataSetAlreadyLoaded, dotted(key));
        sets.emplace(key, loadSet({schema, *declaration}, key, properties, tags));
    }
    // Sets and tags are added only after all sets have loaded, so one that throws leaves none of
    // this scheme's sets behind.
    for (auto const& [key, set] : sets)
        dictionary.add(key, set);
    for (auto const& [tag, label] : tags)
        dictionary.add(tag, label);
}

KLV::Key XSDLoaderImpl::requiredKeyOf(DOMElement const& set) const
{
    auto const key = keyOf(set);
    if (!key)
        QUORVEL_THROW(SchemeDataMissingException, "MetaMetadataSet without Key declaration.");
    return *key;
}

// Adds the members of all types in the chain, inherited ones first, and numbers them in that
// order. Only members with a required status annotation are found, so unlike in
// XSDDictionaryLoader the index has no gaps.
MetaMetadataSet XSDLoaderImpl::loadSet(
    Declaration const& declaration, KLV::Key const& key, Properties const& properties, LocalTags& tags)
{
    MetaMetadataSet set(key);
    auto const types = typesOf(declaration);
    std::size_t index = 0;
    std::wstring baseGroupUL;
    // The test comes before the decrement, which keeps the unsigned counter from wrapping: three
    // types are visited as 2, 1, 0.
    for (std::size_t i = types.size(); i-- > 0;) {
        for (char16_t const* path : {u".//xs:element", u".//xs:attribute"})
            for (DOMElement const* member : annotatedElements(*types[i].definition, path, vocabulary_->requiredStatus))
                set.addMetaAttribute(loadMember({*types[i].schema, *member}, index++, properties, tags));
        // Each turn overwrites the value, and the last one is for i = 1, the type that the set
        // extends directly. Index 0 is the set's own type and is no base. Without a base the value
        // stays empty.
        if (i > 0)
            baseGroupUL = groupULOf(types[i], types[i - 1].name);
    }
    addNames(set, declaration, vocabulary_->setName);
    set.addProperty(L"baseGroupUL", baseGroupUL.c_str());
    set.addProperty(L"abstract", isAbstract(declaration.element) ? L"true" : L"false");
    return set;
}

// Follows the chain of base types, starting with the set's own, and notes the schema of each. Not
// const, since a base type may lead to an import being loaded.
std::vector<XSDLoaderImpl::Type> XSDLoaderImpl::typesOf(Declaration const& set)
{
    std::vector<Type> types;
    Schema const* schema = &set.schema;
    std::wstring name = attribute(set.element, u"type");
    do {
        DOMElement const* const definition = schema->findType(name);
        if (!definition)
            QUORVEL_THROW(SchemeDataMissingException, L"The " + name + L" declaration was not found");
        // Stops a circle of types, which would otherwise never reach an empty base.
        for (Type const& extending : types)
            if (extending.definition == definition)
                QUORVEL_THROW(SchemeDataMissingException, L"Type " + name + L" extends itself");
        types.push_back({name, schema, definition});

        name = XMLUtils::firstText(*definition, u"./*/*/@base");
        // The base name is resolved in the schema of the type just added, whose prefixes apply to
        // it. That schema may already be an import.
        if (!name.empty())
            schema = &findSchemaOfBase(name, types.back());
    } while (!name.empty());
    return types;
}

// Looks in the nearest place first: the schema of the extending type, then the imports loaded
// earlier, then the files that this schema imports for the namespace. Only when all these fail is
// a type of the same local name in the same schema accepted.
Schema const& XSDLoaderImpl::findSchemaOfBase(std::wstring const& base, Type const& type)
{
    std::wstring const uri = type.schema->namespaceOf(base);
    // findType ignores the prefix, so the namespace has to be compared separately before this
    // match counts.
    bool const isInSameSchema = type.schema->findType(base);
    if (isInSameSchema && uri == targetNamespaceOf(*type.schema))
        return *type.schema;
    // imports_ is kept between calls, so several sets with the same imported base type don't cause
    // the file to be parsed each time.
    for (Schema const* import : imports_)
        if (targetNamespaceOf(*import) == uri && import->findType(base))
            return *import;

    // A set, so a location that is named twice is loaded once. The files are tried in alphabetical
    // order and not in that of the document.
    std::set<std::wstring> locations;
    for (DOMElement const* import :
        elements(type.schema->root(), u"/xs:schema/xs:import[@namespace and @schemaLocation]"))
        if (attribute(*import, u"namespace") == uri)
            locations.insert(attribute(*import, u"schemaLocation"));
    for (std::wstring const& location : locations) {
        // The location is taken relative to the folder of the main schema, also when the import
        // stands in an imported one.
        imports_.push_back(&add(XMLUtils::loadDocument(folder_ + L"/" + location, *parser_)));
        if (imports_.back()->findType(base))
            return *imports_.back();
    }
    if (isInSameSchema) // Its prefix stands for another namespace, where no schema has the type.
        return *type.schema;
    QUORVEL_THROW(SchemeDataMissingException, L"Type " + base + L", base type for " + type.name + L", was not found");
}

// Gives the key of the set that belongs to a base type, as dotted text. Without
// loadsAbstractGroups, a base with no set or with an abstract one gives an empty string; with it,
// an abstract set counts and a missing one throws. The type is looked up by its name as written,
// prefix included, because findElementOfType compares the full text.
std::wstring XSDLoaderImpl::groupULOf(Type const& type, std::wstring const& extendedBy) const
{
    DOMElement const* const group = type.schema->findElementOfType(type.name);
    if (group && (loadsAbstractGroups || !isAbstract(*group)))
        return dotted(requiredKeyOf(*group));
    if (loadsAbstractGroups)
        QUORVEL_THROW(SchemeDataMissingException,
            L"Definition of type " + type.name + L", base type for " + extendedBy + L", was not found");
    return {};
}

Templates::SharedPtr<MetaAttribute> XSDLoaderImpl::loadMember(
    Declaration const& declaration, std::size_t index, Properties const& properties, LocalTags& tags) const
{
    auto const& [schema, element] = declaration;
    std::wstring const use = annotation(element, vocabulary_->requiredStatus);
    if (use.empty())
        QUORVEL_THROW(SchemeDataMissingException, "MetaMetadataSet without RequiredStatus.");
    auto const status = AttributeRequiredStatus::instance().stringToStatus(use.c_str());
    // The tag is declared on the member here, whereas XSDDictionaryLoader takes it from the
    // property.
    auto const tag = localTagOf(element);
    std::wstring const reference = attribute(element, u"ref");
    // A ref "d:Duration" with d standing for urn:a is searched as "urn:a:Duration". The element
    // must already be in the dictionary; a member without one is an error and is not skipped.
    auto const property =
        properties.find(schema.namespaceOf(reference) + L":" + XSDLoaderUtils::getLocalName(reference));
    if (property == properties.end())
        QUORVEL_THROW(NotFound, L"The " + reference + L" not MetaElement not found in Dictionary.");

    auto const& label = property->second->universalLabel();
    auto member = makeMetaAttribute(element, index, *property->second, status, tag ? &*tag : nullptr);
    if (tag) {
        member->addProperty(L"LocalTag", dotted(*tag).c_str());
        // Only noted here, since loadScheme passes the tags to the dictionary once all sets are
        // complete.
        tags.emplace_back(*tag, label);
    }
    // For an inherited member this is the namespace of the schema that holds the base type, which
    // can differ from that of the set.
    member->addProperty(L"XMLNamespaceURI", targetNamespaceOf(schema).c_str());
    member->addProperty(L"MetadataElementRequiredStatus", use.c_str());
    member->addProperty(L"UniversalLabel", dotted(label).c_str());
    return member;
}

} // namespace Quorvel::MetaMetadata::Loading
