#pragma once

// Reads the header metadata of a partition, and writes them into the same room.

#include "Common.h"

#include <cstdint>
#include <vector>

namespace Jobs {

/// What has been read of the header metadata of a partition.
struct PartitionContents {
    HeaderMetadata metadata;
    std::vector<std::uint8_t> untouched; // packets that are damaged or unknown, which stay as they are
    std::uint64_t foreignBytes = 0;      // that are no SMPTE packet
};

/// Throws when the bytes are more than header metadata, or have no primer pack.
PartitionContents readContents(std::vector<std::uint8_t> const& bytes, Dictionary const& dictionary);

/// Fills the room up behind the sets. Throws std::length_error when it is too little.
std::vector<std::uint8_t> serialize(PartitionContents const& contents, std::uint64_t room);

} // namespace Jobs
