#pragma once

#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/DataIO/SliceSource.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <cstdint>
#include <memory>
#include <utility>

namespace Quorvel::DataIO {

/// SliceSourceTee passes on the slices of a source and gives a sink a second view of each, skipped bytes included.
class SliceSourceTee : public SliceSource {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// The sink must outlive the tee; it may be null.
    SliceSourceTee(Templates::SharedPtr<SliceSource> source, SliceSink* sink) : reader_(std::move(source)), sink_(sink)
    {
    }

    std::unique_ptr<Slice> read(std::uint64_t size) override;
    std::uint64_t absoluteOffset() const override { return reader_.absoluteOffset(); }
    bool endOfStream() const override { return reader_.endOfStream(); }
    std::uint64_t skip(std::uint64_t size) override;

private:
    SliceReader reader_;
    SliceSink* sink_;
};

} // namespace Quorvel::DataIO
