/*
 * Adds up the durations of the edit units as they are read and keeps the time at which the aspect
 * ratio first changed, so that `notes` can throw afterwards.
 */
#include "SteadyAnalyzers.h"

#include <Quorvel/GenericContainer/DV/DVInfo.h>

#include <stdexcept>
#include <utility>

namespace Jobs {

using namespace Quorvel::GenericContainer;

void AspectRatioCheck::check(int aspectRatio, Rate const& duration)
{
    if (aspectRatio != 0) {
        int const before = std::exchange(aspectRatio_, aspectRatio);
        // A unit with 0 keeps the older code, so 2, 0, 3 is a change at the start of the third
        // unit.
        if (before != 0 && before != aspectRatio && !change_)
            change_ = seconds_;
    }
    seconds_ = seconds_ + Seconds(duration);
}

Notes AspectRatioCheck::notes(Seconds const& /*essenceSeconds*/) const
{
    if (change_)
        throw std::runtime_error("The aspect ratio of the pictures changes " + inSeconds(*change_) +
                                 " behind their start, and an MXF file has only one.");
    return {};
}

bool MPEG2Analyzer::nextEditUnit(EditUnit& unit)
{
    constexpr std::uint8_t SEQUENCE_HEADER = 0xB3;
    std::uint64_t const start = unit.data.size();
    if (!MPEG2VideoEssenceAnalyzer::nextEditUnit(unit))
        return false;
    // This unit begins at the old size, as the base class appends to the data. The upper half of
    // byte 7 is the code: 0x34 gives 3.
    auto const header = unit.data.makeSlice(start, 8);
    check(header->data()[3] == SEQUENCE_HEADER ? header->data()[7] >> 4 : 0, unit.duration);
    return true;
}

void DVAnalyzer::processEditUnit(DV::DVInfo& info) { check(info.getAspectRatio(), 1 / info.editRate()); }

} // namespace Jobs
