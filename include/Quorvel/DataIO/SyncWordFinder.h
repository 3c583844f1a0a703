#pragma once

#include <Quorvel/DataIO/Chain.h>

#include <array>
#include <cstdint>
#include <span>

namespace Quorvel::DataIO {

class SliceReader;

struct SyncResult {
    bool foundSync = false;
    /// These are the four bytes at the match, little-endian and not masked.
    std::uint32_t syncWord = 0;
    /// The bytes passed over are added to what is here already.
    Chain skipped;
};

/// SyncWordFinder finds the next place in a reader where four bytes, read as a little-endian number and masked, equal a
/// sync word: 0x00010000 under the mask 0x00FFFFFF is an MPEG start code, 00 00 01 and any byte.
class SyncWordFinder {
public:
    /// The reader must outlive the finder.
    SyncWordFinder(SliceReader& reader, std::uint32_t syncWord, std::uint32_t mask);

    /// Passes over at most `maxSkip` bytes. When it returns true the reader stands on the sync word; when it returns
    /// false it has passed over `maxSkip` bytes, or all there were.
    bool find(std::uint64_t maxSkip, SyncResult& result);

private:
    using Bytes = std::span<std::uint8_t const>;

    Bytes nextPiece();
    std::uint64_t search(Bytes bytes) const;

    SliceReader& reader_;
    std::uint32_t syncWord_;
    std::uint32_t mask_;
    std::array<std::uint8_t, 6> joint_{}; // the end of a slice and what follows it
};

} // namespace Quorvel::DataIO
