/*
 * Writes values from a file as text for a terminal. toText() has a visitor find the concrete type
 * behind a BaseType, then takes the write() overload that fits it, or else writeAny(), which tries
 * numbers, texts, toString() and raw bytes in turn. Texts that value() returns pass through
 * printable(), and so do the names that nameOf() takes from definitions.
 */
#include "Text.h"

#include <Quorvel/MetaMetadata/MetaElement.h>
#include <Quorvel/MetaMetadata/MetaMetadataSet.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Types/Values.h>
#include <Quorvel/Types/Visitors.h>

#include <algorithm>
#include <cstdio>
#include <cstring>

using namespace Quorvel;

namespace {

/// Returns text from a file as a terminal can take it: without control characters.
std::string printable(wchar_t const* text)
{
    std::wstring result = text;
    // Each control character becomes one '?', so the length stays the same. This keeps an escape
    // (0x1B) from steering the terminal and a line break from splitting a line of the report; 0x80
    // to 0x9F are control characters too.
    std::replace_if(
        result.begin(), result.end(),
        [](wchar_t character) { return character < 0x20 || (character >= 0x7F && character < 0xA0); }, L'?');
    return Utils::wstringToString(result);
}

std::string printable(char const* latin1)
{
    // Read as unsigned, since a plain char may be negative: 0xE9 has to widen to 0xE9, its code in
    // Latin-1, and not to a negative number.
    auto const* const bytes = reinterpret_cast<unsigned char const*>(latin1);
    return printable(std::wstring(bytes, bytes + std::strlen(latin1)).c_str());
}

/// Returns the bytes in hexadecimal, but of many only the first.
std::string bytes(Types::SimpleDataType const& value)
{
    constexpr std::uint64_t SHOWN = 64;
    std::string text;
    for (std::uint64_t i = 0; i < std::min(value.serializedSize(), SHOWN); ++i) {
        char digits[4];
        std::snprintf(digits, sizeof digits, "%02x ", value.rawBuffer()[i]);
        text += digits;
    }
    // Of 200 bytes the first 64 are shown, followed by "... 200 bytes".
    return value.serializedSize() > SHOWN ? text + "... " + std::to_string(value.serializedSize()) + " bytes" : text;
}

// These values are written in a way of their own.

std::string write(Types::Boolean const& value) { return value.value() ? "yes" : "no"; }

std::string write(Types::Rational const& value)
{
    std::string const numerator = std::to_string(value.numerator());
    // 25/1 gives "25", and 30000/1001 stays a fraction. Nothing is divided, so a denominator of 0
    // is printed as it is.
    return value.denominator() == 1 ? numerator : numerator + "/" + std::to_string(value.denominator());
}

std::string write(Types::Length const& value)
{
    return value.value() == -1 ? "unknown" : std::to_string(value.value());
}

std::string write(Types::Timestamp const& value)
{
    // A year of 0 counts as no date, whatever the other fields hold.
    if (value.year() == 0)
        return "unknown";
    char text[32];
    std::snprintf(text, sizeof text, "%04d-%02d-%02d %02d:%02d:%02d.%03d", value.year(), value.month(), value.day(),
        value.hour(), value.minute(), value.second(), value.milliSecond());
    return text;
}

std::string write(Types::VersionType const& value)
{
    return std::to_string(value.major()) + "." + std::to_string(value.minor());
}

std::string write(Types::ProductVersion const& value)
{
    return std::to_string(value.major()) + "." + std::to_string(value.minor()) + "." + std::to_string(value.patch()) +
           "." + std::to_string(value.build());
}

/// Returns the name of an operational pattern, or nothing for another label.
std::string patternName(Types::UniversalLabel const& label)
{
    static constexpr KLV::ValueLabel<"01.0d.01.02.01.00.00.00.00"> pattern;
    static constexpr KLV::Constant<Types::UniversalLabel, KLV::Bytes("ff.ff.ff.ff.ff.ff.ff.00.ff.ff.ff.ff.00.00.00.00")>
        mask;
    int const itemComplexity = label[12];
    int const packageComplexity = label[13];
    // Compares all but the version byte and the last four bytes. The two numbers come from those
    // four: 1 and 1 give "OP1a", 3 and 2 give "OP3b".
    if (!compareMasked(label, pattern(), mask()))
        return {};
    if (itemComplexity == 0x10)
        return "OP-Atom";
    bool const isGeneralized =
        itemComplexity >= 1 && itemComplexity <= 3 && packageComplexity >= 1 && packageComplexity <= 3;
    return isGeneralized ? "OP" + std::to_string(itemComplexity) + "abc"[packageComplexity - 1] : "";
}

std::string write(Types::UniversalLabel const& label)
{
    namespace Definitions = Metadata::Structural::DataDefinitionULs;
    if (label == Definitions::picture())
        return "picture";
    if (label == Definitions::audio())
        return "sound";
    if (label == Definitions::data())
        return "data";
    if (label == Definitions::descriptiveMetadata())
        return "descriptive metadata";
    if (Metadata::Structural::isTimecodeDataDefinition(label))
        return "timecode";
    std::string const pattern = patternName(label);
    return pattern.empty() ? hexadecimal(label) : pattern;
}

std::string write(Types::Collection const& items) { return std::to_string(items.size()) + " items"; }

/// Writes all other values: numbers, texts, identifiers and bytes.
template <typename Value>
std::string writeAny(Value const& value)
{
    // The order matters: to_string() takes numbers only, so texts fall through to the second test,
    // and bytes() is left for types that pass none of the tests.
    if constexpr (requires { std::to_string(value.value()); })
        return std::to_string(value.value());
    else if constexpr (requires { printable(value.value()); })
        return printable(value.value());
    else if constexpr (requires { value.toString(Types::PREFERRED_REPRESENTATION); })
        return Utils::wstringToString(value.toString(Types::PREFERRED_REPRESENTATION));
    else
        return bytes(value);
}

} // namespace

std::string toText(Types::BaseType const* value)
{
    // Stays for a null value, as then no visitor is called.
    std::string text = "unknown";
    // A template named write() would match the concrete type exactly and win over an overload that
    // takes its base class; hence the separate writeAny(), tried only when no write() fits. New
    // overloads of write() have to stand above this lambda to be found.
    auto writeValue = [&text](auto const& concrete) {
        if constexpr (requires { write(concrete); })
            text = write(concrete);
        else
            text = writeAny(concrete);
    };
    Types::Visitors::CallVisitor visitor(writeValue);
    if (value)
        value->accept(visitor);
    return text;
}

std::string nameOf(Metadata::MetadataSet const& set)
{
    auto const* const definition = set.metaMetadataSet();
    return definition ? printable(definition->getProperty(L"name")) : hexadecimal(set.key());
}

std::string nameOf(Metadata::Element const& element)
{
    if (element.metaElement())
        return printable(element.metaElement()->getProperty(L"name"));
    auto const* const unknown = dynamic_cast<MetaMetadata::UnknownAttribute const*>(element.metaAttribute().get());
    // For an attribute of another kind toText() gets null, and the result is "Tag unknown".
    return "Tag " + toText(unknown ? &unknown->localTag() : nullptr);
}
