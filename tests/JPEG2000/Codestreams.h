#pragma once

#include <Quorvel/Essence/JPEG2000/JPEG2000Types.h>
#include <Support/Bits.h>

#include <string>
#include <vector>

/// Builds codestreams whose headers are real and whose tile data are not.
namespace Quorvel::Tests::JPEG2000 {

using namespace Essence::JPEG2000;

inline std::string marker(int code) { return {'\xFF', static_cast<char>(code)}; }

inline std::string segment(int code, std::string const& parameters)
{
    return marker(code) + Bits().u(16, 2 + parameters.size()).bytes() + parameters;
}

struct Image {
    int rSiz = 0;
    std::uint32_t width = 64;
    std::uint32_t height = 48;
    std::vector<ImageTileSize::Components> components = {{7, 1, 1}, {7, 2, 1}, {7, 2, 1}};
};

inline std::string siz(Image const& image = {})
{
    Bits bits;
    bits.u(16, image.rSiz);
    bits.u(32, image.width).u(32, image.height).u(32, 0).u(32, 0); // the image and its offset
    bits.u(32, image.width).u(32, image.height).u(32, 0).u(32, 0); // the tiles and their offset
    bits.u(16, image.components.size());
    for (auto const& component : image.components)
        bits.u(8, component.sSiz).u(8, component.xRSiz).u(8, component.yRSiz);
    return segment(SIZ, bits.bytes());
}

/// Scod allows SOP and EPH; SGcod and SPcod follow.
inline std::string const CODING_STYLE = segment(COD, "\6"
                                                     "\1\2\3\4"
                                                     "SPcod");
inline std::string const QUANTISATION = segment(QCD, "\x22"
                                                     "steps");

/// The SOT marker segment with Isot 0, this Psot, TPsot 0 and TNsot 1.
inline std::string sot(std::uint32_t psot) { return segment(SOT, Bits().u(16, 0).u(32, psot).u(8, 0).u(8, 1).bytes()); }

inline std::string tilePart(std::string const& data) { return sot(14 + data.size()) + marker(SOD) + data; }

/// `rest` stands between the QCD segment and the EOC marker.
inline std::string codestream(Image const& image = {}, std::string const& rest = tilePart("data"))
{
    return marker(SOC) + siz(image) + CODING_STYLE + QUANTISATION + rest + marker(EOC);
}

} // namespace Quorvel::Tests::JPEG2000
