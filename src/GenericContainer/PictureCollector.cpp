/*
 * Holds the steps shared by collectors that describe pictures: counting them, and creating a
 * descriptor of the class that fits the samples. The overload of createDescriptorFor is chosen by
 * the type of the samples, and it fills in nothing but these; size, layout and colour are left to
 * the caller.
 */
#include <Quorvel/GenericContainer/PictureCollector.h>

#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>

namespace Quorvel::GenericContainer {

using namespace Metadata::Structural;

PictureCollector::PictureCollector(
    Setup const& setup, Types::UniversalLabel const& essenceContainer, Templates::Rational<int> const& editRate)
    : MetadataBuilder(setup),
      essenceContainer_(essenceContainer)
{
    // Counting and both ways of creating a descriptor pass this rate on, so it has to be in place
    // before the first picture.
    editRate_ = editRate;
}

bool PictureCollector::countPicture(int frames) { return countUnit(DataDefinitionULs::picture(), editRate_, frames); }

CDCIEssenceDescriptor& PictureCollector::createDescriptorFor(CDCIValues const& samples)
{
    auto& descriptor = createDescriptor<CDCIEssenceDescriptor>(
        StructuralMetadataKeys::cdciEssenceDescriptor(), essenceContainer_, editRate_);
    describe(descriptor, samples);
    return descriptor;
}

RGBAEssenceDescriptor& PictureCollector::createDescriptorFor(Types::RGBALayout const& pixelLayout)
{
    auto& descriptor = createDescriptor<RGBAEssenceDescriptor>(
        StructuralMetadataKeys::rgbaEssenceDescriptor(), essenceContainer_, editRate_);
    descriptor.pixelLayout(&pixelLayout);
    return descriptor;
}

} // namespace Quorvel::GenericContainer
