/*
 * Builds one index entry per content package from what its elements report. prepareNewEntry must
 * come first, then the offsets and elements are added, and appendIndexEntry passes the result to
 * the generator. The entry is new each time, while pictures_ lives on across packages, because
 * key-frame and temporal offsets depend on earlier pictures.
 */
#include "IndexEntryBuilder.h"

#include <Quorvel/GenericContainer/GenericContainerIndexTableGenerator.h>
#include <Quorvel/GenericContainer/Packets.h>
#include <Quorvel/Templates/Fractions.h>

namespace Quorvel::GenericContainer {

using Exceptions::InvalidValue;

void IndexEntryBuilder::prepareNewEntry(unsigned long long streamOffset)
{
    entry_ = IndexTables::IndexEntry(streamOffset);
    sliceCount_ = generator_.sliceCount();
    posTableCount_ = generator_.posTableCount();
}

void IndexEntryBuilder::addSliceOffset(std::uint64_t offset)
{
    if (entry_.sliceOffsetCount() < sliceCount_)
        entry_.addSliceOffset(entry_.sliceOffsetCount(), byteCount32(offset));
}

void IndexEntryBuilder::addPosTableValue(Templates::Rational<long long> const& value)
{
    if (entry_.posTableCount() < posTableCount_)
        entry_.addPosTable(entry_.posTableCount(), narrowed<InvalidValue>(value));
}

void IndexEntryBuilder::addIndependentElement(IndexParameters const& parameters)
{
    // Without the prediction bits, such an element cannot clash with the one that has temporal
    // dependencies.
    mergeFlags(parameters.flags & ~IndexFlags::PREDICTION);
}

void IndexEntryBuilder::addDependentElement(
    IndexParameters const& picture, bool isGap, std::optional<int> distanceToNextB)
{
    if (isGap) {
        pictures_.addGap(entry_);
        return;
    }
    // The flags must be merged first, because addPicture may change the flags of the entry, and
    // the check would then compare against those.
    mergeFlags(picture.flags);
    pictures_.addPicture(entry_, picture, distanceToNextB);
}

void IndexEntryBuilder::mergeFlags(unsigned char flags)
{
    unsigned char const current = entry_.flags();
    auto const agreeIn = [&](unsigned char bits) {
        // Zero bits on either side count as no statement. In bits 5 and 4, 0x00 agrees with 0x30,
        // but 0x20 and 0x30 contradict each other.
        return (current & bits) == 0 || (flags & bits) == 0 || (current & bits) == (flags & bits);
    };
    QUORVEL_ENFORCE(InvalidState, agreeIn(IndexFlags::PREDICTION),
        "currentIndexEntryFlagsPredictionFlags == indexEntryFlagsPredictionFlags",
        "All tracks with temporal dependencies shall have the same values in bits 5 and 4.");
    QUORVEL_ENFORCE(InvalidState, agreeIn(IndexFlags::MAPPING),
        "currentIndexEntryFlagsMappingFlags == indexEntryFlagsMappingFlags",
        "All tracks with non-zero data shall be are equal in bits 3 to 0.");
    entry_.flags(current | flags);
    // Random access is the exception to the union above: a single element without it clears it for
    // the whole package.
    entry_.randomAccess((current & flags & IndexFlags::RANDOM_ACCESS) != 0);
}

void IndexEntryBuilder::appendIndexEntry(unsigned long long vbeByteCount)
{
    generator_.writeIndexEntry(entry_, vbeByteCount);
}

} // namespace Quorvel::GenericContainer
