#pragma once

#include <Quorvel/DataIO/RandomAccess.h>
#include <Quorvel/DataIO/StreamingDataSource.h>

#include <algorithm>
#include <utility>
#include <vector>

namespace Quorvel::Tests {

/// A recording that goes on while it is read: whoever asks for more than there is gets nothing, and finds the next
/// piece there when asking again.
class GrowingSource : public DataIO::RandomAccessDataSource, public DataIO::StreamingDataSource {
public:
    /// The sizes to which it grows. With `ends` false it never says that it is complete.
    GrowingSource(std::vector<std::uint8_t> bytes, std::vector<std::size_t> sizes, bool ends = true)
        : bytes_(std::move(bytes)),
          sizes_(std::move(sizes)),
          ends_(ends)
    {
    }

    std::uint64_t absoluteOffset() const override { return position_; }
    bool endOfStream() const override { return isComplete() && position_ == sizes_.back(); }
    std::uint64_t read(std::uint8_t* buffer, std::uint64_t size) override
    {
        auto const start = bytes_.begin() + static_cast<std::ptrdiff_t>(position_);
        std::uint64_t const count = skip(size);
        std::copy_n(start, count, buffer);
        return count;
    }
    std::uint64_t skip(std::uint64_t size) override
    {
        std::uint64_t const count = std::min<std::uint64_t>(size, sizes_[piece_] - position_);
        position_ += count;
        if (count == 0 && size > 0 && piece_ + 1 < sizes_.size())
            ++piece_;
        return count;
    }
    std::uint64_t remaining() const override { return sizes_[piece_] - position_; }
    void discard() override { position_ = sizes_[piece_]; }
    std::uint64_t seek(std::uint64_t position) override
    {
        return position_ = std::min<std::uint64_t>(position, sizes_[piece_]);
    }
    /// Lets the next piece arrive without anybody asking for it.
    void grow() { piece_ = std::min(piece_ + 1, sizes_.size() - 1); }

    bool finalSize(std::uint64_t& size) override
    {
        size = sizes_.back();
        return isComplete();
    }
    bool complete() override { return isComplete(); }

private:
    bool isComplete() const { return ends_ && piece_ + 1 == sizes_.size(); }

    std::vector<std::uint8_t> bytes_;
    std::vector<std::size_t> sizes_;
    bool ends_;
    std::size_t piece_ = 0;
    std::uint64_t position_ = 0;
};

} // namespace Quorvel::Tests
