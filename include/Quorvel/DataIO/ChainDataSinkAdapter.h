#pragma once

#include <Quorvel/DataIO/Block.h>
#include <Quorvel/DataIO/DataSink.h>
#include <Quorvel/Utils/ClassAllocation.h>

namespace Quorvel::DataIO {

class Chain;

/// A sink that appends what is written to a chain, which must outlive it. Small writes share a block and a slice.
class ChainDataSinkAdapter : public DataSink {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// `startOffset` is the absolute offset of the first byte written. A write that does not fit the rest of the
    /// current block goes into a new one of at least `blockSize` bytes.
    ChainDataSinkAdapter(Chain& chain, std::uint64_t startOffset, std::uint64_t blockSize)
        : chain_(chain),
          offset_(startOffset),
          blockSize_(blockSize)
    {
    }
    ChainDataSinkAdapter(ChainDataSinkAdapter const&) = delete;
    ChainDataSinkAdapter& operator=(ChainDataSinkAdapter const&) = delete;

    void write(std::uint8_t const* data, std::uint64_t size) override;
    std::uint64_t absoluteOffset() const override { return offset_; }

private:
    Chain& chain_;
    std::uint64_t offset_;
    std::uint64_t blockSize_;
    BlockHolder block_;
    std::uint64_t used_ = 0;
};

} // namespace Quorvel::DataIO
