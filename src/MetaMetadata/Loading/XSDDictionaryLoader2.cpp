/*
 * Chooses the annotation vocabulary that fits a family of schemas and passes the actual loading on
 * to XSDLoaderImpl. loadMultiplex reads the target namespace of a multiplex file and looks it up
 * in a fixed table; without that call the first entry applies. It must come before the other
 * loads, since the first of them fixes the vocabulary. loadDictionary has to supply the elements
 * before loadScheme can build sets that refer to them.
 */
#include <Quorvel/MetaMetadata/Loading/XSDDictionaryLoader2.h>

#include <Quorvel/MetaMetadata/Loading/XSDLoaderImpl.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/XMLUtils/XmlPal.h>

#include <algorithm>

namespace Quorvel::MetaMetadata::Loading {

namespace {

// The macros hold the common start of the sources. Adjacent literals are joined by the compiler,
// and the u prefix then covers the whole text.
#define DICTIONARY u"urn:SMPTE:MXF:XMLInterface:Dictionary:"
#define GROUPS u"urn:SMPTE:MXF:XMLInterface:Groups:"
constexpr SchemaVocabulary URN = {
    .elementUL = DICTIONARY "ElementUL",
    .elementName = DICTIONARY "ElementName",
    .length = DICTIONARY "Length",
    .setKey = GROUPS "Key",
    .setName = GROUPS "Name",
    .requiredStatus = GROUPS "MetadataElementRequiredStatus",
    .distinguishedValue = GROUPS ":DistinguishedValue", // the second colon is right
    .localTag = GROUPS "LocalTag",
    .requiresSemanticsValidation = GROUPS "RequiresSemanticsValidation",
};
#undef DICTIONARY
#undef GROUPS

#define DICTIONARY u"http://www.smpte-ra.org/schemas/434/Dictionary/"
#define GROUPS u"http://www.smpte-ra.org/schemas/434/Groups/"
// Differs from the one above in more than the start of the names: the status is
// PropertyRequiredStatus here, and the validation entry is spelled RequiresSemanticValidation.
constexpr SchemaVocabulary ST_434 = {
    .elementUL = DICTIONARY "ElementUL",
    .elementName = DICTIONARY "ElementName",
    .length = DICTIONARY "Length",
    .setKey = GROUPS "Key",
    .setName = GROUPS "Name",
    .requiredStatus = GROUPS "PropertyRequiredStatus",
    .distinguishedValue = GROUPS "DistinguishedValue",
    .localTag = GROUPS "LocalTag",
    .requiresSemanticsValidation = GROUPS "RequiresSemanticValidation",
};
#undef DICTIONARY
#undef GROUPS

} // namespace

// The vocabulary is a reference, so an entry must name a constant that lives as long as the
// program, as those above do.
struct XSDDictionaryLoader2::Multiplex {
    wchar_t const* targetNamespace;
    SchemaVocabulary const& vocabulary;
};

// The first entry is the default that the constructor picks, so the order matters. The two 434
// namespaces share one vocabulary.
constexpr XSDDictionaryLoader2::Multiplex XSDDictionaryLoader2::multiplexes[] = {
    {L"urn:SMPTE:S377M", URN},
    {L"http://www.smpte-ra.org/schemas/434/2006/multiplex/S377M/2004", ST_434},
    {L"http://www.smpte-ra.org/schemas/434/2014/multiplex/377-1/2012", ST_434},
};

// engine_ is built from multiplex_, so the class must declare multiplex_ first.
XSDDictionaryLoader2::XSDDictionaryLoader2()
    : multiplex_(multiplexes),
      engine_(std::make_unique<XSDLoaderImpl>(multiplex_->vocabulary))
{
}

XSDDictionaryLoader2::~XSDDictionaryLoader2() = default;

void XSDDictionaryLoader2::loadMultiplex(wchar_t const* path)
{
    if (isVocabularyFixed_)
        QUORVEL_THROW(OperationNotAllowed, "loadMultiplex must be called prior to loadDictionary or loadScheme");
    std::wstring slashed = path;
    std::replace(slashed.begin(), slashed.end(), L'\\', L'/');
    auto const parser = XMLUtils::makeParser();
    // The Schema and the parser are temporary. That is enough because attribute returns the
    // namespace as a string of its own, which doesn't point into the document.
    std::wstring const uri = attribute(Schema(XMLUtils::loadDocument(slashed, *parser)).root(), u"targetNamespace");
    // The comparison is between std::wstring and a character pointer, so it compares the text and
    // not the address.
    auto const* const known = std::find_if(std::begin(multiplexes), std::end(multiplexes),
        [&](Multiplex const& multiplex) { return multiplex.targetNamespace == uri; });
    if (known == std::end(multiplexes))
        QUORVEL_THROW(InvalidValue, "Unknown targetNamespace in multiplex file.");
    // Reached only for a known namespace; an unknown one throws and leaves the earlier choice in
    // force.
    multiplex_ = known;
    engine_->setVocabulary(multiplex_->vocabulary);
}

std::wstring XSDDictionaryLoader2::getTargetNamespace() const { return multiplex_->targetNamespace; }

void XSDDictionaryLoader2::loadDictionary(wchar_t const* path, Dictionary& dictionary)
{
    // Set before loading, so even a load that fails rules out a later loadMultiplex. Otherwise,
    // elements and sets could be read with different vocabularies.
    isVocabularyFixed_ = true;
    XMLUtils::translateErrors([&] { engine_->loadDictionary(path, dictionary); });
}

void XSDDictionaryLoader2::loadScheme(wchar_t const* path, Dictionary& dictionary)
{
    isVocabularyFixed_ = true;
    XMLUtils::translateErrors([&] { engine_->loadScheme(path, dictionary); });
}

void XSDDictionaryLoader2::loadMetaElementDocumentation(bool load) { engine_->loadsDocumentation = load; }

void XSDDictionaryLoader2::loadMetaElementLengthDescription(bool load) { engine_->loadsLengthDescription = load; }

// Affects loadScheme: when set, abstract sets are loaded too, and a base type without a set of its
// own becomes an error.
void XSDDictionaryLoader2::loadAbstractGroups(bool load) { engine_->loadsAbstractGroups = load; }

} // namespace Quorvel::MetaMetadata::Loading
