/*
 * Chooses the label for the picture coding from the SPS, from whether the stream is intra only,
 * and from the AVC-Intra class if there is one. A table turns the profile into a byte of the
 * label. Only a label with a class also tells the raster and the rate.
 */
#include "PictureCoding.h"

#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/KLV/Constant.h>

#include <algorithm>

namespace Quorvel::GenericContainer::MPEG::AVC {

namespace {

constexpr KLV::ValueLabel<"0d.04.01.02.02.01.31.00.01"> predictiveCoding;
constexpr KLV::ValueLabel<"0a.04.01.02.02.01.32.00.01"> intraCoding;
constexpr int PROFILE_BYTE = 14;

/// The values of byte 14 for a profile. The intra value is 0 where the profile has no intra form.
struct ProfileBytes {
    std::uint8_t profile_idc;
    std::uint8_t predictive;
    std::uint8_t intra;
};

constexpr ProfileBytes PROFILES[] = {{PROFILE_BASELINE, 0x10, 0}, {PROFILE_MAIN, 0x20, 0}, {PROFILE_EXTENDED, 0x30, 0},
    {PROFILE_HIGH, 0x40, 0}, {PROFILE_HIGH_10, 0x50, 0x20}, {PROFILE_HIGH_4_2_2, 0x60, 0x30},
    {PROFILE_HIGH_4_4_4, 0x70, 0x40}};
constexpr std::uint8_t CONSTRAINED_BASELINE = 0x11;

/// Returns byte 15 of an AVC-Intra label.
std::uint8_t rasterAndRateByte(SequenceParameterSet const& sps)
{
    bool const fractional = hasFractionalRate(sps);
    // An interlaced SPS counts its height in pairs of macroblock rows, so 1080 lines give 34 map
    // units there and 68 in a progressive one. This one field therefore tells the two apart.
    switch (sps.pic_height_in_map_units_minus1) {
    case RASTER_1080I:
        return fractional ? 0x01 : 0x02;
    case RASTER_1080P:
        return fractional ? 0x03 : 0x04;
    case RASTER_720P:
        return fractional ? 0x08 : 0x09;
    default:
        QUORVEL_THROW(InvalidFormat, "pic_height_in_map_units_minus1 value unexpected for rp2027_2007_Constraints_ "
                                     "with class 50 specification.");
    }
}

} // namespace

Types::UniversalLabel pictureCodingOf(
    SequenceParameterSet const& sps, bool intraOnly, std::optional<RP2027_Class> avcIntraClass)
{
    auto const* const row = std::ranges::find(PROFILES, sps.profile_idc.data(), &ProfileBytes::profile_idc);
    bool const known = row != std::end(PROFILES);
    // An unknown profile gets 0 for both values, so its label names no profile.
    ProfileBytes const bytes = known ? *row : ProfileBytes{};
    // Intra-only streams of a profile without an intra form, such as Main, get the predictive
    // label too.
    if (!intraOnly || (known && bytes.intra == 0)) {
        bool const constrainedBaseline = sps.profile_idc == PROFILE_BASELINE && sps.constraint_set1_flag;
        return withBytes(
            predictiveCoding(), PROFILE_BYTE, {constrainedBaseline ? CONSTRAINED_BASELINE : bytes.predictive});
    }
    if (!avcIntraClass)
        return withBytes(intraCoding(), PROFILE_BYTE, {bytes.intra});
    // The low bits of the intra value are free for the class: High 10 gives 0x20 | 1 = 0x21, and
    // High 4:2:2 gives 0x31, or 0x32 for class 200.
    auto const profileAndClass = static_cast<std::uint8_t>(bytes.intra | (avcIntraClass == RP2027_CLASS_200 ? 2 : 1));
    return withBytes(intraCoding(), PROFILE_BYTE, {profileAndClass, rasterAndRateByte(sps)});
}

} // namespace Quorvel::GenericContainer::MPEG::AVC
