/*
 * Gives access to the packets of one container by joining two helpers: the seeker turns edit units
 * into byte offsets, and the walker holds the current place and reads from there. A seek asks the
 * first and moves the second, after which `nextKLV` delivers packets in stored order. Packets that
 * the caller has no use for go to `discardKLVPacket`, which is how system items still reach the
 * listener. The functions at the end convert between seconds and edit units.
 */
#include <Quorvel/MXFIO/ContentStorageReader.h>

#include "ContainerWalker.h"

#include <Quorvel/MXFIO/EssenceUtils.h>
#include <Quorvel/MXFIO/Seeker.h>
#include <Quorvel/MXFIO/SystemItemKLVPacketListener.h>
#include <Quorvel/Templates/Fractions.h>

namespace Quorvel::MXFIO {

using Templates::Rational;

ContentStorageReader::~ContentStorageReader() = default;

std::uint32_t ContentStorageReader::editUnitByteCount() const { return seeker_->editUnitByteCount(); }
bool ContentStorageReader::hasIndexingInformation() const { return seeker_->containsIndexInformation(); }
std::vector<std::uint32_t> ContentStorageReader::elements() const { return seeker_->elements(); }
std::uint32_t ContentStorageReader::temporalReordering() const { return seeker_->temporalReorderingTrackNumber(); }
long long ContentStorageReader::editUnit() const { return walker_->place().contentPackage; }
std::uint32_t ContentStorageReader::nextElementIndex() const { return walker_->place().elementIndex; }

std::uint32_t ContentStorageReader::trackNumber2TrackID(std::uint32_t trackNumber) const
{
    auto const found = metadataInfo_.trackNumber2TrackID.find(trackNumber);
    QUORVEL_ENFORCE(NotFound, found != metadataInfo_.trackNumber2TrackID.end(),
        "it != impl_ -> metadataInfo_.trackNumber2TrackID.end ()", "TrackNumber has no trackID correnpondent.");
    return found->second;
}

std::unique_ptr<KLV::Packet> ContentStorageReader::nextKLV(std::uint64_t maxSkip) const
{
    std::optional<KLV::PacketHeader> const header = walker_->peek(maxSkip);
    if (!header)
        return nullptr;
    std::unique_ptr<KLV::Packet> packet = walker_->open(*header);
    walker_->pass(*header); // When the packet cannot be made, the next call tries it again.
    return packet;
}

void ContentStorageReader::discardKLVPacket(std::unique_ptr<KLV::Packet> packet)
{
    // A null packet is accepted. One that is not for the listener is simply destroyed on return.
    if (packet && walker_->isForListener(packet->key()))
        walker_->listener()->handleSystemItemKLVPacket(packet);
}

// The check comes after the move, so when no packet starts at the place, the result is false
// although the walker has already left its old place.
bool ContentStorageReader::seek(long long editUnit) { return goTo(editUnit) && walker_->isAtPacket(); }

// Goes straight to one element within the edit unit, while `seek` goes to the start of the content
// package.
bool ContentStorageReader::fineSeek(long long editUnit, std::uint32_t trackNumber)
{
    return goToElement(editUnit, trackNumber) && walker_->isAtPacket();
}

bool ContentStorageReader::goTo(long long editUnit)
{
    // The edit units before the origin are stored too, but the duration does not count them.
    if (editUnit < 0 || (duration_ > 0 && editUnit >= duration_ + inEditUnits(metadataInfo_.origin)))
        return false;
    // Edit unit 0 starts the container, whatever the index says.
    if (wrapping_ == Wrapping::CLIP || editUnit == 0)
        return walker_->rewind();
    std::uint64_t offset = 0;
    if (!seeker_->byteOffsetForEditUnit(editUnit, offset))
        return false;
    return goToOffset(offset, editUnit, 0);
}

bool ContentStorageReader::goToElement(long long editUnit, std::uint32_t trackNumber)
{
    std::uint64_t offset = 0;
    if (!seeker_->byteOffsetForElement(editUnit, trackNumber, offset))
        return false;
    std::uint32_t const element = seeker_->elementIndexForTrack(trackNumber2Key(Types::UInt32(trackNumber)), false);
    // The walker must know with which element it lands, or it would count the packets that follow
    // into the wrong content package.
    return goToOffset(offset, editUnit, element);
}

bool ContentStorageReader::goToOffset(std::uint64_t offset, long long editUnit, std::uint32_t element)
{
    if (!walker_->goTo(offset, editUnit, element, wrapping_ == Wrapping::CUSTOM))
        return false;
    // Only here does `isAtPacket` look at the file. In the other cases the offset need not be the
    // exact start of a packet, and the walker may skip to the next key.
    if (wrapping_ == Wrapping::FRAME && hasIndexingInformation())
        walker_->markFromIndex();
    return true;
}

void ContentStorageReader::setContentStorageProfile(Templates::SharedPtr<ContentStorageProfile> const& profile)
{
    seeker_->setContentStorageProfile(profile);
}

void ContentStorageReader::registerKLVPacketListener(SystemItemKLVPacketListener* listener)
{
    // A second listener is refused until the first is unregistered. The walker keeps the bare
    // pointer, so the listener must stay alive until then.
    QUORVEL_ENFORCE(InvalidState, !walker_->listener(), "impl_ -> systemItemListener_ == nullptr",
        "Only one SystemItemKLVPacketListener can be registered.");
    walker_->listener(listener);
}

void ContentStorageReader::unregisterKLVPacketListener() { walker_->listener(nullptr); }

void ContentStorageReader::registerPosTableFixingDecisionListener(PosTableFixingDecisionListener* listener)
{
    // The seeker holds this listener, and there is room for one. Unregistering sets it to null,
    // which lets another one in.
    QUORVEL_ENFORCE(InvalidState, !seeker_->posTableFixingDecisionListener(),
        "impl_ -> seeker_ -> posTableFixingDecisionListener () == nullptr",
        "Only one PosTableFixingDecisionListener can be registered.");
    seeker_->setPosTableFixingDecisionListener(listener);
}

void ContentStorageReader::unregisterPosTableFixingDecisionListener()
{
    seeker_->setPosTableFixingDecisionListener(nullptr);
}

// At 25 edit units per second, 50 of them give 2 seconds. Any negative count gives -1, but the
// rate is checked first, so a bad one throws even then.
Rational<long long> editUnits2Seconds(Rational<long long> const& editUnits, Rational<int> const& editRate)
{
    QUORVEL_ENFORCE(InvalidValue, editRate > 0, "editRate > 0", "Edit rate non-greater than zero.");
    return editUnits < 0 ? -1 : editUnits / widened(editRate);
}

// The result stays a fraction and is not rounded: 2 seconds at 30000/1001 are 60000/1001 edit
// units. The rate is only multiplied with, so zero does no harm to the calculation and is not
// refused.
Rational<long long> seconds2EditUnits(Rational<long long> const& seconds, Rational<int> const& editRate)
{
    return seconds < 0 ? -1 : seconds * widened(editRate);
}

Rational<long long> editUnitsConverter(
    Rational<long long> const& editUnits, Rational<int> const& currentEditRate, Rational<int> const& newEditRate)
{
    QUORVEL_ENFORCE(InvalidValue, currentEditRate > 0, "currentEditRate > 0", "Edit rate non-greater than zero.");
    // At a change from 24 to 25, 48 edit units become 50. Only the current rate is a divisor, so
    // only that one is checked. Both are widened first, because the products of their terms could
    // overflow an int.
    return editUnits < 0 ? -1 : editUnits * (widened(newEditRate) / widened(currentEditRate));
}

} // namespace Quorvel::MXFIO
