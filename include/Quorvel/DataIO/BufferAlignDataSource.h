#pragma once

#include <Quorvel/DataIO/RandomAccess.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <cstdint>
#include <vector>

namespace Quorvel::DataIO {

/// BufferAlignDataSource gives access byte by byte to a source that has to be read in aligned blocks, or whose reads
/// are dear. The source must outlive it and be left alone meanwhile.
class BufferAlignDataSource : public RandomAccessDataSource {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// Seeks go to multiples of `alignment`. For all reads to start there too, `bufferSize` must be one as well; the
    /// least that is accepted is `alignment` - 1. Throws InvalidValue.
    BufferAlignDataSource(RandomAccessDataSource& source, unsigned int alignment, unsigned int bufferSize);

    std::uint64_t absoluteOffset() const override { return source_.absoluteOffset() - buffered(); }
    bool endOfStream() const override { return buffered() == 0 && source_.endOfStream(); }
    std::uint64_t read(std::uint8_t* buffer, std::uint64_t size) override;
    std::uint64_t skip(std::uint64_t size) override;
    std::uint64_t remaining() const override { return source_.remaining() + buffered(); }
    void discard() override { skip(remaining()); }
    std::uint64_t seek(std::uint64_t absolutePosition) override;

private:
    /// Returns the bytes of the buffer that were not handed out yet.
    std::uint64_t buffered() const { return filled_ - used_; }
    std::uint64_t readSome(std::uint8_t* buffer, std::uint64_t size);
    void fill();

    RandomAccessDataSource& source_;
    std::uint32_t alignment_;
    std::vector<std::uint8_t> buffer_;
    std::uint64_t filled_ = 0; // the source stands behind these bytes
    std::uint64_t used_ = 0;
};

} // namespace Quorvel::DataIO
