#pragma once

#include <Quorvel/DataIO/Chain.h>

#include <cstdint>
#include <memory>

namespace Quorvel::GenericContainer::MPEG::MPEG4 {

/// Counts the bytes of a group of VOPs and fills the group up to a fixed size.
class GroupPadding {
public:
    unsigned int groupSize() const { return groupSize_; }
    /// A size below 2 means no padding.
    void groupSize(unsigned int size) { groupSize_ = size; }

    void startGroup() { bytesInGroup_ = 0; }
    bool isGroupEmpty() const { return bytesInGroup_ == 0; }
    void count(std::uint64_t size) { bytesInGroup_ += size; }
    /// With padding, appends the bytes that the group lacks to its last edit unit and starts the next group.
    void pad(DataIO::Chain& lastUnit);

private:
    unsigned int groupSize_ = 0;
    std::uint64_t bytesInGroup_ = 0;
    std::unique_ptr<DataIO::Slice> stuffing_; // All padding views these bytes, which are made at their first use.
};

} // namespace Quorvel::GenericContainer::MPEG::MPEG4
