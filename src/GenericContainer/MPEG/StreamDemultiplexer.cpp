/*
 * Hands out one output per item of a packetized stream and reads packets on demand to feed them.
 * Both reading loops go through readOn, which takes the counted bytes of a packet off the wanted
 * size and reports the end of the input.
 */
#include <Quorvel/GenericContainer/MPEG/StreamDemultiplexer.h>

#include <Quorvel/Exceptions/Exceptions.h>

#include <mutex>
#include <utility>

namespace Quorvel::GenericContainer::MPEG {

namespace {

/// So much of the input is read at once for an item. More would only queue payload of the other items.
constexpr std::uint64_t MAX_BYTES_AT_ONCE = 256 * 1024;
constexpr std::uint64_t SKIP_STEP = 0x1000'0000;

} // namespace

Templates::SharedPtr<DataIO::SliceSource> StreamDemultiplexer::enable(
    unsigned int item, Templates::SharedPtr<Demultiplexer_impl> self)
{
    std::lock_guard const lock(mutex());
    auto& output = enabled_[item];
    if (!output) {
        output = shareItemOutput(item, std::move(self));
        // Payload that was cached before the item was enabled goes out first, so that it precedes
        // whatever is read from now on.
        if (auto cached = cache_.extract(item))
            findOutput(item)->push_data(cached.mapped());
    }
    return output;
}

void StreamDemultiplexer::disable(unsigned int item)
{
    std::lock_guard const lock(mutex());
    // The end is signalled before the output is removed, because a reader may still hold it.
    if (ItemOutput* const output = findOutput(item))
        output->signalEOS();
    removeItemOutput(item);
    enabled_.erase(item);
}

void StreamDemultiplexer::releaseOutputs()
{
    std::lock_guard const lock(mutex());
    enabled_.clear();
    cache_.clear();
}

void StreamDemultiplexer::readItem(unsigned int item, long long size)
{
    std::uint64_t const end = reader().absoluteOffset() + MAX_BYTES_AT_ONCE;
    // An item that is still waiting is read for even beyond the limit of bytes and the wanted
    // size.
    while (((size > 0 && reader().absoluteOffset() < end) || isWaiting(item)) && readOn(item, size)) {
    }
}

void StreamDemultiplexer::readPackets(unsigned int item, long long size)
{
    std::lock_guard const lock(mutex());
    // A size of 0 still reads on until a packet has counted for something.
    while (size >= 0 && readOn(item, size)) {
    }
}

bool StreamDemultiplexer::readOn(unsigned int item, long long& size)
{
    auto const counted = readPacketOrEnd(item);
    size -= static_cast<long long>(counted.value_or(0));
    return counted.has_value();
}

std::optional<std::uint64_t> StreamDemultiplexer::readPacketOrEnd(unsigned int item)
{
    try {
        return readPacket(item);
    } catch (Exceptions::NotEnoughData const&) {
        // A packet cut short counts as the end of the input, so the remainder is skipped and not
        // parsed again.
        skipRestOfInput();
        return std::nullopt;
    }
}

void StreamDemultiplexer::skipRestOfInput()
{
    while (!reader().endOfStream() && reader().skip(SKIP_STEP) > 0) {
    }
}

} // namespace Quorvel::GenericContainer::MPEG
