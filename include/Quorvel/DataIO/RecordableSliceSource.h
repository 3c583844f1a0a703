#pragma once

#include <Quorvel/DataIO/Chain.h>
#include <Quorvel/DataIO/SliceSource.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <cstdint>
#include <memory>
#include <utility>

namespace Quorvel::DataIO {

/// RecordableSliceSource passes on the slices of a source and can replay them, so that a host may look at the start of
/// a stream and then hand over the whole stream.
class RecordableSliceSource : public SliceSource {
public:
    QUORVEL_CLASS_ALLOCATION;

    explicit RecordableSliceSource(Templates::SharedPtr<SliceSource> source) : source_(std::move(source)) {}

    /// Starts and stops keeping what is delivered. The first read or skip in the source that is not recorded drops the
    /// record.
    void record() { recording_ = true; }
    void stop() { recording_ = false; }
    /// Goes back to the start of the record.
    void rewind() { replay_.push_front(played_); }
    /// Drops the record. Throws IOError while it is being replayed.
    void clearCache();

    std::unique_ptr<Slice> read(std::uint64_t size) override;
    std::uint64_t absoluteOffset() const override;
    bool endOfStream() const override { return replay_.empty() && source_->endOfStream(); }
    std::uint64_t skip(std::uint64_t size) override;

private:
    std::unique_ptr<Slice> readSource(std::uint64_t size);

    Templates::SharedPtr<SliceSource> source_;
    bool recording_ = false;
    // The record is in two parts: what was delivered since its start, and what is still to be replayed.
    Chain played_;
    Chain replay_;
    std::uint64_t start_ = 0; // the position of its first byte
};

} // namespace Quorvel::DataIO
