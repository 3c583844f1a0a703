/*
 * Takes the number of edit units per partition from the profile, for a provider that assumes the
 * same number in each partition.
 */
#include <Quorvel/MXFIO/FixedEditUnitCountPartitionProvider.h>

#include <Quorvel/Templates/Enforcement.h>

namespace Quorvel::MXFIO {

FixedEditUnitCountPartitionProvider::FixedEditUnitCountPartitionProvider(Reader2& reader,
    Packs::RandomIndexPack const& rip, std::uint32_t bodySID,
    Templates::SharedPtr<ContentStorageProfile> const& profile)
    : BaseRandomPartitionProvider(reader, rip, bodySID)
{
    if (profile)
        profile->editUnitsPerPartition(&editUnitsPerPartition_);
    // The check runs with or without a profile, so a zero that was there before is refused too.
    QUORVEL_ENFORCE(InvalidValue, editUnitsPerPartition_ != 0, "editUnitsPerPartition_ != 0",
        "ContentStorageProfile indicates '0' as the editUnitsPerPartition value.");
}

} // namespace Quorvel::MXFIO
