/*
 * Fills a Dictionary from one schema document that XSDAggregator merges out of a file and its
 * imports. The load runs in three steps that depend on each other: the keys of all sets are
 * gathered by name, then the properties are built, whose references need those keys, then the
 * sets, whose members need the properties. properties_ and setKeys_ carry the results from step to
 * step. The public class splits the path, translates errors and lets a loader object be used for a
 * single load.
 */
#include <Quorvel/MetaMetadata/Loading/XSDDictionaryLoader.h>

#include <Quorvel/MetaMetadata/Dictionary.h>
#include <Quorvel/MetaMetadata/Loading/SchemaLoader.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/XMLUtils/Query.h>
#include <Quorvel/XMLUtils/XSDAggregator.h>
#include <Quorvel/XMLUtils/XmlPal.h>

#include <algorithm>
#include <set>
#include <utility>

namespace Quorvel::MetaMetadata::Loading {

using xercesc::DOMElement;

namespace {

// Properties and sets use the same annotation for their label and the same one for their name, so
// these can't tell the two apart. load picks out properties by their RP210 annotation and finds
// sets through the Ref elements instead.
constexpr SchemaVocabulary VOCABULARY = {
    .elementUL = u"UL Designator",
    .elementName = u"Name In Specification",
    .length = u"Length",
    .setKey = u"UL Designator",
    .setName = u"Name In Specification",
    .requiredStatus = u"use",
    .distinguishedValue = u"Distinguished Value",
    .localTag = u"Local Tag",
    .requiresSemanticsValidation = u"RequiresSemanticsValidation",
    .hasLayouts = false,
};

/// The annotation in which the merged schema keeps the namespace of a declaration.
constexpr char16_t NAMESPACE[] = u"XMLNamespaceURI";

/// Which elements of a schema may stand in the place of which others.
class Substitutions {
public:
    explicit Substitutions(Schema const& schema);

    /// Adds the names of all elements that may stand for one of these, and removes those of abstract elements.
    void expand(std::vector<std::wstring>& names) const;

private:
    // Maps the name of an element to those that name it directly as their substitution group.
    // Longer chains are followed in expand.
    std::multimap<std::wstring, std::wstring> substitutes_;
    // Names of the top-level elements that are not abstract.
    std::set<std::wstring> concrete_;
};

Substitutions::Substitutions(Schema const& schema)
{
    for (DOMElement const* element : elements(schema.root(), u"/xs:schema/xs:element[not(@abstract='true')]"))
        concrete_.insert(attribute(*element, u"name"));
    // Elements of type Ref only refer to sets; they declare nothing of their own.
    for (DOMElement const* element :
        elements(schema.root(), u"/xs:schema/xs:element[@substitutionGroup and @type!='Ref' and @type!='ff:Ref']")) {
        // The group is a reference and may carry a prefix, which is removed so that it matches the
        // plain names passed to expand.
        std::wstring const group = attribute(*element, u"substitutionGroup");
        substitutes_.emplace(XSDLoaderUtils::getLocalName(group), attribute(*element, u"name"));
    }
}

// Works through a list that grows as it goes, so substitutes of substitutes are found too. With B
// standing for A and C for B, the list {A} becomes {A, B} and then {A, B, C}; if A is abstract,
// {B, C} is left.
void Substitutions::expand(std::vector<std::wstring>& names) const
{
    // Keeps a name from being appended twice, which also ends the loop if elements stand for each
    // other in a circle.
    std::set<std::wstring> known(names.begin(), names.end());
    // The size must be read again on each turn, because the body appends names that have to be
    // visited as well.
    for (std::size_t i = 0; i < names.size(); ++i) {
        auto const [begin, end] = substitutes_.equal_range(names[i]);
        for (auto substitute = begin; substitute != end; ++substitute)
            if (known.insert(substitute->second).second)
                names.push_back(substitute->second);
    }
    // Abstract names go only now, since they were needed above to reach their substitutes. A name
    // that the schema doesn't declare at top level is removed too.
    std::erase_if(names, [this](std::wstring const& name) { return !concrete_.contains(name); });
}

} // namespace

class XSDDictionaryLoader::Impl : public SchemaLoader {
public:
    Impl() : SchemaLoader(VOCABULARY) {}

    void load(std::wstring const& folder, std::wstring const& file, Dictionary& dictionary);

private:
    struct Property {
        // Not owned. It points to an element that load hands over to the dictionary, so it is good
        // only as long as the dictionary keeps that element.
        MetaElement const* element;
        std::optional<Types::LocalTag> tag;
    };

    std::vector<DOMElement const*> setsOf(Schema const& schema) const;
    std::unique_ptr<MetaElement> loadProperty(
        DOMElement const& declaration, Substitutions const& substitutions, Dictionary& dictionary) const;
    std::vector<KLV::Key> allowedSetsOf(DOMElement const& reference, Substitutions const& substitutions) const;
    MetaMetadataSet loadSet(DOMElement const& declaration, KLV::Key const& key, Schema const& schema) const;
    /// The type of a set and the types that it extends, each behind the one that extends it.
    std::vector<DOMElement const*> typesOf(DOMElement const& set, Schema const& schema) const;
    /// Empty for a member that is no property.
    Templates::SharedPtr<MetaAttribute> loadMember(DOMElement const& declaration, std::size_t index) const;
    void addNames(PropertyMap& properties, DOMElement const& declaration) const;

    // By the name attribute of the declaration, which is what the members of sets refer to.
    std::map<std::wstring, Property> properties_;
    // By the name attribute of the set. Must be complete before the first property is loaded.
    std::map<std::wstring, KLV::Key> setKeys_;
};

void XSDDictionaryLoader::Impl::load(std::wstring const& folder, std::wstring const& file, Dictionary& dictionary)
{
    xercesc::DOMDocument const* const document =
        XMLUtils::XSDAggregator(folder.c_str(), file.c_str()).createStandAloneSchemaDocument(*parser_);
    if (!document)
        QUORVEL_THROW(ParseError, L"Unable to merge the schemas that " + file + L" imports");
    // emplace does not replace an entry, so putting this in before add keeps ff as the prefix even
    // if the document declares another one for the same namespace.
    prefixes_.emplace(L"urn:SMPTE:MXF:file_format", L"ff");
    Schema const& schema = add(*document);

    auto const sets = setsOf(schema);
    // Sets without a key are passed over here and again in the last loop. A set can occur more
    // than once in the list; assigning its key again changes nothing.
    for (DOMElement const* set : sets)
        if (auto const key = keyOf(*set))
            setKeys_.insert_or_assign(attribute(*set, u"name"), *key);

    Substitutions const substitutions(schema);
    for (DOMElement const* declaration : annotatedElements(schema.root(), u"/xs:schema/*", u"RP210")) {
        auto element = loadProperty(*declaration, substitutions, dictionary);
        // A copy, because the element that it comes from is moved into the dictionary below.
        auto const label = element->universalLabel();
        // loadProperty has just added the tag of this declaration, if it has one, so the lookup
        // must come after it. It also finds a tag that the dictionary already had for this label.
        Types::LocalTag const* const tag = dictionary.find(label);
        // The pointer has to be taken before the move, which leaves element empty.
        properties_.insert_or_assign(
            attribute(*declaration, u"name"), Property{element.get(), tag ? std::optional(*tag) : std::nullopt});
        dictionary.add(label, std::move(element));
    }
    // Comes last, because loadMember silently leaves out members whose property is not yet in
    // properties_.
    for (DOMElement const* set : sets)
        if (auto const key = keyOf(*set))
            dictionary.add(*key, loadSet(*set, *key, schema));
}

// A set is recognised by a Ref element that names it as substitution group: type="Ref" with
// substitutionGroup="ff:Track" leads to the element Track. Both spellings of the type are searched
// because the XPath compares the attribute as plain text. A group that is no top-level element is
// ignored, and a set with two such Ref elements is listed twice.
std::vector<DOMElement const*> XSDDictionaryLoader::Impl::setsOf(Schema const& schema) const
{
    std::vector<DOMElement const*> sets;
    for (char16_t const* path : {u"./xs:element[@type='Ref']", u"./xs:element[@type='ff:Ref']"})
        for (DOMElement const* reference : elements(schema.root(), path)) {
            std::wstring const name = XSDLoaderUtils::getLocalName(attribute(*reference, u"substitutionGroup"));
            if (DOMElement const* const set = schema.findElement(name))
                sets.push_back(set);
        }
    return sets;
}

// Besides building the element, this adds its local tag to the dictionary, from where load reads
// it back. A missing label or an unknown type throws before that happens.
std::unique_ptr<MetaElement> XSDDictionaryLoader::Impl::loadProperty(
    DOMElement const& declaration, Substitutions const& substitutions, Dictionary& dictionary) const
{
    std::wstring const name = attribute(declaration, u"name");
    std::wstring const ul = annotation(declaration, vocabulary_->elementUL);
    if (ul.empty())
        QUORVEL_THROW(InvalidMetaElementDeclaration, L"MetaElement Declaration with no UL Designator in " + name);
    auto const label = readUL<Types::UniversalLabel>(ul);
    ValueType const type = valueTypeOf(declaration);
    if (type.dataType == Types::Identifiers::Unknown)
        QUORVEL_THROW(InvalidMetaElementDeclaration, L"MetaElement Declaration with unknown data type: " + name);

    // For a declaration without a choice of sets the list is empty, and makeMetaElement uses it
    // only for references.
    auto element = makeMetaElement(declaration, label, type, allowedSetsOf(declaration, substitutions));
    if (auto const tag = localTagOf(declaration))
        dictionary.add(*tag, label);
    addNames(*element, declaration);
    return element;
}

std::vector<KLV::Key> XSDDictionaryLoader::Impl::allowedSetsOf(
    DOMElement const& reference, Substitutions const& substitutions) const
{
    std::vector<std::wstring> names;
    // The choice stands inside the extension of an inline type, three levels below the
    // declaration.
    for (std::wstring const& name : texts(reference, u"./*/*/*/xs:choice/xs:element/@ref"))
        names.push_back(XSDLoaderUtils::getLocalName(name));
    // A reference may name an abstract group, which stands for whichever sets can replace it, so
    // the names are expanded before their keys are looked up.
    substitutions.expand(names);
    std::vector<KLV::Key> keys;
    for (std::wstring const& name : names) {
        auto const key = setKeys_.find(name);
        // A name without a known key is dropped without an error.
        if (key != setKeys_.end())
            keys.push_back(key->second);
    }
    return keys;
}

// Builds a set from its own type and all types it extends. The index becomes the SchemaIndex of
// the member and goes up for each element and attribute found, also for those that loadMember
// rejects. If the second of three is no property, the others get 0 and 2, so the numbers keep the
// order but may have gaps.
MetaMetadataSet XSDDictionaryLoader::Impl::loadSet(
    DOMElement const& declaration, KLV::Key const& key, Schema const& schema) const
{
    MetaMetadataSet set(key);
    auto const types = typesOf(declaration, schema);
    std::size_t index = 0;
    // typesOf puts the set's own type first, so walking backwards places inherited members before
    // those that the set adds.
    for (auto type = types.rbegin(); type != types.rend(); ++type)
        for (char16_t const* path : {u".//xs:element", u".//xs:attribute"})
            for (DOMElement const* member : elements(**type, path))
                if (auto const attribute = loadMember(*member, index++))
                    set.addMetaAttribute(attribute);
    addNames(set, declaration);
    return set;
}

std::vector<DOMElement const*> XSDDictionaryLoader::Impl::typesOf(DOMElement const& set, Schema const& schema) const
{
    std::vector<DOMElement const*> types;
    std::wstring name = attribute(set, u"type");
    // The body runs before the name is tested, so a set without a type attribute is looked up like
    // any other and not taken for the end of the chain.
    do {
        DOMElement const* const type = schema.findType(name);
        if (!type)
            QUORVEL_THROW(ParseError, L"The schema does not define the type " + name);
        // Without this check, types that extend each other in a circle would keep the loop running
        // for ever. Definitions are compared by address, so different prefixes for one type don't
        // matter.
        if (std::find(types.begin(), types.end(), type) != types.end())
            QUORVEL_THROW(ParseError, L"Type " + name + L" extends itself");
        types.push_back(type);
        // The base stands two levels below a named type, as in xs:complexContent/xs:extension. No
        // base gives an empty name, which ends the chain.
        name = XMLUtils::firstText(*type, u"./*/*/@base");
    } while (!name.empty());
    return types;
}

Templates::SharedPtr<MetaAttribute> XSDDictionaryLoader::Impl::loadMember(
    DOMElement const& declaration, std::size_t index) const
{
    // Members are matched by local name alone, which works because the merged document holds all
    // declarations together. A member without a ref attribute finds nothing and is left out.
    auto const property = properties_.find(XSDLoaderUtils::getLocalName(attribute(declaration, u"ref")));
    if (property == properties_.end())
        return {};
    auto const& [element, tag] = property->second;
    std::wstring const use = annotation(declaration, vocabulary_->requiredStatus);
    auto const status = AttributeRequiredStatus::instance().stringToStatus(use.c_str());
    // The tag belongs to the property and not to the member, so it is the same in each set that
    // uses the property.
    auto member = makeMetaAttribute(declaration, index, *element, status, tag ? &*tag : nullptr);
    std::wstring const uri = annotation(declaration, NAMESPACE);
    if (!uri.empty())
        member->addProperty(L"XMLNamespaceURI", uri.c_str());
    return member;
}

// The namespace is read from an annotation since the merged document has declarations from several
// schemas, and its root can't tell where each came from. Name, namespace and a registered prefix
// are all required; one that is missing throws.
void XSDDictionaryLoader::Impl::addNames(PropertyMap& properties, DOMElement const& declaration) const
{
    std::wstring const name = annotation(declaration, vocabulary_->elementName);
    if (name.empty())
        QUORVEL_THROW(NotFound, "Property not found: name");
    std::wstring const uri = annotation(declaration, NAMESPACE);
    QUORVEL_ENFORCE(
        ParseError, !uri.empty(), "!namespaceURI.empty()", L"Couldn't retrieve node's NamespaceURI: " + name);
    auto const prefix = prefixes_.find(uri);
    QUORVEL_ENFORCE(ParseError, prefix != prefixes_.end(), "it != namespace2PrefixMap_.end()",
        L"No default prefix defined for namespace: " + uri);
    addProperties(properties, declaration, name, uri, prefix->second);
}

XSDDictionaryLoader::XSDDictionaryLoader() : impl_(std::make_unique<Impl>()) {}

XSDDictionaryLoader::~XSDDictionaryLoader() = default;

void XSDDictionaryLoader::load(wchar_t const* path, Dictionary& dictionary)
{
    // The flag is set before the work starts, so a load that throws counts as well. Later calls
    // return without touching the dictionary.
    if (std::exchange(isSpent_, true))
        return;
    std::wstring slashed = path;
    std::replace(slashed.begin(), slashed.end(), L'\\', L'/');
    // "C:\xsd\main.xsd" gives the folder "C:/xsd" and the file "main.xsd". Without a slash, rfind
    // returns npos, and npos + 1 wraps to 0, so substr below yields the whole path as the file
    // name and the folder is ".".
    std::size_t const slash = slashed.rfind(L'/');
    std::wstring const folder = slash == std::wstring::npos ? L"." : slashed.substr(0, slash);
    XMLUtils::translateErrors([&] { impl_->load(folder, slashed.substr(slash + 1), dictionary); });
}

// addProperties reads this flag while elements are being built, so it has an effect only if set
// before load. The same goes for the length description.
void XSDDictionaryLoader::loadMetaElementDocumentation(bool load) { impl_->loadsDocumentation = load; }

void XSDDictionaryLoader::loadMetaElementLengthDescription(bool load) { impl_->loadsLengthDescription = load; }

void XSDDictionaryLoader::loadAbstractGroups(bool load) { impl_->loadsAbstractGroups = load; }

} // namespace Quorvel::MetaMetadata::Loading
