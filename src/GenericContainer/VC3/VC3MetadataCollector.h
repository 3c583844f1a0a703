#pragma once

#include <Quorvel/GenericContainer/PictureCollector.h>
#include <Quorvel/GenericContainer/VC3/VC3ImageInformation.h>

namespace Quorvel::GenericContainer::VC3 {

/// Describes a VC-3 stream by its first coding unit: with an RGBA descriptor if that is RGB, else with a CDCI
/// descriptor. What a compression ID fixes is taken from the ID, whatever the header says.
class VC3MetadataCollector : public PictureCollector {
public:
    using PictureCollector::PictureCollector;

    /// Takes the next coding unit, which is a frame or a field.
    void processEditUnit(VC3ImageInformation const& image, bool beginsFrame);

private:
    using PictureDescriptor = Metadata::Structural::GenericPictureEssenceDescriptor;

    PictureDescriptor& createRGBADescriptor(VC3ImageInformation const& image, std::uint8_t depth);
};

} // namespace Quorvel::GenericContainer::VC3
