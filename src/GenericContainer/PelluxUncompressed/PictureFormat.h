#pragma once

#include <Quorvel/GenericContainer/DescriptorValues.h>
#include <Quorvel/GenericContainer/PelluxPacked/PlaneType.h>
#include <Quorvel/Types/RGBALayout.h>

#include <variant>
#include <vector>

namespace Quorvel::GenericContainer::VC3 {
struct VC3Header;
}

namespace Quorvel::GenericContainer::PelluxUncompressed {

/// The picture that the planes of a frame make together.
struct PictureFormat {
    /// This plane has the size and the frame layout of the picture.
    PelluxPacked::PlaneInfo plane;
    Types::UniversalLabel coding;
    /// The alternative decides on the class of the descriptor.
    std::variant<CDCIValues, Types::RGBALayout> samples;
};

/// Takes one or more planes for luma and colour difference if they are a whole set of those, and else for the
/// components of an RGBA layout. Throws InvalidFormat when they are neither, or do not fit together.
PictureFormat pictureFormatOf(std::vector<PelluxPacked::PlaneInfo> const& planes);

/// Throws InvalidFormat unless the planes are one alpha plane that fits the VC-3 frame.
PictureFormat pictureFormatOf(std::vector<PelluxPacked::PlaneInfo> const& planes, VC3::VC3Header const& header);

} // namespace Quorvel::GenericContainer::PelluxUncompressed
