/*
 * Turns one value into the content of its XML element. The visitor calls the ValueWriter overload
 * for the class of the value: simple values become text, compound ones become child elements, and
 * a collection calls writeValue again for each item. The namespace of the element selects one of
 * two vocabularies, which decides on the spelling of some identifiers and on the namespace of most
 * child elements. Namespaces are only recorded in the map here, not written into the document.
 */
#include "ValueWriter.h"

#include <Quorvel/Types/Values.h>
#include <Quorvel/Types/Visitors.h>
#include <Quorvel/Utils/Dotted.h>
#include <Quorvel/XMLBuilder/TextForms.h>
#include <Quorvel/XMLBuilder/Vocabulary.h>

#include <xercesc/dom/DOM.hpp>

namespace Quorvel::XMLBuilder {

using namespace xercesc;

namespace {

/// An RGBA layout is written with so many components even when they are zero.
constexpr std::size_t FEWEST_RGBA_COMPONENTS = 5;

// Cuts zeros at the end only: for 41 00 42 00 00 the length is 3, as the zero in the middle is
// content. Units that are all zero have length 0.
template <typename Units>
std::size_t lengthWithoutPadding(Units const& units)
{
    std::size_t length = units.size();
    while (length > 0 && units[length - 1] == 0)
        --length;
    return length;
}

DOMElement& appendChild(DOMElement& parent, Namespace const& space, char16_t const* name)
{
    return appendElement(parent, space.uri, (std::u16string(space.prefix) + u':' + name).c_str());
}

void appendField(DOMElement& parent, Namespace const& space, char16_t const* name, std::int64_t number)
{
    appendText(appendChild(parent, space, name), decimalText(number));
}

void appendField(DOMElement& parent, Namespace const& space, char16_t const* name, Types::DataStream const& bytes)
{
    appendText(appendChild(parent, space, name), hexadecimalText(bytesOf(bytes), LetterCase::UPPER));
}

/// Has the form of each value class.
class ValueWriter {
public:
    // An element without a namespace has a null URI, which must be ruled out before the
    // comparison. It then counts as the library's own form.
    ValueWriter(DOMElement& element, NamespaceMap& namespaces)
        : element_(element),
          namespaces_(namespaces),
          isST434_(element.getNamespaceURI() && element.getNamespaceURI() == ST434_ELEMENTS_URI),
          types_(isST434_ ? ST434_TYPES : TYPES)
    {
        // Recorded before the kind of value is known, so the map can receive a namespace that this
        // value does not use.
        declare(types_, namespaces);
        if (!isST434_)
            declare(J2K_TYPES, namespaces);
    }

    // Numbers

    template <typename Number>
    void operator()(Types::Detail::Number<Number> const& number)
    {
        appendText(element_, decimalText(number.value()));
    }

    void operator()(Types::Boolean const& flag) { appendText(element_, flag.value() ? u"1" : u"0"); }

    void operator()(Types::VersionType const& version)
    {
        // Packs both parts into one number, with the minor version in the low eight bits: version
        // 2.5 is written as 2 * 256 + 5 = 517.
        appendText(element_, decimalText(version.major() << 8 | version.minor()));
    }

    // Identifiers and bytes

    void operator()(Types::UUID const& uuid) { writeIdentifier(uuid, Types::URN_REPRESENTATION); }
    void operator()(Types::UniversalLabel const& label) { writeIdentifier(label, Types::SMPTE_URN_REPRESENTATION); }
    void operator()(Types::UMID32 const& umid) { writeIdentifier(umid, Types::SMPTE_URN_REPRESENTATION); }
    // From here on the identifiers have the same dotted form in both vocabularies.
    void operator()(Types::UMID64 const& umid) { writeDotted(umid); }
    void operator()(Types::AUID const& auid) { writeDotted(auid); }
    void operator()(Types::LocalTag const& tag) { writeDotted(tag); }
    // Writes just the identifier of the target. The target itself is not looked up.
    void operator()(Types::Reference const& reference) { writeDotted(reference.uuid()); }

    void operator()(Types::Detail::OpaqueBytes const& bytes)
    {
        appendText(element_, hexadecimalText(bytesOf(bytes), LetterCase::UPPER));
    }

    // Texts

    void operator()(Types::Detail::NarrowString const& string)
    {
        ByteView const bytes = bytesOf(string);
        // The padding has to go before the conversion. XML forbids the zero character, so a single
        // one left at the end would turn the whole text into its escaped form.
        writeText(textOfBytes(bytes.first(lengthWithoutPadding(bytes))));
    }

    void operator()(Types::UTF16 const& value)
    {
        auto const character = static_cast<char16_t>(value.value());
        // A lone white space character would vanish for a reader that trims the text. A space is
        // therefore written as $#x20;, although XML allows it.
        bool const isSkippedByImport = WHITE_SPACE.find(character) != WHITE_SPACE.npos;
        writeText(isSkippedByImport ? escapedCharacter(character) : textOfUnits({&character, 1}));
    }

    void operator()(Types::UTF16String const& string) { writeUnits(bytesOf(string)); }

    void operator()(Types::UTF8String const& string)
    {
        // A value of this class can hold UTF-16 units, which a zero unit at its end gives away.
        // The bytes 00 41 00 00 are written as "A" without the mark, while 41 42 is written as
        // "AB" with it, so the mark tells the two encodings apart.
        if (endsInZeroUnit(bytesOf(string)))
            return writeUnits(bytesOf(string));
        mark(Names::UTF8);
        writeText(textOfBytes(bytesOf(string)));
    }

    // Compound values

    void operator()(Types::Rational const& rational)
    {
        appendField(element_, types_, u"Numerator", rational.numerator());
        appendField(element_, types_, u"Denominator", rational.denominator());
    }

    void operator()(Types::ProductVersion const& version)
    {
        appendField(element_, types_, u"Major", version.major());
        appendField(element_, types_, u"Minor", version.minor());
        appendField(element_, types_, u"Patch", version.patch());
        appendField(element_, types_, u"Build", version.build());
        appendField(element_, types_, u"Release", version.releaseVersion());
    }

    void operator()(Types::Timestamp const& time)
    {
        appendField(element_, types_, u"Year", time.year());
        appendField(element_, types_, u"Month", time.month());
        appendField(element_, types_, u"Day", time.day());
        appendField(element_, types_, u"Hour", time.hour());
        appendField(element_, types_, u"Minute", time.minute());
        appendField(element_, types_, u"Second", time.second());
        appendField(element_, types_, u"mSec4", time.mSec4());
    }

    void operator()(Types::RGBALayout const& layout)
    {
        Namespace const space{TYPES.prefix, types_.uri}; // The prefix is the same in both vocabularies.
        // Components are pairs of a code and a size. Rounding up keeps a last component whose size
        // is zero: with 11 bytes in use there are (11 + 1) / 2 = 6 pairs. With 6 bytes in use
        // there are 3 pairs, and the loop still writes 5 components.
        std::size_t const usedPairs = (lengthWithoutPadding(bytesOf(layout)) + 1) / 2;
        for (unsigned int i = 0; i < std::max(usedPairs, FEWEST_RGBA_COMPONENTS); ++i) {
            DOMElement& component = appendChild(element_, space, u"RGBAComponent");
            appendField(component, space, u"Code", layout.get(i).code);
            appendField(component, space, u"Depth", layout.get(i).componentSize);
        }
    }

    // The J2K classes wrap their fields in one more element, whereas the fields of a Rational or a
    // Timestamp stand directly in the element of the value.
    void operator()(Types::J2KPictureComponent const& component)
    {
        DOMElement& fields = appendChild(element_, J2K_TYPES, u"J2KPictureComponent");
        appendField(fields, J2K_TYPES, u"Ssizi", component.sSizi());
        appendField(fields, J2K_TYPES, u"XRSizi", component.xRSizi());
        appendField(fields, J2K_TYPES, u"YRSizi", component.yRSizi());
    }

    void operator()(Types::J2KCodingStyleDefault const& style)
    {
        DOMElement& fields = appendChild(element_, J2K_TYPES, u"J2KCodingStyleDefault");
        appendField(fields, J2K_TYPES, u"Scod", style.scod());
        appendField(fields, J2K_TYPES, u"SGcod", style.sGcod());
        appendField(fields, J2K_TYPES, u"Spcod", *style.spcod());
    }

    void operator()(Types::J2KQuantisationDefault const& quantisation)
    {
        DOMElement& fields = appendChild(element_, J2K_TYPES, u"J2KQuantizationDefault");
        appendField(fields, J2K_TYPES, u"Sqcd", quantisation.sqcd());
        appendField(fields, J2K_TYPES, u"SPgcd", *quantisation.sPgcd());
    }

    void operator()(Types::Collection const& items)
    {
        // Items take the namespace of the collection's element and not that of the types. The
        // nested writeValue looks at that namespace, so the items stay in the same vocabulary as
        // the collection. An empty collection leaves the element without children.
        Namespace const space{element_.getPrefix(), element_.getNamespaceURI()};
        for (std::uint32_t i = 0; i < items.size(); ++i)
            writeValue(items.at(i), appendChild(element_, space, u"Element"), namespaces_);
    }

private:
    template <typename Identifier>
    void writeDotted(Identifier const& identifier)
    {
        appendText(element_, utf16Of(Utils::dotted(identifier)));
    }

    // The given form applies to ST 434 alone. In the library's own form the identifier is dotted
    // like the others.
    void writeIdentifier(Types::UID const& identifier, Types::StringRepresentationEncodingType formInST434)
    {
        if (isST434_)
            appendText(element_, utf16Of(identifier.toString(formInST434)));
        else
            writeDotted(identifier);
    }

    void writeUnits(ByteView bytes)
    {
        // Conversion comes before cutting because padding consists of whole zero units here.
        // Cutting single bytes would damage a last unit such as 0x4100.
        std::u16string units = unitsOf(bytes);
        units.resize(lengthWithoutPadding(units));
        writeText(textOfUnits(units));
    }

    // Text that may contain escapes has to pass through here, as without the attribute a reader
    // would take the escapes literally.
    void writeText(XMLText const& text)
    {
        if (text.isEscaped)
            mark(Names::ESCAPED);
        appendText(element_, text.text);
    }

    void mark(char16_t const* attribute)
    {
        // The marks belong to the library's own namespace even on ST 434 elements, for which the
        // constructor has not recorded it.
        declare(TYPES, namespaces_);
        element_.setAttributeNS(TYPES.uri, attribute, u"true");
    }

    DOMElement& element_;
    NamespaceMap& namespaces_;
    // Must stay declared before types_: members are initialised in the order of their declaration,
    // and types_ is chosen by this flag.
    bool const isST434_;
    Namespace const& types_;
};

} // namespace

// Runs once more for each item of a collection, with a new writer, since a writer is bound to one
// element.
void writeValue(Types::BaseType const& value, DOMElement& element, NamespaceMap& namespaces)
{
    ValueWriter writer(element, namespaces);
    Types::Visitors::CallVisitor visitor(writer);
    value.accept(visitor);
}

} // namespace Quorvel::XMLBuilder
