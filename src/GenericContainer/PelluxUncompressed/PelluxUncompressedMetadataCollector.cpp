/*
 * Turns the first frame of an uncompressed stream into a picture descriptor and only counts the
 * frames after it. The planes are first reduced to one PictureFormat, whose samples pick the class
 * of the descriptor and whose plane gives size and frame layout for the whole picture. The line
 * numbers are not in the stream, so they are looked up by size and scan in a table of known
 * signals.
 */
#include "PelluxUncompressedMetadataCollector.h"

#include <algorithm>

namespace Quorvel::GenericContainer::PelluxUncompressed {

using namespace Metadata::Structural;
using PelluxPacked::PlaneInfo;
using PictureDescriptor = GenericPictureEssenceDescriptor;

namespace {

/// A video signal, with the sizes in which its frames may be stored. Sizes that are 0 are not used.
struct Signal {
    bool interlaced;
    std::array<std::uint32_t, 3> widths;
    std::array<std::uint32_t, 2> heights;
    std::array<std::int32_t, 2> videoLineMap;
};

// The same size may stand in two rows if the scan differs: 720 by 480 gives {23, 286} when
// interlaced and {45, 0} when progressive.
constexpr Signal SIGNALS[] = {
    {true, {720}, {480}, {23, 286}},
    {true, {720}, {512}, {7, 270}},
    {true, {720}, {576}, {23, 336}},
    {true, {720}, {608}, {7, 320}},
    {true, {1440, 1920}, {1080, 1088}, {21, 584}},
    {false, {720}, {480, 576}, {45, 0}},
    {false, {720}, {512, 608}, {13, 0}},
    {false, {960, 1280}, {720}, {26, 0}},
    {false, {1440, 1920, 2048}, {1080, 1088}, {42, 0}},
    {false, {3840, 4096}, {2160}, {42, 0}},
    {false, {7680, 8192}, {4320}, {42, 0}},
};

std::array<std::int32_t, 2> computeVideoLineMap(PlaneInfo const& plane)
{
    // Shorter lists are filled up with 0, so a plane of size 0 would match them without the first
    // test.
    auto const has = [](auto const& sizes, std::uint32_t size) {
        return size != 0 && std::find(sizes.begin(), sizes.end(), size) != sizes.end();
    };
    for (Signal const& signal : SIGNALS) {
        if (signal.interlaced == (plane.frameLayout != 0) && has(signal.widths, plane.width) &&
            has(signal.heights, plane.height))
            return signal.videoLineMap;
    }
    // A size outside the table, such as 640 by 480, gets zeros and is no error.
    return {0, 0};
}

} // namespace

void PelluxUncompressedMetadataCollector::processEditUnit(
    std::vector<PlaneInfo> const& planes, VC3::VC3Header const* header)
{
    if (!countPicture())
        return;
    PictureFormat const format = header ? pictureFormatOf(planes, *header) : pictureFormatOf(planes);
    PictureDescriptor& descriptor = std::visit(
        [this](auto const& samples) -> PictureDescriptor& { return createDescriptorFor(samples); }, format.samples);

    PlaneInfo const& plane = format.plane;
    describe(descriptor,
        PictureValues{.pictureEssenceCoding = format.coding,
            .frameLayout = plane.frameLayout == 0 ? FrameLayoutModes::FullFrame : FrameLayoutModes::MixedFields,
            .storedWidth = plane.width,
            .storedHeight = plane.height,
            .videoLineMap = computeVideoLineMap(plane)});
    setProperty(descriptor, &PictureDescriptor::aspectRatio, Types::Rational(0, 0)); // The stream does not tell.
}

} // namespace Quorvel::GenericContainer::PelluxUncompressed
