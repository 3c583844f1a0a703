#pragma once

#include <Quorvel/GenericContainer/Demultiplexer_impl.h>

#include <cstdint>
#include <map>
#include <optional>

namespace Quorvel::GenericContainer::MPEG {

/// The base of the workers behind the program and transport stream demultiplexers. It holds the outputs that are
/// enabled, and the payload that was read ahead for those that are not enabled yet.
///
/// The outputs hold the worker in turn, so its owner must call `releaseOutputs` when it goes.
class StreamDemultiplexer : public Demultiplexer_impl {
public:
    using Demultiplexer_impl::Demultiplexer_impl;

    /// Returns the output of the item, which is the same until it is disabled. `self` must point to this object.
    Templates::SharedPtr<DataIO::SliceSource> enable(unsigned int item, Templates::SharedPtr<Demultiplexer_impl> self);
    /// Ends the output of the item, if there is one, behind what it has queued.
    void disable(unsigned int item);
    /// Leaves the outputs to the host: those that it still holds go on.
    void releaseOutputs();

    void readItem(unsigned int item, long long size) final;
    /// Reads until more than `size` bytes have been handed on for the item, or the input ends.
    void readPackets(unsigned int item, long long size);

protected:
    /// Reads the next packet or header, and returns how many bytes of it count for the item, or nothing to stop.
    virtual std::optional<std::uint64_t> readPacket(unsigned int item) = 0;

    /// Does the same, but takes a packet that is cut off for the end of the input.
    std::optional<std::uint64_t> readPacketOrEnd(unsigned int item);
    void skipRestOfInput();

    /// An output that is enabled begins with the payload that this holds for its item.
    std::map<unsigned int, DataIO::Chain> cache_;

private:
    /// Reads the next packet or header, subtracts what counts for the item from `size`, and tells whether to go on.
    bool readOn(unsigned int item, long long& size);

    std::map<unsigned int, Templates::SharedPtr<DataIO::SliceSource>> enabled_;
};

} // namespace Quorvel::GenericContainer::MPEG
