#pragma once

#include <Quorvel/DataIO/BufferSliceSource.h>
#include <Quorvel/DataIO/Slice.h>

#include <cstdint>
#include <memory>

namespace Jobs {

/// A stream that is made piece by piece, while it is read.
class PulledSource : public Quorvel::DataIO::BufferSliceSource {
public:
    std::unique_ptr<Quorvel::DataIO::Slice> read(std::uint64_t size) override
    {
        fill();
        return BufferSliceSource::read(size);
    }

    std::uint64_t skip(std::uint64_t size) override
    {
        std::uint64_t skipped = 0;
        for (fill(); skipped < size && accessible() > 0; fill())
            skipped += BufferSliceSource::skip(size - skipped);
        return skipped;
    }

protected:
    /// Writes the next piece, or closes the stream at its end. It may also do neither, and is called again then.
    virtual void makePiece() = 0;

private:
    void fill()
    {
        while (accessible() == 0 && !closed())
            makePiece();
    }
};

} // namespace Jobs
