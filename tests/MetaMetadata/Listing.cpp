/*
 * Turns a dictionary into plain text, one line for an element, a set, an attribute or a tag, with
 * indented lines for what belongs to the line above. The two list overloads append to the wide
 * stream that listing owns, and the text is converted to a narrow string once at the end.
 */
#include "Listing.h"

#include <Quorvel/MetaMetadata/MetaElements.h>
#include <Quorvel/MetaMetadata/Visitors.h>
#include <Quorvel/Utils/Dotted.h>
#include <Quorvel/Utils/Text.h>
#include <Support/Bytes.h>

#include <set>
#include <sstream>

namespace Quorvel::MetaMetadata {

namespace {

using Utils::dotted;

void list(MetaElement const& element, std::wostream& lines)
{
    lines << dotted(element.universalLabel()) << L' ' << element.getProperty(L"name") << L' '
          << element.getProperty(L"XMLDefaultPrefix") << L':' << element.getProperty(L"XMLTagName") << L' '
          << identifierToString(element.dataType());
    // The visitor gives null for an element that is no collection. This check and the one for
    // references are independent, so an element may pass both.
    Visitors::GetMetaElementVisitor<MetaCollectionElement> collection;
    element.accept(collection);
    if (collection.get())
        lines << L" of " << identifierToString(collection.get()->dataSubType());
    lines << L'\n';

    Visitors::GetMetaElementVisitor<MetaReferenceHolder> reference;
    element.accept(reference);
    if (reference.get()) {
        auto const& targets = reference.get()->allowedMetadataSets();
        // Going through a set sorts the keys and drops duplicates, so the order in which they were
        // stored does not show.
        for (KLV::Key const& target : std::set<KLV::Key>(targets.begin(), targets.end()))
            lines << L"  to " << dotted(target) << L'\n';
    }
}

void list(MetaAttribute const& attribute, std::wostream& lines)
{
    lines << L"  " << attribute.getProperty(L"SchemaIndex") << L' ' << dotted(attribute.metaElement().universalLabel())
          << L' ' << AttributeRequiredStatus::instance().statusToString(attribute.requiredStatus());
    if (attribute.staticLocalTag())
        lines << L" tag " << dotted(*attribute.staticLocalTag());
    // The value appears as its serialized bytes in decimal. Without int a byte would be printed as
    // a character.
    if (attribute.getDistinguishedValue())
        for (std::uint8_t const byte : Tests::written(*attribute.getDistinguishedValue()))
            lines << L' ' << int{byte};
    // Looks at the first character, so an empty text counts as not set. The pointer itself must
    // not be null.
    if (*attribute.getProperty(L"RequiresSemanticsValidation"))
        lines << L" to be validated";
    lines << L'\n';
}

} // namespace

std::string listing(Dictionary const& dictionary)
{
    std::wostringstream lines;
    for (auto element = dictionary.metaElementBegin(); element != dictionary.metaElementEnd(); ++element)
        list(*element->second, lines);
    for (auto set = dictionary.metaMetadataSetBegin(); set != dictionary.metaMetadataSetEnd(); ++set) {
        lines << dotted(set->first) << L' ' << set->second.getProperty(L"name") << L'\n';
        for (auto member = set->second.metaAttributesBegin(); member != set->second.metaAttributesEnd(); ++member)
            list(*member->second, lines);
    }
    for (auto tag = dictionary.localTag2ULBegin(); tag != dictionary.localTag2ULEnd(); ++tag)
        lines << dotted(tag->first) << L' ' << dotted(tag->second) << L'\n';
    return Utils::wstringToString(lines.str());
}

} // namespace Quorvel::MetaMetadata
