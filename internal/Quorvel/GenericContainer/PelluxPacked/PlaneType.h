#pragma once

#include <Quorvel/ByteCoders/FourCC.h>

#include <cstdint>
#include <iosfwd>
#include <optional>
#include <string>
#include <string_view>

namespace Quorvel::GenericContainer::PelluxPacked {

using ByteCoders::fourCC;

/// Returns the four characters for which the code of a box or a plane stands.
std::string charactersOf(std::uint32_t code);

/// The code of a plane. All that have no name here consist of the letters of a component and a suffix for the samples,
/// with blanks in front: ' y10', ' cbf'.
enum PlaneType : std::uint32_t {
    Undefined = 0,
    /// The plane is a grid of coded tiles.
    Stitched = fourCC("stch"),
};

/// Returns the code if it is known, the present code for an older form, and else Undefined.
PlaneType IntToPlaneType(std::uint32_t code);

/// The two halves of the code of an uncompressed plane.
struct PlaneFormat {
    enum Component { YCBCR_422, YCBCR_444, Y, CB, CR, RGB, R, G, B, ALPHA, VARIABLE_SIZE_ALPHA };

    struct Samples {
        std::string_view suffix;
        /// This is the depth as descriptors state it, in which 253 and 254 stand for half and single precision.
        std::uint8_t depth;
        /// The samples are laid out as s2.14, 10.6 or 12.4.
        bool isVariant;

        bool operator==(Samples const&) const = default;
    };

    bool isAlpha() const { return component == ALPHA || component == VARIABLE_SIZE_ALPHA; }

    Component component;
    Samples samples;
};

/// Returns nothing for a code that stands for no uncompressed plane.
std::optional<PlaneFormat> formatOf(PlaneType type);

/// What a 'sinf' box says about a plane.
struct PlaneInfo {
    PlaneType type;
    std::uint32_t width;
    std::uint32_t height;
    /// The layout is 0 for a progressive frame and 1 for two fields whose lines alternate.
    std::uint8_t frameLayout;

    bool operator==(PlaneInfo const&) const = default;
};

/// Writes the code and the size, such as " y10 1920x1080".
std::ostream& operator<<(std::ostream& stream, PlaneInfo const& plane);

} // namespace Quorvel::GenericContainer::PelluxPacked
