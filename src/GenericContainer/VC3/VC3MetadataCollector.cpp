/*
 * Builds the picture descriptor of a VC-3 stream. processEditUnit() counts the incoming pictures
 * and goes on only when countPicture() asks for a description. It then derives the sample layout,
 * lets that choose and create the descriptor, and fills in the picture values and the aspect
 * ratio. Throughout, Compression::isResolutionIndependent() decides whether a value comes from the
 * stream's header or from the properties of the compression ID.
 */
#include "VC3MetadataCollector.h"

#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/GenericContainer/VC3/Compression.h>
#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Metadata/Structural/TransferCharacteristicsULs.h>

namespace Quorvel::GenericContainer::VC3 {

using namespace Metadata::Structural;

namespace {

// pictureValuesOf() overwrites the version byte and byte 13 with the values of the compression ID.
constexpr KLV::ValueLabel<"0a.04.01.02.02.71.00.00.00"> PICTURE_CODING;
constexpr int LABEL_CODE_BYTE = 13;

std::array<std::int32_t, 2> videoLineMapOf(std::uint32_t width, std::uint32_t height, bool interlaced)
{
    // Tested before the sizes, because an interlaced 1920 x 1080 picture would otherwise match the
    // progressive row below and get 42.
    if (interlaced)
        return {21, 584};
    if (height == 720 && (width == 960 || width == 1280))
        return {26, 0};
    if ((height == 1080 && (width == 1440 || width == 1920 || width == 2048)) ||
        (height == 2160 && (width == 3840 || width == 4096)) || (height == 4320 && (width == 7680 || width == 8192)))
        return {42, 0};
    // A size that is not listed, such as 1280 x 1080, gets a map of zeros and no error.
    return {0, 0};
}

/// Returns 0/0 when the stream does not tell.
Types::Rational aspectRatioOf(VC3ImageInformation const& image, Compression const& compression)
{
    // Zero means that the header gave no pixel aspect ratio. A compression ID with a fixed size
    // then implies 16:9.
    if (image.pixelAspectRatio == 0)
        return compression.isResolutionIndependent() ? Types::Rational(0, 0) : Types::Rational(16, 9);
    // Without frame encoding the line count is doubled to that of a frame. Square pixels at 1920 x
    // 1080 give 1920 / 1080 = 16:9, and so do fields of 540 lines.
    int const frameHeight = image.activeLinesPerFrame * (image.frameEncoding ? 1 : 2);
    return Types::Rational(image.pixelAspectRatio * Templates::Rational<int>(image.samplesPerLine, frameHeight));
}

PictureValues pictureValuesOf(VC3ImageInformation const& image, Compression const& compression)
{
    bool const fromHeader = compression.isResolutionIndependent();
    // Interlacing is taken from the compression ID here, not from the interlaced flag of the
    // header.
    bool const interlaced = compression.isInterlaced();
    std::uint32_t const width = fromHeader ? image.samplesPerLine : compression.width;
    std::uint32_t const height = fromHeader ? image.activeLinesPerFrame : compression.height;

    PictureValues values;
    auto const coding = withBytes(PICTURE_CODING(), LABEL_VERSION_BYTE, {compression.labelVersion});
    values.pictureEssenceCoding = withBytes(coding, LABEL_CODE_BYTE, {compression.labelCode});
    values.frameLayout = interlaced ? FrameLayoutModes::SeparateFields : FrameLayoutModes::FullFrame;
    values.storedWidth = values.sampledWidth = values.displayWidth = width;
    // With separate fields the heights are those of one field, so 1080 becomes 540. The line map
    // below is still looked up by the full height.
    values.storedHeight = values.sampledHeight = values.displayHeight = interlaced ? height / 2 : height;
    values.videoLineMap = videoLineMapOf(width, height, interlaced);
    // IDs with a fixed size count as BT.709 without a look at the header. For a colour volume that
    // neither branch covers, the gamma stays unset.
    if (!fromHeader || image.colorVolume == ColorVolume::BT_709)
        values.captureGamma = TransferCharacteristicsULs::itu709();
    else if (image.hasBT2020Colors())
        values.captureGamma = TransferCharacteristicsULs::itu2020();
    return values;
}

CDCIValues sampleValuesOf(VC3ImageInformation const& image, Compression const& compression)
{
    // These are the values for an ID with a fixed format. The block below replaces all three for a
    // resolution independent one.
    CDCIValues values{.componentDepth = compression.depths.least,
        .horizontalSubsampling = compression.samplings.is444 ? 1 : 2,
        .verticalSubsampling = 1};
    if (compression.isResolutionIndependent()) {
        // VC3ImageInformation::update() assigns no subsampling for a reserved SSC code when
        // validation is off, and such a picture cannot be described.
        if (image.chromaSubSampling == ChromaSubSampling::UNDEFINED)
            QUORVEL_THROW(Assertion, "Unexpected value for chromaSubSampling.");
        values.componentDepth = image.bit_depth;
        values.horizontalSubsampling = image.chromaSubSampling == ChromaSubSampling::CHROMA_444 ? 1 : 2;
        values.verticalSubsampling = image.chromaSubSampling == ChromaSubSampling::CHROMA_420 ? 2 : 1;
    }
    // Follows the replacement above, so that alpha gets the final component depth.
    if (image.alphaFlag)
        values.alphaSampleDepth = values.componentDepth;
    return values;
}

/// The colours leave out the code values that a video interface reserves, and alpha has the full range.
void setSampleRanges(RGBAEssenceDescriptor& descriptor, unsigned int depth, bool hasAlpha)
{
    // At 10 bits the largest value is 1023 and 4 codes are reserved at each end: colours span 4 to
    // 1019, alpha 0 to 1023. The depth must be at least 8, or the shift count below would wrap.
    std::uint32_t const largest = (1u << depth) - 1;
    std::uint32_t const reserved = 1u << (depth - 8);
    setProperty(descriptor, &RGBAEssenceDescriptor::componentMaxRef, largest - reserved);
    setProperty(descriptor, &RGBAEssenceDescriptor::componentMinRef, reserved);
    if (hasAlpha) {
        setProperty(descriptor, &RGBAEssenceDescriptor::alphaMaxRef, largest);
        setProperty(descriptor, &RGBAEssenceDescriptor::alphaMinRef, 0u);
    }
}

} // namespace

void VC3MetadataCollector::processEditUnit(VC3ImageInformation const& image, bool beginsFrame)
{
    // The second field of a frame passes 0, so that a pair of fields counts as one picture.
    if (!countPicture(beginsFrame ? 1 : 0))
        return;
    Compression const& compression = compressionOf(image.compressionID);
    CDCIValues const samples = sampleValuesOf(image, compression);
    // Among the IDs with a fixed format, 1256 is the one treated as RGB.
    bool const isRGB = compression.isResolutionIndependent() ? image.colorSpace == ColorSpace::RGB
                                                             : compression.id == VC3COMPRESSIONIDVALUE_1256;
    // The depth can be dereferenced because both paths of sampleValuesOf() set it.
    PictureDescriptor& descriptor =
        isRGB ? createRGBADescriptor(image, static_cast<std::uint8_t>(*samples.componentDepth))
              : createDescriptorFor(samples);
    describe(descriptor, pictureValuesOf(image, compression));
    setProperty(descriptor, &PictureDescriptor::aspectRatio, aspectRatioOf(image, compression));
}

GenericPictureEssenceDescriptor& VC3MetadataCollector::createRGBADescriptor(
    VC3ImageInformation const& image, std::uint8_t depth)
{
    using Component = Types::RGBALayout::RGBAComponent;
    Types::RGBALayout layout;
    layout.set(0, {Component::RED, depth});
    layout.set(1, {Component::GREEN, depth});
    layout.set(2, {Component::BLUE, depth});
    if (image.alphaFlag)
        layout.set(3, {Component::ALPHA, depth});

    auto& descriptor = createDescriptorFor(layout);
    // The limits stay unset for an out-of-band colour volume, whose range the stream does not
    // tell, and for depths up to 8.
    if (image.colorVolume != ColorVolume::OUT_OF_BAND && depth > 8)
        setSampleRanges(descriptor, depth, image.alphaFlag);
    return descriptor;
}

} // namespace Quorvel::GenericContainer::VC3
