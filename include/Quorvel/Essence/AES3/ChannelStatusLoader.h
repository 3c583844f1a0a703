#pragma once

#include <Quorvel/Essence/AES3/ChannelStatus.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <cstddef>

namespace Quorvel::Essence::AES3 {

/// Collects the first whole channel status block of one channel into a target, which must outlive the loader.
class ChannelStatusLoader {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// Zeroes the target.
    explicit ChannelStatusLoader(ChannelStatus& target) : target_(target) { reset(); }

    /// Zeroes the target and waits for the next block.
    void reset();
    bool isComplete() const { return count_ == ChannelStatus::NUMBER_OF_BITS; }

    /// Takes the status bit of the next subframe; `framing` says that the subframe starts a block. Bits before the
    /// first start and behind the complete block are dropped. A start inside the block throws InvalidFormat.
    void push(bool framing, bool bit);
    /// Writes one bit of the target. The index must be below 192.
    void set(std::size_t index, bool bit);

private:
    ChannelStatus& target_;
    std::size_t count_ = 0;
};

} // namespace Quorvel::Essence::AES3
