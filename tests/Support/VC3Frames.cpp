/*
 * Writes the header of a VC-3 coding unit field by field and fills up the rest, so that tests can
 * set single fields, even to values that do not fit together.
 */
#include "VC3Frames.h"

#include "Bits.h"

namespace Quorvel::Tests {

std::string vc3Unit(VC3Fields const& f)
{
    Bits bits;
    // The offset counts from the start of the unit and must not lie before the bytes already
    // written, as the unsigned difference would wrap around.
    auto const padTo = [&](std::size_t offset) { bits.append(std::string(offset - bits.bytes().size(), 0)); };
    bits.u(32, f.headerSize).u(8, f.version);
    bits.u(3, 0).flag(f.vbr).u(2, 0).u(2, f.ffc); // coding control A
    bits.u(2, 0).flag(f.macf).u(5, 0);
    bits.u(5, 0).flag(f.premultiplied).flag(f.losslessAlpha).flag(f.alpha);
    padTo(24); // image geometry
    // The pixel sizes are split: their upper two bits go here and the lower eight follow below.
    bits.u(16, f.lines).u(16, f.width).u(4, 0).u(2, f.pixelWidth >> 8).u(2, f.pixelHeight >> 8);
    bits.u(16, f.lines + f.nalError).u(8, f.pixelWidth).u(8, f.pixelHeight);
    bits.u(3, f.sbd).u(10, 0).flag(f.interlaced).u(2, 0);
    padTo(40);
    bits.u(32, f.id);
    bits.flag(f.frameEncoding).u(2, f.ssc).u(2, 0).u(2, f.clv).flag(f.rgb); // coding control B
    padTo(48);
    bits.flag(!f.timecode.empty()).u(7, 0).append(f.timecode);
    padTo(362);
    bits.u(16, f.msips).u(16, f.scanIndices).u(16, 0).u(32, f.firstScanIndex);

    std::string unit = bits.bytes();
    // This also cuts the header off when the size is smaller.
    unit.resize(f.size, 'm');
    return unit;
}

std::string vc3Field(int ffc)
{
    return vc3Unit({.id = 1242,
        .version = 1,
        .width = 1920,
        .lines = 540,
        .size = 303'104,
        .ffc = ffc,
        .interlaced = true,
        .frameEncoding = false});
}

} // namespace Quorvel::Tests
