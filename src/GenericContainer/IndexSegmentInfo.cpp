/*
 * Keeps the layout parameters of an index segment together with its entries, and looks up single
 * entries by position.
 */
#include <Quorvel/GenericContainer/IndexSegmentInfo.h>

#include <Quorvel/GenericContainer/Packets.h>

namespace Quorvel::GenericContainer {

// Fills in SHORT_KL_SIZE as the key and length size, for callers that have no size of their own.
IndexSegmentInfo::IndexSegmentInfo(
    Templates::Rational<int> indexRate, unsigned int paddedSize, ContentWrapKind wrapKind, bool extendedTable)
    : IndexSegmentInfo(indexRate, SHORT_KL_SIZE, paddedSize, wrapKind, extendedTable)
{
}

IndexSegmentInfo::IndexSegmentInfo(Templates::Rational<int> indexRate, unsigned int klLength, unsigned int paddedSize,
    ContentWrapKind wrapKind, bool extendedTable)
    : indexRate_(indexRate),
      klLength_(klLength),
      paddedSize_(paddedSize),
      wrapKind_(wrapKind),
      extendedTable_(extendedTable)
{
}

IndexSegmentInfo::IndexEntryData const* IndexSegmentInfo::indexEntryData(unsigned int index) const
{
    // An index past the end yields null, so callers must test the result.
    return index < elements_.size() ? &elements_[index] : nullptr;
}

} // namespace Quorvel::GenericContainer
