/*
 * Describes a ProRes stream by its first frame and only counts the later ones. Frames with alpha
 * get an RGBA descriptor, whose pixel layout can list alpha among the components, and the others a
 * CDCI one. The rest is the same for both: the colour codes of the frame header become labels, and
 * size, scan and raster become picture values. The container constraints are seen to last, since
 * the descriptor that carries them may be the one just made.
 */
#include <Quorvel/GenericContainer/ProRes/ProResMetadataCollector.h>

#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/GenericContainer/DescriptorValues.h>
#include <Quorvel/GenericContainer/ProRes/ProResUtilities.h>
#include <Quorvel/GenericContainer/SubDescriptors.h>
#include <Quorvel/GenericContainer/VideoRaster.h>
#include <Quorvel/Metadata/Structural/CDCIEssenceDescriptor.h>
#include <Quorvel/Metadata/Structural/CodingEquationsULs.h>
#include <Quorvel/Metadata/Structural/ColorPrimariesULs.h>
#include <Quorvel/Metadata/Structural/ContainerConstraintsSubDescriptor.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/MultipleDescriptor.h>
#include <Quorvel/Metadata/Structural/RGBAEssenceDescriptor.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Metadata/Structural/TransferCharacteristicsULs.h>
#include <Quorvel/Templates/SafeCast.h>

namespace Quorvel::GenericContainer::ProRes {

using namespace Essence::ProRes;
using namespace Metadata::Structural;

namespace {

using OptionalLabel = std::optional<Types::UniversalLabel>;

constexpr KLV::ValueLabel<"0d.04.01.02.02.03.06.00.00"> PICTURE_CODING;

// These codes are compared in captureGammaOf too, which is why they stand outside
// colorPrimariesOf.
enum ColorPrimaries { BT_709 = 1, BT_601_625 = 5, BT_601_525 = 6, BT_2020 = 9, P3_D65 = 12 };

OptionalLabel colorPrimariesOf(FrameHeader const& header)
{
    switch (header.color_primaries) {
    case BT_709:
        return ColorPrimariesULs::itu709();
    case BT_601_625:
        return ColorPrimariesULs::itu470_pal();
    case BT_601_525:
        return ColorPrimariesULs::st170m();
    case BT_2020:
        return ColorPrimariesULs::itu2020();
    case P3_D65:
        return ColorPrimariesULs::p3d65();
    // A code that is not listed, such as 2, yields no label rather than a default one.
    default:
        return std::nullopt;
    }
}

OptionalLabel captureGammaOf(FrameHeader const& header)
{
    // One code stands for the function of BT.601, BT.709 and BT.2020, so the primaries choose among their labels.
    enum TransferCharacteristic { VIDEO_GAMMA = 1, ST_2084 = 16, HYBRID_LOG_GAMMA = 18 };
    int const transfer = header.transfer_characteristic;
    int const primaries = header.color_primaries;
    // These two functions have one label each, whatever the primaries are, so they are settled
    // first.
    if (transfer == HYBRID_LOG_GAMMA)
        return TransferCharacteristicsULs::hlg_oetf();
    if (transfer == ST_2084)
        return TransferCharacteristicsULs::st2084();
    if (transfer == VIDEO_GAMMA && primaries == BT_2020)
        return TransferCharacteristicsULs::itu2020();
    // Code 1 gives the BT.709 label with primaries 1, 5 or 6, and the BT.2020 label with 9. With
    // P3_D65 or an unlisted code there is no label, as the choice would be a guess.
    if (transfer == VIDEO_GAMMA && (primaries == BT_709 || primaries == BT_601_625 || primaries == BT_601_525))
        return TransferCharacteristicsULs::itu709();
    return std::nullopt;
}

OptionalLabel codingEquationsOf(FrameHeader const& header)
{
    // The numbers differ in meaning from those of the primaries: 6 is the one matrix code for
    // BT.601 here, while its primaries have the two codes 5 and 6.
    enum MatrixCoefficients { MATRIX_709 = 1, MATRIX_601 = 6, MATRIX_2020 = 9 };
    switch (header.matrix_coefficients) {
    case MATRIX_709:
        return CodingEquationsULs::itu709();
    case MATRIX_601:
        return CodingEquationsULs::itu601();
    case MATRIX_2020:
        return CodingEquationsULs::itu2020_ncl();
    default:
        return std::nullopt;
    }
}

PictureValues pictureValuesOf(ProResFrameData const& frame)
{
    FrameHeader const& header = frame.header;
    PictureValues values;
    // Byte 14 of the label is one higher than the number of the profile: 0 gives 1 and 3 gives 4.
    auto const coding = static_cast<std::uint8_t>(ProResUtilities::determineProResProfile(header) + 1);
    values.pictureEssenceCoding = withBytes(PICTURE_CODING(), 14, {coding});
    values.storedWidth = values.sampledWidth = values.displayWidth = header.horizontal_size.data();
    // The width comes from the frame header, but the height from the first picture. In an
    // interlaced frame a picture is one field, so 1080 lines are stored as 540, which goes with
    // the separate fields set below.
    values.storedHeight = values.sampledHeight = values.displayHeight = frame.firstPicture.picture_vertical_size;

    // Anything but PROGRESSIVE is marked as unknown at first. The interlaced modes are put right
    // just below, so the mark remains only for a mode that is neither.
    values.frameLayout =
        header.interlace_mode == PROGRESSIVE ? FrameLayoutModes::FullFrame : FrameLayoutModes{UNKNOWN_FRAME_LAYOUT};
    if (header.isInterlaced()) {
        values.frameLayout = FrameLayoutModes::SeparateFields;
        values.fieldDominance = FieldDominances::TOP_FIELD;
    }
    // The field dominance is the same for both field orders, so this offset is what tells a frame
    // with the bottom field first.
    if (header.interlace_mode == BOTTOM_FIELD_FIRST)
        values.storedF2Offset = -1;

    // The lookup gets the height of one picture too, so 1080 interlaced lines are asked for as 540
    // with the flag set.
    VideoRaster const raster = videoRasterOf(frame.firstPicture.picture_vertical_size, header.isInterlaced());
    values.videoLineMap = raster.videoLineMap;
    // Without a standard for this raster the property keeps its initial value.
    if (raster.signalStandard != SignalStandards::NONE)
        values.signalStandard = raster.signalStandard;

    values.captureGamma = captureGammaOf(header);
    values.codingEquations = codingEquationsOf(header);
    values.colorPrimaries = colorPrimariesOf(header);
    return values;
}

} // namespace

ProResMetadataCollector::ProResMetadataCollector(
    Setup const& setup, Types::UniversalLabel const& essenceContainer, unsigned int componentDepth)
    : MetadataBuilder(setup),
      essenceContainer_(essenceContainer),
      componentDepth_(componentDepth)
{
}

void ProResMetadataCollector::processEditUnit(ProResFrameData const& frame, Templates::Rational<int> const& editRate)
{
    if (!countUnit(DataDefinitionULs::picture(), editRate))
        return;
    PictureDescriptor& descriptor = ProResUtilities::hasAlpha(frame.header) ? createRGBADescriptor(frame.header)
                                                                            : createCDCIDescriptor(frame.header);
    describe(descriptor, pictureValuesOf(frame));
    Templates::Rational<int> const aspectRatio = ProResUtilities::computeAspectRatio(frame.header);
    // A computed ratio of 0 means that there is none to state, and is written as 0/0 instead of
    // being converted.
    setProperty(descriptor, &PictureDescriptor::aspectRatio,
        aspectRatio == 0 ? Types::Rational(0, 0) : Types::Rational(aspectRatio));
    createConstrainedContainerSubDescriptorAsNeeded(descriptor);
}

GenericPictureEssenceDescriptor& ProResMetadataCollector::createCDCIDescriptor(FrameHeader const& header)
{
    auto& descriptor = createDescriptor<CDCIEssenceDescriptor>(
        StructuralMetadataKeys::cdciEssenceDescriptor(), essenceContainer_, editRate_);
    // Any chroma format other than 4:4:4 is taken as 4:2:2, with half the chroma samples across
    // and the full number down.
    describe(descriptor, CDCIValues{.componentDepth = componentDepth_,
                             .horizontalSubsampling = header.chroma_format == CHROMA_444 ? 1 : 2,
                             .verticalSubsampling = 1});
    return descriptor;
}

GenericPictureEssenceDescriptor& ProResMetadataCollector::createRGBADescriptor(FrameHeader const& header)
{
    using Component = Types::RGBALayout::RGBAComponent;
    // A layout keeps a depth in eight bits. The checked cast refuses a depth of 300, which a plain
    // cast would turn into 44.
    auto const depth = Templates::safeCast<std::uint8_t, Exceptions::InvalidType>(componentDepth_);
    // This method is called only for frames with alpha, so a type other than ALPHA_8_BITS is taken
    // as 16 bits.
    std::uint8_t const alphaDepth = header.alpha_channel_type == ALPHA_8_BITS ? 8 : 16;
    Types::RGBALayout layout;
    // Despite the class of the descriptor the samples stay luma and colour difference, so the
    // layout names these and not red, green and blue.
    layout.set(0, {Component::LUMA, depth});
    layout.set(1, {Component::COLOR_DIFFERENCE_U, depth});
    layout.set(2, {Component::COLOR_DIFFERENCE_V, depth});
    layout.set(3, {Component::ALPHA, alphaDepth});

    auto& descriptor = createDescriptor<RGBAEssenceDescriptor>(
        StructuralMetadataKeys::rgbaEssenceDescriptor(), essenceContainer_, editRate_);
    descriptor.pixelLayout(&layout);
    return descriptor;
}

/// Sees to it that the top descriptor of the package has one such sub-descriptor.
void ProResMetadataCollector::createConstrainedContainerSubDescriptorAsNeeded(PictureDescriptor& descriptor)
{
    // If the package has a multiple descriptor, that one is on top and the sub-descriptor belongs
    // there; otherwise the picture descriptor is itself the top.
    FileDescriptor* top = setup().multipleDescriptor;
    if (!top)
        top = &descriptor;
    // A multiple descriptor may already have such a sub-descriptor when this runs, so it is
    // searched before one is added.
    for (unsigned int i = 0; i < top->linkedSubDescriptorsCount(); ++i) {
        if (dynamic_cast<ContainerConstraintsSubDescriptor const*>(top->linkedSubDescriptor(i)))
            return;
    }
    appendSubDescriptor<ContainerConstraintsSubDescriptor>(
        partitionMetadata(), *top, StructuralMetadataKeys::containerConstraintsSubDescriptor());
}

} // namespace Quorvel::GenericContainer::ProRes
