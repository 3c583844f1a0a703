/*
 * Checks a stream against the AVC-Intra rules and derives its frame rate, class and constant frame
 * size. The SPS check has to come first, because `rp2027FrameRate` reads the VUI without testing
 * that it is there. The profile alone identifies Class 50, whereas Classes 100 and 200 share a
 * profile and are told apart by the size of the first frame. The class then selects, with the
 * raster and the rate, the frame size from the tables.
 */
#include "RP2027.h"

#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>
#include <initializer_list>
#include <string>
#include <utility>

namespace Quorvel::GenericContainer::MPEG::AVC {

namespace {

std::wstring incompatibility(wchar_t const* reason)
{
    return std::wstring(L"Current AVC file is not compatible with AVC-Intra constraints.\n") + reason;
}

// Turns a broken rule into InvalidFormat, with the common introduction before the reason.
void require(bool constrained, wchar_t const* reason)
{
    QUORVEL_ENFORCE(InvalidFormat, constrained, "constrained", incompatibility(reason));
}

bool isOneOf(std::int64_t value, std::initializer_list<std::int64_t> allowed)
{
    return std::ranges::find(allowed, value) != allowed.end();
}

bool hasAllowedRaster(SequenceParameterSet const& sps)
{
    return isOneOf(sps.pic_height_in_map_units_minus1, {RASTER_1080I, RASTER_720P, RASTER_1080P});
}

// level_idc is ten times the level, so 32 is Level 3.2. The widths are stored ones: 90 macroblocks
// are 1440 samples for 1080 lines, and 60 are 960 for 720 lines.
void enforceClass50(SequenceParameterSet const& sps)
{
    require(isOneOf(sps.level_idc, {32, 40, 42}),
        L"For Class 50 Specification the only allowed levels are Level 4.2 (1080 system at frame frequency 59.94p and "
        L"50p) Level 4 (1080 system) and Level 3.2 (720 system).");
    require(sps.chromaFormat() == HighProfileOnlyData::ChromaFormat_4_2_0,
        L"For Class 50 Specification Chroma Format 4:2:0 is expected.");
    require(isOneOf(sps.pic_width_in_mbs_minus1, {59, 89}),
        L"For Class 50 Specification pic_width_in_mbs_minus1 must be either 89 (1080 system) or 59 (720 system).");
}

// Class 200 passes through these checks as well, since it has the same profile. Here 120
// macroblocks give the full 1920 samples and 80 give 1280.
void enforceClass100(SequenceParameterSet const& sps)
{
    require(isOneOf(sps.level_idc, {41, 42}),
        L"For Class 100 Specification the only allowed levels are Level 4.1 and Level 4.2.");
    require(sps.chromaFormat() == HighProfileOnlyData::ChromaFormat_4_2_2,
        L"For Class 100 Specification Chroma Format 4:2:2 is expected.");
    require(isOneOf(sps.pic_width_in_mbs_minus1, {79, 119}),
        L"For Class 100 Specification pic_width_in_mbs_minus1 must be either 119 (1080 system) or 79 (720 system).");
}

// The time scale counts fields, two to a frame, even in progressive streams.
struct Timing {
    int timeScale;
    int numUnitsInTick;
    bool progressiveOnly;
};

// Both numbers must match an entry exactly; an equal ratio in other terms, such as 120000 / 2002,
// is refused. The entries stand for 25, 50, 24000/1001, 30000/1001 and 60000/1001 frames per
// second.
constexpr Timing TIMINGS[] = {
    {50, 1, false}, {100, 1, true}, {48000, 1001, true}, {60000, 1001, false}, {120000, 1001, true}};

/// The sizes of a frame without its parameter-set header, at the rates with the factor 1000/1001 and at the others.
struct FrameSizes {
    int atFractionalRate;
    int atWholeRate;
};

struct ClassSizes {
    FrameSizes of1080;
    FrameSizes of720;
};

// In each class a 720-line frame has half the bytes of a 1080-line frame at the same kind of rate.
constexpr ClassSizes CLASS_50_SIZES{{232'448, 280'576}, {116'224, 140'288}};
constexpr ClassSizes CLASS_100_SIZES{{472'064, 568'320}, {236'032, 284'160}};
constexpr ClassSizes CLASS_200_SIZES{{952'320, 1'143'808}, {476'160, 571'904}};

// So many bytes of a first frame precede its slices: the parameter-set header and the SEI messages.
constexpr std::int64_t HEADERS_OF_1080 = 9728;
// Each of these two constants is 512 bytes more than what a frame without its parameter-set header
// holds before its slices. At 1080 lines, 472'064 - 462'848 = 9216 bytes, and 9216 + 512 = 9728.
constexpr std::int64_t HEADERS_OF_720 = 5632;

} // namespace

void enforceRP2027(SequenceParameterSet const& sps)
{
    require(isOneOf(sps.profile_idc, {PROFILE_HIGH_10, PROFILE_HIGH_4_2_2}),
        L"Supported profiles are High_10_Profile and High_4_2_2_Profile only.");
    // `rp2027FrameRate` relies on this check when it dereferences the VUI.
    require(sps.vui_parameters_present_flag, L"VUIParameters set not present.");
    require(hasAllowedRaster(sps),
        L"pic_height_in_map_units_minus1 must be 33 (1080i system), 67 (1080p system) or 44 (720 system).");
    if (sps.profile_idc == PROFILE_HIGH_10)
        enforceClass50(sps);
    else
        enforceClass100(sps);
}

void enforceRP2027(AVCCodedPictureData const& picture)
{
    require(picture.isWhollyIntra(), L"All pictures must be intra coded.");
}

Templates::Rational<int> rp2027FrameRate(SequenceParameterSet const& sps)
{
    VUIParameters const& vui = *sps.vuiParameters;
    QUORVEL_ENFORCE(InvalidFormat, vui.timing_info_present_flag,
        "sps -> vuiParameters -> timing_info_present_flag.data () == true",
        incompatibility(L"timing_info_present_flag must be 1."));
    QUORVEL_ENFORCE(InvalidFormat, vui.fixed_frame_rate_flag,
        "sps -> vuiParameters -> fixed_frame_rate_flag.data () == true",
        incompatibility(L"fixed_frame_rate_flag must be 1."));
    // `cmp_equal` compares the signed table values with the unsigned stream values without
    // converting either.
    Timing const* const timing = std::ranges::find_if(TIMINGS, [&](Timing const& allowed) {
        return std::cmp_equal(allowed.timeScale, vui.time_scale.data()) &&
               std::cmp_equal(allowed.numUnitsInTick, vui.num_units_in_tick.data());
    });
    QUORVEL_ENFORCE(InvalidFormat, timing != std::end(TIMINGS), "fieldRate != 0",
        incompatibility(L"Unexpected ratio between time_scale / num_units_in_tick."));
    // At these rates a stream that may hold fields is refused, for example one with 100 / 1, which
    // is 50 frames per second.
    QUORVEL_ENFORCE(InvalidFormat, sps.frame_mbs_only_flag || !timing->progressiveOnly,
        "m_frameMacroblocksOnly == true",
        "Unexpected time_scale / num_units_in_tick ratio for frame_mbs_only_flag == 1 essence.");
    // The factor 2 turns the field rate into a frame rate: 60000 / (2 * 1001) is about 29.97.
    return {timing->timeScale, 2 * timing->numUnitsInTick};
}

// Without a VUI the answer is false, so `rp2027FrameSize` then takes the size for whole rates.
bool hasFractionalRate(SequenceParameterSet const& sps)
{
    return sps.vuiParameters && sps.vuiParameters->num_units_in_tick == 1001;
}

RP2027_Class rp2027Class(SequenceParameterSet const& sps, std::uint64_t firstFrameSize)
{
    // The size is not looked at for this profile, so an odd first frame does not throw here.
    if (sps.profile_idc == PROFILE_HIGH_10)
        return RP2027_CLASS_50;
    if (!hasAllowedRaster(sps)) {
        QUORVEL_THROW(Assertion, "pic_height_in_map_units_minus1 value unexpected for rp2027_2007_Constraints_ with "
                                 "class 100 and 200 specification.");
    }
    std::int64_t const headers = sps.pic_height_in_map_units_minus1 == RASTER_720P ? HEADERS_OF_720 : HEADERS_OF_1080;
    // The subtraction is signed, so a frame smaller than its headers gives a negative number that
    // matches no class.
    std::int64_t const slices = static_cast<std::int64_t>(firstFrameSize) - headers;
    // Sizes for both rasters and both kinds of rate stand in one list, as none occurs in both
    // classes. A first frame of 472'576 bytes at 1080 lines leaves 462'848 and is Class 100; the
    // later frames then have 472'064 bytes.
    if (isOneOf(slices, {230'912, 279'040, 462'848, 559'104}))
        return RP2027_CLASS_100;
    if (isOneOf(slices, {471'040, 566'784, 943'104, 1'134'592}))
        return RP2027_CLASS_200;
    std::wstring const message =
        L"Unrecognized image size of " + std::to_wstring(firstFrameSize) +
        L" for RP2027 constrained media. Doesn't match known Class 100 and Class 200 sizes for High 4:2:2 profile.";
    QUORVEL_THROW(Assertion, message.c_str());
}

int rp2027FrameSize(RP2027_Class avcClass, SequenceParameterSet const& sps)
{
    // This precedes the raster check, so an undetermined class gives 0 for any raster.
    if (avcClass == RP2027_UNDETERMINED)
        return 0;
    if (!hasAllowedRaster(sps)) {
        std::wstring const message =
            L"pic_height_in_map_units_minus1 value unexpected for rp2027_2007_Constraints_ with class " +
            std::wstring(avcClass == RP2027_CLASS_50 ? L"50" : L"100") + L" specification.";
        QUORVEL_THROW(Assertion, message.c_str());
    }
    constexpr ClassSizes SIZES[] = {CLASS_50_SIZES, CLASS_100_SIZES, CLASS_200_SIZES};
    // The array must keep the order of the enumerators, which follow one another from Class 50 on.
    ClassSizes const& ofClass = SIZES[avcClass - RP2027_CLASS_50];
    FrameSizes const& sizes = sps.pic_height_in_map_units_minus1 == RASTER_720P ? ofClass.of720 : ofClass.of1080;
    return hasFractionalRate(sps) ? sizes.atFractionalRate : sizes.atWholeRate;
}

} // namespace Quorvel::GenericContainer::MPEG::AVC
