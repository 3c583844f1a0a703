#pragma once

#include <string>

namespace Quorvel::Metadata::Structural {
class CDCIEssenceDescriptor;
}

namespace Quorvel::GenericContainer::PelluxPacked::PelluxStitchedExtension {

/// Returns "<property> differs between descriptors; " for each property of the picture in which the descriptors of two
/// tiles differ. The text is empty when they agree.
std::wstring comparePictureDescriptors(
    Metadata::Structural::CDCIEssenceDescriptor const& one, Metadata::Structural::CDCIEssenceDescriptor const& other);

/// Describes the picture that is a grid of such tiles. Throws InvalidFormat when its size does not fit a descriptor.
void describeGrid(Metadata::Structural::CDCIEssenceDescriptor& stitched,
    Metadata::Structural::CDCIEssenceDescriptor const& tile, unsigned int columns, unsigned int rows);

} // namespace Quorvel::GenericContainer::PelluxPacked::PelluxStitchedExtension
