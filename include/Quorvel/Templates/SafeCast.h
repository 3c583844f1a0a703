#pragma once

#include <concepts>
#include <type_traits>
#include <utility>

namespace Quorvel::Templates {

/// Narrows an integer, and throws E when the value does not fit.
template <std::integral To, typename E, std::integral From>
constexpr To safeCast(From value)
{
    if (std::in_range<To>(value)) [[likely]]
        return static_cast<To>(value);
    if constexpr (std::is_unsigned_v<From>)
        throw E("Type size exceeded when converting from unsigned value.", __FILE__, __LINE__);
    else if constexpr (std::is_signed_v<To>)
        throw E("Type size exceeded when converting between signed types.", __FILE__, __LINE__);
    else
        throw E("Type size exceeded when converting signed to unsigned value.", __FILE__, __LINE__);
}

} // namespace Quorvel::Templates
