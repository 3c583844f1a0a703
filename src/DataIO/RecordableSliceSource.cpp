/*
 * Records what is read from a source so that it can be delivered again. Slices move from replay_
 * to played_ as they are given out, and the source is asked only once replay_ is empty.
 */
#include <Quorvel/DataIO/RecordableSliceSource.h>

#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>

namespace Quorvel::DataIO {

std::unique_ptr<Slice> RecordableSliceSource::read(std::uint64_t size)
{
    if (!replay_.empty()) {
        // A recorded slice comes out whole, whatever size was asked for.
        auto slice = replay_.pop_front();
        played_.push_back(std::make_unique<Slice>(*slice));
        return slice;
    }
    auto slice = readSource(size);
    if (!recording_)
        played_.clear();
    else if (slice)
        played_.push_back(std::make_unique<Slice>(*slice));
    return slice;
}

std::uint64_t RecordableSliceSource::skip(std::uint64_t size)
{
    std::uint64_t left = size;
    for (;;) {
        std::uint64_t const replayed = std::min(left, replay_.size());
        replay_.chopBegin(replayed, played_);
        left -= replayed;
        if (left == 0)
            return size;
        if (!recording_) {
            played_.clear();
            return size - left + source_->skip(left);
        }
        // Skipped bytes must enter the record too. If 10 are left and the slice has 100, the next
        // pass plays 10 and keeps 90 for later reads.
        auto slice = readSource(left);
        if (!slice || slice->size() == 0)
            return size - left;
        replay_.push_back(std::move(slice));
    }
}

std::uint64_t RecordableSliceSource::absoluteOffset() const
{
    // During a replay the source is already further on: a record from 1000 with 30 bytes played
    // gives 1030.
    return replay_.empty() ? source_->absoluteOffset() : start_ + played_.size();
}

void RecordableSliceSource::clearCache()
{
    QUORVEL_ENFORCE(IOError, replay_.empty(), "cachePosition_ == cache_.end ()",
        "Trying to clear recordableSliceSource cache while reading from it.");
    played_.clear();
}

/// Reads from the source where the record ends.
std::unique_ptr<Slice> RecordableSliceSource::readSource(std::uint64_t size)
{
    if (played_.empty())
        start_ = source_->absoluteOffset();
    return source_->read(size);
}

} // namespace Quorvel::DataIO
