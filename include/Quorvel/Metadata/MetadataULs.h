#pragma once

#include <Quorvel/Metadata/Structural/StructuralMetadataULs.h>

/// This namespace holds the labels of the properties that the sets themselves depend on.
namespace Quorvel::Metadata::MetadataULs {

using Structural::StructuralMetadataULs::instanceUID;
using Structural::StructuralMetadataULs::linkedPackageUID;
using Structural::StructuralMetadataULs::null;
using Structural::StructuralMetadataULs::packages;
using Structural::StructuralMetadataULs::packageUID;
using Structural::StructuralMetadataULs::thisGenerationUID;
using Structural::StructuralMetadataULs::trackID;

} // namespace Quorvel::Metadata::MetadataULs
