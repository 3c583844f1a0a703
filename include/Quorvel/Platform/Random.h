#pragma once

#include <cstdint>

namespace Quorvel::Platform {

/// Does nothing: `rand` needs no seed.
void srand();
/// Returns a random byte from the system. Forked processes do not repeat each other's.
std::uint8_t rand();

} // namespace Quorvel::Platform
