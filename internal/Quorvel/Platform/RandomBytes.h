#pragma once

#include <cstddef>
#include <cstdint>

namespace Quorvel::Platform {

/// Up to 256 random bytes from the system at once.
void fillRandom(std::uint8_t* out, std::size_t size);

} // namespace Quorvel::Platform
