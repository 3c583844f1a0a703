#pragma once

// The functions with which docs/editing.md changes header metadata in place. That of other pages may stand on them.

#include "Guide.h"

#include <functional>

using Change = std::function<void(SharedPtr<Metadata::PartitionMetadata> const&)>;

// Lets a function of yours change each copy of the header metadata that the file has. Returns false, and leaves the
// file as it was, when there is too little room.
bool edit(wchar_t const* path, Dictionary const& dictionary, Change const& change);

void setProperty(Metadata::MetadataSet& set, Types::UniversalLabel const& property, Types::SimpleDataType const& value);
void copyWithRoom(wchar_t const* input, wchar_t const* output, Dictionary const& dictionary, std::uint64_t room);
void remove(Metadata::PartitionMetadata& metadata, Metadata::MetadataSet* set);
