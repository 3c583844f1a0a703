#pragma once

#include <Quorvel/DataIO/Chain.h>
#include <Quorvel/DataIO/SliceSource.h>
#include <Quorvel/Utils/ClassAllocation.h>

namespace Quorvel::Platform::Synchronization {
class Mutex;
}

namespace Quorvel::GenericContainer {

class Demultiplexer_impl;

/// The bytes of one item of a multiplex: a queue that the demultiplexer fills on demand. Every operation holds the
/// demultiplexer's mutex, so the outputs may be read and destroyed by different threads.
class ItemOutput : public DataIO::SliceSource {
public:
    QUORVEL_CLASS_ALLOCATION;

    ItemOutput(Templates::SharedPtr<Demultiplexer_impl> demultiplexer, unsigned int item,
        Platform::Synchronization::Mutex& mutex);
    ~ItemOutput() override;

    /// Returns the next queued slice, whatever `size` is. It is empty when the input has no more for this item.
    std::unique_ptr<DataIO::Slice> read(std::uint64_t size) override;
    std::uint64_t absoluteOffset() const override;
    bool endOfStream() const override;
    std::uint64_t skip(std::uint64_t size) override;

    /// Moves the slices of the chain to the end of the queue. Small ones are copied, and joined in the queue.
    virtual void push_data(DataIO::Chain& chain);
    /// Returns the number of bytes in the queue.
    virtual unsigned long long currentCachedSize();
    /// Says that the item has ended, although the input may go on.
    virtual void signalEOS();

private:
    bool isRegistered() const;
    bool fillQueue(std::uint64_t size);
    bool pushCopy(DataIO::Slice const& slice) noexcept;

    Templates::SharedPtr<Demultiplexer_impl> demultiplexer_;
    unsigned int item_;
    Platform::Synchronization::Mutex& mutex_;
    DataIO::Chain queue_;
    DataIO::Chain room_; // for further copies of small slices
    std::uint64_t absoluteOffset_ = 0;
    bool endSignalled_ = false;
};

} // namespace Quorvel::GenericContainer
