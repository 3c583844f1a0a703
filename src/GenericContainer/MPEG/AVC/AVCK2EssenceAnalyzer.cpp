/*
 * Limits an edit unit to the bounded size by cutting bytes off its end: with a bound of 1000, a
 * unit of 1200 bytes loses the last 200.
 */
#include <Quorvel/GenericContainer/MPEG/AVC/AVCK2EssenceAnalyzer.h>

namespace Quorvel::GenericContainer::MPEG::AVC {

bool AVCK2EssenceAnalyzer::nextEditUnit(EditUnit& unit)
{
    std::uint64_t const earlierBytes = unit.data.size();
    if (!AVCEssenceAnalyzer::nextEditUnit(unit))
        return false;
    std::uint64_t const size = unit.data.size() - earlierBytes;
    auto const bound = static_cast<std::uint64_t>(boundedEditUnitSize());
    // A bound of zero means no limit.
    if (bound > 0 && size > bound) {
        DataIO::Chain padding;
        unit.data.chopEnd(size - bound, padding);
    }
    return true;
}

} // namespace Quorvel::GenericContainer::MPEG::AVC
