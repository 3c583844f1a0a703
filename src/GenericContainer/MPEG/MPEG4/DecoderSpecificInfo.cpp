#include "DecoderSpecificInfo.h"

#include "MPEGHeaders.h"

#include <Quorvel/KLV/Constant.h>
#include <Quorvel/MetaMetadata/MetaAttributes.h>
#include <Quorvel/Metadata/Elements.h>
#include <Quorvel/Metadata/MetadataSet.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Types/OpaqueValues.h>

#include <vector>

namespace Quorvel::GenericContainer::MPEG::MPEG4 {

namespace {

constexpr KLV::ValueLabel<"01.0e.06.06.02.02.01.00.00"> SONY_HARDCODED_UNIVERSAL_LABEL_FOR_DECODER_SPECIFIC_INFO;
constexpr std::uint8_t VIDEO_OBJECT_START_CODE[] = {0x00, 0x00, 0x01, 0x04};

enum class Pixels { SQUARE, FOUR_BY_THREE, SIXTEEN_BY_NINE, OTHER };

/// The header of a rectangular, progressive layer that is 352 pixels wide, and 288 lines high at 25 Hz or else 240.
struct FixedLayer {
    int rateNumerator;
    Pixels pixels;
    KLV::Bytes<14> bytes;
};
constexpr FixedLayer decoderSpecificInfo[] = {
    {24000, Pixels::SQUARE, "00.00.01.20.05.04.57.70.28.58.20.f0.a3.1f"},
    {24000, Pixels::SIXTEEN_BY_NINE, "00.00.01.20.05.14.57.70.28.58.20.f0.a3.1f"},
    {30000, Pixels::SQUARE, "00.00.01.20.05.04.5d.4c.28.58.20.f0.a3.1f"},
    {30000, Pixels::FOUR_BY_THREE, "00.00.01.20.05.0c.5d.4c.28.58.20.f0.a3.1f"},
    {30000, Pixels::SIXTEEN_BY_NINE, "00.00.01.20.05.14.5d.4c.28.58.20.f0.a3.1f"},
    {60000, Pixels::SQUARE, "00.00.01.20.05.04.7a.98.28.58.20.f0.a3.1f"},
    {60000, Pixels::SIXTEEN_BY_NINE, "00.00.01.20.05.14.7a.98.28.58.20.f0.a3.1f"},
    {25, Pixels::SQUARE, "00.00.01.20.05.04.40.06.68.58.21.20.a3.1f"},
    {25, Pixels::FOUR_BY_THREE, "00.00.01.20.05.08.40.06.68.58.21.20.a3.1f"},
    {25, Pixels::SIXTEEN_BY_NINE, "00.00.01.20.05.10.40.06.68.58.21.20.a3.1f"},
};

/// Tells the pixels apart by the numerators of 1:1, of 12:11 and 10:11, and of 16:11 and 40:33.
Pixels pixelsOf(MPEGHeaders const& headers)
{
    switch (headers.pixelAspectRatio().value_or(0).numerator()) {
    case 1:
        return Pixels::SQUARE;
    case 10:
    case 12:
        return Pixels::FOUR_BY_THREE;
    case 16:
    case 40:
        return Pixels::SIXTEEN_BY_NINE;
    default:
        return Pixels::OTHER;
    }
}

/// The result is empty when the stream's own header is too long.
std::vector<std::uint8_t> layerHeader(MPEGHeaders const& headers, Templates::Rational<int> const& editRate)
{
    for (FixedLayer const& layer : decoderSpecificInfo) {
        if (headers.decoderSpecificInfo && layer.rateNumerator == editRate.numerator() &&
            layer.pixels == pixelsOf(headers))
            return {std::begin(layer.bytes.values), std::end(layer.bytes.values)};
    }
    DataIO::Chain const& own = headers.videoObjectLayer.bytes;
    if (own.size() > MAX_LAYER_SIZE_IN_ITEM)
        return {};
    auto const bytes = own.makeSlice(0, own.size());
    return {bytes->data(), bytes->data() + bytes->size()};
}

} // namespace

void addDecoderSpecificInfo(Metadata::PartitionMetadata& metadata, Metadata::MetadataSet& descriptor,
    MPEGHeaders const& headers, Templates::Rational<int> const& editRate)
{
    using MetaMetadata::UnknownAttribute;
    Types::LocalTag const* const tag =
        metadata.partitionDictionary()->findOrGenerate(SONY_HARDCODED_UNIVERSAL_LABEL_FOR_DECODER_SPECIFIC_INFO());
    auto& item = dynamic_cast<Metadata::SimpleElement&>(*descriptor.createInvalidElement(
        Metadata::Element::Attribute(new UnknownAttribute(*tag, UnknownAttribute::NoMetaElement))));

    std::vector<std::uint8_t> value = layerHeader(headers, editRate);
    if (value.empty())
        return;
    value.insert(value.begin(), std::begin(VIDEO_OBJECT_START_CODE), std::end(VIDEO_OBJECT_START_CODE));
    item.set(std::make_unique<Types::DataStream>(value.data(), value.size()));
}

} // namespace Quorvel::GenericContainer::MPEG::MPEG4
