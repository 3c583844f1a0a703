#pragma once

#include <cstdint>
#include <string>
#include <vector>

/// Makes the frames of docs/packed-pictures.md, which no program at hand writes.
namespace Quorvel::Tests {

std::string box(std::string const& type, std::string const& body);

struct Plane {
    std::string code;
    std::uint32_t width = 64;
    std::uint32_t height = 32;
    char layout = 0;
    std::string data = "samples";
};

/// Returns the 'sinf' and the 'sdat' box of a plane.
std::string planeBoxes(Plane const& plane);
/// Returns a 'pack' box with the planes, each in an 'icmp' box if there are several, and with further boxes behind
/// them.
std::string packedFrame(std::vector<Plane> const& planes, std::string const& furtherBoxes = "");
/// Returns the data of a stitched plane with these AVC tiles.
std::string stitchedData(int columns, int rows, std::vector<std::string> const& tiles);

} // namespace Quorvel::Tests
