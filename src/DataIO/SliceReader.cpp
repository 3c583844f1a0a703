#include <Quorvel/DataIO/SliceReader.h>

#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>

namespace Quorvel::DataIO {

namespace {

// Some sources give empty slices in mid-stream. One that gives nothing else would keep a read busy for ever.
constexpr int MAX_EMPTY_SLICES = 1'000'000;

constexpr char const* NOT_ENOUGH_DATA = "Not enough data to read from the source";

} // namespace

std::unique_ptr<Slice> SliceReader::read(std::uint64_t size)
{
    return cache().empty() ? readSource(size) : cache_.pop_front();
}

std::uint64_t SliceReader::skip(std::uint64_t size)
{
    std::uint64_t left = size;
    do {
        Chain skipped;
        cache().chopBegin(left, skipped);
        left -= skipped.size();
        if (left > 0 && !sourceHasEnded())
            left -= std::min(left, source_->skip(left));
    } while (left > 0 && hasData()); // The source may only have had no more at hand.
    return size - left;
}

std::unique_ptr<Slice> SliceReader::nextSlice(std::uint64_t size)
{
    auto slice = SliceReader::read(size);
    if (slice && slice->size() > size)
        cut(*slice, size);
    return slice;
}

std::unique_ptr<Slice> SliceReader::nextSliceAligned(std::uint64_t size, std::uint64_t alignment)
{
    auto slice = nextSlice(size);
    if (!slice || slice->size() == size || alignment == 0)
        return slice;
    std::uint64_t const aligned = slice->size() - slice->size() % alignment;
    if (aligned == slice->size())
        return slice;
    if (aligned > 0) {
        cut(*slice, aligned);
        return slice;
    }
    unget(std::move(slice));
    bool const complete = lookAhead(alignment, alignment).size() >= alignment;
    if (!complete && !sourceHasEnded())
        QUORVEL_THROW(NotEnoughData, NOT_ENOUGH_DATA);
    return takeJoined(alignment);
}

std::unique_ptr<Slice> SliceReader::readAligned(std::uint64_t size)
{
    if (size == 0)
        return std::make_unique<Slice>();
    require(size);
    return takeJoined(size);
}

void SliceReader::read(std::uint64_t size, Chain& chain)
{
    lookAhead(size, size);
    cache_.chopBegin(size, chain);
}

Chain const& SliceReader::require(std::uint64_t size)
{
    QUORVEL_ENFORCE(NotEnoughData, !endOfStream(), "!this -> eof ()", NOT_ENOUGH_DATA);
    if (lookAhead(size, size).size() < size)
        QUORVEL_THROW(NotEnoughData, NOT_ENOUGH_DATA);
    return cache_;
}

Chain const& SliceReader::lookAhead(std::uint64_t size, std::uint64_t wish)
{
    endRun();
    for (int empty = 0; cache_.size() < size && !sourceHasEnded();) {
        auto slice = readSource(wish - cache_.size());
        if (!slice)
            break;
        empty = slice->size() == 0 ? empty + 1 : 0;
        if (empty == MAX_EMPTY_SLICES)
            QUORVEL_THROW(IOError, "The source gives only empty slices, but has not ended.");
        cache_.push_back(std::move(slice));
    }
    return cache_;
}

std::unique_ptr<Slice> SliceReader::readSource(std::uint64_t size)
{
    try {
        return source_->read(size);
    } catch (Exceptions::NotEnoughData const&) {
        endedByException_ = true;
        return nullptr;
    }
}

/// Takes the first bytes of the cache, `size` of them or all there are, as one slice.
std::unique_ptr<Slice> SliceReader::takeJoined(std::uint64_t size)
{
    if (cache_.begin()->size() >= size)
        return nextSlice(size);
    auto joined = cache_.makeSlice(0, size);
    SliceReader::skip(joined->size());
    return joined;
}

/// Shortens a slice that was just taken to `size` bytes and puts the rest back.
void SliceReader::cut(Slice& slice, std::uint64_t size)
{
    auto rest = std::make_unique<Slice>(slice);
    rest->removePrefix(size);
    slice.removeSuffix(rest->size());
    unget(std::move(rest));
}

/// Takes one byte and makes the rest of its slice the run. Since the run continues the end of taken_, ending it needs
/// no memory and cannot fail.
std::uint8_t SliceReader::startRun()
{
    Slice const& first = **require(1).begin();
    std::span<std::uint8_t const> const bytes(first.data(), first.size());
    std::uint8_t const byte = bytes.front();
    cache_.chopBegin(1, taken_);
    run_ = bytes.subspan(1);
    return byte;
}

void SliceReader::endRun()
{
    run_ = {};
    if (runUsed_ > 0)
        cache_.chopBegin(std::exchange(runUsed_, 0), taken_);
}

} // namespace Quorvel::DataIO
