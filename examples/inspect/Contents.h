#pragma once

#include <Quorvel/DataIO/RandomAccess.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Packs/PartitionPack.h>

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

/// What there is to tell about a file apart from its essence.
struct Contents {
    struct Partition {
        std::uint64_t offset;
        Quorvel::Packs::PartitionPack pack;
    };
    struct Fault {
        std::uint64_t offset;
        std::string text;
    };

    std::uint64_t size = 0;
    std::uint64_t runIn = 0;
    std::vector<Partition> partitions;
    /// Of all partitions the header metadata with the most sets, and of equal ones the last; null when there is none.
    std::unique_ptr<Quorvel::Metadata::PartitionMetadata> metadata;
    std::vector<Fault> faults;
};

Contents readContents(Quorvel::DataIO::RandomAccessDataSource& source);

/// Prints what is wrong with the file, if anything is.
void printFaults(Contents const& contents);
