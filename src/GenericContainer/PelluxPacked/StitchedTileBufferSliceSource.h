#pragma once

#include <Quorvel/DataIO/BufferSliceSource.h>

#include <functional>
#include <utility>

namespace Quorvel::GenericContainer::PelluxPacked {

/// The byte stream of one tile of a stitched picture. When it runs empty it has the next frame read.
class StitchedTileBufferSliceSource : public DataIO::BufferSliceSource {
public:
    /// Reads a frame and writes its tiles to their sources. Returns false at the end of the packed stream.
    using FrameReader = std::function<bool()>;

    explicit StitchedTileBufferSliceSource(FrameReader readFrame) : readFrame_(std::move(readFrame)) {}

    std::unique_ptr<DataIO::Slice> read(std::uint64_t size) override
    {
        while (accessible() == 0 && !closed()) {
            if (!readFrame_())
                close();
        }
        return BufferSliceSource::read(size);
    }

private:
    FrameReader readFrame_;
};

} // namespace Quorvel::GenericContainer::PelluxPacked
