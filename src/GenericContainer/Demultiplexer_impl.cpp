/*
 * Registers the outputs through which the items of one input are read, by item number.
 * shareItemOutput wraps one shared output in a new OutputShare for each caller, while
 * addItemOutput hands out a raw pointer. Neither map owns an output: one holds plain pointers and
 * the other weak ones, so an output lives only as long as its users keep it. removeItemOutput
 * drops both entries of an item. The maps are read and changed under mutex_, which each output
 * also receives.
 */
#include <Quorvel/GenericContainer/Demultiplexer_impl.h>

#include <mutex>
#include <utility>

namespace Quorvel::GenericContainer {

namespace {

/// One share of an output. The demultiplexer keeps a weak pointer to the output, which SharedPtr does not offer.
class OutputShare final : public DataIO::SliceSource {
public:
    QUORVEL_CLASS_ALLOCATION;

    explicit OutputShare(std::shared_ptr<ItemOutput> output) : output_(std::move(output)) {}

    std::unique_ptr<DataIO::Slice> read(std::uint64_t size) override { return output_->read(size); }
    std::uint64_t absoluteOffset() const override { return output_->absoluteOffset(); }
    bool endOfStream() const override { return output_->endOfStream(); }
    std::uint64_t skip(std::uint64_t size) override { return output_->skip(size); }

private:
    std::shared_ptr<ItemOutput> output_;
};

} // namespace

Demultiplexer_impl::Demultiplexer_impl(
    Templates::SharedPtr<DataIO::SliceSource> input, unsigned long long maximumToSkip)
    : reader_(std::move(input)),
      maximumToSkip_(maximumToSkip)
{
}

Demultiplexer_impl::~Demultiplexer_impl() = default;

Templates::SharedPtr<DataIO::SliceSource> Demultiplexer_impl::shareItemOutput(
    unsigned int item, Templates::SharedPtr<Demultiplexer_impl> self)
{
    std::lock_guard const lock(mutex_);
    // For an item without an entry, operator[] inserts an empty weak pointer. Its lock() gives
    // null, just as for an output whose last share is gone, so both cases lead to a new output.
    std::shared_ptr<ItemOutput> output = sharedOutputs_[item].lock();
    if (!output) {
        // An output that another thread is just destroying may still be registered, and is replaced.
        output = std::make_unique<ItemOutput>(self, item, mutex_);
        outputs_[item] = output.get();
        sharedOutputs_[item] = output;
    }
    return Templates::SharedPtr<DataIO::SliceSource>(new OutputShare(std::move(output)));
}

ItemOutput* Demultiplexer_impl::addItemOutput(unsigned int item, Templates::SharedPtr<Demultiplexer_impl> self)
{
    std::lock_guard const lock(mutex_);
    if (ItemOutput* const output = findOutput(item))
        return output;
    auto output = std::make_unique<ItemOutput>(self, item, mutex_);
    // The map gets the plain pointer before release() gives up ownership, so from here on the new
    // output belongs to the caller.
    outputs_[item] = output.get();
    return output.release();
}

ItemOutput* Demultiplexer_impl::findOutput(unsigned int item) const
{
    // addItemOutput calls this with the lock already held, so the mutex has to let its owner lock
    // it again.
    std::lock_guard const lock(mutex_);
    auto const found = outputs_.find(item);
    return found == outputs_.end() ? nullptr : found->second;
}

bool Demultiplexer_impl::isWaiting(unsigned int item) const
{
    ItemOutput* const output = findOutput(item);
    return output && output->currentCachedSize() == 0;
}

void Demultiplexer_impl::removeItemOutput(unsigned int item)
{
    std::lock_guard const lock(mutex_);
    outputs_.erase(item);
    sharedOutputs_.erase(item);
}

} // namespace Quorvel::GenericContainer
