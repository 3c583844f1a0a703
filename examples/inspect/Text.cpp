#include "Text.h"

#include "Names.h"

#include <Quorvel/Metadata/Structural/DistiguishedValue.h>
#include <Quorvel/Types/Values.h>
#include <Quorvel/Types/Visitors.h>

#include <algorithm>
#include <cstdio>
#include <cstring>

using namespace Quorvel;

std::string grouped(std::uint64_t number)
{
    std::string digits = std::to_string(number);
    for (std::size_t i = digits.size(); i > 3; i -= 3)
        digits.insert(i - 3, 1, ',');
    return digits;
}

namespace {

/// Text from a file as a terminal can take it: without control characters, and each pair of surrogates as one.
std::string printable(wchar_t const* text)
{
    std::wstring result;
    for (; *text; ++text) {
        if (text[0] >> 10 == 0x36 && text[1] >> 10 == 0x37) {
            result += static_cast<wchar_t>(0x10000 + ((text[0] & 0x3FF) << 10) + (text[1] & 0x3FF));
            ++text;
        } else {
            bool const isControl = *text < 0x20 || (*text >= 0x7F && *text < 0xA0);
            result += isControl ? L'?' : *text;
        }
    }
    return Utils::wstringToString(result);
}

std::string printable(char const* latin1)
{
    auto const* const bytes = reinterpret_cast<unsigned char const*>(latin1);
    return printable(std::wstring(bytes, bytes + std::strlen(latin1)).c_str());
}

/// Of many bytes only the first.
std::string bytes(Types::SimpleDataType const& value)
{
    constexpr std::uint64_t SHOWN = 64;
    std::string text;
    for (std::uint64_t i = 0; i < std::min(value.serializedSize(), SHOWN); ++i) {
        char digits[4];
        std::snprintf(digits, sizeof digits, "%02x ", value.rawBuffer()[i]);
        text += digits;
    }
    return value.serializedSize() > SHOWN ? text + "... " + grouped(value.serializedSize()) + " bytes" : text;
}

// Values that are written in a way of their own.

std::string write(Types::Boolean const& value) { return value.value() ? "yes" : "no"; }

std::string write(Types::Rational const& value)
{
    std::string const numerator = std::to_string(value.numerator());
    return value.denominator() == 1 ? numerator : numerator + "/" + std::to_string(value.denominator());
}

std::string write(Types::Length const& value)
{
    return value.value() == -1 ? "unknown" : std::to_string(value.value());
}

std::string write(Types::Timestamp const& value)
{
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

std::string write(Types::UniversalLabel const& value)
{
    std::string const name = nameOf(value);
    return name.empty() ? hexadecimal(value) : name + " " + hexadecimal(value);
}

std::string write(Types::UMID32 const& value)
{
    bool const isNone = value == Metadata::Structural::DistiguishedValue::nullUMID32();
    return isNone ? "none" : hexadecimal(value);
}

std::string write(Types::UMID64 const& value) { return hexadecimal(value); }

std::string write(Types::LocalTag const& value)
{
    return Utils::wstringToString(value.toString(Types::DOTTED_HEXADECIMAL_REPRESENTATION));
}

std::string write(Types::Collection const& items)
{
    std::string text;
    for (std::uint32_t i = 0; i < items.size(); ++i)
        text += (i == 0 ? "" : ", ") + toText(&items.at(i));
    return text.empty() ? "none" : text;
}

/// All others: numbers, texts, identifiers and bytes.
template <typename Value>
std::string writeAny(Value const& value)
{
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
    std::string text = "unknown";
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

namespace {

constexpr std::size_t LINE_WIDTH = 100;

/// How many bytes of the text to print into that much room: all, or those up to a gap, but never a part of a character.
std::size_t fitting(std::string_view text, std::size_t room)
{
    if (text.size() <= room)
        return text.size();
    for (char const gap : {' ', '.'})
        if (std::size_t const end = text.rfind(gap, room - 1); end != std::string_view::npos)
            return end + 1;
    while ((text[room] & 0xC0) == 0x80)
        --room;
    return room;
}

} // namespace

void printRow(std::string line, std::size_t column, std::string_view text)
{
    line.resize(std::max(column, line.empty() ? 0 : line.size() + 1), ' ');
    do {
        std::size_t const size = fitting(text, LINE_WIDTH - std::min(line.size(), LINE_WIDTH - 20));
        line += text.substr(0, size);
        std::printf("%s\n", line.c_str());
        text.remove_prefix(size);
        line.assign(column, ' ');
    } while (!text.empty());
}
