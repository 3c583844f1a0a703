#include "PacketStreams.h"

#include <algorithm>
#include <cstddef>

namespace Jobs {

Seconds secondsBetween(TimeStamp from, TimeStamp to)
{
    constexpr int UNUSED_BITS = 31;
    return {static_cast<std::int64_t>((to - from) << UNUSED_BITS) >> UNUSED_BITS, 90'000};
}

TimeStamp later(TimeStamp start, Seconds const& duration)
{
    return start + duration.numerator() * 90'000 / duration.denominator();
}

bool RecordingClock::hasGoneBack(TimeStamp time)
{
    constexpr std::size_t MOST_READINGS = 4;
    readings_.push_back(time);
    if (readings_.size() > MOST_READINGS)
        readings_.pop_front();
    if (readings_.size() < MOST_READINGS - 1)
        return false;
    auto const isBefore = [](TimeStamp one, TimeStamp other) { return secondsBetween(other, one) < 0; };
    TimeStamp const last = readings_.end()[-3], first = readings_.end()[-2]; // of two recordings, if there are two
    bool const isLastDamaged = readings_.size() == MOST_READINGS && isBefore(readings_.front(), first);
    return isBefore(first, last) && isBefore(time, last) && !isLastDamaged;
}

bool RecordingClock::hasJumped() const
{
    Seconds const step = readings_.size() < 2 ? 0 : secondsBetween(readings_.end()[-2], readings_.back());
    return step < 0 || step > 1;
}

std::vector<StreamPiece::Stamp> StreamPiece::takeStamps(std::uint64_t end)
{
    auto const next =
        std::find_if(stamps_.begin(), stamps_.end(), [=](Stamp const& stamp) { return stamp.offset > end; });
    std::vector<Stamp> const taken(stamps_.begin(), next);
    stamps_.erase(stamps_.begin(), next);
    return taken;
}

bool isPicture(std::wstring const& kind) { return kind == L"m2v" || kind == L"h264"; }

void keepOnePicture(OpenedStreams& opened)
{
    auto& streams = opened.streams;
    auto const sound = std::stable_partition(
        streams.begin(), streams.end(), [](ElementaryStream const& stream) { return isPicture(stream.kind); });
    if (sound == streams.begin())
        return streams.clear();
    if (sound > streams.begin() + 1)
        opened.leftOut.push_back("Only the first of several streams of pictures was wrapped.");
    streams.erase(streams.begin() + 1, sound);
}

} // namespace Jobs
