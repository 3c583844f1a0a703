/*
 * Describes a JPEG 2000 picture track from the header values of a codestream, and counts the
 * codestreams that arrive. processFrame() takes every edit unit, but goes on to build descriptors
 * only when countUnit() asks for it. The helper functions first derive plain values from the image
 * size, the wrapping and the colour space; these are then written to a picture descriptor of the
 * fitting class and to a JPEG 2000 sub-descriptor. For field-based wrappings, currentSampleCount()
 * turns the count of codestreams into one of frames.
 */
#include <Quorvel/GenericContainer/JPEG2000/MetadataCollector.h>

#include <Quorvel/GenericContainer/DescriptorValues.h>
#include <Quorvel/GenericContainer/JPEG2000/Profiles.h>
#include <Quorvel/GenericContainer/SubDescriptors.h>
#include <Quorvel/GenericContainer/VideoRaster.h>
#include <Quorvel/Metadata/Structural/CDCIEssenceDescriptor.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/JPEG2000PictureSubDescriptor.h>
#include <Quorvel/Metadata/Structural/RGBAEssenceDescriptor.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Metadata/Structural/TransferCharacteristicsULs.h>
#include <Quorvel/Templates/Fractions.h>
#include <Quorvel/Templates/SafeCast.h>

#include <algorithm>
#include <array>

namespace Quorvel::GenericContainer::JPEG2000 {

using namespace Essence::JPEG2000;
using namespace Metadata::Structural;
using Analyzer = JPEG2000EssenceAnalyzer;

namespace {

VideoRaster rasterOf(ImageTileSize const& siz, bool fieldBased)
{
    // Standard-definition frames may have 16 lines more than their active picture.
    bool const extended = siz.ySiz == 480 + 16 || siz.ySiz == 576 + 16;
    // The extra lines are left out for the lookup alone: a height of 496 is looked up as 480, and
    // 592 as 576, while the stored height keeps all its lines.
    return videoRasterOf(extended ? siz.ySiz - 16 : siz.ySiz, fieldBased);
}

/// Takes standard definition for 4:3, and the samples of all other pictures for square.
Templates::Rational<int> aspectRatioOf(ImageTileSize const& siz, VideoRaster const& raster, bool fieldBased)
{
    if (raster.signalStandard == SignalStandards::ITU_601 || raster.signalStandard == SignalStandards::ITU_1358)
        return {4, 3};
    // A field has half the lines of its frame, so its height counts twice: 1920 x 540 gives
    // 1920:1080, which is 16:9. The factor is a long long, so that doubling a large 32-bit height
    // cannot overflow.
    Templates::Rational<long long> const ratio(siz.xSiz, siz.ySiz * (fieldBased ? 2LL : 1LL));
    return narrowed<Exceptions::InvalidFormat>(ratio);
}

// Gathers the properties that all picture descriptors share, whatever the colour space. Throws
// InvalidFormat for values that the properties cannot hold.
PictureValues pictureValuesOf(ImageTileSize const& siz, Wrapping const& wrapping)
{
    VideoRaster const raster = rasterOf(siz, wrapping.isFieldBased());
    PictureValues values;
    values.pictureEssenceCoding = pictureEssenceCodingOf(siz.rSiz);
    values.signalStandard = raster.signalStandard;
    values.frameLayout = wrapping.frameLayout;
    values.storedWidth = values.sampledWidth = values.displayWidth = siz.xSiz;
    values.storedHeight = values.sampledHeight = values.displayHeight = siz.ySiz;
    // The header has unsigned 32-bit offsets but the property is an int, so an offset above
    // 2147483647 is refused rather than turned negative.
    values.sampledXOffset = Templates::safeCast<int, Exceptions::InvalidFormat>(siz.xOSiz);
    values.sampledYOffset = Templates::safeCast<int, Exceptions::InvalidFormat>(siz.yOSiz);
    values.storedF2Offset = values.displayXOffset = values.displayYOffset = values.displayF2Offset = 0;
    values.videoLineMap = raster.videoLineMap;
    values.aspectRatio = aspectRatioOf(siz, raster, wrapping.isFieldBased());
    // For whole frames the property is left unset.
    if (wrapping.isFieldBased())
        values.fieldDominance = FieldDominances::TOP_FIELD;
    // This must follow the assignment from the raster, since the cinema standard replaces the one
    // found by the number of lines.
    if (isCinemaProfile(siz.rSiz)) {
        values.signalStandard = SignalStandards::SMPTE_428;
        values.captureGamma = TransferCharacteristicsULs::st_dcdm();
    }
    return values;
}

/// Returns 0 unless the separation of the chroma samples is a multiple of that of the luma samples.
std::uint32_t subsampling(std::uint8_t luma, std::uint8_t chroma)
{
    // Separations of 1 and 2 give 2, while 2 and 3 give 0 because 3 % 2 leaves 1. Zero is tested
    // first, since the remainder would divide by it.
    return luma != 0 && chroma % luma == 0 ? chroma / luma : 0;
}

// Finds where the chroma samples lie relative to luma. `offsets` must have at least three entries,
// which the caller checks.
std::uint8_t colorSitingOf(std::vector<ComponentRegistration::Components> const& offsets)
{
    // Registration offsets count in 1/65536 of a component's own sample separation, so 0x4000 is a
    // quarter. With chroma subsampled by two, that quarter is half the distance between luma
    // samples, hence their midpoint.
    constexpr int QUARTER_SEPARATION = 0x4000;
    auto const chromaIsShiftedBy = [&](int x, int y) {
        // Both chroma components must have the same offset; if they differ, no position matches
        // and the result is UNKNOWN.
        return offsets[1] == offsets[2] && offsets[1].xcrg - offsets[0].xcrg == x &&
               offsets[1].ycrg - offsets[0].ycrg == y;
    };
    // With luma at (0, 0) and both chroma components at (0x4000, 0), this test fails and the next
    // one gives HORIZONTAL_MID_POINT.
    if (chromaIsShiftedBy(0, 0))
        return ColorSitings::CO_SITED;
    if (chromaIsShiftedBy(QUARTER_SEPARATION, 0))
        return ColorSitings::HORIZONTAL_MID_POINT;
    if (chromaIsShiftedBy(0, QUARTER_SEPARATION))
        return ColorSitings::VERTICAL_MID_POINT;
    return chromaIsShiftedBy(QUARTER_SEPARATION, QUARTER_SEPARATION) ? ColorSitings::QUINCUNX : ColorSitings::UNKNOWN;
}

CDCIValues cdciValuesOf(Info const& info)
{
    auto const& components = info.siz.components;
    CDCIValues values{.horizontalSubsampling = 0, .reversedByteOrder = false, .paddingBits = 0};
    // The last component stands for all of them, and a codestream without components gets a depth
    // of 0.
    values.componentDepth = components.empty() ? 0 : components.back().depth();
    // Luma and chroma can be told apart only among exactly three components; otherwise the
    // subsampling stays 0 and the siting unset.
    if (components.size() != 3)
        return values;
    values.horizontalSubsampling = subsampling(components[0].xRSiz, components[1].xRSiz);
    // A result of 0 leaves the vertical property unset, whereas the horizontal one is written even
    // as 0.
    if (std::uint32_t const vertical = subsampling(components[0].yRSiz, components[1].yRSiz))
        values.verticalSubsampling = vertical;
    // The registration marker segment is optional, so its list may be empty or too short to index.
    if (info.crg.components.size() >= 3)
        values.colorSiting = colorSitingOf(info.crg.components);
    return values;
}

// Writes the component layout and the range of the sample values. The order of the codes must
// match that of the components in the codestream.
void describeComponents(RGBAEssenceDescriptor& descriptor, ImageTileSize const& siz, Analyzer::ColorSpace colorSpace)
{
    using Component = Types::RGBALayout::RGBAComponent;
    using Codes = std::array<std::uint8_t, 4>;
    Codes codes = {Component::RED, Component::GREEN, Component::BLUE, Component::ALPHA};
    if (colorSpace == Analyzer::XYZ && isCinemaProfile(siz.rSiz))
        codes = {Component::COLOR_X, Component::COLOR_Y, Component::COLOR_Z, Component::ALPHA};
    else if (colorSpace == Analyzer::XYZ)
        codes = {'X', 'Y', 'Z', Component::ALPHA};

    Types::RGBALayout layout;
    int largestDepth = 0;
    for (unsigned int i = 0; i < siz.components.size(); ++i) {
        // A fifth component and those after it have no code here, but still enter the layout with
        // their depth.
        auto const code = i < codes.size() ? Component::Code{codes[i]} : Component::NULL_COMPONENT;
        layout.set(i, {code, siz.components[i].depth()});
        largestDepth = std::max<int>(largestDepth, siz.components[i].depth());
    }
    descriptor.pixelLayout(&layout);
    // The property has 32 bits, and deeper components get its largest value.
    auto const maximum = static_cast<std::uint32_t>((std::uint64_t{1} << std::min(largestDepth, 32)) - 1);
    // For 12-bit components this is (1 << 12) - 1 = 4095. The shift is done in 64 bits, because a
    // 32-bit value cannot be shifted by 32.
    setProperty(descriptor, &RGBAEssenceDescriptor::componentMaxRef, maximum);
    setProperty(descriptor, &RGBAEssenceDescriptor::componentMinRef, 0u);
}

void describeCodestream(JPEG2000PictureSubDescriptor& descriptor, Info const& info)
{
    using Set = JPEG2000PictureSubDescriptor;
    ImageTileSize const& siz = info.siz;
    setProperty(descriptor, &Set::rsiz, siz.rSiz);
    setProperty(descriptor, &Set::xsiz, siz.xSiz);
    setProperty(descriptor, &Set::ysiz, siz.ySiz);
    setProperty(descriptor, &Set::xOsiz, siz.xOSiz);
    setProperty(descriptor, &Set::yOsiz, siz.yOSiz);
    setProperty(descriptor, &Set::xTsiz, siz.xTSiz);
    setProperty(descriptor, &Set::yTsiz, siz.yTSiz);
    setProperty(descriptor, &Set::xTOsiz, siz.xTOSiz);
    setProperty(descriptor, &Set::yTOsiz, siz.yTOSiz);
    setProperty(descriptor, &Set::csiz, siz.cSiz);
    // The current count serves as the index, so each component is added behind the previous one,
    // in codestream order.
    for (auto const& component : siz.components)
        descriptor.addJ2KPictureComponent(
            descriptor.j2KPictureComponentCount(), {component.sSiz, component.xRSiz, component.yRSiz});

    // A marker of 0 means that the segment was not read. The test must come before `spcod` is
    // dereferenced.
    if (CodingStyleDefault const& cod = info.cod; cod.marker != 0)
        setProperty(descriptor, &Set::codingStyleDefault,
            Types::J2KCodingStyleDefault(cod.scod, cod.sGcod, cod.spcod->data(), cod.spcod->size()));
    if (QuantisationDefault const& qcd = info.qcd; qcd.marker != 0)
        setProperty(descriptor, &Set::quantisationDefault,
            Types::J2KQuantisationDefault(qcd.sqcd, qcd.sPgcd->data(), qcd.sPgcd->size()));
}

} // namespace

MetadataCollector::MetadataCollector(Setup const& setup, Wrapping const& wrapping, Analyzer::ColorSpace colorSpace)
    : MetadataBuilder(setup),
      wrapping_(wrapping),
      colorSpace_(colorSpace)
{
}

void MetadataCollector::processFrame(Templates::Rational<int> const& editRate, Info const& info, int codestreams)
{
    // Every edit unit must pass through here to be counted, even when its header values are not
    // needed. Without the return, another descriptor would be made.
    if (!countUnit(DataDefinitionULs::picture(), editRate, codestreams))
        return;
    // The track has been made with the frame rate, and keeps it.
    if (wrapping_.hasFieldRate())
        editRate_ = editRate * 2;

    // These values may raise InvalidFormat, and as they are worked out first, no descriptor exists
    // yet when that happens.
    PictureValues const values = pictureValuesOf(info.siz, wrapping_);
    // This hands `editRate_` to the descriptor, so the doubling has to come before it: with
    // field-rate wrapping, 25 arrives as 50.
    GenericPictureEssenceDescriptor& descriptor = createPictureDescriptor(info);
    describe(descriptor, values);
    auto& subDescriptor = appendSubDescriptor<JPEG2000PictureSubDescriptor>(
        partitionMetadata(), descriptor, StructuralMetadataKeys::jpeg2000PictureSubDescriptor());
    describeCodestream(subDescriptor, info);
}

/// Makes the descriptor of the colour space, with the properties that only its class has.
GenericPictureEssenceDescriptor& MetadataCollector::createPictureDescriptor(Info const& info)
{
    Types::UniversalLabel const container = wrapping_.essenceContainer();
    if (colorSpace_ == Analyzer::YCBCR) {
        auto& descriptor = createDescriptor<CDCIEssenceDescriptor>(
            StructuralMetadataKeys::cdciEssenceDescriptor(), container, editRate_);
        describe(descriptor, cdciValuesOf(info));
        return descriptor;
    }
    if (colorSpace_ == Analyzer::RGB || colorSpace_ == Analyzer::XYZ) {
        auto& descriptor = createDescriptor<RGBAEssenceDescriptor>(
            StructuralMetadataKeys::rgbaEssenceDescriptor(), container, editRate_);
        describeComponents(descriptor, info.siz, colorSpace_);
        return descriptor;
    }
    // Any other colour space gets the generic class, which has no component properties to fill.
    return createDescriptor<GenericPictureEssenceDescriptor>(
        StructuralMetadataKeys::genericPictureEssenceDescriptor(), container, editRate_);
}

// Counts in frames, to match the rate of the track: 50 fields make 25 samples, and 51 raise
// InvalidFormat because a frame lacks its second field.
long long MetadataCollector::currentSampleCount() const
{
    long long const codestreams = MetadataBuilder::currentSampleCount();
    if (!wrapping_.isFieldBased() || noEssenceTracks())
        return codestreams;
    QUORVEL_ENFORCE(InvalidFormat, codestreams % 2 == 0, "result % 2 == 0",
        "Misaligned interlace signal. Second field is missing at the end of stream.");
    return codestreams / 2;
}

} // namespace Quorvel::GenericContainer::JPEG2000
