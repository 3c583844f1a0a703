/*
 * Accumulates figures about an AVC stream one coded picture at a time and turns them into
 * descriptor values on request. For each picture, receive settles the content kind, then the bit
 * rate and reference frame maxima, then the parameter set histories and group statistics, and last
 * the running counters. Nothing is averaged or classified until properties is called, which
 * derives its result from those totals without changing them. The flags of the parameter sets come
 * from comparing how many units carried a set with units_ and intraUnits_, so all three counts
 * must cover the same units.
 */
#include "StreamStatistics.h"

#include <Quorvel/DataIO/CompareBytes.h>
#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/Templates/Int128.h>

#include <algorithm>
#include <limits>

namespace Quorvel::GenericContainer::MPEG::AVC {

namespace {

struct LevelLimit {
    std::uint8_t level_idc;
    std::uint32_t maxBR;
};

/// This is the column MaxBR of H.264 Table A-1, without level 1b.
constexpr LevelLimit LEVEL_LIMITS[] = {{10, 64}, {11, 192}, {12, 384}, {13, 768}, {20, 2000}, {21, 4000}, {22, 4000},
    {30, 10'000}, {31, 14'000}, {32, 20'000}, {40, 20'000}, {41, 50'000}, {42, 50'000}, {50, 135'000}, {51, 240'000},
    {52, 240'000}, {60, 240'000}, {61, 480'000}, {62, 800'000}};
// Level 1b shares level_idc 11 with level 1.1 and so can't be a row of a table that is searched by
// level_idc. With constraint_set3_flag the limit is 128, without it 192.
constexpr LevelLimit LEVEL_1B{11, 128};

/// Returns 0 for an unknown level.
std::uint64_t maxBR(SequenceParameterSet const& sps)
{
    if (sps.level_idc == LEVEL_1B.level_idc && sps.constraint_set3_flag)
        return LEVEL_1B.maxBR;
    auto const* const limit = std::ranges::find(LEVEL_LIMITS, sps.level_idc.data(), &LevelLimit::level_idc);
    return limit == std::end(LEVEL_LIMITS) ? 0 : limit->maxBR;
}

/// Returns the bits per second that one unit of MaxBR stands for, or 0 for an unknown profile.
std::uint64_t cpbBrVclFactor(std::uint8_t profile_idc)
{
    // The factor is multiplied by MaxBR: High at level 4.1 gives 1250 * 50,000 = 62,500,000 bits
    // per second. A 0 from here or from maxBR makes the product 0, which can't raise the maximum
    // that receive keeps.
    switch (profile_idc) {
    case PROFILE_BASELINE:
    case PROFILE_MAIN:
    case PROFILE_EXTENDED:
        return 1000;
    case PROFILE_HIGH:
        return 1250;
    case PROFILE_HIGH_10:
        return 3000;
    case PROFILE_HIGH_4_2_2:
    case PROFILE_HIGH_4_4_4:
        return 4000;
    default:
        return 0;
    }
}

/// Returns the highest bit rate of the NAL HRD parameters or, without them, the limit of the profile and level.
std::uint64_t maximumBitRateOf(SequenceParameterSet const& sps)
{
    if (!sps.vuiParameters || !sps.vuiParameters->nalHrdParameters)
        return cpbBrVclFactor(sps.profile_idc) * maxBR(sps);
    HRDParameters const& hrd = *sps.vuiParameters->nalHrdParameters;
    // H.264 orders the schedules by rising bit rate, so the last one is the highest; the list must
    // not be empty. A bit_rate_value_minus1 of 781,249 with scale 0 gives 781,250 << 6 =
    // 50,000,000. The value is widened first because both the addition and the shift can exceed 32
    // bits.
    return (std::uint64_t{hrd.schedSelIdxData.back().bit_rate_value_minus1} + 1) << (6 + hrd.bit_rate_scale);
}

// These are the bits of AVCSequenceParameterSetFlag and AVCPictureParameterSetFlag.
constexpr std::uint8_t SETS_ARE_CONSTANT = 0x80;
constexpr std::uint8_t IN_FIRST_UNIT_ONLY = 0x10;
constexpr std::uint8_t IN_EVERY_UNIT = 0x20;
// This is 0x10 and 0x20 together, so the three constants are values of one two-bit field and not
// independent flags. That is why flagOf picks a single one.
constexpr std::uint8_t IN_EVERY_GOP = 0x30;

} // namespace

void StreamStatistics::receive(AVCCodedPictureData const& picture, std::uint64_t byteCount)
{
    auto const sps = picture.getActiveSPS();
    // This comes first because it may throw, and then no counter has taken in the refused picture.
    receiveContentKind(picture, *sps);
    // The first unit is examined even if it carries no SPS itself, so that the maxima start from
    // the set that is active there.
    if (picture.spsLoadedThisFrame || units_ == 0) {
        maximumBitRate_ = std::max(maximumBitRate_, maximumBitRateOf(*sps));
        maximumRefFrames_ = std::max(maximumRefFrames_, static_cast<std::uint8_t>(sps->max_num_ref_frames));
    }
    sps_.receive(sps, picture.spsLoadedThisFrame);
    pps_.receive(picture.getActivePPS(), picture.ppsLoadedThisFrame);
    // The second field of a frame doesn't reach the group statistics, which therefore count frames
    // and not units.
    if (picture.startsFrame())
        groups_.receive(picture.firstUnitData);

    ++units_;
    intraUnits_ += picture.firstUnitData.codedUnitIsAnIntraUnit() ? 1 : 0;
    intraOnly_ = intraOnly_ && picture.isWhollyIntra();
    fields_ += picture.isHalfFrame() ? 1 : 2;
    bytes_ += byteCount;
}

StatisticalProperties StreamStatistics::properties(Templates::Rational<int> const& frameRate) const
{
    std::uint64_t const longestGOP = groups_.longestGOP();
    return {
        .decodingDelay = decodingDelay_,
        .codedContentKind = contentKind_,
        .constantBPictures = groups_.constantBFrames(),
        .closedGOP = groups_.closedGOP(),
        .identicalGOP = groups_.identicalGOP(),
        .longestGOP = saturated<std::uint16_t>(longestGOP),
        .maximumGOPSize = saturated<std::uint16_t>(longestGOP > 0 ? longestGOP : groups_.framesInOpenGOP()),
        .maximumBPictureCount = saturated<std::uint16_t>(groups_.longestBRun()),
        .maximumBitRate = saturated<std::uint32_t>(maximumBitRate_),
        .averageBitRate = averageBitRate(frameRate),
        .maximumRefFrames = maximumRefFrames_,
        .sequenceParameterSetFlag = flagOf(sps_),
        .pictureParameterSetFlag = flagOf(pps_),
        .singleSequence = sps_.constant && pps_.constant,
    };
}

void StreamStatistics::ParameterSetHistory::receive(
    Templates::SharedPtr<DataIO::Chain const> const& active, bool carried)
{
    // The first active set is the reference even if this unit doesn't carry it, so a set carried
    // later is compared with what the stream began with.
    if (!first)
        first = active;
    if (!carried)
        return;
    ++carryingUnits;
    // Comparing the pointers first spares the byte comparison for a shared set. Once false,
    // constant stays false, even if the first set returns.
    constant = constant && (active == first || DataIO::haveSameBytes(*active, *first));
}

void StreamStatistics::receiveContentKind(AVCCodedPictureData const& picture, SequenceParameterSet const& sps)
{
    constexpr char const* MIXED = "Cannot mix progressive and interlaced frames in the same stream, bad media";
    if (sps.frame_mbs_only_flag) {
        QUORVEL_ENFORCE(InvalidFormat, contentKind_ == UNKNOWN || contentKind_ == PROGRESSIVE,
            "!sps -> frame_mbs_only_flag.data ()", MIXED);
        contentKind_ = PROGRESSIVE;
        return;
    }
    QUORVEL_ENFORCE(InvalidFormat, contentKind_ != PROGRESSIVE, "sps -> frame_mbs_only_flag.data ()", MIXED);
    CodedContentKind const kind = picture.isFieldCoded() ? INTERLACED_FIELDS : INTERLACED_FRAMES;
    // No picture has the kind INTERLACED_MIXED by itself, so that state is final: fields, frames,
    // fields gives INTERLACED_FIELDS and then INTERLACED_MIXED twice.
    contentKind_ = contentKind_ == UNKNOWN || contentKind_ == kind ? kind : INTERLACED_MIXED;
}

std::uint8_t StreamStatistics::flagOf(ParameterSetHistory const& history) const
{
    std::uint8_t const constancy = history.constant ? SETS_ARE_CONSTANT : 0;
    if (history.carryingUnits == 0)
        return constancy;
    // This test precedes the one for intra units because both counts are equal in a stream of
    // intra units alone. With constant sets, 300 carrying units of 300 give 0xA0, while 25
    // carrying units beside 25 intra units of 300 give 0xB0.
    if (history.carryingUnits == units_)
        return constancy | IN_EVERY_UNIT;
    if (history.carryingUnits == intraUnits_)
        return constancy | IN_EVERY_GOP;
    return history.carryingUnits == 1 ? constancy | IN_FIRST_UNIT_ONLY : constancy;
}

/// Returns the bits per second, rounded up.
std::uint32_t StreamStatistics::averageBitRate(Templates::Rational<int> const& frameRate) const
{
    using Templates::Int128;
    if (frameRate.numerator() <= 0 || frameRate.denominator() <= 0)
        return 0;
    // Two fields make a frame, hence the factor 2: 1,000,000 bytes in 50 fields at 25/1 are
    // 400,000,000 / 50 = 8,000,000 bits per second. The products are formed in 128 bits so that
    // long streams don't overflow. With no unit received, the denominator would be 0.
    Int128 const numerator = Int128{bytes_} * 8 * 2 * frameRate.numerator();
    Int128 const denominator = Int128{fields_} * frameRate.denominator();
    Int128 const average = (numerator + denominator - 1) / denominator;
    // The cap must come before the cast, which would otherwise drop the high bits.
    return static_cast<std::uint32_t>(std::min<Int128>(average, std::numeric_limits<std::uint32_t>::max()));
}

} // namespace Quorvel::GenericContainer::MPEG::AVC
