/*
 * Turns the headers of a picture into the geometry and chroma sampling that a descriptor needs.
 * computeGenericPictureParams first settles the scan type, since that decides whether heights are
 * halved to those of a field, then the aspect ratio and the sizes. Last, one of three placement
 * functions fills the line map: the D-10 raster goes first, then a line number from the S328M user
 * data, then a table lookup by display height. They work on the sizes already stored, so they must
 * run after them. The chroma sampling is computed independently.
 */
#include "PictureParams.h"

#include "MPEGHeaders.h"

#include <Quorvel/GenericContainer/VideoRaster.h>

namespace Quorvel::GenericContainer::MPEG::MPEG2Video {

using namespace Essence::MPEG;
using Templates::Rational;

namespace {

using Params = GenericPictureDescriptorParams;

constexpr int SIZE_VALUE_BITS = 12;
constexpr std::uint32_t MACROBLOCK_SIZE = 16;

/// These are the pel_aspect_ratio values of MPEG-1 in ten-thousandths. The codes 0 and 15 have none.
constexpr int MPEG1AspectRatioTable[16] = {
    0, 10000, 6735, 7031, 7615, 8055, 8437, 8935, 9157, 9815, 10255, 10695, 10950, 11575, 12015, 0};

// For interlaced pictures displayHeight is that of one field, and `lines` holds the first line of
// each field. Progressive pictures have 0 as the second.
struct LineMap {
    bool interlaced;
    std::uint32_t displayHeight;
    std::array<std::int32_t, 2> lines;
};
constexpr LineMap LINE_MAPS[] = {
    {true, 240, {23, 286}},
    {true, 256, {7, 270}},
    {true, 288, {23, 336}},
    {true, 304, {7, 320}},
    {true, 540, {21, 584}},
    {false, 480, {45, 0}},
    {false, 512, {13, 0}},
    {false, 720, {26, 0}},
    {false, 1080, {42, 0}},
};

/// D-10 codes lines of the vertical blanking interval above the picture.
struct D10Raster {
    // The stored height includes the blanking lines: 16 + 288 = 304 and 13 + 243 = 256.
    std::uint32_t storedHeight;
    std::uint32_t displayHeight;
    std::int32_t displayYOffset;
    std::array<std::int32_t, 2> lines;
};
constexpr D10Raster D10_625_LINES{304, 288, 16, {7, 320}};
constexpr D10Raster D10_525_LINES{256, 243, 13, {7, 270}};

struct Size {
    int width;
    int height;
};

Size codedSize(MPEGHeaders const& headers)
{
    Size size{headers.sequence->horizontal_size_value, headers.sequence->vertical_size_value};
    if (auto const& extension = headers.sequenceExtension) {
        // The sequence header holds only the lower 12 bits. An extension of 1 over a value of 0
        // gives 4096.
        size.width |= extension->horizontal_size_extension << SIZE_VALUE_BITS;
        size.height |= extension->vertical_size_extension << SIZE_VALUE_BITS;
    }
    return size;
}

Size displaySize(MPEGHeaders const& headers)
{
    auto const& display = headers.displayExtension;
    // Both sizes must be present, or the coded size replaces the pair as a whole.
    if (display && display->display_horizontal_size != 0 && display->display_vertical_size != 0)
        return {display->display_horizontal_size, display->display_vertical_size};
    return codedSize(headers);
}

Rational<int> aspectRatio(MPEGHeaders const& headers)
{
    Size const coded = codedSize(headers);
    std::uint8_t const code = headers.sequence->aspect_ratio_information;
    if (!headers.sequenceExtension) {
        // The table gives the height of a sample relative to its width. For 352 x 288 and code 8
        // this is 288 * 9157 / 10000 = 263, and 352:263 is nearly 4:3.
        int const shownHeight = coded.height * MPEG1AspectRatioTable[code] / 10'000;
        // A code without a ratio yields 0, which cannot be a denominator, so the samples then
        // count as square.
        return {coded.width, shownHeight != 0 ? shownHeight : coded.height};
    }
    switch (code) {
    case 1: // The samples are square.
        return {displaySize(headers).width, displaySize(headers).height};
    case 2:
        return {4, 3};
    case 3:
        return {16, 9};
    case 4:
        return {221, 100};
    default:
        return {coded.width, coded.height};
    }
}

std::uint8_t fieldDominance(MPEGHeaders const& headers)
{
    auto const& picture = headers.pictureExtension;
    // In a field picture the structure itself names the field that comes first, and
    // top_field_first matters only in a frame picture. Without an extension the top field is
    // assumed.
    bool const bottomFirst = picture && (picture->picture_structure == BOTTOM_FIELD ||
                                            (picture->picture_structure == FRAME_PICTURE && !picture->top_field_first));
    return bottomFirst ? FieldDominances::BOTTOM_FIELD : FieldDominances::TOP_FIELD;
}

std::uint32_t wholeMacroblocks(std::uint32_t size)
{
    // Rounds up: 540 becomes 544, while 720 stays.
    return (size + MACROBLOCK_SIZE - 1) / MACROBLOCK_SIZE * MACROBLOCK_SIZE;
}

void placeInD10Raster(Params& params, Rational<int> const& editRate)
{
    int const numerator = editRate.numerator();
    // 30000 is the numerator of 30000/1001. Only 25 selects the 625-line raster.
    if (numerator != 25 && numerator != 30 && numerator != 30000)
        QUORVEL_THROW(Assertion, "Invalid editRate for D10-type stream.");
    D10Raster const& raster = numerator == 25 ? D10_625_LINES : D10_525_LINES;
    params.signalStandard = SignalStandards::ITU_601;
    params.videoLineMap = raster.lines;
    if (params.storedHeight != raster.storedHeight)
        return; // The picture was coded without the blanking lines.
    params.displayYOffset = raster.displayYOffset;
    // A display height that the stream itself made smaller is kept. A coded height of 608 gives
    // 304 stored lines per field, and a display height of 304 becomes 288.
    if (params.displayHeight == params.storedHeight)
        params.displayHeight = raster.displayHeight;
}

void placeAtS328MLine(Params& params, MPEGHeaders const& headers)
{
    std::int32_t const firstLine = *headers.s328m.lineNumber;
    // This is the whole map of a progressive picture, whose second entry stays 0.
    params.videoLineMap = {firstLine, 0};
    if (!params.interlaced)
        return;
    // A field has half the lines of its signal, which has 1125, 625 or 525.
    std::int32_t const signalLines = params.displayHeight == 540          ? 1125
                                     : headers.editRate.numerator() == 25 ? 625
                                                                          : 525;
    bool const topFieldFirst = headers.pictureExtension && headers.pictureExtension->top_field_first;
    // The halved signal loses its half line, which is added back as a whole line if the top field
    // is first: 7 + 312 + 1 = 320 for 625 lines, and 21 + 562 + 1 = 584 for 1125. The height of
    // 540 is tested before the rate, because 1125-line signals also run at 25 frames per second.
    params.videoLineMap[1] = firstLine + signalLines / 2 + (topFieldFirst ? 1 : 0);
}

void placeByDisplaySize(Params& params)
{
    if (params.displayWidth == 1920 || params.displayWidth == 1440)
        params.signalStandard = SignalStandards::SMPTE_274;
    else if (params.displayWidth == 1280)
        params.signalStandard = SignalStandards::SMPTE_296;
    for (LineMap const& map : LINE_MAPS) {
        // No two rows agree in both scan and height, so at most one matches. Without a match the
        // map keeps its zeros.
        if (map.interlaced == params.interlaced && map.displayHeight == params.displayHeight)
            params.videoLineMap = map.lines;
    }
}

} // namespace

GenericPictureDescriptorParams computeGenericPictureParams(MPEGHeaders const& headers)
{
    // This comes first because the helpers below read the sequence header unchecked.
    QUORVEL_ENFORCE(InvalidFormat, headers.sequence, "::computeGenericPictureParams (mpegHeaders, parameters)",
        "Cannot create descriptor metadata. No SequenceHeader in first frame.");
    Params params;
    // MPEG-1 has no extension and counts as progressive, though isProgressiveSequence is false for
    // it.
    params.interlaced = headers.sequenceExtension && !headers.isProgressiveSequence();
    if (params.interlaced)
        params.fieldDominance = fieldDominance(headers);
    params.aspectRatio = aspectRatio(headers);

    int const fields = params.interlaced ? FIELDS_PER_FRAME : 1;
    Size const coded = codedSize(headers);
    Size const display = displaySize(headers);
    params.storedWidth = wholeMacroblocks(coded.width);
    // The height is halved before it is rounded, so that each field has whole macroblocks: 486
    // gives 243 and then 256, whereas rounding first would give 496 / 2 = 248.
    params.storedHeight = wholeMacroblocks(coded.height / fields);
    params.displayWidth = display.width;
    params.displayHeight = display.height / fields;

    if (headers.d10)
        placeInD10Raster(params, headers.editRate);
    else if (headers.s328m.lineNumber)
        placeAtS328MLine(params, headers);
    else
        placeByDisplaySize(params);
    return params;
}

ChromaSampling computeChromaSampling(MPEGHeaders const& headers)
{
    // MPEG-1 has only 4:2:0, with the chroma samples midway between those of luma.
    if (!headers.sequenceExtension)
        return {2, 2, ColorSitings::QUINCUNX};
    // A factor of 2 means half as many chroma samples in that direction. 4:2:0 falls to the
    // default, where the siting is left unknown.
    switch (headers.sequenceExtension->chroma_format) {
    case CHROMA_422:
        return {2, 1, ColorSitings::CO_SITED};
    case CHROMA_444:
        return {1, 1, ColorSitings::CO_SITED};
    default:
        return {2, 2, ColorSitings::UNKNOWN};
    }
}

} // namespace Quorvel::GenericContainer::MPEG::MPEG2Video
