#pragma once

#include <Quorvel/DataIO/SliceSource.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <algorithm>
#include <cstdint>
#include <memory>
#include <utility>

namespace Quorvel::DataIO {

/// MultipleSliceSource joins the sources that a switcher names one after another into one stream. It ends when the
/// switcher has named none, or kept one that has ended, five times in a row. A source that throws NotEnoughData has
/// ended, and the next one follows.
///
/// The headers of joined WAVE files must not come in between. So the switcher names a PCMWaveReader for each file, on
/// which `preload` was called, and one PCMToWave reads the joined sound. Where it belongs to joined pictures, each part
/// first gets the duration of its own pictures, as docs/sound.md shows, or later parts are not in step.
///
/// A container of joined streams that start with the same timecode needs `suppressTimecodeDiscontinuities(true)`, or
/// its timecode track gets no duration.
class MultipleSliceSource : public SliceSource {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// `sizeLimit` is the most that read() delivers in all.
    MultipleSliceSource(std::unique_ptr<SliceSourceSwitcher> switcher, std::uint64_t sizeLimit)
        : switcher_(std::move(switcher)),
          sizeLimit_(sizeLimit)
    {
    }

    /// Returns null at the end.
    std::unique_ptr<Slice> read(std::uint64_t size) override;
    std::uint64_t absoluteOffset() const override { return position_; }
    bool endOfStream() const override { return !findSource() || remaining() == 0; }
    /// Skips without regard to the size limit.
    std::uint64_t skip(std::uint64_t size) override;
    /// Returns the number of bytes up to the size limit.
    virtual std::uint64_t remaining() const { return sizeLimit_ - std::min(position_, sizeLimit_); }

private:
    bool findSource() const;
    std::unique_ptr<Slice> readCurrent(std::uint64_t size);
    bool currentHasEnded() const { return endedByException_ || current_->endOfStream(); }

    std::unique_ptr<SliceSourceSwitcher> switcher_;
    mutable Templates::SharedPtr<SliceSource> current_;
    mutable bool endedByException_ = false; // The current source has thrown NotEnoughData.
    mutable int vainQuestions_ = 0;         // These are the latest ones to which the switcher has named no source.
    std::uint64_t sizeLimit_;
    std::uint64_t position_ = 0;
};

} // namespace Quorvel::DataIO
