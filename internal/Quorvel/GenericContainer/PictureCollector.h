#pragma once

#include <Quorvel/GenericContainer/DescriptorValues.h>
#include <Quorvel/GenericContainer/MetadataBuilder.h>
#include <Quorvel/Metadata/Structural/CDCIEssenceDescriptor.h>
#include <Quorvel/Metadata/Structural/RGBAEssenceDescriptor.h>

namespace Quorvel::GenericContainer {

/// The base of the collectors of pictures whose edit rate is known before the first unit is read.
class PictureCollector : public MetadataBuilder {
public:
    PictureCollector(
        Setup const& setup, Types::UniversalLabel const& essenceContainer, Templates::Rational<int> const& editRate);

protected:
    /// Counts a unit, which may begin no frame of its own. Only the first call returns true; it makes the track, and
    /// the caller then makes the descriptor.
    bool countPicture(int frames = 1);
    /// Both make and attach the descriptor of the track.
    Metadata::Structural::CDCIEssenceDescriptor& createDescriptorFor(CDCIValues const& samples);
    Metadata::Structural::RGBAEssenceDescriptor& createDescriptorFor(Types::RGBALayout const& pixelLayout);

private:
    Types::UniversalLabel essenceContainer_;
};

} // namespace Quorvel::GenericContainer
