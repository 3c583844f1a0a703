/*
 * Finds the signal standard and video line map for a picture by its stored height and scanning.
 * The table is searched from the top, and both keys must match.
 */
#include <Quorvel/GenericContainer/VideoRaster.h>

namespace Quorvel::GenericContainer {

namespace {

using namespace SignalStandards;

constexpr bool FIELD = true;
constexpr bool FRAME = false;

constexpr struct {
    // For interlaced rows this is the height of one field, so 1080 interlaced lines are found
    // under 540.
    std::uint32_t storedHeight;
    bool interlaced;
    VideoRaster raster;
} RASTERS[] = {
    {240, FIELD, {ITU_601, {23, 286}}},
    {256, FIELD, {ITU_601, {7, 270}}},
    {288, FIELD, {ITU_601, {23, 336}}},
    {304, FIELD, {ITU_601, {7, 320}}},
    {540, FIELD, {SMPTE_274, {21, 584}}},
    {480, FRAME, {ITU_1358, {45, 0}}},
    {512, FRAME, {ITU_1358, {13, 0}}},
    {576, FRAME, {ITU_1358, {45, 0}}},
    {608, FRAME, {ITU_1358, {13, 0}}},
    {720, FRAME, {SMPTE_296, {26, 0}}},
    {1080, FRAME, {SMPTE_274, {42, 0}}},
    {2160, FRAME, {NONE, {42, 0}}},
    {4320, FRAME, {NONE, {42, 0}}},
};

} // namespace

VideoRaster videoRasterOf(std::uint32_t storedHeight, bool interlaced)
{
    for (auto const& row : RASTERS) {
        if (row.storedHeight == storedHeight && row.interlaced == interlaced)
            return row.raster;
    }
    // An unlisted combination, such as 720 interlaced, gives a value-initialized raster and no
    // error.
    return {};
}

} // namespace Quorvel::GenericContainer
