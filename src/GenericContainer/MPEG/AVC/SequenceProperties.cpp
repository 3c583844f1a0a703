/*
 * Collects the properties that must stay the same throughout a stream. The constructor derives
 * them from one SPS, and `confirm` compares them with those of a later SPS and throws
 * InvalidFormat at the first difference. The sample aspect ratio is the one value that may still
 * be filled in after construction, because a stream can state it late.
 */
#include "SequenceProperties.h"

#include <Quorvel/Templates/Enforcement.h>

#include <iterator>

namespace Quorvel::GenericContainer::MPEG::AVC {

using Templates::Rational;

namespace {

// The flags take the places they have in the byte after profile_idc: set 0 is bit 7, set 5 is bit
// 2, and the two lowest bits stay 0. Sets 0 and 1 together give 0xC0.
std::uint8_t constraintByte(SequenceParameterSet const& sps)
{
    return static_cast<std::uint8_t>(sps.constraint_set0_flag << 7 | sps.constraint_set1_flag << 6 |
                                     sps.constraint_set2_flag << 5 | sps.constraint_set3_flag << 4 |
                                     sps.constraint_set4_flag << 3 | sps.constraint_set5_flag << 2);
}

// The member pointer lets luma and chroma share this code. A profile without the high-profile
// fields has 8 bits. A coded 2 gives 10, and the largest accepted value is 8. The sum is formed in
// 32 bits, so a large coded value cannot wrap back into the range.
std::uint32_t bitDepth(SequenceParameterSet const& sps, UE8 HighProfileOnlyData::*bit_depth_minus8)
{
    constexpr std::uint32_t MAX_BIT_DEPTH = 16;
    std::uint32_t const depth =
        8u + (sps.highProfileOnlyData ? (*sps.highProfileOnlyData.*bit_depth_minus8).data() : 0);
    if (depth > MAX_BIT_DEPTH)
        QUORVEL_THROW(InvalidFormat, "Bit depths above 16 are not supported.");
    return depth;
}

// An empty result means that the stream says nothing, which `confirm` treats differently from
// square samples that are stated or assumed.
std::optional<Rational<int>> sampleAspectRatioOf(SequenceParameterSet const& sps, bool rp2027)
{
    // This is H.264 Table E-1, indexed by aspect_ratio_idc. Samples of an unspecified shape are taken as square.
    static constexpr Rational<int> RATIOS[] = {{1, 1}, {1, 1}, {12, 11}, {10, 11}, {16, 11}, {40, 33}, {24, 11},
        {20, 11}, {32, 11}, {80, 33}, {18, 11}, {15, 11}, {64, 33}, {160, 99}, {4, 3}, {3, 2}, {2, 1}};
    if (!sps.vuiParameters || !sps.vuiParameters->aspectRatioInfoData)
        return std::nullopt;
    VUIParameters_AspectRatioInfo_Data const& info = *sps.vuiParameters->aspectRatioInfoData;
    // Explicit sizes take precedence over the index, but only when both are non-zero, which also
    // keeps a zero out of the denominator.
    if (info.sar_width != 0 && info.sar_height != 0)
        return rp2027 ? Rational<int>(info.sar_height, info.sar_width) : Rational<int>(info.sar_width, info.sar_height);
    // An index beyond the table falls back to entry 0, which is square. That includes 255, the
    // code for explicit sizes, when one of them is zero. Index 14 gives 4:3.
    return RATIOS[info.aspect_ratio_idc < std::size(RATIOS) ? info.aspect_ratio_idc.data() : 0];
}

} // namespace

// The sizes are whole macroblocks before cropping, so a coded width of 119 gives 120 * 16 = 1920.
// When the stream may hold fields, a map unit covers two frame rows and the height is that of one
// field: 33 gives 544. A depth above 16 bits makes the construction fail.
SequenceProperties::SequenceProperties(SequenceParameterSet const& sps, bool rp2027)
    : profile(sps.profile_idc),
      profileConstraint(constraintByte(sps)),
      level(sps.level_idc),
      storedWidth((sps.pic_width_in_mbs_minus1 + 1u) * MACROBLOCK_SIZE),
      storedHeight((sps.pic_height_in_map_units_minus1 + 1u) * MACROBLOCK_SIZE),
      lumaBitDepth(bitDepth(sps, &HighProfileOnlyData::bit_depth_luma_minus8)),
      chromaBitDepth(bitDepth(sps, &HighProfileOnlyData::bit_depth_chroma_minus8)),
      chromaFormat(sps.chromaFormat()),
      sampleAspectRatio(sampleAspectRatioOf(sps, rp2027))
{
}

// The checks run in a fixed order, so when several values differ the message names only the first.
void SequenceProperties::confirm(SequenceProperties const& later)
{
    constexpr char const* DIFFERENT_DEPTH = "Different bitDepth were reported on the stream, bad media";
    QUORVEL_ENFORCE(InvalidFormat, later.profile == profile, "avcSubDescriptorProperties_.m_profile == profile",
        "Mismatching profiles in the different SPS headers, bad media");
    QUORVEL_ENFORCE(InvalidFormat, later.profileConstraint == profileConstraint,
        "avcSubDescriptorProperties_.m_profileConstraint == profileContraints",
        "Mismatching profilesContraints in the different SPS headers, bad media");
    QUORVEL_ENFORCE(InvalidFormat, later.level == level, "avcSubDescriptorProperties_.m_level == level",
        "Mismatching levels in the different SPS headers, bad media");
    QUORVEL_ENFORCE(InvalidFormat, later.storedWidth == storedWidth && later.storedHeight == storedHeight,
        "storedWidth == pictureDescriptorProperties_.m_storedWidth && "
        "storedHeight == pictureDescriptorProperties_.m_storedHeight",
        "Mismatching pic width and height throughout the stream, bad media");
    QUORVEL_ENFORCE(InvalidFormat, later.lumaBitDepth == lumaBitDepth,
        "pictureDescriptorProperties_.m_lumaBitDepth == lumaBitDepth", DIFFERENT_DEPTH);
    QUORVEL_ENFORCE(InvalidFormat, later.chromaBitDepth == chromaBitDepth,
        "pictureDescriptorProperties_.m_chromaBitDepth == chromaBitDepth", DIFFERENT_DEPTH);
    QUORVEL_ENFORCE(InvalidFormat, later.chromaFormat == chromaFormat,
        "chromaFormat == pictureDescriptorProperties_.m_chromaFormat",
        "Different chroma formats found in different headers, bad media");
    // Every other property has matched by now. A ratio seen for the first time is adopted and
    // binds all later headers.
    if (!sampleAspectRatio)
        sampleAspectRatio = later.sampleAspectRatio;
    // A later header without a ratio passes and does not erase the known one. After 4:3, a header
    // with none is accepted, but one with 1:1 throws.
    QUORVEL_ENFORCE(InvalidFormat, !later.sampleAspectRatio || later.sampleAspectRatio == sampleAspectRatio,
        "pictureDescriptorProperties_.m_sampleAspectRatio == sampleAspectRatio",
        "Mismatched aspect ratios throghout the stream, bad media.");
}

} // namespace Quorvel::GenericContainer::MPEG::AVC
