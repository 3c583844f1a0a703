#include <Quorvel/GenericContainer/AVI/Demultiplexer.h>

#include <Quorvel/Essence/AVI/AVIReader.h>
#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/GenericContainer/Demultiplexer_impl.h>

#include <utility>

namespace Quorvel::GenericContainer::AVI {

using Templates::SharedPtr;

class Demultiplexer::Worker final : public Demultiplexer_impl {
public:
    explicit Worker(SharedPtr<DataIO::SliceSource> input) : Demultiplexer_impl(std::move(input), 0), avi_(reader()) {}

    Essence::AVI::AVIReader& avi() { return avi_; }

    void readItem(unsigned int item, long long size) override
    {
        ItemOutput& output = *findOutput(item);
        try {
            while (std::cmp_less_equal(output.currentCachedSize(), size) && distributeChunk()) {
            }
        } catch (Exceptions::NotEnoughData const&) {
            // An analyzer would stop here and lose the chunks before the cut. The next call meets the cut again.
            if (output.currentCachedSize() == 0)
                throw;
        }
    }

private:
    static constexpr unsigned int STREAM_WORD_MASK = 0xFFFF;

    /// Takes one step through the file, and tells whether that could be done.
    bool distributeChunk()
    {
        std::uint64_t const start = reader().absoluteOffset();
        unsigned int chunkId = 0;
        DataIO::Chain payload;
        // The reader also answers false behind a "JUNK" chunk between two RIFF lists, where the file goes on.
        if (!avi_.read(chunkId, payload) && reader().absoluteOffset() == start) {
            for (auto const& [item, output] : outputs())
                output->signalEOS();
            return false;
        }
        if (ItemOutput* const output = findOutput(chunkId & STREAM_WORD_MASK))
            output->push_data(payload);
        return true;
    }

    Essence::AVI::AVIReader avi_;
};

Demultiplexer::Demultiplexer(SharedPtr<DataIO::SliceSource> input) : worker_(new Worker(std::move(input))) {}

Demultiplexer::~Demultiplexer() = default;

Essence::AVI::AVIMainHeader const* Demultiplexer::initialize() { return worker_->avi().initialize(); }

Essence::AVI::AVIStreamInfo Demultiplexer::info(std::uint32_t streamIndex) const
{
    return worker_->avi().info(streamIndex);
}

SharedPtr<DataIO::SliceSource> Demultiplexer::enableSliceSource(std::uint32_t itemId)
{
    SharedPtr<DataIO::SliceSource>& output = outputs_[itemId];
    if (!output)
        output = worker_->shareItemOutput(itemId, worker_);
    return output;
}

void Demultiplexer::rotateStreamNumberMask(bool rotate) { worker_->avi().rotateStreamNumberMask(rotate); }

bool Demultiplexer::rotateStreamNumberMask() const { return worker_->avi().rotateStreamNumberMask(); }

} // namespace Quorvel::GenericContainer::AVI
