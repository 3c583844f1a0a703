#pragma once

#include <Quorvel/DataIO/Slice.h>
#include <Quorvel/KLV/Sizes.h>

#include <cstdint>
#include <memory>
#include <span>

namespace Quorvel::KLV {
class Key;
}

namespace Quorvel::GenericContainer {

using KLV::KEY_SIZE;
using KLV::LONG_BER_SIZE;
using KLV::SHORT_BER_SIZE;
using KLV::SHORT_KL_SIZE;

/// Returns a byte count in the 32 bits that an index table has for it, or throws InvalidValue.
std::uint32_t byteCount32(std::uint64_t byteCount);
/// Returns the desired size of a BER length if the length fits into it, and else the long size.
unsigned char berSizeFor(std::uint64_t length, unsigned char desiredSize);

/// Returns the key and the length of a KLV packet. Throws InvalidFormat when the length does not fit.
std::unique_ptr<DataIO::Slice> keyAndLength(KLV::Key const& key, std::uint64_t length, unsigned char berSize);
/// Returns a whole KLV packet with a length of the short size and a copy of the value.
std::unique_ptr<DataIO::Slice> shortPacket(KLV::Key const& key, std::span<std::uint8_t const> value);

} // namespace Quorvel::GenericContainer
