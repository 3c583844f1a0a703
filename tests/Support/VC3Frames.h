#pragma once

#include <cstdint>
#include <string>

namespace Quorvel::Tests {

/// The fields of a made-up VC-3 coding unit. The defaults are a valid one of the least size that there is.
struct VC3Fields {
    std::uint32_t id = 1274;
    int version = 3;
    int width = 16;
    int lines = 16;
    /// This is the size of the whole unit, whose body is filled up with the letter m.
    std::size_t size = 8192;
    std::uint32_t headerSize = 640;
    int ffc = 1;
    bool vbr = false;
    bool macf = false;
    bool alpha = false;
    bool losslessAlpha = false;
    bool premultiplied = false;
    int pixelWidth = 0;
    int pixelHeight = 0;
    int nalError = 0;
    int sbd = 1; // 8 bits
    bool interlaced = false;
    bool frameEncoding = true;
    int ssc = 0; // 4:2:2
    int clv = 0; // BT.709
    bool rgb = false;
    /// These are the eight bytes of the time code, or none.
    std::string timecode{};
    int msips = 8;
    int scanIndices = 1;
    std::uint32_t firstScanIndex = 0;
};

std::string vc3Unit(VC3Fields const& fields = {});

/// Returns a field of 1920 by 1080 at 8 bits: the first with the FFC 2, the second with 3.
std::string vc3Field(int ffc);

} // namespace Quorvel::Tests
