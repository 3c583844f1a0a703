#pragma once

#include <cstdint>
#include <string>

namespace Quorvel::Utils {

/// The number in lower-case digits without leading zeros, as messages show positions.
inline std::wstring hexadecimal(std::uint64_t number)
{
    std::wstring digits;
    do
        digits.insert(digits.begin(), L"0123456789abcdef"[number & 0x0F]);
    while (number >>= 4);
    return digits;
}

} // namespace Quorvel::Utils
