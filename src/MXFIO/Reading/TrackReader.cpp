#include "TrackReader.h"

#include <Quorvel/MXFIO/EssenceUtils.h>
#include <Quorvel/Templates/Fractions.h>

#include <algorithm>
#include <utility>

namespace Quorvel::MXFIO {

EssenceReader::TrackReader::TrackReader(
    std::uint32_t trackID, Templates::Rational<int> const& editRate, std::vector<Clip> clips)
    : trackID_(trackID),
      editRate_(editRate),
      clips_(std::move(clips)),
      elementKey_(trackNumber2Key(Types::UInt32(clips_.front().reader->trackNumber())))
{
}

void EssenceReader::TrackReader::enterClip(std::size_t clip)
{
    currentClip_ = clip;
    clipEditRate_ = clips_[clip].reader->editRate().value();
    clipStart_ = truncated(editUnitsConverter(clips_[clip].start, editRate_, clipEditRate_));
    isExhausted_ = false;
}

void EssenceReader::TrackReader::rewind()
{
    enterClip(0);
    position_ = editUnits2Seconds(clips_.front().start, editRate_);
    clips_.front().reader->rewind();
}

bool EssenceReader::TrackReader::seek(Seconds const& seconds)
{
    long long const editUnit = truncated(seconds2EditUnits(seconds, editRate_));
    auto const later = std::upper_bound(
        clips_.begin(), clips_.end(), editUnit, [](long long start, Clip const& clip) { return start < clip.start; });
    if (later == clips_.begin()) {
        markExhausted();
        return false;
    }
    enterClip(later - clips_.begin() - 1);
    Clip const& clip = clips_[currentClip_];
    bool const succeeded = clip.reader->seekToRandomAccessPoint(
        truncated(editUnitsConverter(editUnit - clip.start, editRate_, clipEditRate_)));
    position_ =
        editUnits2Seconds(clip.start, editRate_) + editUnits2Seconds(clip.reader->seekPosition(), clipEditRate_);
    return succeeded;
}

bool EssenceReader::TrackReader::deliver(std::uint64_t maximumToSkip, bool countsRollout, ElementEditUnit& unit)
{
    ElementReader::EditUnit& editUnit = unit.editUnit;
    clips_[currentClip_].reader->nextEditUnit(maximumToSkip, editUnit);
    while (!editUnit.packet) {
        if (currentClip_ + 1 == clips_.size())
            return false;
        enterClip(currentClip_ + 1);
        position_ = std::max(position_, editUnits2Seconds(clips_[currentClip_].start, editRate_));
        clips_[currentClip_].reader->rewind();
        clips_[currentClip_].reader->nextEditUnit(maximumToSkip, editUnit);
    }
    editUnit.position = (Seconds(editUnit.position) + clipStart_).numerator();
    bool const playsRollout = countsRollout && currentClip_ + 1 == clips_.size();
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
    position_ = position_ + duration;
}

} // namespace Quorvel::MXFIO
