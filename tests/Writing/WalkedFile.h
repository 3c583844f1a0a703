#pragma once

#include <Quorvel/Packs/PartitionPack.h>

#include <cstdint>
#include <string>
#include <vector>

namespace Quorvel::Tests {

/// An MXF file as a walk over its KLV packets finds it. The walk believes no offset or byte count: it fails the test
/// for each one in the partition packs and the random index pack that is not true.
struct WalkedFile {
    struct Segment {
        std::uint32_t bodySID;
        long long start;
        long long duration;
    };

    struct Partition {
        Packs::PartitionPack pack;
        /// These positions count from the first byte of the file.
        std::size_t start;
        std::size_t metadataStart = 0;
        std::size_t indexStart = 0;
        std::size_t essenceStart = 0;
        std::size_t end = 0;
        std::vector<Segment> segments = {};
        /// These are the values of the essence packets.
        std::vector<std::string> elements = {};
    };

    explicit WalkedFile(std::string const& bytes, std::size_t runIn = 0);

    /// Describes the partitions, as in "H meta 1*25 | B index1:0-25 1*5 | F meta index1:25-30". H, B, G and F stand for
    /// header, body, generic stream and footer. "1*25" are 25 essence packets of BodySID 1, and "index1:0-25" is a
    /// segment for its edit units before 25.
    std::string layout() const;
    /// Returns the values of all essence packets of a stream, one behind the other.
    std::string essenceOf(std::uint32_t bodySID) const;
    /// Returns how many edit units of a stream, from the first on, some index table segment covers.
    long long indexedEditUnitsOf(std::uint32_t bodySID) const;

    std::vector<Partition> partitions;
    bool hasRandomIndexPack = false;
};

} // namespace Quorvel::Tests
