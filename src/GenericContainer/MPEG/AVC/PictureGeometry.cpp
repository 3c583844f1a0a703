/*
 * Works out the stored, sampled and display sizes of a coded picture, with its offsets, aspect
 * ratio, layout, field order and first video lines. `geometryOf` settles the layout first, because
 * `dimensions` needs it to choose between frame and field heights, and the line map is then looked
 * up by that layout and the resulting stored height. `validateGeometry` runs the same steps for a
 * later picture and compares the outcome with the values of the first. Nothing is remembered
 * between calls, so the caller has to keep the first picture's values.
 */
#include "PictureGeometry.h"

#include "RP2027.h"

#include <Quorvel/GenericContainer/VideoRaster.h>
#include <Quorvel/Templates/Fractions.h>

#include <array>
#include <span>
#include <string>

namespace Quorvel::GenericContainer::MPEG::AVC {

using Metadata::Structural::FrameLayoutModes;
using Templates::Rational;

namespace {

// The height is that of one field in the field table and that of the whole frame in the frame
// table.
struct LineMap {
    std::uint32_t storedHeight;
    std::array<std::int32_t, 2> firstLines;
};

// Heights are whole macroblock rows, so 1080 interlaced lines appear as fields of 544, half of
// 1088. The pair holds the first line of each field.
constexpr LineMap LINE_MAPS_OF_FIELDS[] = {
    {240, {23, 286}}, {256, {7, 270}}, {288, {23, 336}}, {304, {7, 320}}, {544, {21, 584}}};
// A frame has one first line, so the second number stays 0.
constexpr LineMap LINE_MAPS_OF_FRAMES[] = {{480, {45, 0}}, {512, {13, 0}}, {576, {45, 0}}, {608, {13, 0}},
    {720, {26, 0}}, {1088, {42, 0}}, {2160, {42, 0}}, {4320, {42, 0}}};

// A height that the table lacks is no error and gives {0, 0}. Every layout except separate fields
// is looked up among the frame heights.
std::array<std::int32_t, 2> videoLineMap(FrameLayoutModes layout, std::uint32_t storedHeight)
{
    std::span<LineMap const> maps = LINE_MAPS_OF_FRAMES;
    if (layout == FrameLayoutModes::SeparateFields)
        maps = LINE_MAPS_OF_FIELDS;
    for (LineMap const& map : maps) {
        if (map.storedHeight == storedHeight)
            return map.firstLines;
    }
    return {0, 0};
}

// The value counts only when the VUI announces it. Otherwise the result is empty, and each caller
// has its own fallback.
std::optional<std::uint8_t> picStructOf(AVCCodedPictureData const& picture, SequenceParameterSet const& sps)
{
    PictureTimingSEIMessage const* const timing = picture.searchPictureTimingSEIMessage();
    if (!timing || !sps.vuiParameters || !sps.vuiParameters->pic_struct_present_flag)
        return std::nullopt;
    return timing->pic_struct;
}

// A stream with frame macroblocks only is a full frame, whatever its SEI messages say. For others
// pic_struct decides if there is one; without it, macroblock-adaptive or field coding means
// separate fields.
FrameLayoutModes frameLayout(AVCCodedPictureData const& picture, SequenceParameterSet const& sps, bool rp2027)
{
    if (sps.frame_mbs_only_flag)
        return FrameLayoutModes::FullFrame;
    // Under RP 2027 neither pic_struct nor the coding of the single picture is consulted.
    if (rp2027)
        return FrameLayoutModes::SeparateFields;
    std::optional<std::uint8_t> const picStruct = picStructOf(picture, sps);
    // An empty optional compares less than any value, so a picture without pic_struct passes on to
    // the fallback below.
    if (picStruct >= PIC_STRUCT_FRAME_DOUBLING)
        return FrameLayoutModes{UNKNOWN_FRAME_LAYOUT};
    bool const fields =
        picStruct ? picStruct != PIC_STRUCT_FRAME : sps.mb_adaptive_frame_field_flag || picture.isFieldCoded();
    return fields ? FrameLayoutModes::SeparateFields : FrameLayoutModes::FullFrame;
}

std::uint8_t fieldDominance(AVCCodedPictureData const& picture, SequenceParameterSet const& sps)
{
    if (picture.isFieldCoded()) {
        // The unit may be the second field of its frame, which reverses the conclusion. A bottom
        // field that starts the frame means bottom first, and so does a top field that does not
        // start it.
        bool const bottomFirst = picture.firstSlice().bottom_field_flag == picture.startsFrame();
        return bottomFirst ? FieldDominances::BOTTOM_FIELD : FieldDominances::TOP_FIELD;
    }
    // An empty value equals neither constant, so the top field is first by default.
    std::optional<std::uint8_t> const picStruct = picStructOf(picture, sps);
    bool const bottomFirst = picStruct == PIC_STRUCT_BOTTOM_TOP || picStruct == PIC_STRUCT_BOTTOM_TOP_BOTTOM;
    return bottomFirst ? FieldDominances::BOTTOM_FIELD : FieldDominances::TOP_FIELD;
}

/// The part of a frame that cropping leaves, in luma samples.
struct Rectangle {
    std::int64_t left;
    std::int64_t top;
    std::int64_t width;
    std::int64_t height;
};

// Cropping offsets count in units that depend on the chroma format and on whether fields are
// possible. For 4:2:0 with fields the vertical unit is 2 * 2 = 4 lines, so a bottom offset of 2
// trims 2 * 544 = 1088 lines to 1080.
Rectangle croppedFrame(SequenceParameterSet const& sps, SequenceProperties const& sequence)
{
    std::uint8_t const chroma = sps.chromaArrayType();
    std::int64_t const fieldsPerFrame = sps.frame_mbs_only_flag ? 1 : 2;
    bool const halfWidthChroma =
        chroma == HighProfileOnlyData::ChromaFormat_4_2_0 || chroma == HighProfileOnlyData::ChromaFormat_4_2_2;
    std::int64_t const cropUnitX = halfWidthChroma ? 2 : 1;
    std::int64_t const cropUnitY = (chroma == HighProfileOnlyData::ChromaFormat_4_2_0 ? 2 : 1) * fieldsPerFrame;

    // Signed 64-bit arithmetic lets excessive offsets give a negative size, which the check below
    // catches, where unsigned values would wrap around.
    Rectangle frame{cropUnitX * sps.frame_crop_left_offset, cropUnitY * sps.frame_crop_top_offset, 0, 0};
    frame.width = sequence.storedWidth - frame.left - cropUnitX * sps.frame_crop_right_offset;
    frame.height = sequence.storedHeight * fieldsPerFrame - frame.top - cropUnitY * sps.frame_crop_bottom_offset;
    if (frame.width <= 0 || frame.height <= 0)
        QUORVEL_THROW(InvalidFormat, "The frame cropping leaves no picture.");
    return frame;
}

/// Returns the sizes, the offsets and the aspect ratio. Heights are those of a field unless the layout is a full frame.
PictureValues dimensions(SequenceParameterSet const& sps, SequenceProperties const& sequence,
    GeometryOptions const& options, FrameLayoutModes layout)
{
    constexpr std::int64_t HD_LINES = 1080;
    bool const interlaced = !sps.frame_mbs_only_flag;
    bool const perField = interlaced && layout != FrameLayoutModes::FullFrame;
    Rectangle frame = croppedFrame(sps, sequence);
    std::int64_t sampledHeight = perField ? frame.height / 2 : frame.height;
    std::uint16_t const raster = sps.pic_height_in_map_units_minus1;
    if (options.rp2027 && options.forceRP2027SampledHeight && (raster == RASTER_1080I || raster == RASTER_1080P)) {
        // The frame height is replaced too, because the aspect ratio below is computed from it.
        // The sampled height becomes 540 for the 1080i raster and 1080 for the 1080p raster.
        frame.height = HD_LINES;
        sampledHeight = raster == RASTER_1080I ? HD_LINES / 2 : HD_LINES;
    }

    PictureValues values;
    values.storedWidth = sequence.storedWidth;
    // The sequence gives the height of a field when the stream may hold fields, so a full frame
    // needs twice that: 544 becomes 1088.
    values.storedHeight = interlaced && !perField ? 2 * sequence.storedHeight : sequence.storedHeight;
    values.displayWidth = values.sampledWidth = static_cast<std::uint32_t>(frame.width);
    values.displayHeight = values.sampledHeight = static_cast<std::uint32_t>(sampledHeight);
    if (frame.left > 0)
        values.sampledXOffset = static_cast<std::int32_t>(frame.left);
    if (frame.top > 0)
        values.sampledYOffset = static_cast<std::int32_t>(perField ? frame.top / 2 : frame.top);
    // The shape of a sample times the shape of the frame gives that of the picture: 4:3 samples in
    // 1440 x 1080 give 16:9. The product is formed in a wider type and must then fit into int. An
    // unknown sample shape gives 0.
    values.aspectRatio = narrowed<Exceptions::InvalidFormat>(
        widened(sequence.sampleAspectRatio.value_or(0)) * Rational<long long>(frame.width, frame.height));
    return values;
}

std::wstring textOf(long long value) { return std::to_wstring(value); }
std::wstring textOf(FrameLayoutModes layout) { return textOf(static_cast<long long>(layout)); }
std::wstring textOf(Rational<int> const& ratio)
{
    return textOf(ratio.numerator()) + L":" + textOf(ratio.denominator());
}

} // namespace

PictureValues geometryOf(
    AVCCodedPictureData const& picture, SequenceProperties const& sequence, GeometryOptions const& options)
{
    auto const sps = picture.getActiveSPS();
    FrameLayoutModes const layout = frameLayout(picture, *sps, options.rp2027);
    PictureValues values = dimensions(*sps, sequence, options, layout);
    values.frameLayout = layout;
    // Full frames and unknown layouts leave the dominance empty.
    if (layout == FrameLayoutModes::SeparateFields)
        values.fieldDominance = fieldDominance(picture, *sps);
    values.videoLineMap = videoLineMap(layout, *values.storedHeight);
    return values;
}

// `first` must come from `geometryOf`, since its optional values are read unchecked. The sizes are
// compared before the layout and the dominance, and the first difference throws.
void validateGeometry(PictureValues const& first, AVCCodedPictureData const& picture,
    SequenceProperties const& sequence, GeometryOptions const& options, std::uint64_t pictureNumber)
{
    auto const compare = [=](wchar_t const* property, auto const& before, auto const& now, char const* expression) {
        QUORVEL_ENFORCE(InvalidFormat, now == before, expression,
            L"Mismatching " + (property + (L" found in media. It was " + textOf(before))) + L" and changed to " +
                textOf(now) + L" on frame " + std::to_wstring(pictureNumber) + L".");
    };
    // The sizes are taken in the first layout, so that a change of the layout is reported as such.
    PictureValues const sizes = dimensions(*picture.getActiveSPS(), sequence, options, *first.frameLayout);
    compare(L"SampledWidth", *first.sampledWidth, *sizes.sampledWidth,
        "dimensionExtensionProperties.m_sampledWidth == descriptor.sampledWidth () -> value ()");
    compare(L"SampledHeight", *first.sampledHeight, *sizes.sampledHeight,
        "dimensionExtensionProperties.m_sampledHeight == descriptor.sampledHeight () -> value ()");
    compare(L"AspectRatio", *first.aspectRatio, *sizes.aspectRatio,
        "dimensionExtensionProperties.m_aspectRatio == descriptor.aspectRatio () -> value ()");

    // The line map, the subsampling and the depth follow from values that are known by now to be unchanged.
    PictureValues const now = geometryOf(picture, sequence, options);
    compare(
        L"FrameLayout", *first.frameLayout, *now.frameLayout, "frameLayout == descriptor.frameLayout () -> value ()");
    // An empty dominance counts as 0, so two full frames agree.
    compare(L"FieldDominance", first.fieldDominance.value_or(0), now.fieldDominance.value_or(0),
        "fieldDominance == oldFieldDominance");
}

} // namespace Quorvel::GenericContainer::MPEG::AVC
