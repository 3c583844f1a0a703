#pragma once

#include <Quorvel/DataIO/BitSliceReader.h>
#include <Quorvel/Essence/MPEG/StartCodeScanner.h>

namespace Quorvel::Essence::MPEG::MPEG4 {

/// Begins a header: the chain is emptied for its bytes, and the reader passes over its start code.
inline void start_code(DataIO::BitSliceReader& reader, DataIO::Chain& bytes)
{
    bytes.clear();
    reader.releaseCache();
    reader.skipBits(8 * START_CODE_SIZE);
}

inline void marker_bit(DataIO::BitSliceReader& reader) { reader.skipBits(1); }

/// Loads elements that are each followed by a marker bit.
void loadWithMarkers(DataIO::BitSliceReader& reader, auto&... elements)
{
    ((elements.load(reader), marker_bit(reader)), ...);
}

} // namespace Quorvel::Essence::MPEG::MPEG4
