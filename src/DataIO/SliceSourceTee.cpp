/*
 * Passes on what a reader gives and, while there is a sink, writes the same slices to it,
 * including those that are skipped.
 */
#include <Quorvel/DataIO/SliceSourceTee.h>

#include <algorithm>

namespace Quorvel::DataIO {

std::unique_ptr<Slice> SliceSourceTee::read(std::uint64_t size)
{
    auto slice = reader_.read(size);
    if (sink_ && slice)
        sink_->write(std::make_unique<Slice>(*slice));
    return slice;
}

std::uint64_t SliceSourceTee::skip(std::uint64_t size)
{
    if (!sink_)
        return reader_.skip(size);
    constexpr std::uint64_t PIECE_SIZE = 1 << 20; // so that a long skip does not fill the memory
    std::uint64_t done = 0;
    for (Chain piece; done < size;) {
        reader_.read(std::min(size - done, PIECE_SIZE), piece);
        // The inner loop has emptied the piece before each read, so this means that nothing more
        // came.
        if (piece.empty())
            break;
        done += piece.size();
        while (!piece.empty())
            sink_->write(piece.pop_front());
    }
    return done;
}

} // namespace Quorvel::DataIO
