/*
 * Works out which part of the sound or data that is read lies between start and end, and decodes
 * the sound of D-10 and DV to PCM. PlayedTime keeps the clock: seek notes where reading really
 * begins, next moves on by the length of each piece, and nextCompressed takes the time from the
 * packet's own position instead. playedSamples turns the part that next returns into byte offsets.
 * SoundOfDV carries its balance of missing samples from picture to picture, so pictures must come
 * in the order of playing.
 */
#include "PlayedSound.h"

#include "Slices.h"

#include <Quorvel/Essence/Converters/S331MDemux.h>
#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/GenericContainer/DV/DVEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/DV/DVSoundListener.h>

#include <algorithm>

namespace Jobs {

using namespace Quorvel;
using namespace Quorvel::Metadata::Structural;
using Unit = MXFIO::EssenceReader::ElementEditUnit;

namespace {

// Integer division cuts towards zero, so a negative number with a remainder needs one less: -3/2
// gives -1 and then -2. Times before the start are negative and rely on this.
long long roundedDown(Seconds const& number)
{
    return number.numerator() / number.denominator() - (number.numerator() % number.denominator() < 0);
}

/// The track of a package may count frames where that of the essence counts samples.
Seconds sourceEditRateOf(TimelineTrack const& track)
{
    SourceClip const* const clip = sourceClipOf(track);
    auto const* const source =
        clip ? dynamic_cast<TimelineTrack const*>(clip->sourcePackage()->track(*clip->sourceTrack())) : nullptr;
    // The track's own rate serves where there is no source clip, no timeline track behind it or no
    // edit rate there.
    return Seconds((source && source->editRate() ? source : &track)->editRate()->value());
}

/// Returns the format that sound of another form has as PCM, or null when its descriptor cannot be right.
std::optional<PCMFormat> decodedFormatOf(FileDescriptor const* descriptor)
{
    constexpr std::uint32_t MOST_CHANNELS = 8;
    auto const* const sound = dynamic_cast<GenericSoundEssenceDescriptor const*>(descriptor);
    Types::Rational const* const samplingRate = sound ? sound->audioSamplingRate() : nullptr;
    if (!samplingRate || samplingRate->isUndefined() || samplingRate->value() <= 0 || !sound->channelCount() ||
        !sound->quantizationBits())
        return std::nullopt;
    std::uint32_t const channels = sound->channelCount()->value();
    // More than 16 bits take three bytes, so 4 channels of 20 bits make samples of 12 bytes.
    std::uint32_t const bytesPerSample = sound->quantizationBits()->value() <= 16 ? 2 : 3;
    // soundOfD10 divides by the number of channels and narrows it to 8 bits, so neither 0 nor a
    // large number may pass.
    if (channels == 0 || channels > MOST_CHANNELS)
        return std::nullopt;
    return PCMFormat{channels * bytesPerSample, Seconds(samplingRate->value())};
}

class D10Sound : public Essence::Converters::S331MDemux {
public:
    D10Sound(std::uint8_t channels, std::uint8_t bitsPerSample, std::vector<std::uint8_t>& samples)
        : S331MDemux(channels),
          samples_(samples)
    {
        ignoreValidChannelFlag(true);
        downQuantize(true);
        forceBitsPerSample(bitsPerSample);
    }

    void handleGroupFormat(std::uint8_t, Templates::Rational<int> const&, std::uint8_t) override {}
    void handleGroupData(std::size_t group, KLV::Value& samples) override
    {
        if (group > 0) // The other channels are not used.
            return;
        std::size_t const size = samples_.size();
        samples_.resize(size + samples.remaining());
        samples.readValue(samples_.data() + size, samples_.size() - size);
    }

private:
    std::vector<std::uint8_t>& samples_;
};

constexpr std::size_t PAIR_SIZE = 4; // In DV a pair of channels has two samples of 16 bits.

/// Takes the channels of all pairs in turns.
class DVSoundCollector : public GenericContainer::DV::DVSoundListener {
public:
    DVSoundCollector(std::size_t pairCount, std::vector<std::uint8_t>& samples)
        : pairCount_(pairCount),
          samples_(samples)
    {
    }

    void handleSoundFrame(std::unique_ptr<DataIO::Slice> sound, unsigned int pair) override
    {
        // Makes room for all pairs when the first one comes. One that never comes leaves zeros,
        // which are silence.
        samples_.resize(std::max<std::size_t>(samples_.size(), sound->size() * pairCount_));
        // With two pairs, byte 5 of pair 1 goes to (1 * 2 + 1) * 4 + 1 = 13. Pairs beyond the
        // count are dropped.
        for (std::size_t i = 0; pair < pairCount_ && i < sound->size(); ++i)
            samples_[(i / PAIR_SIZE * pairCount_ + pair) * PAIR_SIZE + i % PAIR_SIZE] = sound->data()[i];
    }

private:
    std::size_t const pairCount_;
    std::vector<std::uint8_t>& samples_;
};

/// Reads the sound within a DV picture.
void collect(std::vector<std::uint8_t> const& picture, std::size_t pairCount, std::vector<std::uint8_t>& samples)
{
    DVSoundCollector collector(pairCount, samples);
    GenericContainer::DV::DVEssenceAnalyzer analyzer(streamOf(picture), nullptr);
    // The listener must be set before the edit unit is read, as the samples arrive through it.
    analyzer.setSoundListener(&collector);
    GenericContainer::EditUnit unit;
    analyzer.nextEditUnit(unit);
}

} // namespace

PlayedTime::PlayedTime(
    TimelineTrack const& track, FileDescriptor const* descriptor, Seconds const& start, Seconds const& end)
    : editRate_(track.editRate()->value()),
      sourceEditRate_(sourceEditRateOf(track)),
      isClip_(countsSamples(sourceEditRate_) || // Some clips have the label of frame wrapping.
              containerInfoOf(descriptor).wrapKind == GenericContainer::RP224UniversalLabels::WRAP_CLIP),
      start_(start),
      duration_(end < 0 ? Seconds(1LL << 40) : end - start)
{
}

void PlayedTime::seek(Seconds const& time)
{
    // The reader goes to the nearest sample of a clip. Otherwise it goes back to the start of an edit unit, first on
    // the track of the programme and then on that of the file.
    Seconds const tolerance = isClip_ && countsSamples(editRate_) ? Seconds(1, 2) : 0;
    // At 25 edit units per second, 0.5 s is unit 12.5, so reading begins at unit 12, which is 0.48
    // s.
    Seconds place = Seconds(roundedDown(time * editRate_ + tolerance)) / editRate_;
    if (!isClip_)
        place = Seconds(roundedDown(place * sourceEditRate_)) / sourceEditRate_;
    // This is negative when reading begins before the start, by as much as must be skipped.
    sought_ = place - start_;
    next_ = sought_;
}

PlayedTime::Part PlayedTime::next(Seconds const& duration)
{
    // If a piece of 0.04 s begins 0.02 s early, its part runs from 0.02 to 0.04, its time is 0,
    // and the next piece begins at 0.02.
    Part const part{std::max<Seconds>(-next_, 0), std::min(duration, duration_ - next_)};
    time_ = std::max<Seconds>(next_, 0);
    next_ = next_ + duration;
    return part;
}

bool PlayedTime::nextCompressed(Unit const& unit)
{
    constexpr std::uint64_t KEY_SIZE = 16;
    KLV::Packet const& packet = *unit.editUnit.packet; // Within a clip, it has the key of the clip.
    // In a packet of its own, the value follows directly on key and length. A value further on
    // lies within a clip.
    bool const isClip = packet.value().absoluteOffset() > packet.keyAbsoluteOffset() + KEY_SIZE + packet.berLength();
    Seconds const& offset = unit.editUnit.posTableOffset;
    int const editUnits = offset < 0 && !isClip; // It counts from the end of the edit unit.
    // At 25 edit units per second, position 3 with an offset of -0.01 s outside a clip gives 4/25
    // - 0.01 = 0.15 s after the place sought.
    time_ = sought_ + Seconds(unit.editUnit.position + editUnits) / sourceEditRate_ + offset;
    isComplete_ = time_ >= duration_;
    return !isComplete_;
}

long long PlayedTime::position() const { return roundedDown(time_ * editRate_); }

PlayedBytes playedSamples(
    PlayedBytes const& samples, PCMFormat const& format, PlayedTime::Part const& part, Seconds const& duration)
{
    // Rounds to the nearest whole sample, so channels never get out of step. At 48000 Hz and 4
    // bytes, 0.02 s is 960 samples or 3840 bytes.
    auto const offsetOf = [&](Seconds const& time) -> std::uint64_t {
        return samples.begin + roundedDown(time * format.samplingRate + Seconds(1, 2)) * format.sampleSize;
    };
    // A part that reaches the end of the piece takes all remaining bytes, whatever the duration
    // says. An earlier end is still limited to the bytes there are.
    return {offsetOf(part.begin), part.end < duration ? std::min(offsetOf(part.end), samples.end) : samples.end};
}

Seconds DecodedSound::duration() const { return Seconds(samples.size() / format.sampleSize) / format.samplingRate; }

std::optional<DecodedSound> soundOfD10(KLV::Value& element, FileDescriptor const* descriptor)
{
    std::optional<PCMFormat> const format = decodedFormatOf(descriptor);
    if (!format)
        return std::nullopt;
    DecodedSound sound{*format, {}};
    std::uint8_t const channels =
        dynamic_cast<GenericSoundEssenceDescriptor const&>(*descriptor).channelCount()->value();
    try {
        // The sample size covers all channels, so 16 bytes for 8 channels give back 16 bits.
        D10Sound(channels, 8 * format->sampleSize / channels, sound.samples).handleData(element);
    } catch (Exceptions::InvalidValue const&) {
        return std::nullopt;
    } catch (Exceptions::InvalidLength const&) {
        // Drops what was decoded so far, but still returns the format with no samples, unlike the
        // null above.
        sound.samples.clear();
    }
    return sound;
}

std::optional<DecodedSound> SoundOfDV::next(std::vector<std::uint8_t> const& picture, Seconds const& duration)
{
    constexpr int FASTEST_OTHER = 30; // All of 720p is faster.
    std::optional<PCMFormat> const format = decodedFormatOf(descriptor_);
    if (!format || format->sampleSize % PAIR_SIZE != 0 || 1 / duration > FASTEST_OTHER)
        return std::nullopt;
    DecodedSound sound{*format, {}};
    try {
        collect(picture, format->sampleSize / PAIR_SIZE, sound.samples);
    } catch (Exceptions::InvalidFormat const&) {
        return std::nullopt;
    }
    // The balance keeps fractions: at 30000/1001 pictures per second and 48000 Hz, 1601.6 samples
    // are due, so a picture with 1600 adds 1.6.
    missingSamples_ = missingSamples_ + duration * format->samplingRate - sound.samples.size() / format->sampleSize;
    correct(sound.samples, format->sampleSize);
    return sound;
}

void SoundOfDV::correct(std::vector<std::uint8_t>& samples, std::size_t sampleSize)
{
    // Locked sound has some samples more or less in single pictures, too. Only a gap is longer than the second number.
    constexpr long long TOLERANCE = 48, LONGEST_DEVIATION = 240, MOST_CORRECTED = 2;
    long long const missing = roundedDown(missingSamples_);
    long long added = 0;
    if (missing > LONGEST_DEVIATION) {
        added = missing;
        // Silence goes in front of this picture's samples, as long as the whole gap. A picture
        // without sound at 25 per second and 48000 Hz gets 1920 samples.
        samples.insert(samples.begin(), added * sampleSize, 0);
    } else if (missing > TOLERANCE) {
        // The copy is needed because inserting into the vector may move the samples it would read
        // from.
        std::vector<std::uint8_t> const last(samples.end() - sampleSize, samples.end());
        for (; added < MOST_CORRECTED; ++added)
            samples.insert(samples.end(), last.begin(), last.end());
    } else if (missing < -TOLERANCE) {
        added = -MOST_CORRECTED;
        // The negative count wraps around in the unsigned product, and the sum wraps back, so this
        // cuts two samples off the end.
        samples.resize(samples.size() + added * sampleSize);
    }
    // Only what was corrected leaves the balance. From 60.6 missing samples 58.6 remain, and the
    // next pictures go on until the tolerance is met.
    missingSamples_ = missingSamples_ - added;
}

} // namespace Jobs
