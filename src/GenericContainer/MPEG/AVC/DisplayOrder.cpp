#include "DisplayOrder.h"

#include <Quorvel/Templates/Enforcement.h>

#include <iterator>

namespace Quorvel::GenericContainer::MPEG::AVC {

namespace {

/// No decoder holds more frames than this, so no more can be reordered.
constexpr std::size_t MAX_REORDERED_FRAMES = 16;
/// A frame that is not placed when so many have followed it is displayed later than a temporal offset can express.
constexpr std::size_t MAX_FRAMES_BEHIND = 128 + MAX_REORDERED_FRAMES;

} // namespace

void DisplayOrder::add(std::int64_t orderCount)
{
    bool const placeIsFree = !waiting_.contains(orderCount) && orderCount > lastPlacedOrderCount_;
    QUORVEL_ENFORCE(InvalidFormat, placeIsFree, "it.second == true",
        "Received two frames that play at the same Temporal Reference.");
    waiting_.emplace(orderCount, firstEntryPosition_ + std::ssize(entries_));
    entries_.emplace_back();
    if (waiting_.size() > MAX_REORDERED_FRAMES)
        placeNextFrame();
}

void DisplayOrder::close()
{
    while (!waiting_.empty())
        placeNextFrame();
    sequenceStart_ = nextDisplayPosition_;
    lastPlacedOrderCount_.reset();
}

bool DisplayOrder::ready() const
{
    bool const offsetKnown = firstEntryPosition_ < nextDisplayPosition_;
    return offsetKnown && (entries_.front().displayIndex || entries_.size() > MAX_FRAMES_BEHIND);
}

TemporalOffsetInformation DisplayOrder::take()
{
    TemporalOffsetInformation const entry = entries_.front();
    entries_.pop_front();
    ++firstEntryPosition_;
    return entry;
}

/// Gives the next display position to the waiting frame with the smallest order count.
void DisplayOrder::placeNextFrame()
{
    auto const [orderCount, storedPosition] = *waiting_.begin();
    waiting_.erase(waiting_.begin());
    lastPlacedOrderCount_ = orderCount;

    auto const entryAt = [this](std::int64_t position) -> TemporalOffsetInformation& {
        return entries_[static_cast<std::size_t>(position - firstEntryPosition_)];
    };
    entryAt(nextDisplayPosition_).temporalOffset = storedPosition - nextDisplayPosition_;
    if (storedPosition >= firstEntryPosition_)
        entryAt(storedPosition).displayIndex = nextDisplayPosition_ - sequenceStart_;
    ++nextDisplayPosition_;
}

} // namespace Quorvel::GenericContainer::MPEG::AVC
