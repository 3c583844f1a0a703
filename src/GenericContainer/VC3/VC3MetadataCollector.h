#pragma once

#include <Quorvel/GenericContainer/PictureCollector.h>
#include <Quorvel/GenericContainer/VC3/VC3ImageInformation.h>

namespace Quorvel::GenericContainer::VC3 {

/// Describes a VC-3 stream by its first coding unit: with an RGBA descriptor if that is RGB, else with a CDCI
/// descriptor. What a compression ID fixes is taken from the ID, whatever the header says.
class VC3MetadataCollector : public PictureCollector {
public:
    using PictureCollector::PictureCollector;

    void processEditUnit(VC3ImageInformation const& image);
    /// Returns the number of whole frames.
    long long currentSampleCount() const override;

private:
    using PictureDescriptor = Metadata::Structural::GenericPictureEssenceDescriptor;

    PictureDescriptor& createRGBADescriptor(VC3ImageInformation const& image, std::uint8_t depth);

    bool unitsAreFields_ = false;
};

} // namespace Quorvel::GenericContainer::VC3
