#pragma once

#include <Quorvel/Types/Concrete.h>

namespace Quorvel::Types {

/// RGBALayout is the order and depth of the components of a pixel: up to eight entries, the unused ones at the end all
/// zero.
class RGBALayout final : public Detail::Concrete<RGBALayout, Detail::FixedBytes<16>> {
public:
    struct RGBAComponent {
        /// A code that ends in LSBS stands for the least significant bits of its component.
        enum Code : std::uint8_t {
            NULL_COMPONENT = 0,
            NO_COMPONENT = '0',
            ALPHA = 'A',
            ALPHA_LSBS = 'a',
            BLUE = 'B',
            BLUE_LSBS = 'b',
            FILL = 'F',
            GREEN = 'G',
            GREEN_LSBS = 'g',
            PALETTE = 'P',
            RED = 'R',
            RED_LSBS = 'r',
            COLOR_DIFFERENCE_U = 'U',
            COLOR_DIFFERENCE_U_LSBS = 'u',
            COLOR_DIFFERENCE_V = 'V',
            COLOR_DIFFERENCE_V_LSBS = 'v',
            COMPOSITE = 'W',
            COMPOSITE_LSBS = 'w',
            NON_CO_SITED_LUMA = 'X',
            NON_CO_SITED_LUMA_LSBS = 'x',
            LUMA = 'Y',
            LUMA_LSBS = 'y',
            DEPTH = 'Z',
            DEPTH_LSBS = 'z',
            // These are the components of CIE XYZ.
            COLOR_X = 216,
            COLOR_Y = 217,
            COLOR_Z = 218,
        };

        Code code;
        /// This is the depth of the component in bits.
        std::uint8_t componentSize;
    };

    RGBALayout() = default;
    explicit RGBALayout(KLV::Value& value) : Concrete(value) {}

    // An index of 8 or more throws InvalidValue.
    void set(unsigned int index, RGBAComponent component);
    RGBAComponent get(unsigned int index) const;
};

} // namespace Quorvel::Types
