#pragma once

#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/GenericContainer/ItemOutput.h>
#include <Quorvel/Platform/Synchronization.h>

#include <map>
#include <memory>

namespace Quorvel::GenericContainer {

/// The base of the demultiplexers, which split one stream into a slice source for each of its items. It owns the
/// reader of the input and the mutex that lets several threads read the outputs. The outputs keep it alive.
class Demultiplexer_impl {
public:
    QUORVEL_CLASS_ALLOCATION;

    Demultiplexer_impl(Templates::SharedPtr<DataIO::SliceSource> input, unsigned long long maximumToSkip);
    virtual ~Demultiplexer_impl();

    /// Reads on until the output of `item` has got data or the input ends. About `size` bytes are wanted, but to wait
    /// for all of them would queue too much of faster items, whose data goes to their outputs. What the input has
    /// behind its last whole packet must be read too, or the outputs do not end. The caller holds the mutex.
    virtual void readItem(unsigned int item, long long size) = 0;

    /// Returns a source that reads the output of the item. All sources of one item share that output, which lives as
    /// long as any of them. `self` must point to this object.
    Templates::SharedPtr<DataIO::SliceSource> shareItemOutput(
        unsigned int item, Templates::SharedPtr<Demultiplexer_impl> self);
    /// Returns the output that is registered for the item. When there is none it makes one, which the caller owns.
    ItemOutput* addItemOutput(unsigned int item, Templates::SharedPtr<Demultiplexer_impl> self);

protected:
    // A derived class holds the mutex while it uses the reader or an output outside of `readItem`.

    Platform::Synchronization::Mutex& mutex() const { return mutex_; }
    DataIO::SliceReader& reader() { return reader_; }
    /// Is set once the input has failed. What reads outside of `readItem` keeps it up to date with `guardInput`.
    bool& inputFailed() { return inputFailed_; }
    /// Returns the most bytes that may be passed over in search of the next packet.
    unsigned long long maximumToSkip() const { return maximumToSkip_; }

    /// Returns null when nobody reads the item.
    ItemOutput* findOutput(unsigned int item) const;
    std::map<unsigned int, ItemOutput*> const& outputs() const { return outputs_; }
    /// Tells whether somebody reads the item and its queue is empty. The caller holds the mutex.
    bool isWaiting(unsigned int item) const;
    /// Stops feeding the output of the item, which ends when its queue is empty. The item can get a new output.
    void removeItemOutput(unsigned int item);
    /// Tells whether the input will give no more data. By default that is so at the end of the reader.
    virtual bool endOfInput() const { return reader_.endOfStream(); }

private:
    friend class ItemOutput;

    std::map<unsigned int, ItemOutput*> outputs_;
    std::map<unsigned int, std::weak_ptr<ItemOutput>> sharedOutputs_;
    DataIO::SliceReader reader_;
    bool inputFailed_ = false;
    unsigned long long maximumToSkip_;
    mutable Platform::Synchronization::Mutex mutex_;
};

} // namespace Quorvel::GenericContainer
