/*
 * Cuts PCM or A-law sound into units of whole sample blocks, with optional silence in front, and
 * supplies matching labels, element types and metadata. cutUnit() records the full size of the
 * current unit and the sound it took from the reader. The tests for dropping and completing a
 * short unit, the description and putBack() depend on these two values, so they hold for the
 * latest unit only. Changed options lead to a new cut of the first unit.
 */
#include <Quorvel/GenericContainer/Wave/PCMCutter.h>

#include <Quorvel/GenericContainer/AES3/Mapping.h>
#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/GenericContainer/Wave/WaveMetadataCollector.h>
#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Templates/Fractions.h>
#include <Quorvel/Templates/Saturating.h>
#include <Quorvel/Utils/Time.h>

#include <algorithm>
#include <utility>

namespace Quorvel::GenericContainer::Wave {

using Templates::saturatingProduct;

namespace {

constexpr KLV::ValueLabel<"01.0d.01.03.01.02.06.01.00"> WAVE_LABEL;
constexpr int MAPPING_BYTE = 13;

constexpr unsigned char FRAME_WRAPPING = WaveEssenceAnalyzer::FRAME_WRAPPING;
constexpr unsigned char CLIP_WRAPPING = WaveEssenceAnalyzer::CLIP_WRAPPING;
constexpr unsigned char CUSTOM_WRAPPING = WaveEssenceAnalyzer::CUSTOM_WRAPPING;
constexpr std::uint8_t A_LAW_MAPPING = 0x0A;
constexpr std::uint8_t A_LAW_CUSTOM_WRAPPING = 0x03;
/// The label of this wrapping was registered later than the others, and has a version byte of its own.
constexpr unsigned char CONSTANT_SIZE_CUSTOM_WRAPPING = 10;
constexpr std::uint8_t CONSTANT_SIZE_CUSTOM_VERSION = 0x0D;

constexpr unsigned char A_LAW_FRAME_ELEMENT = 0x08;
constexpr unsigned char A_LAW_CLIP_ELEMENT = 0x09;
constexpr unsigned char A_LAW_CUSTOM_ELEMENT = 0x0A;
constexpr unsigned char WAVE_CUSTOM_ELEMENT = 0x0B;
/// The frame and clip wrappings of AES3 follow those of WAVE, in labels and in element types.
constexpr unsigned char WAVE_TO_AES3 = 2;

constexpr std::uint8_t A_LAW_SILENCE = 0xD5;
constexpr std::uint8_t UNSIGNED_SILENCE = 0x80;

} // namespace

PCMCutter::PCMCutter(EssenceAnalyzer& owner, Templates::SharedPtr<WaveExtendedReader> const& wave)
    : PCMAnalyzer_impl(owner, wave),
      wave_(*wave),
      alignment_(wave->samplesPerSecond(), unitRate())
{
    wrappingScheme(FRAME_WRAPPING);
    inputRecognised_ = wave->preload();
    // A header that is refused does not throw here. The analyzer exists, but in an invalid state.
    if (!inputRecognised_)
        state(STATE_INVALID);
}

void PCMCutter::options(WaveEssenceAnalyzer::Options const& options)
{
    long long const frames = Utils::Time::convertSecondsToEditUnit(options.startSilenceDuration, samplingRate());
    // Kept in bytes: 24,000 frames with a block alignment of 6 make 144,000. A negative duration
    // counts as none, and a huge one saturates instead of wrapping.
    startSilenceSize_ = saturatingProduct(std::max(frames, 0LL), blockAlign());
    options_ = options;
    // Comes last, so that the new cut sees both the silence and the options.
    recutFirstUnit();
}

// Labels and sizes

unsigned char PCMCutter::essenceElementType() const
{
    unsigned char const scheme = wrappingScheme();
    if (isALaw() && scheme == FRAME_WRAPPING)
        return A_LAW_FRAME_ELEMENT;
    if (isALaw() && scheme == CLIP_WRAPPING)
        return A_LAW_CLIP_ELEMENT;
    if (isALaw() && scheme == CUSTOM_WRAPPING)
        return A_LAW_CUSTOM_ELEMENT;
    if (scheme == CUSTOM_WRAPPING)
        return options_.wrapInAES3 ? AES3::CUSTOM_WRAPPED_ELEMENT : WAVE_CUSTOM_ELEMENT;
    // For frame and clip wrapping the scheme number doubles as the element type. In AES3 it moves
    // up by two, so 1 becomes 3.
    return options_.wrapInAES3 ? static_cast<unsigned char>(scheme + WAVE_TO_AES3) : scheme;
}

Types::UniversalLabel PCMCutter::getUniversalLabel() const
{
    unsigned char const scheme = wrappingScheme();
    // A-law replaces two neighbouring bytes, mapping and wrapping, and returns before the AES3
    // option can change the label.
    if (isALaw())
        return withBytes(
            WAVE_LABEL(), MAPPING_BYTE, {A_LAW_MAPPING, scheme == CUSTOM_WRAPPING ? A_LAW_CUSTOM_WRAPPING : scheme});
    Types::UniversalLabel label = withBytes(WAVE_LABEL(), WrappingSchemes::LABEL_BYTE, {scheme});
    if (scheme == CONSTANT_SIZE_CUSTOM_WRAPPING)
        label[LABEL_VERSION_BYTE] = CONSTANT_SIZE_CUSTOM_VERSION;
    // AES3 counterparts lie two above for frame and clip wrapping, but one above for the other
    // schemes. The addition relies on the scheme having been written to this byte.
    if (options_.wrapInAES3)
        label[WrappingSchemes::LABEL_BYTE] += scheme == FRAME_WRAPPING || scheme == CLIP_WRAPPING ? WAVE_TO_AES3 : 1;
    return label;
}

int PCMCutter::boundedEditUnitSize() const
{
    // Clip wrapping indexes constant units by this size. Where only whole groups are constant, no size would be true.
    if (isCBE() && !hasWholeEditUnits())
        return boundedSize(0);
    // The alignment counts the samples of a whole group, and the division brings that down to one
    // edit unit.
    return boundedSize(saturatingProduct(alignment_.maximumSampleCount(), blockAlign()) / groupSize());
}

// Cutting

bool PCMCutter::synchronize(unsigned long long, DataIO::SyncResult&)
{
    // Start silence suffices by itself, so units go on even when the reader has no sound.
    return startSilenceLeft() > 0 ||
           reader().hasData(1, saturatingProduct(alignment_.maximumSampleCount(), blockAlign()));
}

void PCMCutter::cutUnit(DataIO::Chain& unit)
{
    // Moves the cadence on, so it may run just once for a unit. At 48,000 Hz and 30000/1001 units
    // per second a unit averages 1601.6 samples, and the counts must vary.
    fullSizeOfUnit_ = saturatingProduct(alignment_.nextSampleCount(), blockAlign());
    // With a full size of 9600 and 4000 bytes of silence left, the unit gets 4000 bytes of silence
    // and up to 5600 of sound.
    std::uint64_t const silence = std::min(fullSizeOfUnit_, startSilenceLeft());
    appendSilence(silence, silentByte(), unit);
    startSilenceDelivered_ += silence;

    reader().read(fullSizeOfUnit_ - silence, unit);
    // Taken before any padding, since putBack() must return just what the reader delivered. It
    // presumes that the unit was empty on entry.
    soundInUnit_ = unit.size() - silence;
    if (needsCompleting(unit))
        appendSilence(fullSizeOfUnit_ - unit.size(), silentByte(), unit);
}

bool PCMCutter::validateBody(DataIO::Chain const& unit) { return !isDropped(unit); }

bool PCMCutter::isDropped(DataIO::Chain const& unit) const
{
    // A full unit is kept whatever the minimum. With a minimum of 10 samples and a block alignment
    // of 6, a short unit of up to 60 bytes is dropped; with 0, just an empty one.
    return unit.size() < fullSizeOfUnit_ && unit.size() <= options_.minimumSamplesAtLastEditUnit * blockAlign();
}

bool PCMCutter::needsCompleting(DataIO::Chain const& unit) const
{
    // Frame-wrapped constant units need a fixed size. Where isTooLongForFill() rules out a fill
    // item, silence completes the unit even if the option is off.
    bool const cannotBePadded =
        wrappingScheme() == FRAME_WRAPPING && isCBE() && isTooLongForFill(unit.size(), fullSizeOfUnit_);
    return !isDropped(unit) && (options_.fillUpFinalEditUnit || cannotBePadded);
}

std::uint8_t PCMCutter::silentByte() const
{
    // A zero byte is not silence in every format: A-law encodes it as 0xD5, and unsigned samples
    // of up to 8 bits rest at their midpoint, 0x80.
    if (isALaw())
        return A_LAW_SILENCE;
    return wave_.bitsPerSample() <= 8 ? UNSIGNED_SILENCE : 0;
}

std::uint64_t PCMCutter::startSilenceLeft() const
{
    return Templates::saturatingDifference(startSilenceSize_, startSilenceDelivered_);
}

void PCMCutter::restartCycle() { alignment_ = {wave_.samplesPerSecond(), unitRate()}; }

void PCMCutter::putBack(DataIO::Chain& firstUnit)
{
    DataIO::Chain silence;
    DataIO::Chain sound;
    // Resetting the counter makes the silence due again. This fits the first unit alone, because
    // the counter sums up the silence of all units so far.
    firstUnit.chopBegin(std::exchange(startSilenceDelivered_, 0), silence);
    firstUnit.chopBegin(soundInUnit_, sound);
    // Padding stays behind in firstUnit and does not reach the reader, where it would pass for
    // sound.
    reader().unget(sound);
}

// Metadata

void PCMCutter::describeUnit(DataIO::Chain const& unit)
{
    long long editUnits = groupSize();
    // A short unit counts the edit units it really holds, with a started one as whole. A completed
    // unit has its full size and counts as a full group.
    if (unit.size() < fullSizeOfUnit_)
        editUnits = std::min(editUnits, roundedUp(editUnitsIn(unit)));
    collector<WaveMetadataCollector>()->receiveHeaders(wave_, editRate_, static_cast<std::uint32_t>(editUnits));
}

std::unique_ptr<MetadataBuilder> PCMCutter::makeCollector(MetadataBuilder::Setup const& setup)
{
    // The label and the AES3 choice are fixed at this moment, so later changes do not reach this
    // collector.
    auto collector = std::make_unique<WaveMetadataCollector>(setup, getUniversalLabel(), options_.wrapInAES3);
    collector->forceGenericDescriptor(isALaw());
    return collector;
}

} // namespace Quorvel::GenericContainer::Wave
