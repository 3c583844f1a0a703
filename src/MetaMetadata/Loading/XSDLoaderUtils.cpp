/*
 * Turns text into the types and values of meta elements. Names are split at the colon or matched
 * against a table of reference kinds. resolveDataType sends a text to readValue, or to
 * readCollection when the type is Array or Batch. Lists have the form {a,b}: they are cut into
 * strings first, and readValue then reads the strings one by one. A text that is no number gives
 * 0, a rational without two parts raises ParseError, and a type without a text form gives null.
 */
#include <Quorvel/MetaMetadata/Loading/XSDLoaderUtils.h>

#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Types/IdentifierKinds.h>
#include <Quorvel/Types/Values.h>
#include <Quorvel/Utils/Text.h>
#include <Quorvel/XMLUtils/UnicodeString.h>

#include <locale>
#include <sstream>

namespace Quorvel::MetaMetadata::Loading {

namespace {

using Types::Identifiers::Identifier;
using enum Identifier;
using Items = std::vector<std::wstring>;

constexpr std::size_t UL_LENGTH = 47;     // 16 pairs of digits and the dots between them
constexpr std::size_t LAYOUT_LENGTH = 49; // eight times {0,0}, the commas between them and the braces around

// A collection carries the reference in its subtype; a holder has it as the type itself, with
// Unknown beside it. isReferenceHolder therefore looks at both.
struct ReferenceKind {
    wchar_t const* name;
    Identifier dataType;
    Identifier dataSubType;
};

constexpr ReferenceKind REFERENCE_KINDS[] = {
    {L"StrongRefBatch", Batch, StrongReference},
    {L"WeakRefBatch", Batch, WeakReference},
    {L"StrongRefArray", Array, StrongReference},
    {L"WeakRefArray", Array, WeakReference},
    {L"WeakRefHolder", WeakReference, Unknown},
    {L"StrongRefHolder", StrongReference, Unknown},
};

bool isList(std::wstring const& text, std::size_t minimumLength)
{
    return text.size() >= minimumLength && text.front() == L'{' && text.back() == L'}';
}

/// The number or the word that the text begins with; 0 or an empty one when it begins with none.
template <typename T>
T read(std::wstring const& text)
{
    std::wistringstream stream(text);
    // The global locale may expect grouped digits; with the classic one the result does not depend
    // on it.
    stream.imbue(std::locale::classic());
    T value{};
    // A number too large for T becomes the largest T: 3000000000 read as a 32-bit int gives
    // 2147483647.
    stream >> value;
    return value;
}

/// Reads a number and keeps the bits that the value has room for.
template <typename Value, typename Number>
std::unique_ptr<Types::SimpleDataType> readNumber(std::wstring const& text)
{
    using Narrow = decltype(std::declval<Value>().value());
    // With an eight-bit value() the text 300 is read as 300 and then cut to 300 - 256 = 44.
    return std::make_unique<Value>(static_cast<Narrow>(read<Number>(text)));
}

template <typename Value>
std::unique_ptr<Types::SimpleDataType> readIdentifier(std::wstring const& text)
{
    return std::make_unique<Value>(text.c_str(), Types::DOTTED_HEXADECIMAL_REPRESENTATION);
}

std::unique_ptr<Types::SimpleDataType> readRational(std::wstring const& text)
{
    Items items;
    XSDLoaderUtils::parseStringArray(text, items);
    // A text without braces leaves the list empty and ends here too. {24,1} gives 24 and 1;
    // further items are ignored.
    if (items.size() < 2)
        QUORVEL_THROW(ParseError, L"Not a numerator and a denominator: " + text);
    return std::make_unique<Types::Rational>(read<int>(items[0]), read<int>(items[1]));
}

std::unique_ptr<Types::SimpleDataType> readLayout(std::wstring const& text)
{
    Items items;
    // A text that is too short or lacks braces adds no items; it passes the check below and the
    // layout stays as constructed.
    XSDLoaderUtils::parseArrayOfStringArray(text, items);
    if (items.size() % 2 != 0)
        QUORVEL_THROW(ParseError, L"A component of the layout lacks its depth: " + text);
    auto layout = std::make_unique<Types::RGBALayout>();
    for (unsigned int i = 0; i < items.size() / 2; ++i) {
        using Component = Types::RGBALayout::RGBAComponent;
        // Read through a wider type because a stream does not take a byte type as a number; the
        // cast keeps the low eight bits.
        auto const code = static_cast<std::uint8_t>(read<unsigned short>(items[2 * i]));
        auto const depth = static_cast<std::uint8_t>(read<unsigned int>(items[2 * i + 1]));
        layout->set(i, Component{Component::Code{code}, depth});
    }
    return layout;
}

// Collections and references fall to the default and give null, which resolveDataType passes on
// and readCollection turns into a ParseError.
std::unique_ptr<Types::SimpleDataType> readValue(Identifier type, std::wstring const& text)
{
    switch (type) {
    case Boolean:
        return std::make_unique<Types::Boolean>(text != L"0" && text != L"false");
    case Int8:
        return readNumber<Types::Int8, int>(text);
    case Int16:
        return readNumber<Types::Int16, int>(text);
    case Int32:
        return readNumber<Types::Int32, int>(text);
    case Int64:
        return readNumber<Types::Int64, long long>(text);
    case Length:
        return readNumber<Types::Length, long long>(text);
    case Position:
        return readNumber<Types::Position, long long>(text);
    case UInt8:
        return readNumber<Types::UInt8, unsigned int>(text);
    case UInt16:
        return readNumber<Types::UInt16, unsigned int>(text);
    case UInt32:
        return readNumber<Types::UInt32, unsigned int>(text);
    case UInt64:
        return readNumber<Types::UInt64, unsigned long long>(text);
    case ISO7bitCharString:
        return std::make_unique<Types::ISO7String>(Utils::wstringToString(text).c_str());
    case ISO8CharString:
        return std::make_unique<Types::ISO8String>(Utils::wstringToString(text).c_str());
    case UTF16:
        // Leading blanks are skipped. An empty word gives the null character that ends c_str().
        return std::make_unique<Types::UTF16>(read<std::wstring>(text).c_str()[0]);
    case UTF16CharString:
        return std::make_unique<Types::UTF16String>(text.c_str());
    case UTF8CharString:
        return std::make_unique<Types::UTF8String>(text.c_str());
    case UMID32:
        return readIdentifier<Types::UMID32>(text);
    case UMID64:
        return readIdentifier<Types::UMID64>(text);
    case UL:
        return readIdentifier<Types::UniversalLabel>(text);
    case UUID:
        return readIdentifier<Types::UUID>(text);
    case AUID:
        return readIdentifier<Types::AUID>(text);
    case Rational:
        return readRational(text);
    case RGBALayout:
        return readLayout(text);
    default:
        return nullptr;
    }
}

template <typename Collection>
std::unique_ptr<Types::BaseType> readCollection(std::wstring const& text, Identifier itemType)
{
    // The element size follows from the type and not from the items, so an empty list gets the
    // same size as a full one.
    auto collection = std::make_unique<Collection>(static_cast<int>(XSDLoaderUtils::calculateElementSize(itemType)));
    Items items;
    XSDLoaderUtils::parseStringArray(text, items);
    for (std::wstring const& item : items) {
        auto value = readValue(itemType, item);
        // Tested per item, so an empty list of such a type gives an empty collection instead of an
        // error.
        if (!value)
            QUORVEL_THROW(ParseError, L"Values of this type have no text form: " + text);
        collection->append(std::move(value));
    }
    return collection;
}

} // namespace

// For a:b this is a. Without a colon find gives npos and the whole name is returned, not an empty
// prefix.
std::wstring XSDLoaderUtils::getPrefix(std::wstring const& qualifiedName)
{
    return qualifiedName.substr(0, qualifiedName.find(L':'));
}

std::wstring XSDLoaderUtils::getLocalName(std::wstring const& qualifiedName)
{
    return qualifiedName.substr(qualifiedName.find(L':') + 1); // npos + 1 is the beginning
}

std::wstring XSDLoaderUtils::getLocalName(char16_t const* qualifiedName)
{
    std::wstring name;
    XMLUtils::utf16ToWstring(qualifiedName, name);
    return getLocalName(name);
}

void XSDLoaderUtils::validateULDesignator(std::wstring const& text)
{
    if (text.size() != UL_LENGTH)
        QUORVEL_THROW(InvalidULDesignator, text);
}

bool XSDLoaderUtils::isReferenceHolder(Identifier dataType, Identifier dataSubType)
{
    return isReference(dataType) || isReference(dataSubType);
}

// Leaves both types untouched for a name that is not in the table, so the caller has to set them
// beforehand.
void XSDLoaderUtils::getReferenceMetaElementTypeInfo(
    std::wstring const& name, Identifier& dataType, Identifier& dataSubType)
{
    for (ReferenceKind const& kind : REFERENCE_KINDS)
        if (name == kind.name) {
            dataType = kind.dataType;
            dataSubType = kind.dataSubType;
        }
}

// Appends without clearing, which lets parseArrayOfStringArray collect several lists in one. Text
// without braces or with fewer than four characters adds nothing. Blanks stay part of an item.
void XSDLoaderUtils::parseStringArray(std::wstring const& text, Items& items)
{
    if (!isList(text, 4))
        return;
    std::wistringstream list(text.substr(1, text.size() - 2));
    for (std::wstring item; std::getline(list, item, L',');)
        items.push_back(item);
}

void XSDLoaderUtils::parseArrayOfStringArray(std::wstring const& text, Items& items)
{
    if (!isList(text, LAYOUT_LENGTH))
        return;
    // Starts behind the outer brace. In {{1,2},{3,4},... the first piece is at positions 1 to 5,
    // and begin then skips the brace and the comma to 7. After the last piece it skips the outer
    // brace instead, so find ends the loop.
    std::size_t begin = 1;
    for (std::size_t end; (end = text.find(L'}', begin)) != std::wstring::npos; begin = end + 2)
        parseStringArray(text.substr(begin, end + 1 - begin), items);
}

// dataSubType matters for collections alone, where it is the type of the items.
std::unique_ptr<Types::BaseType> XSDLoaderUtils::resolveDataType(
    Identifier dataType, Identifier dataSubType, std::wstring const& text)
{
    if (dataType == Array)
        return resolveArray(text, dataSubType);
    if (dataType == Batch)
        return resolveBatch(text, dataSubType);
    return readValue(dataType, text);
}

std::unique_ptr<Types::BaseType> XSDLoaderUtils::resolveArray(std::wstring const& text, Identifier itemType)
{
    return readCollection<Types::Array>(text, itemType);
}

std::unique_ptr<Types::BaseType> XSDLoaderUtils::resolveBatch(std::wstring const& text, Identifier itemType)
{
    return readCollection<Types::Batch>(text, itemType);
}

std::unique_ptr<Types::BaseType> XSDLoaderUtils::resolveRational(std::wstring const& text)
{
    return readRational(text);
}

std::unique_ptr<Types::BaseType> XSDLoaderUtils::resolveRGBALayoutType(std::wstring const& text)
{
    return readLayout(text);
}

// Strings, identifiers, rationals and layouts get 0, which readCollection passes on as the element
// size.
unsigned int XSDLoaderUtils::calculateElementSize(Identifier type)
{
    switch (type) {
    case Boolean:
    case Int8:
    case UInt8:
    case Int16:
    case UInt16:
    case UTF16:
    case Int32:
    case UInt32:
    case Int64:
    case UInt64:
    case Length:
    case Position:
        return Types::Identifiers::typeSize(type);
    default:
        return 0;
    }
}

} // namespace Quorvel::MetaMetadata::Loading
