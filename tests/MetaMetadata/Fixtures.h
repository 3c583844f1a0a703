/*
 * Short names for identifiers in the tests: the argument becomes the last byte, as in tag(1) for
 * 3c.01.
 */
#pragma once

#include <Quorvel/KLV/Key.h>
#include <Quorvel/Types/LocalTag.h>
#include <Quorvel/Types/UniversalLabel.h>

#include <cstdint>

namespace Quorvel::MetaMetadata {

/// Labels, keys and tags that differ in their last byte.
inline Types::UniversalLabel label(std::uint8_t last)
{
    std::uint8_t const bytes[16] = {0x06, 0x0E, 0x2B, 0x34, 1, 1, 1, 1, 0, 0, 0, 0, 0, 0, 0, last};
    return Types::UniversalLabel(bytes);
}

// The fifth and sixth bytes are 02 53 where label has 01 01, so key(1) and label(1) differ.
inline KLV::Key key(std::uint8_t last)
{
    std::uint8_t const bytes[16] = {0x06, 0x0E, 0x2B, 0x34, 2, 0x53, 1, 1, 0, 0, 0, 0, 0, 0, 0, last};
    return KLV::Key(bytes);
}

inline Types::LocalTag tag(std::uint8_t last)
{
    std::uint8_t const bytes[2] = {0x3C, last};
    return Types::LocalTag(bytes);
}

} // namespace Quorvel::MetaMetadata
