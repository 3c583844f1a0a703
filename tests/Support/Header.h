#pragma once

#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Support/Bytes.h>
#include <Support/StandardDictionary.h>

#include <memory>
#include <string>

namespace Quorvel::Tests {

/// Returns header metadata without any set.
std::unique_ptr<Metadata::PartitionMetadata> emptyPartition(
    Templates::SharedPtr<MetaMetadata::Dictionary> const& dictionary = standardDictionary());

/// The header metadata of a file, from its primer pack on.
Bytes headerOf(std::wstring const& path);

/// Reads header metadata as readers of files do: damaged sets are passed over.
std::unique_ptr<Metadata::PartitionMetadata> readHeader(
    Bytes const& header, Templates::SharedPtr<MetaMetadata::Dictionary> const& dictionary);

/// Everything in the order of the keys, with its primer pack.
Bytes written(Metadata::PartitionMetadata& metadata);

} // namespace Quorvel::Tests
