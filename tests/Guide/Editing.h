#pragma once

// The functions with which docs/editing.md changes header metadata in place. That of other pages may stand on them.

#include "Guide.h"

#include <functional>

using Change = std::function<void(SharedPtr<Metadata::PartitionMetadata> const&)>;

bool edit(wchar_t const* path, Dictionary const& dictionary, Change const& change);
void copyWithRoom(wchar_t const* input, wchar_t const* output, Dictionary const& dictionary, std::uint64_t room);
