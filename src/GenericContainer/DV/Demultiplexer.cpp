#include <Quorvel/GenericContainer/DV/Demultiplexer.h>

#include <Quorvel/GenericContainer/DV/DVEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/DV/DVSoundListener.h>
#include <Quorvel/Templates/Enforcement.h>

#include <limits>
#include <utility>

namespace Quorvel::GenericContainer::DV {

using Templates::SharedPtr;

namespace {

/// The item of an audio output is the number of its pair.
constexpr unsigned int PICTURE_ITEM = std::numeric_limits<unsigned int>::max();

} // namespace

/// Runs the analyzer, and keeps a queue for the item of each output. The outputs share it.
class DemultiplexerDV_impl : private DVSoundListener {
public:
    QUORVEL_CLASS_ALLOCATION;

    DemultiplexerDV_impl(SharedPtr<DataIO::SliceSource> source, unsigned long long syncLimit)
        : analyzer_(std::move(source), nullptr)
    {
        analyzer_.maximumToSkip(syncLimit);
        analyzer_.markAudioAsInvalid(true);
        analyzer_.setSoundListener(this);
    }

    DVEssenceAnalyzer& analyzer() { return analyzer_; }

    /// Reads the first picture ahead unless that has been done. Its sound waits for outputs that are yet to be made.
    void preload()
    {
        if (!preloaded_) {
            readAhead_ = analyzer_.preload();
            preloaded_ = true;
        }
    }

    DataIO::Chain& openQueue(unsigned int item) { return queues_[item]; }
    void closeQueue(unsigned int item) { queues_.erase(item); }
    /// Moves the sound that has waited for this output into its queue, which is open. No failure can lose it.
    void queueFirstSound(unsigned int item) noexcept
    {
        if (auto const sound = firstSound_.find(item); sound != firstSound_.end())
            queues_.find(item)->second.push_back(sound->second);
    }

    /// Reads on by one edit unit if the queue is empty. The sound of a unit that was read ahead has been queued
    /// already, so such a unit counts only for the pictures.
    void refill(DataIO::Chain const& queue)
    {
        preload();
        if (queue.empty() && std::exchange(readAhead_, false))
            readItem();
        if (queue.empty())
            readItem();
    }

    bool isAtEnd(DataIO::Chain const& queue)
    {
        if (!queue.empty())
            return false;
        preload();
        readAhead_ = !analyzer_.done();
        return !readAhead_;
    }

private:
    void readItem()
    {
        EditUnit unit;
        analyzer_.nextEditUnit(unit);
        if (auto const pictures = queues_.find(PICTURE_ITEM); pictures != queues_.end())
            pictures->second.push_back(unit.data);
    }

    void handleSoundFrame(std::unique_ptr<DataIO::Slice> audio, unsigned int channelPair) override
    {
        if (auto const queue = queues_.find(channelPair); queue != queues_.end())
            queue->second.push_back(std::move(audio));
        else if (!preloaded_)
            firstSound_[channelPair].push_back(std::move(audio));
        else
            firstSound_.erase(channelPair);
    }

    DVEssenceAnalyzer analyzer_;
    std::map<unsigned int, DataIO::Chain> queues_;
    std::map<unsigned int, DataIO::Chain> firstSound_;
    bool preloaded_ = false;
    bool readAhead_ = false; // The analyzer holds an edit unit.
};

namespace {

/// One output. It hands out the slices of its queue whole, whatever size is asked for.
class ItemOutputDV : public DataIO::SliceSource {
public:
    QUORVEL_CLASS_ALLOCATION;

    ItemOutputDV(SharedPtr<DemultiplexerDV_impl> worker, unsigned int item)
        : worker_(std::move(worker)),
          item_(item),
          queue_(worker_->openQueue(item))
    {
    }
    ItemOutputDV(ItemOutputDV const&) = delete;
    ItemOutputDV& operator=(ItemOutputDV const&) = delete;
    ~ItemOutputDV() override { worker_->closeQueue(item_); }

    std::unique_ptr<DataIO::Slice> read(std::uint64_t) override
    {
        worker_->refill(queue_);
        auto slice = queue_.empty() ? std::make_unique<DataIO::Slice>() : queue_.pop_front();
        offset_ += slice->size();
        return slice;
    }

    std::uint64_t skip(std::uint64_t size) override
    {
        std::uint64_t const start = offset_;
        while (offset_ - start < size) {
            worker_->refill(queue_);
            if (queue_.empty())
                break;
            DataIO::Chain skipped;
            queue_.chopBegin(size - (offset_ - start), skipped);
            offset_ += skipped.size();
        }
        return offset_ - start;
    }

    std::uint64_t absoluteOffset() const override { return offset_; }
    bool endOfStream() const override { return worker_->isAtEnd(queue_); }

private:
    SharedPtr<DemultiplexerDV_impl> worker_;
    unsigned int item_;
    DataIO::Chain& queue_;
    std::uint64_t offset_ = 0;
};

} // namespace

Demultiplexer::Demultiplexer(SharedPtr<DataIO::SliceSource> source, unsigned long long syncLimit)
    : worker_(new DemultiplexerDV_impl(std::move(source), syncLimit))
{
}

Demultiplexer::~Demultiplexer() = default;

SharedPtr<DataIO::SliceSource> Demultiplexer::enablePictureSliceSource() { return enable(PICTURE_ITEM); }

SharedPtr<DataIO::SliceSource> Demultiplexer::enableAudioSliceSource(unsigned int audioPairNumber)
{
    QUORVEL_ENFORCE(InvalidValue, audioPairNumber < audioPairCount(), "audioPairNumber < this->audioPairCount()",
        "Requested audio pair number not existent.");
    return enable(audioPairNumber);
}

SharedPtr<DataIO::SliceSource> Demultiplexer::enable(unsigned int item)
{
    SharedPtr<DataIO::SliceSource>& output = outputs_[item];
    if (!output) {
        output.reset(new ItemOutputDV(worker_, item));
        worker_->queueFirstSound(item);
    }
    return output;
}

unsigned int Demultiplexer::audioPairCount() const
{
    worker_->preload();
    return worker_->analyzer().audioPairCount();
}

void Demultiplexer::markAudioAsInvalid(bool mark) { worker_->analyzer().markAudioAsInvalid(mark); }
bool Demultiplexer::markAudioAsInvalid() const { return worker_->analyzer().markAudioAsInvalid(); }

} // namespace Quorvel::GenericContainer::DV
