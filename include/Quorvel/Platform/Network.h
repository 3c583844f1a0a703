#pragma once

#include <cstdint>
#include <vector>

namespace Quorvel::Platform {

/// Returns the 6 bytes of the first Ethernet interface's hardware address, or none when there is no such interface.
std::vector<std::uint8_t> firstMACAddress();

namespace Network {

/// Returns the same 6 bytes for the life of the process, all zero when there is no interface.
std::uint8_t const* macAddress();

} // namespace Network

} // namespace Quorvel::Platform
