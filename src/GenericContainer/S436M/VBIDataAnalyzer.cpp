/*
 * Provides the container label, the element type and the descriptor set for VBI data. The reading
 * itself is done in S436MBaseAnalyzer, and S436MMetadataCollector puts the label into the set made
 * here.
 */
#include <Quorvel/GenericContainer/S436M/VBIDataAnalyzer.h>

#include "../ContainerData.h"

#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/FileDescriptor.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>

namespace Quorvel::GenericContainer::S436M {

using namespace Metadata::Structural;

namespace {

constexpr KLV::ValueLabel<"09.0d.01.03.01.02.0d.00.00"> VBI_LABEL;

} // namespace

Types::UniversalLabel VBIDataAnalyzer::universalLabel() const { return VBI_LABEL(); }

unsigned char VBIDataAnalyzer::essenceElementType() const { return VBI_ELEMENT; }

FileDescriptor* VBIDataAnalyzer::createMetadataSet(Metadata::PartitionMetadata& metadata)
{
    // A set of another type turns into null here, which the collector answers with an
    // InvalidMetadataSet exception.
    return dynamic_cast<FileDescriptor*>(metadata.createMetadataSet(StructuralMetadataKeys::vbiDataDescriptor()));
}

} // namespace Quorvel::GenericContainer::S436M
