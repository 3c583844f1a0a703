/*
 * Steps through the packets of one container by their keys and lengths. A move sets the place,
 * `peek` finds the next header from there and enters the following partitions when one is used up,
 * and `pass` goes behind that packet and updates the counts of elements and content packages. A
 * header must therefore be passed before `peek` can give another one. The walk also records what
 * it has met since the last jump, with which `resume` decides whether going back can be saved.
 */
#include "ContainerWalker.h"

#include "FileLayout.h"
#include "Lookup.h"
#include "TrackNumbers.h"
#include "WindowPacket.h"

#include <Quorvel/DataIO/StreamingDataSource.h>
#include <Quorvel/MXFIO/EssenceUtils.h>
#include <Quorvel/MXFIO/Seeker.h>
#include <Quorvel/MXFIO/SystemItemKLVPacketListener.h>

#include <algorithm>
#include <limits>

namespace Quorvel::MXFIO {

namespace {

bool isSystemItem(KLV::Key const& key)
{
    return isElement(key) && itemTypeOf(key2TrackNumber(key)) == ItemType::CP_SYSTEM;
}

// The count stops at the largest value, since overflow of a signed number would be undefined.
void advance(long long& contentPackage)
{
    if (contentPackage < std::numeric_limits<long long>::max())
        ++contentPackage;
}

} // namespace

ContainerWalker::ContainerWalker(Reader& reader, Seeker& seeker, std::uint32_t bodySID)
    : reader_(reader),
      seeker_(seeker),
      bodySID_(bodySID),
      growing_(dynamic_cast<DataIO::StreamingDataSource*>(&reader.source()))
{
}

// A jump starts a new run. The packet ends of the old run must go, or `resume` would take them for
// packets met in this one.
void ContainerWalker::jumpTo(Place const& place)
{
    place_ = place;
    runStart_ = place.position;
    lastPacketEnds_.clear();
}

bool ContainerWalker::rewind()
{
    Partition* const first = firstPartitionOf(reader_, bodySID_);
    jumpTo({first, first ? first->settledBodyAbsoluteOffset() : 0});
    return first;
}

void ContainerWalker::goToBodyOf(Partition& partition) { jumpTo({&partition, partition.settledBodyAbsoluteOffset()}); }

bool ContainerWalker::goTo(
    std::uint64_t offset, long long contentPackage, std::uint32_t elementIndex, bool customWrapped)
{
    if (offset == 0)
        return rewind();
    // The place has no partition until the lookup succeeds. If it fails or throws, `peek` returns
    // nothing instead of packets from the old place.
    jumpTo({nullptr, 0, contentPackage, elementIndex});
    Partition* const partition = seeker_.partitionContainingRelativeOffset(offset, contentPackage, customWrapped);
    if (!partition)
        return false;

    // Where offsets leave out keys and lengths, the only packet that can be found is the first of the partition.
    bool const goesToBodyStart = customWrapped && !seeker_.partitionBodyOffsetIncludesKL();
    std::uint64_t const bodyOffset = partition->partitionPack().bodyOffset();
    if (!goesToBodyStart && offset < bodyOffset)
        return false;
    // With a body offset of 1000 and a body that starts at position 5000 of the source, offset
    // 1200 leads to 5200. Smaller offsets have been refused above, so the difference cannot wrap.
    std::uint64_t const position =
        Templates::saturatingSum(partition->settledBodyAbsoluteOffset(), goesToBodyStart ? 0 : offset - bodyOffset);
    jumpTo({partition, position, contentPackage, elementIndex});
    return true;
}

bool ContainerWalker::isAtPacket() const
{
    return !place_.isFromIndex || hasPacketAt(place_, [](KLV::Key const&) { return true; });
}

template <typename Condition>
bool ContainerWalker::hasPacketAt(Place const& place, Condition condition) const
{
    Lookup const lookup(reader_);
    try {
        if (!moveSource(reader_, place.position))
            return true;
        // With a skip of 0 the key must stand right here, so a later packet is not taken for this
        // one.
        std::optional<KLV::PacketHeader> const header = place.partition->nextBodyHeader(0);
        return header && condition(header->key);
    } catch (Exceptions::KeyNotFound const&) {
        return false;
    } catch (Exceptions::NotEnoughData const&) {
        return true; // The packet has yet to arrive.
    }
}

bool ContainerWalker::hasExpectedElementAt(Place const& place)
{
    if (place.position == lastSeen_.position && place.elementIndex == lastSeen_.elementIndex)
        return true;
    // Only a key that has been read and fits is remembered. A packet that has yet to arrive counts
    // as found for now, but is looked at again next time.
    return hasPacketAt(place, [&](KLV::Key const& key) {
        bool const isExpected = leadsTo(place.elementIndex, key);
        if (isExpected)
            lastSeen_ = place;
        return isExpected;
    });
}

// An index leads to an element by way of the system items right before it.
bool ContainerWalker::leadsTo(std::uint32_t element, KLV::Key const& key) const
{
    std::optional<std::uint32_t> const found = seeker_.findElement(key);
    if (!found || *found == element)
        return true;
    std::vector<std::uint32_t> const elements = seeker_.elements();
    // If elements 0 and 1 are system items and 2 is the picture, a look for 2 may find 0, 1 or 2.
    // A look for 3 that finds the picture fails.
    return *found < element &&
           std::all_of(elements.begin() + *found, elements.begin() + element,
               [](std::uint32_t trackNumber) { return itemTypeOf(trackNumber) == ItemType::CP_SYSTEM; });
}

void ContainerWalker::resume(Place const& place, std::uint32_t element)
{
    // Take a run from 100 that is now at 900, and a reader that left off at 400. If the last
    // packet of its element ended at 350, the walk just goes on. If it ended at 600, a packet
    // would be lost, so the walk goes back to 400.
    bool const hasPassed = place_.partition && runStart_ <= place.position && place.position <= place_.position;
    bool const hasMetElement = element < lastPacketEnds_.size() && lastPacketEnds_[element] > place.position;
    if (!hasPassed || hasMetElement)
        jumpTo(place);
}

std::optional<KLV::PacketHeader> ContainerWalker::peek(std::uint64_t maxSkip)
{
    if (!place_.partition)
        return std::nullopt;
    std::optional<KLV::PacketHeader> header;
    // A place from an index allows no skipping. The loop ends with a header, or when there is no
    // further partition to enter.
    while (!(header = nextInPartition(place_.isFromIndex ? 0 : maxSkip))) {
        if (!enterNextPartition())
            return std::nullopt;
    }
    // The replacement is made here so that `pass`, which goes by the end of the header, moves on
    // by the corrected length.
    if (correctedPacket_ && correctedPacket_->keyOffset == header->keyOffset)
        header = correctedPacket_;
    return header;
}

void ContainerWalker::pass(KLV::PacketHeader const& header)
{
    lastPacketEnds_.resize(seeker_.elementsCount()); // Only this can fail.
    place_.position = header.endOffset();
    // The next place follows from the length of this packet and no longer from the index, so
    // skipping is allowed again.
    place_.isFromIndex = false;
    if (std::optional<std::uint32_t> const element = seeker_.findElement(header.key))
        countElement(header, *element);
}

std::optional<KLV::PacketHeader> ContainerWalker::next(std::uint64_t maxSkip)
{
    std::optional<KLV::PacketHeader> const header = peek(maxSkip);
    if (header)
        pass(*header);
    return header;
}

std::optional<KLV::PacketHeader> ContainerWalker::nextInPartition(std::uint64_t maxSkip)
{
    try {
        return moveSource(reader_, place_.position) ? place_.partition->nextBodyHeader(maxSkip) : std::nullopt;
    } catch (Exceptions::NotEnoughData const&) {
        return std::nullopt; // The file is cut short inside a key or a length.
    }
}

// Where the data have ended instead of the body, the place stays, because more may come.
bool ContainerWalker::enterNextPartition()
{
    std::optional<std::uint64_t> const end = place_.partition->endAbsoluteOffset();
    // This relies on where the failed search has left the source, so nothing may move it in
    // between.
    if (!end || reader_.source().absoluteOffset() < *end)
        return false;
    Partition* const partition = reader_.nextPartition(place_.partition, bodySID_);
    if (!partition)
        return false;
    // The counts are carried over, so a content package may go on in the next partition. The mark
    // of an index is not.
    Place const start{partition, partition->settledBodyAbsoluteOffset(), place_.contentPackage, place_.elementIndex};
    if (start.position < place_.position)
        jumpTo(start); // A damaged length has led beyond this partition.
    place_ = start;
    return true;
}

// Keeps the expected element and the content package in step with the packets. With three elements
// in package 7, element 2 completes it, and element 0 of package 8 is expected. If element 0 comes
// while 2 is expected, element 2 was missing, and the count goes to 8 before the packet is
// counted.
void ContainerWalker::countElement(KLV::PacketHeader const& header, std::uint32_t element)
{
    lastPacketEnds_[element] = header.endOffset();

    // A system item has several packets, and a seek to the element behind it goes to its first.
    bool const mayComeAgain = seeker_.mayComeAgain(element);
    // A repeated packet has an index one below the expected element, which would otherwise look
    // like the start of a new package.
    bool const continuesItem = (isSystemItem(header.key) || mayComeAgain) && element + 1 == place_.elementIndex;
    if (element < place_.elementIndex && !continuesItem)
        advance(place_.contentPackage); // The last element of the package before was missing, or might have come again.
    lastContentPackage_ = place_.contentPackage;

    // The first packet of element 0 marks where a content package starts, so the seeker learns its
    // offset in the container. Package 0 is not reported.
    if (element == 0 && !continuesItem && lastContentPackage_ > 0) {
        std::uint64_t const offsetInBody = header.keyOffset - place_.partition->bodyAbsoluteOffset();
        seeker_.editUnitCompleted(lastContentPackage_, place_.partition->partitionPack().bodyOffset() + offsetInBody);
    }
    place_.elementIndex = element + 1;
    // An element that may come again leaves the expected index at the number of elements. The
    // package is then closed by the next packet with a lower index.
    if (place_.elementIndex == seeker_.elementsCount() && !mayComeAgain) {
        place_.elementIndex = 0;
        advance(place_.contentPackage);
    }
}

std::optional<KLV::PacketHeader> ContainerWalker::nextOf(KLV::Key const& elementKey, std::uint64_t maxSkip)
{
    while (std::optional<KLV::PacketHeader> const header = peek(maxSkip)) {
        bool const isFound = isSameElement(header->key, elementKey);
        // The packet is made before `pass`, so if that throws, the walk is still in front of it
        // and the next call meets it again.
        std::unique_ptr<KLV::Packet> systemItem = !isFound && isForListener(header->key) ? open(*header) : nullptr;
        pass(*header);
        if (isFound)
            return header;
        if (systemItem)
            listener_->handleSystemItemKLVPacket(systemItem);
        else
            reader_.klvReader().skipValue(*header);
    }
    return std::nullopt;
}

bool ContainerWalker::isForListener(KLV::Key const& key) const { return listener_ && isSystemItem(key); }

bool ContainerWalker::hasData(KLV::PacketHeader const& header, std::uint64_t offset) const
{
    // The claimed length is not enough, so the source is asked too. The saturating sum keeps a
    // huge offset from wrapping round to an early position that does have data.
    return offset < header.length && moveSource(reader_, Templates::saturatingSum(header.valueOffset(), offset)) &&
           !reader_.source().endOfStream();
}

std::unique_ptr<KLV::Packet> ContainerWalker::open(
    KLV::PacketHeader const& header, std::uint64_t offset, std::uint64_t length) const
{
    return std::make_unique<WindowPacket>(header, offset, length, reader_.source(), growing_);
}

} // namespace Quorvel::MXFIO
