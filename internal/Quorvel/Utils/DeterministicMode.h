#pragma once

#include <Quorvel/Utils/Counter.h>

#include <cstdlib>
#include <string_view>

/// The mode in which the same calls write the same bytes. Ask while holding the initializer's singleton mutex.
namespace Quorvel::Utils::DeterministicMode {

inline bool isOn()
{
    char const* const variable = std::getenv("deterministic_uids");
    return variable && std::string_view(variable) == "true";
}

/// Numbers the identifiers.
inline Counter& counter() { return *Counter::counter("Quorvel_Deterministic_Counter"); }

} // namespace Quorvel::Utils::DeterministicMode
