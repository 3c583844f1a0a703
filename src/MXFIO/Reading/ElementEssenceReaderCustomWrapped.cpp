#include "ElementEssenceReaderCustomWrapped.h"

#include <Quorvel/DataIO/Memory/BytesDataSource.h>
#include <Quorvel/KLV/ReadRest.h>
#include <Quorvel/MXFIO/Seeker.h>
#include <Quorvel/Templates/Fractions.h>

#include <algorithm>
#include <tuple>
#include <utility>

namespace Quorvel::MXFIO {

ElementEssenceReaderCustomWrapped::ElementEssenceReaderCustomWrapped(ElementSetup const& setup)
    : ElementEssenceReader(setup, WithoutRewinding()),
      masterEditUnits_(setup.seeker, setup.trackEditRate, Templates::roundedUp),
      cutsValues_(setup.seeker.elementsCount() == 1 && indexCountsValueBytes())
{
    if (cutsValues_)
        countInTrackEditUnits();
    rewind();
}

// An index that counts whole packets puts the second edit unit right behind the first packet, or the fill after it.
bool ElementEssenceReaderCustomWrapped::indexCountsValueBytes() const
{
    std::uint64_t secondUnit = 0;
    if (!setup().seeker.containsIndexInformation() || !setup().seeker.byteOffsetForEditUnit(1, secondUnit))
        return false;
    ContainerWalker& walker = setup().walker;
    std::uint64_t const maxSkip = walker.reader().maximumToSkip();
    std::optional<KLV::PacketHeader> const first =
        walker.rewind() ? walker.nextOf(elementKey(), maxSkip) : std::nullopt;
    if (!first || secondUnit <= first->klvLength())
        return first && secondUnit < first->klvLength();
    std::optional<KLV::PacketHeader> const fill = walker.next(maxSkip);
    return !fill || !KLV::isFillItem(fill->key) || secondUnit - first->klvLength() != fill->klvLength();
}

bool ElementEssenceReaderCustomWrapped::masterEditRate(Templates::Rational<int> const& rate)
{
    masterEditUnits_.editRate(rate);
    if (cutsValues_)
        repeatUnusedSeek();
    return true;
}

void ElementEssenceReaderCustomWrapped::rewind()
{
    if (cutsValues_)
        BaseElementEssenceReader::rewind();
    else
        ElementEssenceReader::rewind();
}

// The seek goes to a packet before which the number of value bytes is known. The next read passes over the rest.
std::optional<long long> ElementEssenceReaderCustomWrapped::seekStoredUnit(long long storedUnit)
{
    if (!cutsValues_)
        return ElementEssenceReader::seekStoredUnit(storedUnit);
    long long const start = masterEditUnits_.startOf(storedUnit);
    std::optional<std::uint64_t> const offset = masterEditUnits_.byteOffsetOf(start);
    if (!offset || !setup().walker.rewind())
        return std::nullopt;

    usedBytes_ = *offset;
    if (*offset > 0) {
        Partition* const partition = partitionWithValueOffset(*offset, start);
        if (!partition)
            return std::nullopt;
        if (!setup().seeker.partitionBodyOffsetIncludesKL()) {
            setup().walker.goToBodyOf(*partition);
            usedBytes_ -= partition->partitionPack().bodyOffset();
        }
    }
    packet_.reset();
    startAtWalker(0);
    return start;
}

Partition* ElementEssenceReaderCustomWrapped::partitionWithValueOffset(std::uint64_t offset, long long editUnit) const
{
    // The search allows for a key and length, which takes the last bytes of one body for the first of the next.
    Partition* partition = setup().seeker.partitionContainingRelativeOffset(offset, editUnit, true);
    while (partition && partition->partitionPack().bodyOffset() > offset)
        partition = setup().walker.reader().previousPartition(partition, partition->partitionPack().bodySID());
    return partition;
}

void ElementEssenceReaderCustomWrapped::nextEditUnit(std::uint64_t maxSkip, EditUnit& unit)
{
    if (!cutsValues_)
        return ElementEssenceReader::nextEditUnit(maxSkip, unit);
    if (!beginEditUnit(unit))
        return;
    auto const start = std::tuple(place(), packet_, usedBytes_);
    try {
        cutEditUnit(maxSkip, unit);
    } catch (...) { // The bytes that were taken so far come again.
        place(std::get<0>(start));
        std::tie(std::ignore, packet_, usedBytes_) = start;
        throw;
    }
}

void ElementEssenceReaderCustomWrapped::cutEditUnit(std::uint64_t maxSkip, EditUnit& unit)
{
    if (!findUnreadBytes(maxSkip))
        return;
    // From the last edit unit of the index on, the rest of each packet counts as a unit.
    long long const next = masterEditUnits_.endOf(storedUnit());
    std::optional<MasterEditUnits::ByteRange> const bytes = masterEditUnits_.bytesFrom(storedUnit());
    std::uint64_t const size = bytes && bytes->end ? *bytes->end - bytes->begin : unreadBytes();
    std::unique_ptr<KLV::Packet> packet = takeBytes(size, maxSkip);

    Fraction length = next - storedUnit();
    if (packet->length() < size && setup().seeker.editUnitByteCount() != 0)
        length = length * Fraction(static_cast<long long>(packet->length()), static_cast<long long>(size));
    finishEditUnit(unit, length, next);
    unit.packet = std::move(packet);
}

// Goes on to the packet that holds the next byte, and returns false when there is none.
bool ElementEssenceReaderCustomWrapped::findUnreadBytes(std::uint64_t maxSkip)
{
    while (!packet_ || usedBytes_ >= packet_->length) {
        std::optional<KLV::PacketHeader> const next = searchNextKLV(maxSkip);
        if (!next)
            return false;
        place(setup().walker.place());
        usedBytes_ -= packet_ ? packet_->length : 0;
        packet_ = next;
    }
    return setup().walker.hasData(*packet_, usedBytes_);
}

std::unique_ptr<KLV::Packet> ElementEssenceReaderCustomWrapped::takeBytes(std::uint64_t size, std::uint64_t maxSkip)
{
    if (size > unreadBytes())
        return assemble(size, maxSkip);
    return setup().walker.open(*packet_, std::exchange(usedBytes_, usedBytes_ + size), size);
}

std::unique_ptr<KLV::Packet> ElementEssenceReaderCustomWrapped::assemble(std::uint64_t size, std::uint64_t maxSkip)
{
    std::vector<std::uint8_t> bytes;
    std::uint64_t claimed = 0; // This exceeds the bytes when the file is cut short, so that reading them throws.
    do {
        std::uint64_t const count = std::min(size - claimed, unreadBytes());
        KLV::readMore(setup().walker.open(*packet_, usedBytes_, count)->value(), count, bytes);
        usedBytes_ += count;
        claimed += count;
    } while (claimed < size && findUnreadBytes(maxSkip));

    using Bytes = DataIO::Memory::BytesDataSource<std::vector<std::uint8_t>>;
    Templates::SharedPtr<DataIO::DataSource> source(new Bytes(std::move(bytes)));
    return std::make_unique<KLV::Packet>(packet_->key, packet_->berLength, claimed, source, packet_->keyOffset);
}

} // namespace Quorvel::MXFIO
