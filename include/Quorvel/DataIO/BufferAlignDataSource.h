#pragma once

#include <Quorvel/DataIO/RandomAccess.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <cstdint>
#include <vector>

namespace Quorvel::DataIO {

/// BufferAlignDataSource gives access byte by byte to a source that has to be read in aligned blocks, or whose reads
/// are dear. The source must outlive it and be left alone meanwhile. It may give fewer bytes than it is asked for.
///
/// A seek or skip never fails: what the source throws is thrown by the next read, if the fault lasts until then. A read
/// that fails leaves the position as it was.
class BufferAlignDataSource : public RandomAccessDataSource {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// Seeks go to multiples of `alignment`. For all reads to start there too, `bufferSize` must be one as well; the
    /// least that is accepted is `alignment` - 1. Throws InvalidValue.
    BufferAlignDataSource(RandomAccessDataSource& source, unsigned int alignment, unsigned int bufferSize);

    std::uint64_t absoluteOffset() const override { return position_; }
    bool endOfStream() const override { return source_.absoluteOffset() == position_ && source_.endOfStream(); }
    std::uint64_t read(std::uint8_t* buffer, std::uint64_t size) override;
    std::uint64_t skip(std::uint64_t size) override;
    std::uint64_t remaining() const override { return source_.absoluteOffset() + source_.remaining() - position_; }
    void discard() override { skip(remaining()); }
    std::uint64_t seek(std::uint64_t absolutePosition) override;

private:
    bool isBuffered(std::uint64_t position) const { return position - bufferStart_ < filled_; }
    std::uint64_t readSome(std::uint64_t position, std::uint8_t* buffer, std::uint64_t size);
    void approach(std::uint64_t position);
    void fill();

    RandomAccessDataSource& source_;
    std::uint32_t alignment_;
    std::uint64_t position_; // The source may stand elsewhere.
    std::vector<std::uint8_t> buffer_;
    std::uint64_t bufferStart_ = 0; // the position of the first byte in the buffer
    std::uint64_t filled_ = 0;
};

} // namespace Quorvel::DataIO
