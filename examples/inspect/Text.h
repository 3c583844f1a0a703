#pragma once

#include <Quorvel/Metadata/MetadataSet.h>
#include <Quorvel/Utils/Text.h>

#include <string>

/// Returns a key or a label as in "060e2b34.02050101.0d010201.01020400".
template <typename Identifier>
std::string hexadecimal(Identifier const& id)
{
    return Quorvel::Utils::wstringToString(id.toString(Quorvel::Types::SMPTE_URN_BODY_REPRESENTATION));
}

/// Returns a metadata value as a person reads it, and "unknown" for null.
std::string toText(Quorvel::Types::BaseType const* value);

/// Both return the name that the dictionary gives, or else the key or the local tag.
std::string nameOf(Quorvel::Metadata::MetadataSet const& set);
std::string nameOf(Quorvel::Metadata::Element const& element);
