#include <Quorvel/DataIO/Chain.h>

#include <algorithm>

namespace Quorvel::DataIO {

Chain::Chain(Chain&& other) noexcept : Chain() { push_back(other); }

Chain& Chain::operator=(Chain&& other) noexcept
{
    if (this != &other) {
        clear();
        push_back(other);
    }
    return *this;
}

void Chain::clear() noexcept
{
    while (!empty())
        take(*sentinel_.next_);
}

void Chain::link(Slice& first, Slice& last, Slice& next) noexcept
{
    first.prev_ = next.prev_;
    last.next_ = &next;
    next.prev_->next_ = &first;
    next.prev_ = &last;
}

void Chain::unlink(Slice& first, Slice& last) noexcept
{
    first.prev_->next_ = last.next_;
    last.next_->prev_ = first.prev_;
    first.prev_ = last.next_ = nullptr;
}

std::unique_ptr<Slice> Chain::take(Slice& slice) noexcept
{
    unlink(slice, slice);
    size_ -= slice.size_;
    return std::unique_ptr<Slice>(&slice);
}

void Chain::splice(Chain& other, Slice& next) noexcept
{
    if (other.empty())
        return;
    Slice& first = *other.sentinel_.next_;
    Slice& last = *other.sentinel_.prev_;
    unlink(first, last);
    link(first, last, next);
    size_ += std::exchange(other.size_, 0);
}

void Chain::push_back(std::unique_ptr<Slice> slice) noexcept
{
    if (!slice || slice->size_ == 0)
        return;
    size_ += slice->size_;
    if (!sentinel_.prev_->merge(*slice)) {
        Slice& added = *slice.release();
        link(added, added, sentinel_);
    }
}

void Chain::push_front(std::unique_ptr<Slice> slice) noexcept
{
    if (!slice || slice->size_ == 0)
        return;
    if (slice->merge(*sentinel_.next_))
        take(*sentinel_.next_);
    size_ += slice->size_;
    Slice& added = *slice.release();
    link(added, added, *sentinel_.next_);
}

void Chain::push_back(Chain& other) noexcept
{
    if (this == &other)
        return;
    if (!empty() && !other.empty())
        push_back(other.take(*other.sentinel_.next_));
    splice(other, sentinel_);
}

void Chain::push_front(Chain& other) noexcept
{
    if (this == &other)
        return;
    if (!empty() && !other.empty())
        push_front(other.take(*other.sentinel_.prev_));
    splice(other, *sentinel_.next_);
}

void Chain::chopBegin(std::uint64_t count, Chain& out)
{
    while (count > 0 && !empty()) {
        Slice& first = *sentinel_.next_;
        if (first.size_ <= count) {
            count -= first.size_;
            out.push_back(take(first));
            continue;
        }
        Slice& neighbour = *out.sentinel_.prev_;
        if (first.continues(neighbour)) { // grows in place, so that cutting byte by byte allocates nothing
            neighbour.size_ += count;
            out.size_ += count;
        } else {
            out.push_back(std::make_unique<Slice>(first.block_, first.offset_, count));
        }
        first.removePrefix(count);
        size_ -= count;
        return;
    }
}

void Chain::chopEnd(std::uint64_t count, Chain& out)
{
    while (count > 0 && !empty()) {
        Slice& last = *sentinel_.prev_;
        if (last.size_ <= count) {
            count -= last.size_;
            out.push_front(take(last));
            continue;
        }
        Slice& neighbour = *out.sentinel_.next_;
        if (neighbour.continues(last)) {
            neighbour.offset_ -= count;
            neighbour.size_ += count;
            out.size_ += count;
        } else {
            out.push_front(std::make_unique<Slice>(last.block_, last.offset_ + last.size_ - count, count));
        }
        last.removeSuffix(count);
        size_ -= count;
        return;
    }
}

std::unique_ptr<Slice> Chain::makeSlice(std::uint64_t offset, std::uint64_t size) const
{
    Place const start = findBase(offset);
    if (start.first == end())
        return std::make_unique<Slice>();
    size = std::min(size, size_ - offset);
    Place const finish = find(start.first, start.second + size);
    if (start.first == finish.first)
        return makeSliceFromSingleSlice(**start.first, start.second, finish.second);
    return makeSliceFromSeveralSlices(start, finish, size);
}

Chain::Place Chain::findBase(std::uint64_t offset) const noexcept { return find(begin(), offset); }

Chain::Place Chain::find(SliceIterator from, std::uint64_t offset) const noexcept
{
    for (; from != end(); ++from) {
        if (offset <= from->size())
            return {from, offset};
        offset -= from->size();
    }
    return {end(), 0};
}

std::unique_ptr<Slice> Chain::makeSliceFromSingleSlice(Slice const& slice, std::uint64_t begin, std::uint64_t end) const
{
    return std::make_unique<Slice>(slice.block_, slice.offset_ + begin, end - begin);
}

std::unique_ptr<Slice> Chain::makeSliceFromSeveralSlices(Place start, Place finish, std::uint64_t size) const
{
    BlockHolder const block = start.first->block()->clone(size);
    std::uint64_t copied = 0;
    for (auto [slice, from] = start; slice != end() && copied < size; ++slice, from = 0) {
        std::uint64_t const until = slice == finish.first ? finish.second : slice->size();
        std::uint64_t const count = std::min(until - from, size - copied);
        std::copy_n(slice->data() + from, count, block.block()->buffer() + copied);
        copied += count;
        if (slice == finish.first)
            break;
    }
    return std::make_unique<Slice>(block.block(), 0, copied);
}

Chain Chain::clone() const
{
    Chain copy;
    for (Slice const* slice : *this)
        copy.push_back(std::make_unique<Slice>(*slice));
    return copy;
}

} // namespace Quorvel::DataIO
