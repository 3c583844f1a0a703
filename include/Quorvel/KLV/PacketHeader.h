#pragma once

#include <Quorvel/KLV/Key.h>
#include <Quorvel/Templates/Saturating.h>

namespace Quorvel::KLV {

/// This is the key and length of a packet, and where it stands. Unlike a Packet it is a plain value that has no hold on
/// the source.
struct PacketHeader {
    Key key;
    /// The length field takes this many bytes.
    std::uint8_t berLength;
    /// The file claims that the value has this many bytes.
    std::uint64_t length;
    std::uint64_t keyOffset;

    /// Returns the number of bytes that the key and the length field take.
    std::uint64_t size() const { return std::uint64_t{key.size()} + berLength; }
    /// Returns the number of bytes that the whole packet takes.
    std::uint64_t klvLength() const { return Templates::saturatingSum(size(), length); }
    std::uint64_t valueOffset() const { return keyOffset + size(); }
    std::uint64_t endOffset() const { return Templates::saturatingSum(valueOffset(), length); }
};

} // namespace Quorvel::KLV
