#pragma once

#include <Quorvel/Utils/ClassAllocation.h>

#include <cstdint>

namespace Quorvel::Types {
class UniversalLabel;
}

namespace Quorvel::MXFIO {

class CustomElementReaderFactory;

/// A host implements this to tune the reading of essence. Each getter either writes through its pointer and returns
/// ANSWERED, or leaves the value alone and returns NO_ANSWER. Having no profile is like having one that answers
/// nothing.
class ContentStorageProfile {
public:
    QUORVEL_CLASS_ALLOCATION;

    using Answer = std::uint32_t;
    static constexpr Answer NO_ANSWER = 0;
    /// This counts as an answer for `editUnitsPerPartition` only.
    static constexpr Answer ESTIMATED = 1;
    static constexpr Answer ANSWERED = 2;

    virtual ~ContentStorageProfile() = default;

    /// Every body partition holds this many edit units, which must not be 0. That lets a seek guess its partition.
    virtual Answer editUnitsPerPartition(std::uint64_t* count) const = 0;
    /// The library does not ask for this.
    virtual Answer editUnitsPerIndexTableSegment(std::uint64_t* count) const = 0;
    /// The last partition is looked for in at most this many bytes at the end of the file.
    virtual Answer lastPartitionSearchWindow(std::uint64_t* bytes) const = 0;
    /// A file that grows is searched for new partitions no more often than this. The default is 5000.
    virtual Answer lastPartitionSearchInterval(std::uint32_t* milliseconds) const = 0;
    /// The factory, which stays the host's, is asked first for every element reader. The default is null.
    virtual CustomElementReaderFactory* customElementReaderFactory() const;
    /// True makes tracks with a data definition that the library does not know count as essence.
    virtual Answer isEssenceDataDefinition(Types::UniversalLabel const& label, bool* isEssence) const;
    /// True reads a source that grows beyond the durations in its header metadata. The default is false.
    virtual Answer ignoreOriginalDuration(bool* value) const;
    /// True makes a seek go back to an edit unit that has the random access flag. The default is false.
    virtual Answer forceRandomAccessFlagCheck(bool* value) const;
    /// True leaves the analysis of custom-wrapped essence to the first seek that needs it.
    virtual Answer skipSeekingCapabilityComputation(bool* value) const = 0;
    /// True parses each index table segment only when it is needed. That is the default.
    virtual Answer delayParseIndexTableSegments(bool* value) const;
};

} // namespace Quorvel::MXFIO
