#pragma once

// The functions with which docs/editing.md changes header metadata in place. That of other pages may stand on them.

#include "Guide.h"

#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/DataIO/Memory/MemoryDataSink.h>
#include <Quorvel/MXFIO/Reader.h>
#include <Quorvel/Metadata/Elements.h>
#include <Quorvel/Metadata/Listeners/GenerationUIDWriterListener.h>
#include <Quorvel/Metadata/Listeners/LastModifiedDateUpdaterListener.h>
#include <Quorvel/Metadata/Listeners/MetadataSetRelationshipManager.h>
#include <Quorvel/Metadata/Structural/CodingEquationsULs.h>
#include <Quorvel/Metadata/Structural/ColorPrimariesULs.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Metadata/Structural/TransferCharacteristicsULs.h>
#include <Quorvel/Types/Factories/TimeStamp.h>
#include <Quorvel/Types/Factories/UID.h>
#include <Quorvel/Utils/Padding.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <map>

using Change = std::function<void(SharedPtr<Metadata::PartitionMetadata> const&)>;

// A file may have several copies of its header metadata. This calls `change` for each, and writes all of them or none.
// Throws std::length_error when the file has too little room.
void edit(wchar_t const* path, Dictionary const& dictionary, Change const& change);

void setProperty(Metadata::MetadataSet& set, Types::UniversalLabel const& property, Types::SimpleDataType const& value);
void copyWithRoom(wchar_t const* input, wchar_t const* output, Dictionary const& dictionary, std::uint64_t room);
void remove(Metadata::PartitionMetadata& metadata, Metadata::MetadataSet* set);
