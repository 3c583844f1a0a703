#pragma once

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/Chain.h>
#include <Quorvel/DataIO/SliceSource.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <concepts>
#include <cstdint>
#include <memory>
#include <span>
#include <utility>

namespace Quorvel::DataIO {

/// SliceReader delivers the bytes of a slice source in the sizes that its caller asks for, and takes bytes back. Only
/// the aligned reads copy bytes, and only those that lie in several pieces.
///
/// All but `read(size)` and `nextSlice` wait while the source gives empty slices, and throw IOError if it goes on so.
/// Neither that nor an exception of the source costs bytes: the call can be repeated, though `skip` may have moved on.
/// When the source throws NotEnoughData, that counts as its end for good.
class SliceReader : public SliceSource {
public:
    QUORVEL_CLASS_ALLOCATION;

    explicit SliceReader(Templates::SharedPtr<SliceSource> source) : source_(std::move(source)) {}

    /// Returns the next slice, whole: `size` is only a wish. See nextSlice.
    std::unique_ptr<Slice> read(std::uint64_t size) override;
    std::uint64_t absoluteOffset() const override { return source_->absoluteOffset() - cachedSize(); }
    bool endOfStream() const override { return cachedSize() == 0 && sourceHasEnded(); }
    std::uint64_t skip(std::uint64_t size) override;

    /// Returns the next piece of at most `size` bytes. It is empty or null when the source gives none.
    std::unique_ptr<Slice> nextSlice(std::uint64_t size);
    /// Works as nextSlice does, but a piece below `size` is a multiple of `alignment` long, unless the stream ends
    /// before that.
    std::unique_ptr<Slice> nextSliceAligned(std::uint64_t size, std::uint64_t alignment);
    /// Returns exactly `size` bytes in one slice. Throws NotEnoughData, and consumes nothing, when there are fewer.
    std::unique_ptr<Slice> readAligned(std::uint64_t size);
    /// Appends the next `size` bytes, or as many as there are.
    void read(std::uint64_t size, Chain& chain);
    /// Reads an integer of the size of T. Throws as readAligned does.
    template <std::unsigned_integral T>
    void readLittleEndian(T& value)
    {
        value = ByteCoders::loadLittleEndian<T>(readAligned(sizeof(T))->data());
    }

    /// Tells whether `size` more bytes really come, and consumes none. Unlike endOfStream() it asks the source for them
    /// (for `wish` bytes, if that is more), because a demultiplexer's output learns of its end only from a read.
    bool hasData(std::uint64_t size = 1, std::uint64_t wish = 0)
    {
        return lookAhead(size, wish > size ? wish : size).size() >= size;
    }

    /// Both put bytes back, to be read next. The chain is left empty.
    void unget(std::unique_ptr<Slice> slice) { cache().push_front(std::move(slice)); }
    void unget(Chain& chain) { cache().push_front(chain); }
    /// Returns the number of bytes that were put back or read ahead.
    std::uint64_t cachedSize() const { return cache_.size() - runUsed_; }

protected:
    /// Returns the bytes that come next, at least `size` of them, without consuming any. Throws as readAligned does.
    Chain const& require(std::uint64_t size);
    /// Consumes the next byte and adds it to `taken()`. Throws as readAligned does.
    std::uint8_t takeByte() { return runUsed_ < run_.size() ? run_[runUsed_++] : startRun(); }
    /// Returns the bytes that `takeByte` has consumed and that the subclass has not removed from here yet.
    Chain& taken()
    {
        endRun();
        return taken_;
    }

private:
    friend class SyncWordFinder;

    /// Returns the bytes that come next, at least `size` of them unless there are fewer. The source is asked for `wish`
    /// bytes.
    Chain const& lookAhead(std::uint64_t size, std::uint64_t wish);
    std::unique_ptr<Slice> readSource(std::uint64_t size);
    bool sourceHasEnded() const { return endedByException_ || source_->endOfStream(); }
    std::unique_ptr<Slice> takeJoined(std::uint64_t size);
    void cut(Slice& slice, std::uint64_t size);

    std::uint8_t startRun();
    void endRun();
    Chain& cache()
    {
        endRun();
        return cache_;
    }

    Templates::SharedPtr<SliceSource> source_;
    bool endedByException_ = false; // The source has thrown NotEnoughData.
    Chain cache_;                   // These bytes come before what is still in the source.
    Chain taken_;
    // takeByte() walks over the first slice of the cache without cutting it. When anything else needs the cache, the
    // run ends, and the bytes that were used move to taken_ in one step.
    std::span<std::uint8_t const> run_;
    std::size_t runUsed_ = 0;
};

} // namespace Quorvel::DataIO
