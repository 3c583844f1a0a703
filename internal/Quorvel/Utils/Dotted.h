#pragma once

#include <Quorvel/Types/StringRepresentationEncodingType.h>

#include <string>

namespace Quorvel::Utils {

/// "06.0e.2b.34...", as messages show keys, labels and other identifiers.
template <typename Identifier>
std::wstring dotted(Identifier const& identifier)
{
    return identifier.toString(Types::DOTTED_HEXADECIMAL_REPRESENTATION);
}

} // namespace Quorvel::Utils
