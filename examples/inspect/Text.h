#pragma once

#include <Quorvel/Types/BaseType.h>
#include <Quorvel/Types/StringRepresentationEncodingType.h>
#include <Quorvel/Utils/Text.h>

#include <cstdint>
#include <string>
#include <string_view>

// How inspect writes what it finds.

/// The number with a comma after every three digits.
std::string grouped(std::uint64_t number);

/// "060e2b34.02050101.0d010201.01020400"
template <typename Identifier>
std::string hexadecimal(Identifier const& id)
{
    return Quorvel::Utils::wstringToString(id.toString(Quorvel::Types::SMPTE_URN_BODY_REPRESENTATION));
}

/// A metadata value as a person reads it, "unknown" for null.
std::string toText(Quorvel::Types::BaseType const* value);

/// Prints a line, and in its given column a text that may take as many lines as it needs.
void printRow(std::string line, std::size_t column, std::string_view text);
