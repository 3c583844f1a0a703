/*
 * Plays the clips of one track in order and describes each unit with its track, descriptor and
 * duration. A rewind or seek chooses the clip and the edit unit that positions count from, and
 * deliver then takes units from that clip's element reader and moves on to the next clip when it
 * runs dry. Times are exact fractions of seconds, because the track and the reader of a clip may
 * use different edit rates.
 */
#include "TrackReader.h"

#include <Quorvel/MXFIO/EssenceUtils.h>
#include <Quorvel/Templates/Fractions.h>

#include <algorithm>
#include <utility>

namespace Quorvel::MXFIO {

// The element key is taken from the member clips_, which is declared earlier and so is already
// filled. An empty list would break the call of front.
EssenceReader::TrackReader::TrackReader(
    std::uint32_t trackID, Templates::Rational<int> const& editRate, std::vector<Clip> clips)
    : trackID_(trackID),
      editRate_(editRate),
      clips_(std::move(clips)),
      elementKey_(trackNumber2Key(Types::UInt32(clips_.front().reader->trackNumber())))
{
}

auto EssenceReader::TrackReader::endOfClips(
    ContentStorageReader const& container, Seconds const& containerDuration) const -> Seconds
{
    Seconds end = -1;
    for (Clip const& clip : clips_) {
        if (clip.container != &container)
            continue;
        // At 25 edit units a second, a clip with start 25, sourceStart 50 and length 100 has 8 of
        // 10 container seconds left. Its length cuts that to 4, so it ends at second 5.
        Seconds played = containerDuration - editUnits2Seconds(clip.sourceStart, editRate_);
        if (clip.length >= 0)
            played = std::min(played, editUnits2Seconds(clip.length, editRate_));
        if (played > 0)
            end = std::max(end, editUnits2Seconds(clip.start, editRate_) + played);
    }
    return end;
}

void EssenceReader::TrackReader::enterClip(std::size_t clip)
{
    currentClip_ = clip;
    clipEditRate_ = clips_[clip].reader->editRate().value();
    // If unit 40 was sought and the clip starts at 100, the distance is 60 units of the track,
    // which are then converted to the clip's rate. A clip that began earlier gives 0.
    long long const distance = std::max(clips_[clip].start - soughtEditUnit_, 0LL);
    clipStart_ = clips_[clip].container->editUnitAt(distance, editRate_, clipEditRate_);
    isExhausted_ = false;
}

void EssenceReader::TrackReader::startClip(std::size_t clip)
{
    enterClip(clip);
    position_ = editUnits2Seconds(clips_[clip].start, editRate_);
    clips_[clip].reader->rewind();
}

void EssenceReader::TrackReader::rewind()
{
    // enterClip measures from this value, so it must be set before the clip is started.
    soughtEditUnit_ = 0;
    startClip(0);
}

bool EssenceReader::TrackReader::seek(Seconds const& seconds, bool readsRollout)
{
    long long const editUnit = clips_.front().container->editUnitAt(seconds, 1, editRate_);
    if (editUnit < 0) {
        markExhausted();
        return false;
    }
    // This finds the first clip that starts after the edit unit, so the one before it is the only
    // candidate. With starts 0 and 100, unit 99 gives next = 1 and unit 100 gives next = 2.
    auto const later = std::upper_bound(
        clips_.begin(), clips_.end(), editUnit, [](long long start, Clip const& clip) { return start < clip.start; });
    std::size_t const next = later - clips_.begin();
    soughtEditUnit_ = editUnit;
    if (next > 0) {
        Clip const& clip = clips_[next - 1];
        long long const offset = clip.container->distanceOnTrack(
            clip.sourceStart, editUnit - clip.start, editRate_, clip.reader->editRate().value());
        // A negative duration means that the end is not known, so the seek is left to the element
        // reader.
        bool const hasEnd = clip.reader->duration() >= 0 && !(readsRollout && next == clips_.size());
        if (!hasEnd || offset <= clip.reader->duration())
            return seekInClip(next - 1, offset);
    }
    // The track has nothing at that time, so it goes on with its next clip, if there is one.
    if (next < clips_.size())
        startClip(next);
    else
        markExhausted();
    return true;
}

bool EssenceReader::TrackReader::seekInClip(std::size_t clip, long long offset)
{
    // Without an index, only rewinding finds the start of a clip exactly.
    if (offset == 0) {
        startClip(clip);
        return true;
    }
    enterClip(clip);
    ElementReader& reader = *clips_[clip].reader;
    bool const succeeded = reader.seekToRandomAccessPoint(offset);
    // The reader may have gone back to an earlier random access point, so the position comes from
    // where it stands and not from the offset asked for.
    position_ =
        editUnits2Seconds(clips_[clip].start, editRate_) + editUnits2Seconds(reader.seekPosition(), clipEditRate_);
    return succeeded;
}

bool EssenceReader::TrackReader::deliver(std::uint64_t maximumToSkip, bool countsRollout, ElementEditUnit& unit)
{
    ElementReader::EditUnit& editUnit = unit.editUnit;
    clips_[currentClip_].reader->nextEditUnit(maximumToSkip, editUnit);
    // This is a loop because the next clip may have no packet either.
    while (!editUnit.packet) {
        if (currentClip_ + 1 == clips_.size())
            return false;
        clips_[currentClip_ + 1].reader->rewind(); // When this fails, the next call comes here again.
        enterClip(currentClip_ + 1);
        // A gap moves the time forward to the start of the clip, from 4 to 5 seconds for example.
        // The time never goes back if the clip before has run longer than that.
        position_ = std::max(position_, editUnits2Seconds(clips_[currentClip_].start, editRate_));
        clips_[currentClip_].reader->nextEditUnit(maximumToSkip, editUnit);
    }
    // The element reader counts within its clip. With clipStart_ at 60, its position 3 becomes 63,
    // counted from the edit unit that was sought.
    editUnit.position = (Seconds(editUnit.position) + clipStart_).numerator();
    bool const playsRollout = countsRollout && currentClip_ + 1 == clips_.size();
    // Of 10 edit units with a precharge of 2 and a rollout of 1, 7 are played, or 8 where the
    // rollout counts. The excess goes off as well, and a negative rest becomes 0.
    long long const unplayed = 0LL + editUnit.precharge + (playsRollout ? 0 : editUnit.rollout);
    Seconds const played = Seconds(editUnit.duration - unplayed) - editUnit.excess;
    describe(editUnits2Seconds(std::max<Seconds>(played, 0), clipEditRate_), unit);
    return true;
}

void EssenceReader::TrackReader::deliver(
    std::unique_ptr<KLV::Packet> packet, Seconds const& duration, ElementEditUnit& unit)
{
    unit.editUnit.packet = std::move(packet);
    describe(duration, unit);
}

void EssenceReader::TrackReader::describe(Seconds const& duration, ElementEditUnit& unit)
{
    unit.trackID = trackID_;
    unit.descriptor = clips_[currentClip_].reader->descriptor();
    unit.duration = duration;
    // Both forms of deliver advance the track's time here, so this must run exactly once for each
    // unit.
    position_ = position_ + duration;
}

} // namespace Quorvel::MXFIO
