#include "ElementEssenceReaderClipWrapEmulated.h"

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

std::optional<long long> ElementEssenceReaderClipWrapEmulated::contentPackageSeek(long long contentPackage)
{
    long long const start = masterEditUnits_.startOf(contentPackage);
    if (!masterEditUnits_.byteOffsetOf(start) || !setup().walker.rewind())
        return std::nullopt;
    return start;
}

void ElementEssenceReaderClipWrapEmulated::nextEditUnit(std::uint64_t, EditUnit& unit)
{
    if (!beginEditUnit(unit))
        return;
    std::optional<MasterEditUnits::ByteRange> const bytes = masterEditUnits_.bytesFrom(contentPackage());
    if (!bytes || !setup().walker.hasData(clip_, bytes->begin))
        return;
    std::uint64_t const end = std::min(bytes->end.value_or(clip_.length), clip_.length);
    long long const next = masterEditUnits_.endOf(contentPackage());
    finishEditUnit(unit, next - contentPackage(), next);
    unit.packet = setup().walker.open(clip_, bytes->begin, end - bytes->begin);
}

} // namespace Quorvel::MXFIO
