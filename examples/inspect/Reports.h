#pragma once

#include <Quorvel/MXFIO/Reader2.h>
#include <Quorvel/Metadata/PartitionMetadata.h>

/// Prints who wrote the file, and its packages with their tracks.
void printSummary(Quorvel::Metadata::PartitionMetadata const& metadata);
/// Prints all header metadata as a tree, in which each set stands below the one that owns it.
void printMetadata(Quorvel::Metadata::PartitionMetadata const& metadata);
/// Prints the partitions and their index table segments, and `withEntries` each entry of these.
void printPartitions(Quorvel::MXFIO::Reader2& reader, bool withEntries);
