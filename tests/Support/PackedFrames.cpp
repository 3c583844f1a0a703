/*
 * Builds packed frames from nested boxes, each with its size, its type and its body. The size
 * counts its own eight bytes of header too, so the body "samples" makes a box of size 15.
 */
#include "PackedFrames.h"

#include "Riff.h"

namespace Quorvel::Tests {

std::string box(std::string const& type, std::string const& body) { return le32(8 + body.size()) + type + body; }

std::string planeBoxes(Plane const& plane)
{
    return box("sinf", le32(plane.width) + le32(plane.height) + plane.code + plane.layout) + box("sdat", plane.data);
}

std::string packedFrame(std::vector<Plane> const& planes, std::string const& furtherBoxes)
{
    std::string boxes;
    // A single plane stands directly in the 'pack' box, without an 'icmp' box around it.
    for (Plane const& plane : planes)
        boxes += planes.size() == 1 ? planeBoxes(plane) : box("icmp", planeBoxes(plane));
    return box("pack", boxes + furtherBoxes);
}

std::string stitchedData(int columns, int rows, std::vector<std::string> const& tiles)
{
    // None of the 16 bytes is zero, so the string takes the whole label from the literal.
    std::string const avcIntra = "\x06\x0e\x2b\x34\x04\x01\x01\x0a\x04\x01\x02\x02\x01\x32\x30\x01";
    std::string data = box("stch", std::string{0, char(columns), char(rows), 0, 0, 0, 0} + avcIntra);
    for (std::string const& tile : tiles)
        data += box("tile", tile);
    return data;
}

} // namespace Quorvel::Tests
