#pragma once

#include <cstdint>
#include <string>

/// Builds the bytes of RIFF files and of other little-endian streams.
namespace Quorvel::Tests {

inline std::string le16(unsigned value) { return {static_cast<char>(value), static_cast<char>(value >> 8)}; }
inline std::string le32(std::uint64_t value) { return le16(value & 0xFFFF) + le16(value >> 16 & 0xFFFF); }

/// Returns a chunk with its pad byte.
inline std::string chunk(std::string const& id, std::string const& payload)
{
    return id + le32(payload.size()) + payload + std::string(payload.size() % 2, '\0');
}

} // namespace Quorvel::Tests
