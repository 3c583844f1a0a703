#include <Quorvel/DataIO/MultipleSliceSource.h>

#include <Quorvel/DataIO/Slice.h>
#include <Quorvel/Exceptions/Exceptions.h>

#include <algorithm>

namespace Quorvel::DataIO {

std::unique_ptr<Slice> MultipleSliceSource::read(std::uint64_t size)
{
    std::uint64_t const wish = std::min(size, remaining());
    while (wish > 0 && findSource()) {
        auto slice = readCurrent(wish);
        bool const empty = !slice || slice->size() == 0;
        if (empty && currentHasEnded())
            continue; // the stream goes on behind a source without bytes
        if (!empty) {
            slice->removeSuffix(slice->size() - std::min(slice->size(), remaining()));
            position_ += slice->size();
        }
        return slice;
    }
    return nullptr;
}

std::uint64_t MultipleSliceSource::skip(std::uint64_t size)
{
    std::uint64_t const start = position_;
    while (position_ - start < size && findSource()) {
        std::uint64_t const count = current_->skip(size - (position_ - start));
        if (count == 0 && !currentHasEnded())
            break; // it has nothing now, though it may still get something
        position_ += count;
    }
    return position_ - start;
}

/// Sees to it that the current source has more to give; false at the end of the stream, for good.
bool MultipleSliceSource::findSource() const
{
    constexpr int MAX_VAIN_QUESTIONS = 5; // Numbered files may have gaps.
    if (current_ && !currentHasEnded())
        return true;
    while (vainQuestions_ < MAX_VAIN_QUESTIONS) {
        auto const last = current_;
        current_ = switcher_->timeToSwitch(position_, current_);
        bool const isKept = current_ == last; // A switcher may keep a source that has ended.
        endedByException_ = endedByException_ && isKept;
        if (current_ && !(isKept && currentHasEnded())) {
            vainQuestions_ = 0;
            return true;
        }
        ++vainQuestions_;
    }
    return false;
}

std::unique_ptr<Slice> MultipleSliceSource::readCurrent(std::uint64_t size)
{
    try {
        return current_->read(size);
    } catch (Exceptions::NotEnoughData const&) {
        endedByException_ = true;
        return nullptr;
    }
}

} // namespace Quorvel::DataIO
