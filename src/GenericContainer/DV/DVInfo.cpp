/*
 * Holds what is known of a DV stream and derives the descriptors and labels for the container from
 * it. The analyzer fills in the signal type, data rate, variant and line system while parsing.
 * createCDCIDescriptorData and createSoundDescriptorData then compute cdci_ and sound_, and return
 * false if too little is known for a full description. The two label methods start from a fixed
 * label and replace its last bytes according to the same properties.
 */
#include <Quorvel/GenericContainer/DV/DVInfo.h>

#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/GenericContainer/DV/DVParameters.h>
#include <Quorvel/GenericContainer/VideoRaster.h>
#include <Quorvel/Metadata/Structural/CodingEquationsULs.h>
#include <Quorvel/Metadata/Structural/ColorPrimariesULs.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataULs.h>
#include <Quorvel/Metadata/Structural/TransferCharacteristicsULs.h>

namespace Quorvel::GenericContainer::DV {

using namespace Metadata::Structural;
using Types::UInt32;
using Types::UInt8;

namespace {

constexpr KLV::ValueLabel<"01.0d.01.03.01.02.02.00.01"> ESSENCE_CONTAINER;
constexpr KLV::ValueLabel<"01.04.01.02.02.02.00.00.00"> PICTURE_CODING;

/// Byte 14 of the two labels of a format at 525/60. Both are one more at 625/50.
struct LabelBytes {
    std::uint8_t essenceContainer = 0;
    std::uint8_t pictureCoding = 0;
};

LabelBytes labelBytesOf(DVInfo const& info)
{
    // The variant is tested first, since an IEC 61834 stream at the 25 rate would otherwise match
    // the next case. A format that fits no case gets zeros.
    if (info.getSpecificationVariant() == SPECIFICATION_VARIANT_IEC61834)
        return {0x01, 0x01};
    if (info.getDataRate() == DATA_RATE_25)
        return {0x40, 0x01};
    if (info.getDataRate() == DATA_RATE_50)
        return {0x50, 0x03};
    if (info.getVideoSignalType() == VIDEO_SIGNAL_TYPE_1080I)
        return {0x60, 0x05};
    if (info.getVideoSignalType() == VIDEO_SIGNAL_TYPE_720P)
        return {0x62, 0x07};
    return {};
}

std::uint8_t forLineSystem(DVInfo const& info, std::uint8_t byteAt525Lines)
{
    // The essence container byte 0x40 becomes 0x41 with 625 lines, and the picture coding byte
    // 0x03 becomes 0x04.
    return static_cast<std::uint8_t>(byteAt525Lines + (is625Lines(info) ? 1 : 0));
}

using Data = DVInfo::CDCIDescriptorData;

constexpr std::uint8_t FULL_FRAME = 0;
constexpr std::uint8_t SEPARATE_FIELDS = 1;

void setRaster(Data& data, VideoRaster const& raster, std::uint32_t width, std::uint32_t frameHeight, bool interlaced)
{
    data.signalStandard = Types::SignalStandard(raster.signalStandard);
    data.videoLineMap = {raster.videoLineMap[0], raster.videoLineMap[1]};
    data.frameLayout = UInt8(interlaced ? SEPARATE_FIELDS : FULL_FRAME);
    data.storedWidth = data.sampledWidth = data.displayWidth = UInt32(width);
    // With separate fields the height is that of one field: 576 lines become 288, and 1080 become
    // 540.
    data.storedHeight = data.sampledHeight = data.displayHeight = UInt32(interlaced ? frameHeight / 2 : frameHeight);
}

/// Sets the depth and the levels of video, which grow with it.
void setDepth(Data& data, std::uint32_t bits)
{
    // Eight bits give a scale of 1 and the levels 16 and 235 with a range of 225. Ten bits give a
    // scale of 4, so 64, 940 and 897. The depth must be at least 8, or the shift would be
    // negative.
    std::uint32_t const scale = 1u << (bits - 8);
    data.componentDepth = UInt32(bits);
    data.blackRefLevel = UInt32(16 * scale);
    data.whiteRefLevel = UInt32(235 * scale);
    data.colorRange = UInt32(224 * scale + 1);
}

void setSubsampling(Data& data, std::uint32_t horizontal, std::uint32_t vertical, std::uint8_t siting)
{
    data.horizontalSubsampling = UInt32(horizontal);
    data.verticalSubsampling = UInt32(vertical);
    data.colorSiting = UInt8(siting);
}

void describeStandardDefinition(DVInfo const& info, Data& data)
{
    // Anything but an explicit progressive flag counts as interlaced, even a flag that is not
    // known.
    bool const interlaced = info.getInterlaceFlag() != INTERLACE_FLAG_PROGRESSIVE;
    if (is625Lines(info)) {
        setRaster(data, {SignalStandards::ITU_601, {23, 335}}, 720, 576, interlaced);
        data.captureGamma = TransferCharacteristicsULs::itu470_pal();
    } else {
        setRaster(data, {SignalStandards::ITU_601, {23, 285}}, 720, 480, interlaced);
        data.captureGamma = TransferCharacteristicsULs::itu709();
    }
    setDepth(data, 8);

    // The data rate goes first, because it settles the sampling whatever the line system: 4:2:2 at
    // the 50 rate. Of the rest, IEC 61834 with 625 lines has 4:2:0, and the others have 4:1:1.
    if (info.getDataRate() == DATA_RATE_50)
        setSubsampling(data, 2, 1, ColorSitings::REC_601);
    else if (is625Lines(info) && info.getSpecificationVariant() == SPECIFICATION_VARIANT_IEC61834)
        setSubsampling(data, 2, 2, ColorSitings::UNKNOWN);
    else
        setSubsampling(data, 4, 1, ColorSitings::REC_601);
}

/// The descriptor tells of the signal that was coded, which is wider and deeper than what the stream stores.
void describeHighDefinition(DVInfo const& info, Data& data)
{
    // The scanning follows from the signal type here, and the interlace flag is not asked. Any
    // other type that reaches this function is treated as 720p.
    if (info.getVideoSignalType() == VIDEO_SIGNAL_TYPE_1080I)
        setRaster(data, {SignalStandards::SMPTE_274, {21, 584}}, 1920, 1080, true);
    else
        setRaster(data, {SignalStandards::SMPTE_296, {26, 0}}, 1280, 720, false);
    setDepth(data, 10);
    setSubsampling(data, 2, 1, ColorSitings::CO_SITED);
    data.captureGamma = TransferCharacteristicsULs::itu709();
    data.colorPrimaries = ColorPrimariesULs::itu709();
    data.codingEquations = CodingEquationsULs::itu709();
}

void enforceKnown(VIDEO_SIGNAL_TYPE signalType)
{
    // Without this check an unknown type would take the high-definition branch and be described as
    // 720p.
    if (signalType == VIDEO_SIGNAL_TYPE_UNKNOWN)
        QUORVEL_THROW(InvalidFormat, "Unknown DV video type");
}

} // namespace

// The labels start as null. Standard definition sets just captureGamma, so the primaries and the
// coding equations stay null there.
DVInfo::CDCIDescriptorData::CDCIDescriptorData()
    : colorPrimaries(StructuralMetadataULs::null()),
      captureGamma(StructuralMetadataULs::null()),
      codingEquations(StructuralMetadataULs::null())
{
}

void DVInfo::reset()
{
    // The other members, such as the data rate and the audio format, keep their values.
    audioValid_ = false;
    channelNumber_ = 0;
    sequencesPerChannel_ = 0;
}

unsigned int DVInfo::getExpectedNumberOfChannels() const
{
    // An unknown rate throws instead of giving 0, so callers that can meet it must test the rate
    // first.
    switch (dataRate_) {
    case DATA_RATE_25:
        return 1;
    case DATA_RATE_50:
        return 2;
    case DATA_RATE_100:
        return 4;
    default:
        QUORVEL_THROW(InvalidFormat, "Unknown DV data rate");
    }
}

std::uint32_t DVInfo::getAudioSamplingRate() const
{
    // The numerator is the whole rate, because the setter stores a denominator of 1: 48000 is kept
    // as 48000/1.
    return static_cast<std::uint32_t>(sound_.audioSamplingRate.numerator());
}

void DVInfo::setAudioSamplingRate(std::uint32_t rate)
{
    sound_.audioSamplingRate = Types::Rational(static_cast<int>(rate), 1);
}

bool DVInfo::createCDCIDescriptorData()
{
    enforceKnown(signalType_);
    // Starting afresh keeps values of an earlier format out of the descriptor. If the aspect ratio
    // is neither of the two below, its default remains.
    cdci_ = {};
    cdci_.fieldDominance = UInt8(FieldDominances::TOP_FIELD);
    if (aspectRatio_ == ASPECT_RATIO_4_3)
        cdci_.aspectRatio = Types::Rational(4, 3);
    else if (aspectRatio_ == ASPECT_RATIO_16_9)
        cdci_.aspectRatio = Types::Rational(16, 9);

    if (signalType_ == VIDEO_SIGNAL_TYPE_SD)
        describeStandardDefinition(*this, cdci_);
    else
        describeHighDefinition(*this, cdci_);
    // The raster depends on the line system and the sampling on the data rate, so a description
    // made without them is a guess. It is partly overwritten below, and the result false tells the
    // caller.
    if (sourceCoding_ != SOURCE_CODING_UNKNOWN && dataRate_ != DATA_RATE_UNKNOWN)
        return true;

    // The properties that a descriptor must have get the values that mean "unknown".
    cdci_.frameLayout = UInt8(UNKNOWN_FRAME_LAYOUT);
    cdci_.storedWidth = cdci_.storedHeight = cdci_.componentDepth = cdci_.horizontalSubsampling = UInt32(0);
    cdci_.videoLineMap = {0, 0};
    return false;
}

bool DVInfo::createSoundDescriptorData()
{
    enforceKnown(signalType_);
    // For standard definition the variant decides the channel count, so a missing one is an error.
    // For high definition it merely leads to a count of 0 and the result false.
    if (signalType_ == VIDEO_SIGNAL_TYPE_SD && variant_ == SPECIFICATION_VARIANT_UNKNOWN)
        QUORVEL_THROW(InvalidFormat, "Unknown DV variant type");
    if (variant_ == SPECIFICATION_VARIANT_UNKNOWN || dataRate_ == DATA_RATE_UNKNOWN ||
        audioChannelsPerBlock_ == NUMBER_OF_AUDIOCHANNELS_PER_BLOCK_UNKNOWN) {
        sound_.channelCount = UInt32(0);
        return false;
    }

    // High definition has a fixed count of 8. IEC 61834 doubles from 2 to 4 with two channels per
    // block, and the other variant does so at the 50 rate.
    if (signalType_ != VIDEO_SIGNAL_TYPE_SD)
        sound_.channelCount = UInt32(8);
    else if (variant_ == SPECIFICATION_VARIANT_IEC61834)
        sound_.channelCount = UInt32(audioChannelsPerBlock_ == NUMBER_OF_AUDIOCHANNELS_PER_BLOCK_TWO ? 4 : 2);
    else
        sound_.channelCount = UInt32(dataRate_ == DATA_RATE_50 ? 4 : 2);
    return true;
}

Types::UniversalLabel DVInfo::essenceContainerUL() const
{
    constexpr std::uint8_t UNDEFINED_IEC_FORMAT = 0x3F;
    constexpr std::uint8_t UNDEFINED_SMPTE_FORMAT = 0x7F;

    bool const hasLineSystem = sourceCoding_ != SOURCE_CODING_UNKNOWN;
    // Byte 14 keeps its value from the base label, and just the wrapping is filled in.
    if (variant_ == SPECIFICATION_VARIANT_UNKNOWN)
        return withBytes(ESSENCE_CONTAINER(), 15, {wrappingScheme_});
    // labelBytesOf gives IEC 61834 the same bytes at any data rate, so other rates must be caught
    // here. In this case and the next, byte 15 stays as the base label has it.
    if (variant_ == SPECIFICATION_VARIANT_IEC61834 && (!hasLineSystem || dataRate_ != DATA_RATE_25))
        return withBytes(ESSENCE_CONTAINER(), 14, {UNDEFINED_IEC_FORMAT});
    if (!hasLineSystem || dataRate_ == DATA_RATE_UNKNOWN)
        return withBytes(ESSENCE_CONTAINER(), 14, {UNDEFINED_SMPTE_FORMAT});
    // The 25 rate with 625 lines outside IEC 61834 gives 0x41 in byte 14, followed by the wrapping
    // scheme.
    return withBytes(
        ESSENCE_CONTAINER(), 14, {forLineSystem(*this, labelBytesOf(*this).essenceContainer), wrappingScheme_});
}

Types::UniversalLabel DVInfo::pictureContainerUL() const
{
    if (variant_ == SPECIFICATION_VARIANT_UNKNOWN)
        return PICTURE_CODING();
    // Bytes 13 and 14 are written together: the 50 rate with 625 lines gives 0x02 and 0x04, while
    // IEC 61834 with 525 lines gives 0x01 twice.
    std::uint8_t const family = variant_ == SPECIFICATION_VARIANT_IEC61834 ? 0x01 : 0x02;
    return withBytes(PICTURE_CODING(), 13, {family, forLineSystem(*this, labelBytesOf(*this).pictureCoding)});
}

} // namespace Quorvel::GenericContainer::DV
