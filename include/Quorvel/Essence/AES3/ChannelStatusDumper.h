#pragma once

#include <Quorvel/Essence/AES3/ChannelStatus.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <cstddef>

namespace Quorvel::Essence::AES3 {

/// Gives the bits of a channel status block in the order of transmission, over and over. The block must outlive it.
class ChannelStatusDumper {
public:
    QUORVEL_CLASS_ALLOCATION;

    explicit ChannelStatusDumper(ChannelStatus& source) : source_(source) {}

    /// Goes back to the start of the block.
    void reset() { index_ = 0; }
    /// Gives the next bit, and in `framing` whether it is the first of the block.
    void pop(bool& framing, bool& bit)
    {
        framing = index_ == 0;
        bit = get(index_);
        index_ = (index_ + 1) % ChannelStatus::NUMBER_OF_BITS;
    }
    /// The index must be below 192.
    bool get(std::size_t index) const { return source_.data()[index / 8] >> index % 8 & 1; }

private:
    ChannelStatus const& source_;
    std::size_t index_ = 0;
};

} // namespace Quorvel::Essence::AES3
