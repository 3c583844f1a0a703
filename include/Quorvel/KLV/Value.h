#pragma once

#include <Quorvel/DataIO/DataSource.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <exception>

namespace Quorvel::DataIO {
class StreamingDataSource;
}

namespace Quorvel::KLV {

/// Value is a view of the bytes of one KLV value, on a source that it borrows. It never reads past their end, and when
/// it is destroyed it skips those that were not read, so that the source stands at what follows.
///
/// On a source that still grows, `read` returns what has arrived. The other reads and skips wait for all the bytes.
class Value final : public DataIO::BoundedDataSource {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// The source stands at the first byte of the value. It may itself be a value, which this one is then a part of.
    Value(DataIO::DataSource& source, std::uint64_t length);
    /// This form is for a source that is no Value, and for a caller that already knows whether it grows. `growing` is
    /// null when it does not.
    Value(DataIO::DataSource& source, std::uint64_t length, DataIO::StreamingDataSource* growing);
    Value(Value const&) = delete;
    Value& operator=(Value const&) = delete;
    ~Value() override;

    std::uint64_t absoluteOffset() const override { return source_->absoluteOffset(); }
    bool endOfStream() const override { return remaining() == 0; }
    std::uint64_t read(std::uint8_t* buffer, std::uint64_t size) override;
    std::uint64_t skip(std::uint64_t size) override;
    /// Returns what is left of the length that the file claims, whether or not the source has as much.
    std::uint64_t remaining() const override;
    /// Throws first what `readUpTo` has yet to tell.
    void discard() override;

    /// Reads exactly `size` bytes, or throws InvalidLength with those it got.
    void readValue(std::uint8_t* buffer, std::uint64_t size);
    /// Reads `size` bytes or, when the value or its source ends before, those there are, and returns how many. When the
    /// source fails after some bytes, returns those, and the next call throws. So only 0 tells that there are no more.
    /// The call after that goes on, unless the source has lost bytes: then all throw.
    std::uint64_t readUpTo(std::uint8_t* buffer, std::uint64_t size);
    /// Returns how many of the remaining bytes are certain to be there; 0 when only reading can tell.
    std::uint64_t available() const;
    std::uint64_t totalLength() const { return length_; }

private:
    std::uint64_t readable() const;
    void throwFailure();

    DataIO::DataSource* source_;
    DataIO::StreamingDataSource* growing_; // the source as one that grows, or null
    std::uint64_t length_;
    std::uint64_t end_;
    std::uint64_t limit_; // the nearest end of this and all enclosing values: no byte can come from beyond it
    // The source has thrown this after the bytes that `readUpTo` returned last.
    std::exception_ptr failure_;
    bool hasGap_ = false; // The source has gone on meanwhile, so bytes are lost and every later call throws that again.
};

} // namespace Quorvel::KLV
