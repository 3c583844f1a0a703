#include "PictureOrder.h"

#include <Quorvel/DataIO/Slice.h>

#include <algorithm>

namespace Jobs {

using namespace Quorvel;

void PictureOrder::add(DataIO::Chain const& data, std::uint64_t offset, Seconds const& time)
{
    constexpr std::size_t MAXIMUM_REORDERING = 16; // H.264 allows no more.
    constexpr std::size_t SIZE_OF_MOST_HEADERS = 1024;
    std::optional<PictureHeader> picture;
    for (std::size_t const size : {SIZE_OF_MOST_HEADERS, PictureHeaders::SIZE})
        if (!picture && headers_.knowCodec()) {
            auto const start = data.makeSlice(offset, size);
            picture = headers_.read({start->data(), start->size()});
        }
    if (!picture)
        return;
    if (picture->startsSequence) {
        compare(0);
        previous_.reset();
    }
    waiting_.emplace(picture->order, time);
    compare(MAXIMUM_REORDERING);
}

/// Compares each picture with the one that is displayed before it.
void PictureOrder::compare(std::size_t countToKeep)
{
    for (; waiting_.size() > countToKeep; waiting_.erase(waiting_.begin())) {
        auto const& [order, time] = *waiting_.begin();
        long long const step = order - previous_.value_or(order);
        previous_ = order;
        if (step <= 0)
            continue;
        smallestStep_ = smallestStep_ == 0 ? step : std::min(smallestStep_, step);
        if (step > largestStep_) {
            largestStep_ = step;
            timeOfLargestStep_ = time;
        }
    }
}

/// Some encoders count fields, and those of film count two and three in turn, so only a multiple is a gap.
Notes PictureOrder::notes()
{
    compare(0);
    if (largestStep_ == smallestStep_ || largestStep_ % smallestStep_ != 0)
        return {};
    return {"Pictures are missing " + inSeconds(timeOfLargestStep_) +
            " behind the start, so all that follow come too early."};
}

} // namespace Jobs
