/*
 * Supplies what is particular to ANC packets: the container label, the element type and the
 * descriptor set. S436MMetadataCollector asks for the label and the set when it is built.
 */
#include <Quorvel/GenericContainer/S436M/ANCPacketsAnalyzer.h>

#include "../ContainerData.h"

#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/FileDescriptor.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>

namespace Quorvel::GenericContainer::S436M {

using namespace Metadata::Structural;

namespace {

constexpr KLV::ValueLabel<"09.0d.01.03.01.02.0e.00.00"> ANC_LABEL;

} // namespace

Types::UniversalLabel ANCPacketsAnalyzer::universalLabel() const { return ANC_LABEL(); }

unsigned char ANCPacketsAnalyzer::essenceElementType() const { return ANC_ELEMENT; }

FileDescriptor* ANCPacketsAnalyzer::createMetadataSet(Metadata::PartitionMetadata& metadata)
{
    // The cast gives null if the created set is no FileDescriptor, and the collector then throws.
    return dynamic_cast<FileDescriptor*>(metadata.createMetadataSet(StructuralMetadataKeys::ancPacketsDescriptor()));
}

} // namespace Quorvel::GenericContainer::S436M
