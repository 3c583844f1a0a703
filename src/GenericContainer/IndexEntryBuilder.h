#pragma once

#include "GOPTracker.h"

#include <Quorvel/IndexTables/IndexEntry.h>

namespace Quorvel::GenericContainer {

class GenericContainerIndexTableGenerator;

/// Merges what the elements of a content package say into one index entry, and hands that to the generator.
class IndexEntryBuilder {
public:
    /// The generator must outlive the builder.
    explicit IndexEntryBuilder(GenericContainerIndexTableGenerator& generator) : generator_(generator) {}

    void prepareNewEntry(unsigned long long streamOffset);
    /// Adds the offset of the next slice within the package, unless the generator wants no more of them.
    void addSliceOffset(std::uint64_t offset);
    /// Adds the fraction of an edit unit by which the next element starts late, unless the generator wants no more.
    void addPosTableValue(Templates::Rational<long long> const& value);
    /// Takes in an element that depends on no other edit unit. Throws InvalidState when its flags contradict those of
    /// an earlier element.
    void addIndependentElement(IndexParameters const& parameters);
    /// Takes in the element that has temporal dependencies; see GOPTracker. With `isGap` none of its pictures begins
    /// here. Throws in the same way.
    void addDependentElement(IndexParameters const& picture, bool isGap, std::optional<int> distanceToNextB);
    void appendIndexEntry(unsigned long long vbeByteCount);

private:
    void mergeFlags(unsigned char flags);

    GenericContainerIndexTableGenerator& generator_;
    IndexTables::IndexEntry entry_{0};
    unsigned char sliceCount_ = 0;
    unsigned char posTableCount_ = 0;
    GOPTracker pictures_;
};

} // namespace Quorvel::GenericContainer
