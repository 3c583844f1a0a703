#include "WatchedAnalyzer.h"

#include "EssenceTracks.h"
#include "Slices.h"

#include <Quorvel/DataIO/Slice.h>
#include <Quorvel/GenericContainer/S436M/S436MBaseAnalyzer.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>

#include <algorithm>
#include <limits>
#include <list>
#include <stdexcept>

namespace Jobs {

using namespace Quorvel;
using namespace Quorvel::Metadata::Structural;
using GenericContainer::EditUnit, GenericContainer::EssenceAnalyzer;

namespace {

/// A container ends all tracks with the shortest that has a duration. The texts of a broadcast WAVE have a track of
/// their own, which ends with the sound itself and not with the silence behind it. Without a duration it gets that of
/// the file.
void leaveDurationToEssence(SourcePackage const& package)
{
    std::list<TimelineTrack*> tracks;
    getAllTimelineTracks(package, tracks);
    for (TimelineTrack const* const track : tracks)
        if (track->sequence() && !isEssenceTrack(track) && !isTimeCodeTrack(track))
            track->sequence()->duration(nullptr);
}

} // namespace

EssenceAnalyzer& originalOf(EssenceAnalyzer& analyzer)
{
    auto const* const watched = dynamic_cast<WatchedAnalyzer const*>(&analyzer);
    return watched ? watched->original() : analyzer;
}

bool hasPictures(EssenceAnalyzer& analyzer)
{
    auto const type = analyzer.essenceAnalyzerType();
    return type == EssenceAnalyzer::Picture || type == EssenceAnalyzer::Compound;
}

void preloadPictures(EssenceAnalyzer& analyzer)
{
    if (!analyzer.preload())
        throw std::runtime_error("The pictures cannot be read.");
}

WatchedAnalyzer::WatchedAnalyzer(Analyzer analyzer, Bytes stream)
    : analyzer_(std::move(analyzer)),
      stream_(std::move(stream))
{
}

void WatchedAnalyzer::groupEditUnits(unsigned int count)
{
    dynamic_cast<GenericContainer::SoundAnalyzer&>(*analyzer_).groupEditUnits(count);
    editUnitsInGroup_ = count;
}

std::uint64_t WatchedAnalyzer::unusedBytes()
{
    if (!stream_)
        return 0;
    stream_->skip(std::numeric_limits<std::uint64_t>::max());
    return stream_->absoluteOffset() - std::min(bytes_, stream_->absoluteOffset());
}

Notes WatchedAnalyzer::notes()
{
    Notes notes = order_ ? order_->notes() : Notes{};
    for (auto const* const noting :
        {dynamic_cast<Noting const*>(analyzer_.get()), dynamic_cast<Noting const*>(stream_.get())})
        if (noting)
            notes.append(noting->notes(essenceSeconds_));
    return notes;
}

Notes WatchedAnalyzer::checkEnd(std::string const& name)
{
    std::uint64_t const unused = unusedBytes();
    if (unused > largestEditUnit_)
        throw std::runtime_error(name + " is damaged " + inSeconds(essenceSeconds_) + " behind its start.");
    if (unused == 0)
        return {};
    return {name + " ends with " + std::to_string(unused) + " bytes that are no whole frame. They were left out."};
}

template <typename Operation>
bool WatchedAnalyzer::watch(Operation operation)
{
    hasFailed_ = true;
    bool const result = operation();
    hasFailed_ = false;
    return result;
}

bool WatchedAnalyzer::nextEditUnit(EditUnit& unit)
{
    std::uint64_t const sizeBefore = unit.data.size();
    if (isPause_ && isPause_(editUnit())) {
        fill(unit);
    } else if (watch([&] { return analyzer_->nextEditUnit(unit); })) {
        sampleFrameSize_ = unit.index.sampleFrameSize;
        if (!others_.empty())
            cutToWholeSamples(unit, sizeBefore);
        std::uint64_t const size = unit.data.size() - sizeBefore;
        if (unit.timecode.isDefined())
            followTimecode(unit.timecode);
        if (order_)
            order_->add(unit.data, sizeBefore, essenceSeconds_);
        bytes_ += size + unit.skippedByteCount;
        largestEditUnit_ = std::max(largestEditUnit_, size);
        essenceSeconds_ = essenceSeconds_ + Seconds(unit.duration);
    } else if (isToBeFilled()) {
        fill(unit);
    } else {
        return false;
    }
    seconds_ = seconds_ + Seconds(unit.duration);
    return true;
}

/// Compares the timecode with that which the container expects.
void WatchedAnalyzer::followTimecode(Utils::TimeCode const& timecode)
{
    if (timecodeJump_)
        return;
    if (essenceSeconds_ == 0)
        firstTimecode_ = timecode;
    long long const frames = roundedUp(essenceSeconds_ * Seconds(editRate()));
    // Where the essence begins without a timecode, the first one counts as a jump.
    long long const lead = firstTimecode_.isDefined() ? framesBetween(timecode, firstTimecode_ + frames) : -1;
    bool const isExpected = lead == 0 || lead == 1; // `frames` is rounded up.
    if (!isExpected)
        timecodeJump_ = essenceSeconds_;
}

Notes WatchedAnalyzer::timecodeNotes() const
{
    if (!timecodeJump_)
        return {};
    return {"The timecode jumps " + inSeconds(*timecodeJump_) + " behind its start. That of the file runs on evenly."};
}

bool WatchedAnalyzer::done()
{
    return watch([&] { return analyzer_->done(); }) && !isToBeFilled();
}

bool WatchedAnalyzer::finalize()
{
    hadMore_ = hadMore_ || !watch([&] { return analyzer_->done(); });
    others_.clear(); // They may not live as long as this.
    bool const result = analyzer_->finalize();
    if (package_)
        leaveDurationToEssence(*package_);
    return result;
}

bool WatchedAnalyzer::setMetadata(
    Metadata::PartitionMetadata& metadata, SourcePackage* package, unsigned int trackNumber, unsigned int trackID)
{
    bool const isDescribed = watch([&] { return analyzer_->setMetadata(metadata, package, trackNumber, trackID); });
    package_ = package;
    descriptor_ = package ? fileDescriptorForTrack(*package, trackID) : nullptr;
    return isDescribed;
}

/// Tells whether silence or empty elements follow. Compressed sound gets empty elements in content packages, but a clip
/// of it has no place for them.
bool WatchedAnalyzer::isToBeFilled()
{
    bool const isClip = containerInfoOf(descriptor_).wrapKind == GenericContainer::RP224UniversalLabels::WRAP_CLIP;
    if (isClip && !canBeFilled())
        return false;
    return std::any_of(others_.begin(), others_.end(), [this](WatchedAnalyzer* other) {
        return other->essenceSeconds_ > seconds_ || !other->watch([&] { return other->analyzer_->done(); });
    });
}

/// Sound that was cut short may end within a sample, and the silence that follows would be out of step with its bytes.
void WatchedAnalyzer::cutToWholeSamples(EditUnit& unit, std::uint64_t offset) const
{
    auto const size = static_cast<int>(unit.data.size() - offset);
    int const surplus = sampleFrameSize_ > 0 ? size % static_cast<int>(sampleFrameSize_) : 0;
    if (surplus == 0)
        return;
    DataIO::Chain cutSample;
    unit.data.chopEnd(surplus, cutSample);
    unit.duration = unit.duration * Rate(size - surplus, size);
}

/// Returns the samples per second of PCM that has begun, and else 0.
Seconds WatchedAnalyzer::samplingRate() const
{
    auto const* const sound = dynamic_cast<GenericContainer::SoundAnalyzer const*>(analyzer_.get());
    return sound && sampleFrameSize_ > 0 ? Seconds(sound->audioSamplingRate()) : 0;
}

/// Returns the edit unit of the container that comes next.
long long WatchedAnalyzer::editUnit() const
{
    Seconds const rate(editRate());
    if (samplingRate() == 0)
        return wholePart(seconds_ * rate);
    return roundedUp((seconds_ + 1 / samplingRate()) * rate) - 1; // PCM may end less than a sample early.
}

bool WatchedAnalyzer::isANCOrVBI() const
{
    return dynamic_cast<GenericContainer::S436M::S436MBaseAnalyzer const*>(analyzer_.get());
}

/// Returns the time up to the next edit unit of the container. Where these are handed out in groups, it is that of a
/// group, or what the others have more.
Seconds WatchedAnalyzer::durationToFill() const
{
    Seconds const rate(editRate());
    long long const next = editUnit() + 1;
    Seconds end = 0;
    for (WatchedAnalyzer const* const other : others_)
        end = std::max(end, other->essenceSeconds_);
    long long const limit = std::max(next, roundedUp(end * rate));
    return Seconds(std::min(next + editUnitsInGroup_ - 1, limit)) / rate - seconds_;
}

/// Adds silence behind PCM, an element without packets behind ANC and VBI data, and else nothing.
void WatchedAnalyzer::fill(EditUnit& unit)
{
    Seconds duration = durationToFill();
    std::uint64_t size = isANCOrVBI() ? 2 : 0;
    if (samplingRate() > 0) {
        long long const count = wholePart(duration * samplingRate());
        duration = Seconds(count) / samplingRate();
        size = count * sampleFrameSize_;
    }
    if (size > 0)
        unit.data.push_back(filled(size, silentByteOf(descriptor_)));
    unit.valid = true;
    unit.skippedByteCount = 0;
    unit.index = {};
    unit.index.sampleFrameSize = sampleFrameSize_;
    unit.timecode = {};
    unit.duration = Rate(static_cast<int>(duration.numerator()), static_cast<int>(duration.denominator()));
}

} // namespace Jobs
