#pragma once

#include <Quorvel/GenericContainer/MetadataBuilder.h>
#include <Quorvel/GenericContainer/ProRes/ProResFrameData.h>
#include <Quorvel/Types/UniversalLabel.h>

namespace Quorvel::Metadata::Structural {
class GenericPictureEssenceDescriptor;
}

namespace Quorvel::GenericContainer::ProRes {

/// Describes a ProRes stream by its first frame: with an RGBA descriptor if that has alpha, else with a CDCI
/// descriptor.
class ProResMetadataCollector : public MetadataBuilder {
public:
    ProResMetadataCollector(
        Setup const& setup, Types::UniversalLabel const& essenceContainer, unsigned int componentDepth);

    void processEditUnit(ProResFrameData const& frame, Templates::Rational<int> const& editRate);

private:
    using PictureDescriptor = Metadata::Structural::GenericPictureEssenceDescriptor;

    PictureDescriptor& createCDCIDescriptor(Essence::ProRes::FrameHeader const& header);
    PictureDescriptor& createRGBADescriptor(Essence::ProRes::FrameHeader const& header);
    void createConstrainedContainerSubDescriptorAsNeeded(PictureDescriptor& descriptor);

    Types::UniversalLabel essenceContainer_;
    unsigned int componentDepth_;
};

} // namespace Quorvel::GenericContainer::ProRes
