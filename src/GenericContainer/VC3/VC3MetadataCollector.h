#pragma once

#include <Quorvel/GenericContainer/MetadataBuilder.h>
#include <Quorvel/GenericContainer/VC3/VC3ImageInformation.h>
#include <Quorvel/Types/UniversalLabel.h>

namespace Quorvel::GenericContainer {
struct CDCIValues;
}

namespace Quorvel::Metadata::Structural {
class GenericPictureEssenceDescriptor;
}

namespace Quorvel::GenericContainer::VC3 {

/// Describes a VC-3 stream by its first coding unit: with an RGBA descriptor if that is RGB, else with a CDCI
/// descriptor. What a compression ID fixes is taken from the ID, whatever the header says.
class VC3MetadataCollector : public MetadataBuilder {
public:
    VC3MetadataCollector(
        Setup const& setup, Types::UniversalLabel const& essenceContainer, Templates::Rational<int> const& editRate);

    void processEditUnit(VC3ImageInformation const& image);
    /// Returns the number of whole frames.
    long long currentSampleCount() const override;

private:
    using PictureDescriptor = Metadata::Structural::GenericPictureEssenceDescriptor;

    PictureDescriptor& createCDCIDescriptor(CDCIValues const& samples);
    PictureDescriptor& createRGBADescriptor(VC3ImageInformation const& image, std::uint8_t depth);

    Types::UniversalLabel essenceContainer_;
    bool unitsAreFields_ = false;
};

} // namespace Quorvel::GenericContainer::VC3
