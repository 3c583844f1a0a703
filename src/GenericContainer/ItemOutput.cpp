#include <Quorvel/GenericContainer/ItemOutput.h>

#include <Quorvel/DataIO/GuardInput.h>
#include <Quorvel/DataIO/NewSlice.h>
#include <Quorvel/GenericContainer/Demultiplexer_impl.h>

#include <algorithm>
#include <limits>
#include <mutex>
#include <utility>

namespace Quorvel::GenericContainer {

ItemOutput::ItemOutput(
    Templates::SharedPtr<Demultiplexer_impl> demultiplexer, unsigned int item, Platform::Synchronization::Mutex& mutex)
    : demultiplexer_(std::move(demultiplexer)),
      item_(item),
      mutex_(mutex)
{
}

ItemOutput::~ItemOutput()
{
    // The lock ends with this body, before the share of the demultiplexer that owns the mutex is given up.
    std::lock_guard const lock(mutex_);
    if (isRegistered())
        demultiplexer_->removeItemOutput(item_);
}

std::unique_ptr<DataIO::Slice> ItemOutput::read(std::uint64_t size)
{
    std::lock_guard const lock(mutex_);
    if (!fillQueue(size))
        return std::make_unique<DataIO::Slice>();
    auto slice = queue_.pop_front();
    absoluteOffset_ += slice->size();
    return slice;
}

std::uint64_t ItemOutput::skip(std::uint64_t size)
{
    std::lock_guard const lock(mutex_);
    std::uint64_t skipped = 0;
    while (skipped < size && fillQueue(size - skipped)) {
        DataIO::Chain dropped;
        queue_.chopBegin(size - skipped, dropped);
        skipped += dropped.size();
        absoluteOffset_ += dropped.size();
    }
    return skipped;
}

std::uint64_t ItemOutput::absoluteOffset() const
{
    std::lock_guard const lock(mutex_);
    return absoluteOffset_;
}

bool ItemOutput::endOfStream() const
{
    std::lock_guard const lock(mutex_);
    if (!queue_.empty())
        return false;
    // Behind a failure nothing tells whether there was more, so that the next read must throw.
    return endSignalled_ || !isRegistered() || (!demultiplexer_->inputFailed_ && demultiplexer_->endOfInput());
}

void ItemOutput::push_data(DataIO::Chain& chain)
{
    constexpr std::uint64_t SMALL_SIZE = 1024;
    std::lock_guard const lock(mutex_);
    // A small slice, as a transport packet leaves it, costs its readers more than a copy of its bytes.
    while (!chain.empty() && chain.begin()->size() < SMALL_SIZE && pushCopy(**chain.begin()))
        chain.pop_front();
    queue_.push_back(chain);
}

unsigned long long ItemOutput::currentCachedSize()
{
    std::lock_guard const lock(mutex_);
    return queue_.size();
}

void ItemOutput::signalEOS()
{
    std::lock_guard const lock(mutex_);
    endSignalled_ = true;
}

/// Tells whether the demultiplexer still feeds this output, and not one that has replaced it.
bool ItemOutput::isRegistered() const { return demultiplexer_->findOutput(item_) == this; }

/// Asks the demultiplexer for about `size` bytes if the queue is empty, and tells whether it then has any. What a
/// failed read loses may belong to any output, so none of them can go on after it.
bool ItemOutput::fillQueue(std::uint64_t size)
{
    constexpr std::uint64_t LARGEST_WISH = std::numeric_limits<long long>::max();
    if (queue_.empty() && isRegistered()) {
        DataIO::guardInput(demultiplexer_->inputFailed_,
            [&] { demultiplexer_->readItem(item_, static_cast<long long>(std::min(size, LARGEST_WISH))); });
    }
    return !queue_.empty();
}

/// Copies the slice to the end of the queue, where it becomes one with those that were copied before. Returns false,
/// and changes nothing, when memory runs out.
bool ItemOutput::pushCopy(DataIO::Slice const& slice) noexcept
{
    constexpr std::uint64_t BLOCK_SIZE = 64 * 1024;
    try {
        if (room_.size() < slice.size()) {
            auto block = DataIO::newSlice(BLOCK_SIZE);
            room_.clear();
            room_.push_back(std::move(block));
        }
        std::copy_n(slice.data(), slice.size(), room_.begin()->data());
        room_.chopBegin(slice.size(), queue_);
        return true;
    } catch (...) { // Memory that has run out has several exceptions.
        return false;
    }
}

} // namespace Quorvel::GenericContainer
