#pragma once

#include <Quorvel/GenericContainer/VC3/CompressionIDs.h>

#include <cstdint>

namespace Quorvel::GenericContainer::VC3 {

/// What a compression ID fixes (SMPTE ST 2019-1, tables C.1 and C.2).
struct Compression {
    enum Scan { PROGRESSIVE, FIELD_CODED, INTERLACED_FRAME_CODED };

    /// The numbers of bits that a sample may have.
    struct Depths {
        std::uint8_t least;
        std::uint8_t most;
        wchar_t const* text;
    };

    /// The sub-sampling is 4:4:4, or else 4:2:2 and perhaps 4:2:0. Only 4:4:4 may be RGB.
    struct Samplings {
        bool is444;
        bool allows420;
        wchar_t const* text;
    };

    std::uint32_t id;
    /// This is the size of the whole frame. Both are 0 when the header states the size.
    std::uint16_t width;
    std::uint16_t height;
    Scan scan;
    Depths depths;
    Samplings samplings;
    std::uint8_t headerVersion;
    /// This is the number of bytes in a coding unit without alpha. For a resolution-independent ID it is the reference
    /// size, which holds for 1920 by 1080 samples.
    std::uint32_t unitSize;
    /// These are bytes 7 and 13 of the picture essence coding label.
    std::uint8_t labelVersion;
    std::uint8_t labelCode;

    bool isResolutionIndependent() const { return width == 0; }
    bool isInterlaced() const { return scan != PROGRESSIVE; }
};

/// Returns null for an ID that is not supported.
Compression const* findCompression(std::uint32_t compressionID);
/// Throws InvalidFormat for an ID that is not supported.
Compression const& compressionOf(std::uint32_t compressionID);

} // namespace Quorvel::GenericContainer::VC3
