#pragma once

#include <cstdint>

namespace Quorvel::OPBuilders {

/// The version of the file format, which the Preface and the partition packs state. A host gives the same one to the
/// builder of the header metadata and to the creator of the file.
struct WrappingContext {
    constexpr WrappingContext() = default;
    constexpr WrappingContext(std::uint8_t major, std::uint8_t minor) : majorVersion(major), minorVersion(minor) {}

    std::uint8_t majorVersion = 1;
    std::uint8_t minorVersion = 2;
};

} // namespace Quorvel::OPBuilders
