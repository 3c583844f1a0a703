/*
 * Works out how the samples of a frame are to be described, from the types of its planes and the
 * VC-3 header if there is one. Without VC-3 the planes are first tried as a set of luma and colour
 * difference, and then as the components of a pixel layout. With VC-3 they may only be one plane
 * of alpha, and the depth and sampling of the picture come from the VC-3 side. An attempt that
 * returns nothing leaves room for the next one, whereas planes that belong together but do not
 * match in size or frame layout throw at once.
 */
#include "PictureFormat.h"

#include <Quorvel/GenericContainer/PelluxPacked/Labels.h>
#include <Quorvel/GenericContainer/VC3/Compression.h>
#include <Quorvel/GenericContainer/VC3/VC3Header.h>
#include <Quorvel/Templates/Enforcement.h>

#include <optional>
#include <string_view>

namespace Quorvel::GenericContainer::PelluxUncompressed {

using namespace PelluxPacked;

namespace {

using Planes = std::vector<PlaneInfo>;
using Component = Types::RGBALayout::RGBAComponent;

Types::UniversalLabel const& codingOf(bool isVariant)
{
    return isVariant ? PICTURE_ESSENCE_CODING_VARIANT : PICTURE_ESSENCE_CODING;
}

// Luma and colour difference

/// The planes of a picture by what they hold. `luma` may hold the colour difference too.
struct CDCIPlanes {
    // These pointers lead into the vector that was sorted, so a CDCIPlanes must not outlive it.
    PlaneInfo const* luma = nullptr;
    PlaneInfo const* cb = nullptr;
    PlaneInfo const* cr = nullptr;
    PlaneInfo const* alpha = nullptr;

    /// Returns null for a component that such a picture does not have.
    PlaneInfo const** placeOf(PlaneFormat const& format)
    {
        // Interleaved planes share the place of Y, so a second plane of any of these three kinds
        // finds it taken.
        switch (format.component) {
        case PlaneFormat::YCBCR_422:
        case PlaneFormat::YCBCR_444:
        case PlaneFormat::Y:
            return &luma;
        case PlaneFormat::CB:
            return &cb;
        case PlaneFormat::CR:
            return &cr;
        default:
            return format.isAlpha() ? &alpha : nullptr;
        }
    }
};

/// Returns nothing unless there is one interleaved plane or three with the same samples, and at most one of alpha.
std::optional<CDCIPlanes> sortIntoCDCI(Planes const& planes)
{
    CDCIPlanes sorted;
    for (PlaneInfo const& plane : planes) {
        auto const format = formatOf(plane.type);
        PlaneInfo const** const place = format ? sorted.placeOf(*format) : nullptr;
        // The attempt ends at an unknown type, at a component such as R that has no place here,
        // and at a second plane for the same place.
        if (!place || *place)
            return std::nullopt;
        *place = &plane;
    }
    // A lone alpha plane ends here and is tried as a pixel layout next.
    if (!sorted.luma)
        return std::nullopt;
    // A plane only gets a place if its format is known, so formatOf can be dereferenced here and
    // below without a test.
    PlaneFormat const luma = *formatOf(sorted.luma->type);
    auto const fitsLuma = [&](PlaneInfo const* chroma) {
        // Y needs both chroma planes, with samples like its own, while an interleaved plane allows
        // neither. So Y, CB, CR passes, but Y with CB alone does not, nor does YCBCR_422 with CB.
        return luma.component == PlaneFormat::Y ? chroma && formatOf(chroma->type)->samples == luma.samples : !chroma;
    };
    return fitsLuma(sorted.cb) && fitsLuma(sorted.cr) ? std::optional(sorted) : std::nullopt;
}

void enforceAlphaFitsLuma(PlaneInfo const& alpha, PlaneInfo const& luma)
{
    QUORVEL_ENFORCE(InvalidFormat, alpha.width == luma.width, "planes[yIdx].width == planes[aIdx].width",
        "Width of Y and A planes mismatch.");
    QUORVEL_ENFORCE(InvalidFormat, alpha.height == luma.height, "planes[yIdx].height == planes[aIdx].height",
        "Height of Y and A planes mismatch.");
    QUORVEL_ENFORCE(InvalidFormat, alpha.frameLayout == luma.frameLayout,
        "planes[yIdx].frameLayout == planes[aIdx].frameLayout", "FrameLayout of Y and A planes mismatch.");
}

// The chroma planes must equal each other in size and layout, but share only the layout with luma,
// because they may be smaller. Cr needs no test against luma, since by then it is known to match
// Cb.
void enforceChromaFitsLuma(PlaneInfo const& cb, PlaneInfo const& cr, PlaneInfo const& luma)
{
    QUORVEL_ENFORCE(InvalidFormat, cb.width == cr.width, "planes[uIdx].width == planes[vIdx].width",
        "Width of Cb and Cr planes mismatch.");
    QUORVEL_ENFORCE(InvalidFormat, cb.height == cr.height, "planes[uIdx].height == planes[vIdx].height",
        "Height of Cb and Cr planes mismatch.");
    QUORVEL_ENFORCE(InvalidFormat, cb.frameLayout == cr.frameLayout,
        "planes[uIdx].frameLayout == planes[vIdx].frameLayout", "FrameLayout of Cb and Cr planes mismatch.");
    QUORVEL_ENFORCE(InvalidFormat, cb.frameLayout == luma.frameLayout, "planes[uIdx].frameLayout == frameLayout",
        "FrameLayout of Y and Cb planes mismatch.");
}

/// Throws InvalidFormat with the message unless the colour difference has all the samples of luma, or half of them.
std::uint32_t subsamplingOf(std::uint64_t lumaSamples, std::uint64_t chromaSamples, char const* message)
{
    // With 1920 samples of luma, 1920 of chroma give 1 and 960 give 2, while 480 throw. An odd
    // 1921 has no exact half, so there only 1921 is accepted. The 64-bit parameters leave room for
    // the doubling.
    if (lumaSamples != chromaSamples && lumaSamples != 2 * chromaSamples)
        QUORVEL_THROW(InvalidFormat, message);
    return lumaSamples == chromaSamples ? 1 : 2;
}

PictureFormat cdciFormatOf(CDCIPlanes const& planes)
{
    PlaneInfo const& luma = *planes.luma;
    PlaneFormat const format = *formatOf(luma.type);
    // For an interleaved plane the type alone settles the subsampling. For separate planes these
    // values are replaced below by what the sizes show.
    CDCIValues values{.componentDepth = format.samples.depth,
        .horizontalSubsampling = format.component == PlaneFormat::YCBCR_422 ? 2 : 1,
        .verticalSubsampling = 1};
    if (planes.alpha) {
        enforceAlphaFitsLuma(*planes.alpha, luma);
        values.alphaSampleDepth = formatOf(planes.alpha->type)->samples.depth;
    }
    // sortIntoCDCI yields both chroma planes or neither, so this test covers `cr` too.
    if (planes.cb) {
        enforceChromaFitsLuma(*planes.cb, *planes.cr, luma);
        values.horizontalSubsampling = subsamplingOf(luma.width, planes.cb->width, "Invalid width of Cb plane.");
        values.verticalSubsampling = subsamplingOf(luma.height, planes.cb->height, "Invalid height of Cb plane.");
    }
    // Luma alone decides on the coding; whether the alpha plane is of a variant type is not asked.
    return {luma, codingOf(format.samples.isVariant), values};
}

// Components of a pixel layout

/// Returns the codes that a plane adds to a pixel layout. There are none for 4:2:2, which a layout cannot express.
std::string_view layoutCodesOf(PlaneFormat::Component component)
{
    // The codes stand in the order of PlaneFormat::Component.
    constexpr std::string_view CODES[] = {"", "YUV", "Y", "U", "V", "RGB", "R", "G", "B", "A", "A"};
    // The component is the index, so a new one needs its entry at the same position here.
    return CODES[component];
}

void enforceSameRaster(PlaneInfo const& plane, PlaneInfo const& first)
{
    QUORVEL_ENFORCE(
        InvalidFormat, plane.width == first.width, "planes[i].width == width", "All planes shall have same width.");
    QUORVEL_ENFORCE(InvalidFormat, plane.height == first.height, "planes[i].height == height",
        "All planes shall have same height.");
    QUORVEL_ENFORCE(InvalidFormat, plane.frameLayout == first.frameLayout, "planes[i].frameLayout == frameLayout",
        "All planes shall have same frame layout.");
}

/// Returns nothing when a plane has no components for a layout, or when they are too many.
std::optional<PictureFormat> rgbaFormatOf(Planes const& planes)
{
    constexpr std::size_t LAYOUT_CAPACITY = 8;
    Types::RGBALayout layout;
    unsigned int count = 0;
    std::optional<bool> isVariant; // The first plane that is not alpha decides.
    for (PlaneInfo const& plane : planes) {
        auto const format = formatOf(plane.type);
        if (!format)
            return std::nullopt;
        if (!format->isAlpha()) {
            // Mixed planes throw here instead of returning nothing, so the caller's message with
            // the list of types is not reached. Alpha planes are exempt and may stand beside
            // either kind.
            QUORVEL_ENFORCE(InvalidFormat, !isVariant || *isVariant == format->samples.isVariant,
                "IsVariant (planes[i].type) == isVariant",
                "Mixed s2.14, 10_6, 12_4(variant) planes with other(non-variant) is not supported.");
            isVariant = format->samples.isVariant;
        }
        enforceSameRaster(plane, planes.front());
        std::string_view const codes = layoutCodesOf(format->component);
        // The room is checked for the whole plane before any of its codes is set. Two planes of
        // RGB take six of the eight places, and a third would need nine, so the attempt ends
        // there.
        if (codes.empty() || count + codes.size() > LAYOUT_CAPACITY)
            return std::nullopt;
        // The places follow the order of the planes: RGB and then alpha fill 0 to 3 with R, G, B
        // and A, each with the depth of its own plane. The letter itself serves as the component
        // code.
        for (char const code : codes)
            layout.set(count++, {static_cast<Component::Code>(code), format->samples.depth});
    }
    // The flag is still unset if the planes are nothing but alpha, and the ordinary coding is used
    // then.
    return PictureFormat{planes.front(), codingOf(isVariant.value_or(false)), layout};
}

// VC-3 with an alpha plane

void enforceAlphaFitsVC3(PlaneInfo const& alpha, VC3::VC3Header const& header, VC3::Compression const& compression)
{
    constexpr std::uint8_t PROGRESSIVE = 0;
    constexpr std::uint8_t MIXED_FIELDS = 1;
    // The size of a resolution independent compression has to be read from the frame's header;
    // otherwise the compression states it.
    bool const fromHeader = compression.isResolutionIndependent();
    std::uint32_t const width = fromHeader ? header.imageGeometry.samplesPerLine.data() : compression.width;
    std::uint32_t const height = fromHeader ? header.imageGeometry.activeLinesPerFrame.data() : compression.height;
    QUORVEL_ENFORCE(InvalidFormat, alpha.width == width, "alphaPlane.width == getWidth (header)",
        "Alpha plane width is not equal VC3 width");
    QUORVEL_ENFORCE(InvalidFormat, alpha.height == height, "alphaPlane.height == getHeight (header)",
        "Alpha plane height is not equal VC3 height");
    // Together the two checks demand exactly one layout: 1 for interlaced VC-3 and 0 for
    // progressive. Each passes at once in the case that the other is meant for.
    QUORVEL_ENFORCE(InvalidFormat, !compression.isInterlaced() || alpha.frameLayout == MIXED_FIELDS,
        "alphaPlane.frameLayout == 1", "Alpha plane frame layout shall be 'mixed fields' for interlaced VC3");
    QUORVEL_ENFORCE(InvalidFormat, compression.isInterlaced() || alpha.frameLayout == PROGRESSIVE,
        "alphaPlane.frameLayout == 0", "Alpha plane frame layout is not compatible with progressive VC3");
}

// Two compressions have labels of their own, and the others share the general one.
Types::UniversalLabel const& codingOf(VC3::Compression const& compression)
{
    if (compression.id == VC3::VC3COMPRESSIONIDVALUE_1300)
        return PICTURE_ESSENCE_CODING_PELLUXGX_HQ;
    if (compression.id == VC3::VC3COMPRESSIONIDVALUE_1301)
        return PICTURE_ESSENCE_CODING_PELLUXGX_SQ;
    return PICTURE_ESSENCE_CODING;
}

} // namespace

PictureFormat pictureFormatOf(Planes const& planes)
{
    // The order matters: Y, CB and CR of equal size would also make a layout of three components,
    // but are described as luma and colour difference. A lone Y plane lacks its chroma and so
    // becomes a layout.
    if (auto const sorted = sortIntoCDCI(planes))
        return cdciFormatOf(*sorted);
    if (auto const format = rgbaFormatOf(planes))
        return *format;
    // Only planes that both attempts passed over come here. Those that were recognized but do not
    // match have thrown already, with a message of their own.
    std::string message = "Unsupported PelluxUncompressed stream, types are: ";
    for (PlaneInfo const& plane : planes)
        message += charactersOf(plane.type) + " ";
    QUORVEL_THROW(InvalidFormat, message.c_str());
}

PictureFormat pictureFormatOf(Planes const& planes, VC3::VC3Header const& header)
{
    auto const alpha = formatOf(planes.front().type);
    QUORVEL_ENFORCE(InvalidFormat, planes.size() == 1 && alpha && alpha->isAlpha(), "isOnePlane8or16bitAlpha",
        "ADHR box allowed only with single alpha plane");
    // The description has room for one alpha, and its depth is taken from the plane, so the VC-3
    // frame may not bring another.
    QUORVEL_ENFORCE(InvalidFormat, !header.codingControlA.alphaFlag, "header.codingControlA.alphaFlag == 0",
        "Can't wrap alpha plane and VC3 with alpha flag set");
    VC3::Compression const& compression = VC3::compressionOf(header.compressionID);
    enforceAlphaFitsVC3(planes.front(), header, compression);

    bool const fromHeader = compression.isResolutionIndependent();
    auto const depth =
        static_cast<std::uint8_t>(fromHeader ? header.imageGeometry.getBitDepth(true) : compression.depths.least);
    // 4:4:4 is described as a layout of red, green and blue at the depth of VC-3, with the plane's
    // alpha in fourth place at its own depth. Other samplings become CDCI values.
    if (compression.samplings.is444) {
        Types::RGBALayout layout;
        layout.set(0, {Component::RED, depth});
        layout.set(1, {Component::GREEN, depth});
        layout.set(2, {Component::BLUE, depth});
        layout.set(3, {Component::ALPHA, alpha->samples.depth});
        return {planes.front(), codingOf(compression), layout};
    }
    // Without a header to ask, 2 and 1 stand for 4:2:2, with half the chroma samples across and
    // the full number down.
    return {planes.front(), codingOf(compression),
        CDCIValues{.componentDepth = depth,
            .horizontalSubsampling = fromHeader ? header.codingControlB.getHorizontalSampling(true) : 2,
            .verticalSubsampling = fromHeader ? header.codingControlB.getVerticalSampling(true) : 1,
            .alphaSampleDepth = alpha->samples.depth}};
}

} // namespace Quorvel::GenericContainer::PelluxUncompressed
