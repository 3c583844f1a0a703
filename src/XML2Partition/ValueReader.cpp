/*
 * Turns one XML element into a typed value of the library. readValue takes one of two routes:
 * texts and bytes are rebuilt as the bytes they have in a file and handed to the type factory,
 * while other types are looked up in FORMS, whose reader parses the element's text or its child
 * fields. readCollection sends each child element through readValue and appends the results to
 * what emptyCollection made. A null value means that there is nothing to store, and readCollection
 * skips it. The functions here keep no state of their own between calls.
 */
#include "ValueReader.h"

#include <Quorvel/DataIO/BorrowedDataSource.h>
#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/KLV/Value.h>
#include <Quorvel/MetaMetadata/MetaElements.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Types/Factories/BaseTypeFactory.h>
#include <Quorvel/Types/Values.h>
#include <Quorvel/XMLBuilder/TextForms.h>
#include <Quorvel/XMLBuilder/Vocabulary.h>

#include <xercesc/dom/DOMElement.hpp>

namespace Quorvel::XML2Partition {

using namespace XMLBuilder;
using xercesc::DOMElement;

namespace {

namespace Type = Types::Identifiers;
using Value = std::unique_ptr<Types::SimpleDataType>;

constexpr auto DOTTED = Types::DOTTED_HEXADECIMAL_REPRESENTATION;

// Texts and bytes

bool isTextOrBytes(Type::Identifier type)
{
    // These types bypass FORMS, so that an empty element still gives a value. emptyCollection uses
    // the same test to leave the item size open, because such items have no fixed size.
    return type == Type::DataStream || type == Type::DataValue || type == Type::Unknown ||
           type == Type::ISO7bitCharString || type == Type::ISO8CharString || type == Type::UTF16CharString ||
           type == Type::UTF8CharString;
}

bool isMarked(DOMElement const& element, char16_t const* attribute)
{
    // The text must be exactly "true": neither "1" nor "TRUE" marks an element. The attribute is
    // looked up in the TYPES namespace, whatever namespace the element itself has.
    return findAttribute(element, TYPES.uri, attribute) == u"true";
}

// Keeps the escape mark together with the text, since readBytes and readUnits need both to get at
// the content.
XMLText xmlTextOf(DOMElement const& element) { return {textOf(element), isMarked(element, Names::ESCAPED)}; }

Bytes hexadecimalBytes(std::u16string_view text) { return readHexadecimal(text, L"Value"); }

// Gives big-endian 16-bit units with a zero unit at the end: "AB" becomes 00 41 00 42 00 00.
Bytes terminatedUnits(DOMElement const& element)
{
    std::u16string const units = readUnits(xmlTextOf(element));
    // One unit more than the text has. The loop does not write to it, so its two bytes stay zero
    // and form the terminator.
    Bytes bytes(2 * (units.size() + 1));
    for (std::size_t i = 0; i < units.size(); ++i)
        ByteCoders::storeBigEndian<std::uint16_t>(units[i], &bytes[2 * i]);
    return bytes;
}

/// Returns the bytes that the value has in a file. Texts get the terminator that their constructors give them.
Bytes wireBytes(Type::Identifier type, DOMElement const& element)
{
    // The terminator depends on the type: "AB" becomes 41 42 00 as an ISO 7-bit text but 41 42 as
    // an ISO 8-bit one.
    switch (type) {
    case Type::ISO7bitCharString: {
        Bytes bytes = readBytes(xmlTextOf(element));
        bytes.push_back(0);
        return bytes;
    }
    case Type::ISO8CharString:
        return readBytes(xmlTextOf(element));
    case Type::UTF16CharString:
        return terminatedUnits(element);
    case Type::UTF8CharString:
        // With the mark, the text is taken as bytes and gets no terminator here. Without it, the
        // value has two bytes per unit and a terminator, just like a UTF-16 text.
        return isMarked(element, Names::UTF8) ? readBytes(xmlTextOf(element)) : terminatedUnits(element);
    default:
        // What is left of the types that isTextOrBytes accepts is DataStream, DataValue and
        // Unknown, which stand as hexadecimal digits.
        return hexadecimalBytes(textOf(element));
    }
}

Value readTextOrBytes(Type::Identifier type, DOMElement const& element)
{
    Bytes const bytes = wireBytes(type, element);
    // The source borrows the bytes, so `bytes` has to live until the factory has made the value.
    DataIO::BorrowedDataSource source(bytes);
    KLV::Value value(source, bytes.size(), nullptr);
    return Types::Factories::BaseTypeFactory::instance().create(value, type);
}

Value readCharacter(DOMElement const& element)
{
    XMLText text = xmlTextOf(element);
    // Trimming comes before readUnits resolves escapes, so white space that is written as an
    // escape is kept.
    text.text = std::u16string(trimmed(text.text));
    std::u16string const units = readUnits(text);
    // An element with nothing but white space gives the character 0. Of a longer text the first
    // unit counts: "AB" gives 'A', and a surrogate pair gives its first half.
    return std::make_unique<Types::UTF16>(static_cast<wchar_t>(units.empty() ? 0 : units.front()));
}

// Numbers

/// Reads a number of at least 32 bits and keeps those of its low bits that the class has room for.
template <typename Class>
Value readInteger(DOMElement const& element)
{
    using Number = decltype(std::declval<Class>().value());
    using AtLeast32Bits = std::conditional_t<std::is_signed_v<Number>, std::int32_t, std::uint32_t>;
    using Read = std::conditional_t<(sizeof(Number) > sizeof(AtLeast32Bits)), Number, AtLeast32Bits>;
    // Too large a number is cut and not refused: with an 8-bit class, 300 gives 44 when unsigned,
    // and 200 gives -56 when signed. Classes of 64 bits are read at their full width.
    return std::make_unique<Class>(static_cast<Number>(readDecimal<Read>(textOf(element))));
}

Value readBoolean(DOMElement const& element)
{
    std::u16string const text = textOf(element);
    // Whatever is not "0" or "false" counts as true, which includes "FALSE" and a text of white
    // space alone.
    return std::make_unique<Types::Boolean>(trimmed(text) != u"0" && trimmed(text) != u"false");
}

Value readVersion(DOMElement const& element)
{
    // The major version is in the high byte and the minor one in the low byte: 258 is 0x0102 and
    // gives 1 and 2. Bits above the lowest 16 are dropped.
    auto const number = readDecimal<std::uint32_t>(textOf(element));
    return std::make_unique<Types::VersionType>(
        static_cast<std::uint8_t>(number >> 8), static_cast<std::uint8_t>(number));
}

// Identifiers

template <typename Identifier>
Value readDotted(DOMElement const& element)
{
    return std::make_unique<Identifier>(wideOf(textOf(element)).c_str(), DOTTED);
}

template <typename Identifier>
Value readDottedOrURN(DOMElement const& element, std::wstring_view urnPrefix)
{
    // The prefix is compared exactly. A URN that begins in capitals is therefore taken for the
    // dotted form.
    std::wstring const text = wideOf(textOf(element));
    return std::make_unique<Identifier>(
        text.c_str(), text.starts_with(urnPrefix) ? Types::SMPTE_URN_REPRESENTATION : DOTTED);
}

constexpr std::wstring_view LABEL_URN = L"urn:smpte:ul:";
constexpr std::wstring_view UMID_URN = L"urn:smpte:umid:";

/// An ExtendedClipID may stand as a basic UMID, and then the rest of it is zero.
Value readExtendedUMID(DOMElement const& element)
{
    // 32 bytes of two digits each, with a dot after each byte but the last, make 95 characters.
    constexpr std::size_t DOTTED_BASIC_UMID_LENGTH = 32 * 3 - 1;
    std::u16string const text = textOf(element);
    // Both conditions must hold for the short form. Other elements, and an ExtendedClipID of
    // another length, are read as a full 64-byte UMID.
    if (element.getLocalName() != std::u16string_view(u"ExtendedClipID") || text.size() != DOTTED_BASIC_UMID_LENGTH)
        return readDottedOrURN<Types::UMID64>(element, UMID_URN);
    Types::UMID32 const basic(wideOf(text).c_str(), DOTTED);
    // The braces set all 64 bytes to zero, so those that the copy does not reach stay zero.
    std::uint8_t bytes[64]{};
    std::copy_n(basic.rawBuffer(), basic.size(), bytes);
    return std::make_unique<Types::UMID64>(bytes);
}

// Compound values

/// Returns the first element from `element` on that has the local name, or null.
DOMElement const* firstNamed(DOMElement const* element, std::u16string_view name)
{
    // The test begins with `element` itself. A caller that wants the next match must therefore
    // step to the next sibling before it asks again.
    while (element && element->getLocalName() != name)
        element = element->getNextElementSibling();
    return element;
}

/// The children of a compound value. They are found by their local names, which both vocabularies share.
class Fields {
public:
    explicit Fields(DOMElement const& parent) : parent_(parent) {}

    /// A missing field is 0.
    template <typename Number>
    Number number(char16_t const* name) const
    {
        // A missing field arrives here as an empty text. The number is read with 32 bits and then
        // cut to the type asked for: 65537 gives 1 as a 16-bit field, and 4294967295 gives -1 as
        // an int.
        return static_cast<Number>(readDecimal<std::uint32_t>(text(name)));
    }

    /// Throws InvalidFormat, with `check` before the message, when the field is missing or empty.
    std::u16string requiredText(char16_t const* name, char const* check) const
    {
        // text() returns an empty string both for a missing and for an empty field, so one test
        // covers the two.
        std::u16string found = text(name);
        QUORVEL_ENFORCE(InvalidFormat, !found.empty(), check, L"No '" + wideOf(name) + L"' element in XML metadata");
        return found;
    }

    template <typename Number>
    Number requiredNumber(char16_t const* name, char const* check) const
    {
        // Presence is enforced but the range is not: 256 in an 8-bit field passes and gives 0.
        return static_cast<Number>(readDecimal<std::uint32_t>(requiredText(name, check)));
    }

private:
    std::u16string text(char16_t const* name) const
    {
        // The first child with the name counts, and later ones with the same name are ignored.
        DOMElement const* const field = firstNamed(parent_.getFirstElementChild(), name);
        return field ? textOf(*field) : u"";
    }

    // A reference and no copy, so the element must outlive this object.
    DOMElement const& parent_;
};

Value readRational(DOMElement const& element)
{
    Fields const fields(element);
    // Neither field is required. A lone Numerator of 25 gives 25 over 0 and does not throw.
    return std::make_unique<Types::Rational>(fields.number<int>(u"Numerator"), fields.number<int>(u"Denominator"));
}

Value readProductVersion(DOMElement const& element)
{
    // Missing parts are 0, so a value with nothing but a Major of 2 is still accepted.
    Fields const fields(element);
    auto const major = fields.number<std::uint16_t>(u"Major");
    auto const minor = fields.number<std::uint16_t>(u"Minor");
    auto const patch = fields.number<std::uint16_t>(u"Patch");
    auto const build = fields.number<std::uint16_t>(u"Build");
    auto const release = fields.number<std::uint16_t>(u"Release");
    return std::make_unique<Types::ProductVersion>(major, minor, patch, build, Types::ReleaseVersion{release});
}

Value readTimestamp(DOMElement const& element)
{
    Fields const fields(element);
    // The order of these reads decides which field the message names when several are missing:
    // Second comes first, Minute last.
    auto const second = fields.requiredNumber<std::uint8_t>(u"Second", "!secondsValue.empty ()");
    auto const mSec4 = fields.requiredNumber<std::uint16_t>(u"mSec4", "!milliValue.empty ()");
    auto const year = fields.requiredNumber<std::uint16_t>(u"Year", "!yearValue.empty ()");
    auto const month = fields.requiredNumber<std::uint8_t>(u"Month", "!monthValue.empty ()");
    auto const day = fields.requiredNumber<std::uint8_t>(u"Day", "!dayValue.empty ()");
    auto const hour = fields.requiredNumber<std::uint8_t>(u"Hour", "!hourValue.empty ()");
    auto const minute = fields.requiredNumber<std::uint8_t>(u"Minute", "!minutesValue.empty ()");
    // The field counts steps of 4 milliseconds, so 249 stands for 996. The cast keeps 16 bits of
    // the product.
    auto const milliSecond = static_cast<std::uint16_t>(mSec4 * 4);
    return std::make_unique<Types::Timestamp>(year, month, day, hour, minute, second, milliSecond);
}

Value readRGBALayout(DOMElement const& element)
{
    using Code = Types::RGBALayout::RGBAComponent::Code;
    auto layout = std::make_unique<Types::RGBALayout>();
    DOMElement const* component = element.getFirstElementChild();
    // `i` counts the RGBAComponent elements alone, so other children between them leave no gap in
    // the layout.
    for (unsigned int i = 0; (component = firstNamed(component, u"RGBAComponent")); ++i) {
        Fields const fields(*component);
        layout->set(i, {Code{fields.number<std::uint8_t>(u"Code")}, fields.number<std::uint8_t>(u"Depth")});
        // Without this step firstNamed would find the same component again, and the loop would not
        // end.
        component = component->getNextElementSibling();
    }
    return layout;
}

/// The fields of a JPEG 2000 value stand in one more element. `property` only serves the message.
Fields j2kFields(DOMElement const& element, char16_t const* name, wchar_t const* property)
{
    DOMElement const* const wrapper = firstNamed(element.getFirstElementChild(), name);
    QUORVEL_ENFORCE(InvalidFormat, wrapper, "domComponentElement != 0",
        L"No '" + wideOf(name) + L"' element from '" + property + L"' in XML metadata");
    // The fields are those of the inner element, so callers look up names one level below the
    // property.
    return Fields(*wrapper);
}

Value readPictureComponent(DOMElement const& element)
{
    Fields const fields = j2kFields(element, u"J2KPictureComponent", L"PictureComponentSizing");
    auto const ssiz = fields.requiredNumber<std::uint8_t>(u"Ssizi", "!sSiziValue.empty ()");
    auto const xRsiz = fields.requiredNumber<std::uint8_t>(u"XRSizi", "!xRSiziValue.empty ()");
    auto const yRsiz = fields.requiredNumber<std::uint8_t>(u"YRSizi", "!yRSiziValue.empty ()");
    return std::make_unique<Types::J2KPictureComponent>(ssiz, xRsiz, yRsiz);
}

Value readCodingStyle(DOMElement const& element)
{
    Fields const fields = j2kFields(element, u"J2KCodingStyleDefault", L"CodingStyleDefault");
    auto const scod = fields.requiredNumber<std::uint8_t>(u"Scod", "!scodValue.empty ()");
    auto const sGcod = fields.requiredNumber<std::uint32_t>(u"SGcod", "!sGcodValue.empty ()");
    // Scod and SGcod are decimal, but Spcod is a run of hexadecimal bytes of free length, which is
    // why its size is passed along.
    Bytes const spcod = hexadecimalBytes(fields.requiredText(u"Spcod", "!spcodValue.empty ()"));
    return std::make_unique<Types::J2KCodingStyleDefault>(scod, sGcod, spcod.data(), spcod.size());
}

Value readQuantisation(DOMElement const& element)
{
    Fields const fields = j2kFields(element, u"J2KQuantizationDefault", L"QuantizationDefault");
    auto const sqcd = fields.requiredNumber<std::uint8_t>(u"Sqcd", "!sqcdValue.empty ()");
    // The lookup goes by the exact name SPgcd. An element spelled in another way counts as missing
    // and throws InvalidFormat.
    Bytes const sPqcd = hexadecimalBytes(fields.requiredText(u"SPgcd", "!sPgcdValue.empty ()"));
    return std::make_unique<Types::J2KQuantisationDefault>(sqcd, sPqcd.data(), sPqcd.size());
}

/// Tells how the values are read that are neither texts nor bytes.
struct Form {
    Type::Identifier type;
    // A plain function pointer, so a lambda in the table must not capture anything.
    Value (*read)(DOMElement const& element);
};

// readValue takes the first row that has the type. To support one more type, add a row; a type
// that is neither here nor in isTextOrBytes gives null.
constexpr Form FORMS[] = {
    {Type::Boolean, readBoolean},
    {Type::Int8, readInteger<Types::Int8>},
    {Type::Int16, readInteger<Types::Int16>},
    {Type::Int32, readInteger<Types::Int32>},
    {Type::Int64, readInteger<Types::Int64>},
    {Type::UInt8, readInteger<Types::UInt8>},
    {Type::UInt16, readInteger<Types::UInt16>},
    {Type::UInt32, readInteger<Types::UInt32>},
    {Type::UInt64, readInteger<Types::UInt64>},
    {Type::Length, readInteger<Types::Length>},
    {Type::Position, readInteger<Types::Position>},
    {Type::Orientation, readInteger<Types::Orientation>},
    {Type::SignalStandard, readInteger<Types::SignalStandard>},
    {Type::VersionType, readVersion},
    {Type::UTF16, readCharacter},
    {Type::UUID, [](DOMElement const& element) -> Value { return readUUID(textOf(element)).clone(); }},
    {Type::UL, [](DOMElement const& element) { return readDottedOrURN<Types::UniversalLabel>(element, LABEL_URN); }},
    {Type::UMID32, [](DOMElement const& element) { return readDottedOrURN<Types::UMID32>(element, UMID_URN); }},
    {Type::UMID64, readExtendedUMID},
    {Type::AUID, readDotted<Types::AUID>},
    {Type::LocalTag, readDotted<Types::LocalTag>},
    {Type::Rational, readRational},
    {Type::ProductVersionType, readProductVersion},
    {Type::TimestampType, readTimestamp},
    {Type::RGBALayout, readRGBALayout},
    {Type::J2KPictureComponentType, readPictureComponent},
    {Type::J2KCodingStyleDefault, readCodingStyle},
    {Type::J2KQuantizationDefault, readQuantisation},
};

} // namespace

Value readValue(Type::Identifier type, DOMElement const& element)
{
    // This comes before the test for child nodes, so an empty element gives an empty text and not
    // null.
    if (isTextOrBytes(type))
        return readTextOrBytes(type, element);
    // Any child node will do, white space too, so the readers must cope with texts that hold no
    // number.
    for (Form const& form : FORMS)
        if (form.type == type && element.hasChildNodes())
            return form.read(element);
    return nullptr;
}

std::unique_ptr<Types::Collection> emptyCollection(MetaMetadata::MetaCollectionElement const& definition)
{
    // With a size of 0, the first item decides.
    int const itemSize =
        isTextOrBytes(definition.dataSubType()) ? 0 : static_cast<int>(typeSize(definition.dataSubType()));
    // Whatever is not declared as an Array becomes a Batch.
    if (definition.dataType() == Type::Array)
        return std::make_unique<Types::Array>(itemSize);
    return std::make_unique<Types::Batch>(itemSize);
}

std::unique_ptr<Types::Collection> readCollection(
    MetaMetadata::MetaCollectionElement const& definition, DOMElement const& element)
{
    auto items = emptyCollection(definition);
    for (auto const* child = element.getFirstElementChild(); child; child = child->getNextElementSibling()) {
        Value item = readValue(definition.dataSubType(), *child);
        // Skipped children leave no gap: of three number elements whose second is empty, two items
        // remain.
        if (!item)
            continue;
        // The first item is exempt, as it may be the one that sets the size. Bytes of length 2
        // followed by bytes of length 3 throw at the second item.
        QUORVEL_ENFORCE(InvalidLength, items->size() == 0 || item->serializedSize() == items->elementSize(),
            "subElementSize == dataType -> serializedSize ()",
            "There is a collection in the XML that contains an ARRAY or COLLECTION that contain elements with "
            "different sizes.");
        // Must follow the check, because the move leaves `item` null.
        items->append(std::move(item));
    }
    return items;
}

Types::UUID readUUID(std::u16string const& text)
{
    // The prefix has to match exactly, in lower case and at the very start. Otherwise the text is
    // read as dotted.
    return {wideOf(text).c_str(), text.starts_with(u"urn:uuid:") ? Types::URN_REPRESENTATION : DOTTED};
}

} // namespace Quorvel::XML2Partition
