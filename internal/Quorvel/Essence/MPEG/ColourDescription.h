#pragma once

#include <Quorvel/Utils/BitField.h>

#include <cstdint>

namespace Quorvel::Essence::MPEG {

/// The three codes that follow a colour_description flag in MPEG-2 video and in MPEG-4 visual.
struct ColourDescription {
    Utils::BitField<std::uint8_t, 8> colour_primaries;
    Utils::BitField<std::uint8_t, 8> transfer_characteristics;
    Utils::BitField<std::uint8_t, 8> matrix_coefficients;

    void load(Utils::BitReader auto& reader)
    {
        colour_primaries.load(reader);
        transfer_characteristics.load(reader);
        matrix_coefficients.load(reader);
    }
};

} // namespace Quorvel::Essence::MPEG
