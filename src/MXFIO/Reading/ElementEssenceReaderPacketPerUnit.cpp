#include "ElementEssenceReaderPacketPerUnit.h"

#include "Lookup.h"

namespace Quorvel::MXFIO {

ElementEssenceReaderPacketPerUnit::ElementEssenceReaderPacketPerUnit(ElementSetup const& setup)
    : ElementEssenceReader(setup, WithoutRewinding())
{
    countInTrackEditUnits();
    rewind();
    calculateMaximumEditUnitSize();
}

// Nothing tells with which edit unit a content package begins, so the packets are counted from the start.
std::optional<long long> ElementEssenceReaderPacketPerUnit::seekStoredUnit(long long editUnit)
{
    ContainerWalker& walker = setup().walker;
    Lookup const lookup(walker.reader());
    if (!walker.rewind())
        return std::nullopt;
    startAtWalker(0);
    for (long long passed = 0; passed < editUnit; ++passed) {
        if (!searchNextKLV(walker.reader().maximumToSkip()))
            return std::nullopt;
        place(walker.place());
    }
    return editUnit;
}

} // namespace Quorvel::MXFIO
