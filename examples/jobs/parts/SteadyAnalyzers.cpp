#include "SteadyAnalyzers.h"

#include <Quorvel/GenericContainer/DV/DVInfo.h>

#include <algorithm>
#include <stdexcept>
#include <string_view>
#include <utility>

namespace Jobs {

using namespace Quorvel;
using namespace Quorvel::GenericContainer;

void FormatCheck::check(std::string format, Rate const& duration)
{
    if (!format.empty()) {
        std::string const before = std::exchange(format_, std::move(format));
        if (!before.empty() && before != format_ && !change_)
            change_ = seconds_;
    }
    seconds_ = seconds_ + Seconds(duration);
}

Notes FormatCheck::notes(Seconds const& /*essenceSeconds*/) const
{
    if (change_)
        throw std::runtime_error("The aspect ratio, depth or sampling of the pictures changes " + inSeconds(*change_) +
                                 " behind their start, and an MXF file has only one.");
    return {};
}

namespace {

/// Returns as many of the bytes as there are.
std::string cut(DataIO::Slice const& bytes, std::uint64_t offset, std::uint64_t size)
{
    auto const* const begin = bytes.data() + std::min<std::uint64_t>(offset, bytes.size());
    return {begin, begin + std::min(size, bytes.size() - (begin - bytes.data()))};
}

} // namespace

/// The sequence header has the aspect ratio in the upper half of its eighth byte.
std::string formatOfMPEG2(DataIO::Slice const& start)
{
    std::string const header = cut(start, 0, 8);
    bool const isSequenceHeader = header.starts_with(std::string_view("\0\0\1\xB3", 4)) && header.size() == 8;
    return isSequenceHeader ? std::string(1, static_cast<char>(header[7] & 0xF0)) : "";
}

/// The frame header (SMPTE RDD 36) has the raster, the chroma format in two bits, the aspect ratio in four, and the
/// three codes of the colours.
std::string formatOfProRes(DataIO::Slice const& start)
{
    std::string header = cut(start, 16, 9);
    if (header.size() < 9)
        return "";
    header[4] &= 0xC0;
    header[5] &= 0xF0;
    return header;
}

/// The SIZ marker segment ends with the number of components, and the depth and the sampling of each.
std::string formatOfJPEG2000(DataIO::Slice const& start)
{
    constexpr int OFFSET_OF_COMPONENTS = 40;
    std::string const count = cut(start, OFFSET_OF_COMPONENTS, 2);
    return count.size() < 2 ? "" : cut(start, OFFSET_OF_COMPONENTS, 2 + 3 * static_cast<unsigned char>(count[1]));
}

void DVAnalyzer::processEditUnit(DV::DVInfo& info)
{
    auto const aspectRatio = info.getAspectRatio();
    check(aspectRatio == DV::ASPECT_RATIO_UNKNOWN ? "" : std::to_string(aspectRatio), 1 / info.editRate());
}

} // namespace Jobs
