#include "MPEG4VideoMetadataCollector.h"

#include "DecoderSpecificInfo.h"
#include "MPEGHeaders.h"

#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/GenericContainer/DescriptorValues.h>
#include <Quorvel/GenericContainer/MPEG/ColourLabels.h>
#include <Quorvel/Metadata/Structural/CDCIEssenceDescriptor.h>
#include <Quorvel/Metadata/Structural/CodingEquationsULs.h>
#include <Quorvel/Metadata/Structural/ColorPrimariesULs.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Metadata/Structural/TransferCharacteristicsULs.h>
#include <Quorvel/Templates/Fractions.h>

namespace Quorvel::GenericContainer::MPEG::MPEG4 {

using namespace Metadata::Structural;
using Templates::Rational;

namespace {

constexpr KLV::ValueLabel<"03.04.01.02.02.01.20.02.03"> mpegCompressionUL;

constexpr std::array<std::int32_t, 2> LINES_OF_625 = {23, 336};
constexpr std::array<std::int32_t, 2> LINES_OF_525 = {23, 286};

bool isSixtyHertzFamily(Rational<int> const& rate) { return rate.denominator() == 1001 || rate == 30 || rate == 60; }

} // namespace

MPEG4VideoMetadataCollector::MPEG4VideoMetadataCollector(
    Setup const& setup, Types::UniversalLabel const& essenceContainer, bool validate)
    : MetadataBuilder(setup),
      essenceContainer_(essenceContainer),
      validate_(validate)
{
}

void MPEG4VideoMetadataCollector::receiveHeaders(MPEGHeaders const& headers)
{
    if (finished_)
        return;
    if (countUnit(DataDefinitionULs::picture(), headers.frameRate()))
        createDescriptors(headers);
    else if (validate_)
        validateHeaders(headers);
}

auto MPEG4VideoMetadataCollector::extractStoredRectangle(MPEGHeaders const& headers) const -> StoredRectangle
{
    auto const& layer = headers.videoObjectLayer;
    StoredRectangle stored{layer.video_object_layer_width, layer.video_object_layer_height, layer.interlaced};
    if (headers.decoderSpecificInfo)
        stored.frameHeight = roundedUp(editRate_) == 25 ? 288 : 240;
    return stored;
}

void MPEG4VideoMetadataCollector::createDescriptors(MPEGHeaders const& headers)
{
    stored_ = extractStoredRectangle(headers);
    Rational<int> const shape(static_cast<int>(stored_.width), static_cast<int>(stored_.frameHeight));
    PictureValues picture{
        .pictureEssenceCoding = mpegCompressionUL(),
        .frameLayout = stored_.interlaced ? FrameLayoutModes::SeparateFields : FrameLayoutModes::FullFrame,
        .storedWidth = stored_.width,
        .storedHeight = stored_.height(),
        .videoLineMap = isSixtyHertzFamily(editRate_) ? LINES_OF_525 : LINES_OF_625,
        .aspectRatio = shape * headers.pixelAspectRatio().value_or(1),
        .captureGamma = TransferCharacteristicsULs::itu709(),
        .codingEquations = CodingEquationsULs::itu709(),
        .colorPrimaries = ColorPrimariesULs::itu709(),
    };
    auto const& signal = headers.visualObject.videoSignalType;
    if (signal.video_signal_type && signal.colour_description)
        setColourLabels(picture, signal.colours, validate_);

    auto& descriptor = createDescriptor<CDCIEssenceDescriptor>(
        StructuralMetadataKeys::cdciEssenceDescriptor(), essenceContainer_, editRate_);
    describe(descriptor, picture);
    describe(descriptor, CDCIValues{.componentDepth = 8, .horizontalSubsampling = 2});
    addDecoderSpecificInfo(partitionMetadata(), descriptor, headers, editRate_);
}

void MPEG4VideoMetadataCollector::validateHeaders(MPEGHeaders const& headers) const
{
    StoredRectangle const now = extractStoredRectangle(headers);
    QUORVEL_ENFORCE(InvalidFormat, now.interlaced == stored_.interlaced,
        "headers.videoObjectLayer.interlaced.data () == (cdciDescriptor_ -> frameLayout () -> value () == 1)",
        "Bitstream interlaced information has changed.");
    enforceUnchanged("storedWidth == cdciDescriptor_ -> storedWidth () -> value ()", "stored width", stored_.width,
        now.width, sampleIndex_);
    enforceUnchanged("storedHeight == cdciDescriptor_ -> storedHeight () -> value ()", "stored height",
        stored_.height(), now.height(), sampleIndex_);
}

} // namespace Quorvel::GenericContainer::MPEG::MPEG4
