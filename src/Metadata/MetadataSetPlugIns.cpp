#include <Quorvel/Metadata/MetadataSet.h>

#include <Quorvel/Metadata/Accessors.h>
#include <Quorvel/Metadata/Structural/ApplicationPlugInObject.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataULs.h>

namespace Quorvel::Metadata {

using namespace Structural;
using StructuralMetadataULs::applicationPlugInBatch;

std::uint32_t MetadataSet::applicationPlugInObjectCount() const
{
    return countItems<CollectionReferenceElement>(*this, applicationPlugInBatch());
}

ApplicationPlugInObject* MetadataSet::applicationPlugInObject(unsigned int index) const
{
    return getReferenceItem<ApplicationPlugInObject>(*this, applicationPlugInBatch(), index);
}

void MetadataSet::appendApplicationPlugInObject(ApplicationPlugInObject* object)
{
    appendReference(*this, applicationPlugInBatch(), object);
}

void MetadataSet::removeApplicationPlugInObject(unsigned int index)
{
    removeItem<CollectionReferenceElement>(*this, applicationPlugInBatch(), index);
}

} // namespace Quorvel::Metadata
