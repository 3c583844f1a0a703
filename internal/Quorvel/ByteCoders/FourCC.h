#pragma once

#include <cstdint>

namespace Quorvel::ByteCoders {

/// Returns a four-character code as the little-endian number that its bytes are in a stream.
constexpr std::uint32_t fourCC(char const (&text)[5])
{
    std::uint32_t code = 0;
    for (int i = 3; i >= 0; --i)
        code = code << 8 | static_cast<std::uint8_t>(text[i]);
    return code;
}

} // namespace Quorvel::ByteCoders
