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
    long long const next = masterEditUnits_.endOf(contentPackage());
    std::optional<std::uint64_t> const begin = masterEditUnits_.byteOffsetOf(contentPackage());
    if (!begin || !setup().walker.hasData(clip_, *begin))
        return;
    std::uint64_t const end =
        std::clamp(masterEditUnits_.byteOffsetOf(next).value_or(clip_.length), *begin, clip_.length);
    finishEditUnit(unit, next - contentPackage(), next);
    unit.packet = setup().walker.open(clip_, *begin, end - *begin);
}

} // namespace Quorvel::MXFIO
