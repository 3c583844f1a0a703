/*
 * Serves reads from bytes in memory by moving one position, which skip and seek clamp to the
 * container's size, so the subtraction in remaining() cannot wrap.
 */
#pragma once

#include <Quorvel/DataIO/RandomAccess.h>

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <utility>

namespace Quorvel::DataIO::Memory {

/// BytesDataSource reads a contiguous container of bytes, which says whether the bytes are owned or borrowed.
template <typename Bytes>
class BytesDataSource : public RandomAccessDataSource {
public:
    explicit BytesDataSource(Bytes bytes) : bytes_(std::move(bytes)) {}

    std::uint64_t absoluteOffset() const override { return position_; }
    bool endOfStream() const override { return position_ == bytes_.size(); }
    std::uint64_t read(std::uint8_t* buffer, std::uint64_t size) override
    {
        // Taken before skip() moves the position, else the copy would start behind the bytes asked
        // for.
        auto const* const start = bytes_.data() + position_;
        // The qualified call bypasses overrides in subclasses. With 10 bytes and position 8, a
        // read of 5 gets 2 and ends at 10.
        std::uint64_t const count = BytesDataSource::skip(size);
        std::copy_n(start, count, buffer);
        return count;
    }
    std::uint64_t skip(std::uint64_t size) override
    {
        std::uint64_t const count = std::min(size, BytesDataSource::remaining());
        position_ += count;
        return count;
    }
    std::uint64_t remaining() const override { return bytes_.size() - position_; }
    void discard() override { position_ = bytes_.size(); }
    std::uint64_t seek(std::uint64_t absolutePosition) override
    {
        // A target beyond the end lands on the end, and the caller gets the position reached.
        return position_ = std::min<std::uint64_t>(absolutePosition, bytes_.size());
    }

private:
    Bytes bytes_;
    std::uint64_t position_ = 0;
};

} // namespace Quorvel::DataIO::Memory
