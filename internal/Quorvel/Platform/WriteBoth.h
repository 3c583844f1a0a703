#pragma once

#include <cstdint>
#include <span>

namespace Quorvel::Platform {

/// Writes two pieces to a file descriptor as if they were one. Returns false, with the system's reason as the last
/// error, when not all bytes were written.
bool writeBoth(int descriptor, std::span<std::uint8_t const> first, std::span<std::uint8_t const> second) noexcept;

} // namespace Quorvel::Platform
