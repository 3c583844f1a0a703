#pragma once

#include "PictureFormat.h"
#include <Quorvel/GenericContainer/MetadataBuilder.h>

namespace Quorvel::GenericContainer::PelluxUncompressed {

/// Describes a stream of uncompressed pictures by its first frame, and counts the others.
class PelluxUncompressedMetadataCollector : public MetadataBuilder {
public:
    PelluxUncompressedMetadataCollector(
        Setup const& setup, Types::UniversalLabel const& essenceContainer, Templates::Rational<int> const& editRate);

    /// `header` is that of the VC-3 frame beside the planes, or null. Throws as pictureFormatOf does.
    void processEditUnit(std::vector<PelluxPacked::PlaneInfo> const& planes, VC3::VC3Header const* header);

private:
    using PictureDescriptor = Metadata::Structural::GenericPictureEssenceDescriptor;

    PictureDescriptor& createDescriptorFor(CDCIValues const& samples);
    PictureDescriptor& createDescriptorFor(Types::RGBALayout const& layout);

    Types::UniversalLabel essenceContainer_;
};

} // namespace Quorvel::GenericContainer::PelluxUncompressed
