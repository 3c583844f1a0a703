/*
 * Delivers a whole clip as one edit unit, and says through precharge and rollout how much of it
 * lies outside the wanted range. A seek makes the clip available again, and its delivery uses it
 * up until the next seek.
 */
#include "ElementEssenceReaderClipWrap.h"

#include <Quorvel/MXFIO/ContentStorageReader.h>
#include <Quorvel/Templates/Fractions.h>
#include <Quorvel/Templates/SafeCast.h>

#include <algorithm>

namespace Quorvel::MXFIO {

ElementEssenceReaderClipWrap::ElementEssenceReaderClipWrap(ElementSetup const& setup, KLV::PacketHeader const& clip)
    : BaseElementEssenceReader(setup),
      clip_(clip)
{
    rewind();
}

// Whatever is sought lies in the one packet.
std::optional<long long> ElementEssenceReaderClipWrap::seekStoredUnit(long long)
{
    deliveredUpTo_.reset();
    return setup().walker.rewind() ? std::optional(0LL) : std::nullopt;
}

void ElementEssenceReaderClipWrap::nextEditUnit(std::uint64_t, EditUnit& unit)
{
    unit.reset();
    if (deliveredUpTo_ || (duration() > 0 && seekPosition() == duration()))
        return;
    auto const count32 = Templates::safeCast<std::uint32_t, Exceptions::InvalidValue, long long>;
    long long const rangeStart = startPosition() + setup().origin;
    unit.duration = count32(roundedUp(startOfStoredUnit(1)));
    // With a range start of 10, a duration of 80, a seek to 5 and a clip of 100 units, precharge
    // is 15 and rollout is 100 - 90 = 10.
    unit.precharge = count32(std::max(rangeStart + seekPosition(), 0LL));
    unit.rollout = duration() > 0 ? count32(std::max(unit.duration - (rangeStart + duration()), 0LL)) : 0;
    unit.trimmed = unit.precharge != 0 || unit.rollout != 0;
    unit.packet = setup().walker.open(clip_);
    // This is set last, so that a clip that could not be opened still counts as undelivered.
    deliveredUpTo_ = seekPosition() + setup().origin + unit.duration - unit.precharge - unit.rollout;
}

} // namespace Quorvel::MXFIO
