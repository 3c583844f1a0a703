#include "ElementEssenceReader.h"

#include "Lookup.h"
#include "TrackNumbers.h"

#include <Quorvel/Exceptions/MachineFailure.h>
#include <Quorvel/MXFIO/ContentStorageReader.h>

#include <algorithm>

namespace Quorvel::MXFIO {

ElementEssenceReader::ElementEssenceReader(ElementSetup const& setup) : BaseElementEssenceReader(setup)
{
    ElementEssenceReader::rewind();
    calculateMaximumEditUnitSize();
}

void ElementEssenceReader::rewind()
{
    BaseElementEssenceReader::rewind();
    bool const hasIndex = setup().container.hasIndexingInformation();
    if ((isPositioned() && hasIndex) || !setup().walker.rewind())
        return;
    // Where the index does not reach the start of the range, only counting the content packages finds it exactly.
    // The pictures before an origin are then taken for its precharge.
    long long first = storedUnit();
    if (isPicture())
        first = std::min(first, storedUnitOf(startPosition()));
    startAtWalker(first);
    startWith(first);
}

std::optional<long long> ElementEssenceReader::seekStoredUnit(long long contentPackage)
{
    // The start needs no index, so that a wrong one costs no essence.
    bool const isFound = contentPackage > 0 && setup().container.goToElement(contentPackage, trackNumber());
    if (!isFound && !setup().container.goTo(contentPackage))
        return std::nullopt;
    startAtWalker(contentPackage);
    return contentPackage;
}

void ElementEssenceReader::startAtWalker(long long contentPackage)
{
    place_ = setup().walker.place();
    firstContentPackage_ = place_.contentPackage < contentPackage ? contentPackage : 0;
}

// Where the index has led astray, the content packages are counted from an earlier one that it has right.
void ElementEssenceReader::settlePlace()
{
    long long const sought = storedUnit();
    for (long long distance = 0; place_.isFromIndex && !setup().walker.hasExpectedElementAt(place_);
         distance = 2 * distance + 1) {
        long long const earlier = std::max(sought - distance, 0LL);
        if (setup().container.goTo(earlier))
            startAtWalker(sought);
        else if (earlier == 0)
            QUORVEL_THROW(InvalidFormat, "The index table leads into the middle of a packet.");
    }
    place_.isFromIndex = false;
}

std::optional<KLV::PacketHeader> ElementEssenceReader::searchNextKLV(std::uint64_t maxSkip)
{
    settlePlace();
    ContainerWalker& walker = setup().walker;
    walker.resume(place_, elementPosition());
    std::optional<KLV::PacketHeader> header;
    do
        header = walker.nextOf(elementKey(), maxSkip);
    while (header && walker.lastContentPackage() < firstContentPackage_);
    return header;
}

// Where content packages hold several packets of the element, the count of packets reaches the end of the range early.
// The index then has a packet for the last content package that has not been read yet.
bool ElementEssenceReader::indexHasMore() const
{
    ContentStorageReader& container = setup().container;
    long long const last = storedUnit() - 1;
    if (!isPositioned() || last < 0 || !countsContentPackages() || !container.hasIndexingInformation())
        return false;
    ContainerWalker& walker = setup().walker;
    Lookup const lookup(walker.reader());
    std::optional<KLV::PacketHeader> header;
    try {
        if (container.fineSeek(last, trackNumber()) || container.seek(last)) {
            do
                header = walker.next(0);
            while (header && !isSameElement(header->key, elementKey()));
        }
    } catch (Exceptions::BaseException const& failure) {
        if (Exceptions::isMachineFailure(failure))
            throw;
    }
    walker.resume(place_, elementPosition());
    return header && header->keyOffset >= place_.position;
}

void ElementEssenceReader::nextEditUnit(std::uint64_t maxSkip, EditUnit& unit)
{
    std::optional<KLV::PacketHeader> const header = beginEditUnit(unit) ? searchNextKLV(maxSkip) : std::nullopt;
    if (!header) {
        if (endOfStream() && hasDelivered() && indexHasMore())
            QUORVEL_THROW(NotImplemented, "The track has several packets in some content packages.");
        return;
    }
    long long const next = storedUnit() + 1;
    Fraction const length = startOfStoredUnit(next) - storedUnitStart(); // It is negative where a PosTable is damaged.
    std::unique_ptr<KLV::Packet> packet = setup().walker.open(*header);
    finishEditUnit(unit, std::max<Fraction>(length, 0), next);
    unit.packet = std::move(packet);
    place(setup().walker.place());
}

} // namespace Quorvel::MXFIO
