#include <Quorvel/GenericContainer/AVI/Demultiplexer.h>

#include <Quorvel/ByteCoders/FourCC.h>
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

    void readItem(unsigned int item, long long) override
    {
        while (isWaiting(item) && distributeChunk()) {
        }
    }

private:
    static constexpr unsigned int STREAM_WORD_MASK = 0xFFFF;

    /// Takes one step through the file, and tells whether that could be done.
    bool distributeChunk()
    {
        unsigned int chunkId = 0;
        DataIO::Chain payload;
        if (!readChunk(chunkId, payload)) {
            for (auto const& [item, output] : outputs())
                output->signalEOS();
            return false;
        }
        if (ItemOutput* const output = findOutput(chunkId & STREAM_WORD_MASK); output && holdsEssence(chunkId))
            output->push_data(payload);
        return true;
    }

    bool readChunk(unsigned int& chunkId, DataIO::Chain& payload)
    {
        std::uint64_t const start = reader().absoluteOffset();
        try {
            // The reader also answers false behind a "JUNK" chunk between two RIFF lists, where the file goes on.
            return avi_.read(chunkId, payload) || reader().absoluteOffset() != start;
        } catch (Exceptions::NotEnoughData const&) {
            return false; // All essence comes before a header that is cut.
        }
    }

    /// Among the chunks of a stream there may be an index, such as "01ix", and changes of its palette, such as "00pc".
    static bool holdsEssence(unsigned int chunkId)
    {
        unsigned int const kind = chunkId >> 16;
        return kind != ByteCoders::fourCC("ix\0\0") && kind != ByteCoders::fourCC("pc\0\0");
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
