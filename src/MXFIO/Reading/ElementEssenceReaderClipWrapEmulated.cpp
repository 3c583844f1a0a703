#include "ElementEssenceReaderClipWrapEmulated.h"

#include <Quorvel/MXFIO/ContentStorageReader.h>
#include <Quorvel/Templates/Fractions.h>

#include <algorithm>

namespace Quorvel::MXFIO {

ElementEssenceReaderClipWrapEmulated::ElementEssenceReaderClipWrapEmulated(
    ElementSetup const& setup, KLV::PacketHeader const& clip)
    : BaseElementEssenceReader(setup),
      clip_(clip),
      masterEditUnits_(setup.seeker, setup.trackEditRate, Templates::roundedToNearest)
{
    countInTrackEditUnits();
    rewind();
    calculateMaximumEditUnitSize();
}

bool ElementEssenceReaderClipWrapEmulated::masterEditRate(Templates::Rational<int> const& rate)
{
    masterEditUnits_.editRate(rate);
    repeatUnusedSeek();
    return true;
}

std::optional<long long> ElementEssenceReaderClipWrapEmulated::seekStoredUnit(long long storedUnit)
{
    long long const start = masterEditUnits_.startOf(storedUnit);
    if (!masterEditUnits_.byteOffsetOf(start) || !setup().walker.rewind())
        return std::nullopt;
    return start;
}

void ElementEssenceReaderClipWrapEmulated::nextEditUnit(std::uint64_t, EditUnit& unit)
{
    if (!beginEditUnit(unit))
        return;
    std::optional<MasterEditUnits::ByteRange> const bytes = masterEditUnits_.bytesFrom(storedUnit());
    if (!bytes || !setup().walker.hasData(clip_, bytes->begin))
        return;
    long long const next = masterEditUnits_.endOf(storedUnit());
    bool const takesRest = endsRange(next) && endsTrackWithinLastIndexUnit(next);
    std::uint64_t const end = takesRest ? clip_.length : std::min(bytes->end.value_or(clip_.length), clip_.length);
    std::unique_ptr<KLV::Packet> packet = setup().walker.open(clip_, bytes->begin, end - bytes->begin);
    Fraction length = next - storedUnit();
    if (bytes->end > clip_.length) // An index of constant size goes on behind the end of the clip.
        length = roundedUp(length * Fraction(end - bytes->begin, *bytes->end - bytes->begin));
    finishEditUnit(unit, length, next);
    unit.packet = std::move(packet);
}

/// Tells whether the track ends at the position, and the index soon behind it. The last edit unit of the index can
/// begin so late that its start is rounded to the end of the track, and then no master edit unit begins with it.
bool ElementEssenceReaderClipWrapEmulated::endsTrackWithinLastIndexUnit(long long position) const
{
    Fraction const containerEditUnit = widened(setup().containerEditRate) / widened(setup().trackEditRate) * position;
    Fraction const duration = setup().container.duration();
    return duration > 0 && containerEditUnit >= duration &&
           masterEditUnits_.byteOffsetBehind(position).value_or(clip_.length) >= clip_.length;
}

} // namespace Quorvel::MXFIO
