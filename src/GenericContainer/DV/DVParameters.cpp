/*
 * Translates the header block and the packs of a DV frame into settings of a DVInfo, or into an
 * edit rate or audio format. The order of calls matters, since later steps read what earlier ones
 * stored. parseHeader comes first, because parseSignalType and parseAspectRatio depend on the
 * specification variant. parseSignalType then supplies the data rate for the interlace flag and
 * channel number, and the signal type for the edit rates. parseTimecode also needs the edit rate
 * to be in the DVInfo.
 */
#include <Quorvel/GenericContainer/DV/DVParameters.h>

#include <Quorvel/GenericContainer/DV/AudioDeshuffler.h>
#include <Quorvel/Templates/Enforcement.h>

#include <iterator>

namespace Quorvel::GenericContainer::DV {

namespace {

using Rate = Templates::Rational<int>;

/// The number of frames in a second. A 720p signal has two pictures in the time of each.
Rate frameRateOf(DVInfo const& info) { return is625Lines(info) ? Rate(25) : Rate(30'000, 1001); }

// The variant counts as SMPTE 314M only if the four IDs agree on 1 or on 7. Other combinations,
// such as 1, 1, 0, 1, throw if validate is set and otherwise pass as IEC 61834.
SPECIFICATION_VARIANT parseSpecificationVariant(HeaderBlock const& header, bool validate)
{
    auto const allAre = [&](std::uint8_t id) {
        return header.APT == id && header.AP1 == id && header.AP2 == id && header.AP3 == id;
    };
    if (allAre(0b001) || allAre(0b111))
        return SPECIFICATION_VARIANT_SMPTE314M;
    if (validate && !allAre(0b000))
        QUORVEL_THROW(InvalidFormat, "Unknown DV variant type");
    return SPECIFICATION_VARIANT_IEC61834;
}

} // namespace

void parseHeader(HeaderBlock const& header, bool validate, DVInfo& info)
{
    info.setSpecificationVariant(parseSpecificationVariant(header, validate));
    info.setSourceCoding(header.DSF ? SOURCE_CODING_625_50 : SOURCE_CODING_525_60);
    info.setSequencesPerChannel(header.DSF ? SEQUENCES_625_50 : SEQUENCES_525_60);
}

void parseSignalType(VAUXSourcePack const& pack, DVInfo& info)
{
    enum SignalType : std::uint8_t { SD_25 = 0x00, SD_50 = 0x04, HD_1080I = 0x14, HD_720P = 0x18 };
    auto const set = [&](DATA_RATE dataRate, VIDEO_SIGNAL_TYPE signalType) {
        info.setDataRate(dataRate);
        info.setVideoSignalType(signalType);
    };

    bool const professional = info.getSpecificationVariant() == SPECIFICATION_VARIANT_SMPTE314M;
    // The consumer variant is treated as 25 Mbit/s SD whatever its STYPE says. The default case
    // also takes values that are not in the enumeration.
    switch (professional ? pack.STYPE.data() : std::uint8_t{SD_25}) {
    case SD_50:
        set(DATA_RATE_50, VIDEO_SIGNAL_TYPE_SD);
        break;
    case HD_1080I:
        set(DATA_RATE_100, VIDEO_SIGNAL_TYPE_1080I);
        // For HD the flag follows from the signal type, and parseInterlaceFlag leaves it alone
        // afterwards.
        info.setInterlaceFlag(INTERLACE_FLAG_INTERLACED);
        break;
    case HD_720P:
        set(DATA_RATE_100, VIDEO_SIGNAL_TYPE_720P);
        info.setInterlaceFlag(INTERLACE_FLAG_PROGRESSIVE);
        break;
    default:
        set(DATA_RATE_25, VIDEO_SIGNAL_TYPE_SD);
    }
}

void parseInterlaceFlag(VAUXSourceControlPack const& pack, DVInfo& info)
{
    if (info.getDataRate() != DATA_RATE_100)
        info.setInterlaceFlag(pack.IL ? INTERLACE_FLAG_INTERLACED : INTERLACE_FLAG_PROGRESSIVE);
}

// A DISP value that matches neither branch leaves the aspect ratio as it was. The full format code
// means 16:9 only in the consumer variant.
void parseAspectRatio(VAUXSourceControlPack const& pack, DVInfo& info)
{
    using Pack = VAUXSourceControlPack;
    bool const consumer = info.getSpecificationVariant() == SPECIFICATION_VARIANT_IEC61834;
    if (pack.DISP == Pack::DISP_4_3)
        info.setAspectRatio(ASPECT_RATIO_4_3);
    else if (pack.DISP == Pack::DISP_16_9 || (consumer && pack.DISP == Pack::DISP_16_9_FULL_FORMAT))
        info.setAspectRatio(ASPECT_RATIO_16_9);
}

void parseChannelNumber(HeaderBlock const& header, DVInfo& info)
{
    // FSP selects the pair of channels at the 100 rate only. There, FSP 0 with FSC 1 gives channel
    // 3, while at lower rates the same bits give channel 1.
    bool const upperPair = info.getDataRate() == DATA_RATE_100 && !header.FSP;
    info.setChannelNumber(static_cast<std::uint8_t>((upperPair ? 2 : 0) + (header.FSC ? 1 : 0)));
}

std::optional<Rate> nativeEditRate(NativeModePack const& pack, DVInfo const& info)
{
    constexpr std::uint8_t NATIVE_MODE = 0b11;
    // A picture count of zero is refused here, so that no edit rate of zero can result.
    if (pack.mode != NATIVE_MODE || pack.picturesPerSecond == 0 || info.getVideoSignalType() != VIDEO_SIGNAL_TYPE_720P)
        return std::nullopt;
    // A count of 24 gives 24000/1000 if wholeRate is set and 24000/1001 if not.
    return Rate(pack.picturesPerSecond * 1000, pack.wholeRate ? 1000 : 1001);
}

// The signal type must have been parsed. A 720p signal gets 50 or 60000/1001, others get the frame
// rate itself.
Rate signalEditRate(DVInfo const& info)
{
    if (info.getVideoSignalType() == VIDEO_SIGNAL_TYPE_UNKNOWN)
        QUORVEL_THROW(InvalidFormat, "Unknown DV video type");
    return frameRateOf(info) * (info.getVideoSignalType() == VIDEO_SIGNAL_TYPE_720P ? 2 : 1);
}

void parseTimecode(TimecodePack const& pack, bool validate, DVInfo& info)
{
    bool const hasDigits =
        pack.frames.isAtMost(2) && pack.seconds.isAtMost(5) && pack.minutes.isAtMost(5) && pack.hours.isAtMost(2);
    // A pack that fails these tests is skipped without an error even if validate is set, and the
    // DVInfo keeps the time code it had.
    if (pack.packHeader != TimecodePack::HEADER || !hasDigits || (pack.DF && is625Lines(info)))
        return;

    // At twice the frame rate both the pack and a TimeCode count pairs of pictures.
    int const picturesPerFrame = info.editRate() == frameRateOf(info) * 2 ? 2 : 1;
    // A 525-line signal at 60000/1001 gives base 60. One at a native rate of 24000/1001 is not
    // twice the frame rate and gives 30.
    auto const base = static_cast<std::uint8_t>((is625Lines(info) ? 25 : 30) * picturesPerFrame);
    try {
        info.setTimecode(Utils::TimeCode(
            base, pack.hours.value(), pack.minutes.value(), pack.seconds.value(), pack.frames.value(), pack.DF, false));
    } catch (Exceptions::InvalidValue const&) {
        if (validate)
            throw;
    }
}

std::optional<AudioFormat> parseAudioSourcePack(AAUXSourcePack const& pack, DVInfo const& info)
{
    struct Sampling {
        std::uint32_t rate;
        std::uint32_t leastSamplesAt50Hz;
        std::uint32_t leastSamplesAt60Hz;
    };
    constexpr Sampling BY_SMP[] = {{48'000, 1896, 1580}, {44'100, 1742, 1452}, {32'000, 1264, 1053}};
    constexpr std::uint32_t BITS_BY_QU[] = {16, 12, 20};
    constexpr NUMBER_OF_AUDIOCHANNELS_PER_BLOCK BY_CHN[] = {
        NUMBER_OF_AUDIOCHANNELS_PER_BLOCK_ONE, NUMBER_OF_AUDIOCHANNELS_PER_BLOCK_TWO};

    // These numbers come straight from the stream and index the tables below, so they must be
    // checked first.
    if (pack.CHN >= std::size(BY_CHN) || pack.SMP >= std::size(BY_SMP) || pack.QU >= std::size(BITS_BY_QU))
        return std::nullopt;
    Sampling const& sampling = BY_SMP[pack.SMP];
    // AF_SIZE counts upwards from the least number of samples: at 48 kHz and 50 Hz, an AF_SIZE of
    // 24 gives 1896 + 24 = 1920.
    std::uint32_t const samples =
        (pack.is50Hz ? sampling.leastSamplesAt50Hz : sampling.leastSamplesAt60Hz) + pack.AF_SIZE;
    // The 50 Hz bit is the pack's own and may contradict the sequences in the DVInfo, so the sum
    // is checked against the limit for those.
    if (samples > maximumAudioSamples(info.getSequencesPerChannel()))
        return std::nullopt;
    return AudioFormat{BY_CHN[pack.CHN], sampling.rate, samples, BITS_BY_QU[pack.QU]};
}

} // namespace Quorvel::GenericContainer::DV
