#pragma once

namespace Quorvel::Utils {

/// A static object that is there before any code runs (declare it `constinit`) and is never destroyed, so that the
/// static objects of hosts may use it to their end.
template <typename T>
union Immortal {
    constexpr Immortal() : value() {}
    constexpr ~Immortal() {}

    T value;
};

} // namespace Quorvel::Utils
