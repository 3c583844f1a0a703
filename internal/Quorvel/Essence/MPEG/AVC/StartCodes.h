#pragma once

#include <Quorvel/DataIO/SyncWordFinder.h>

#include <cstdint>

namespace Quorvel::Essence::MPEG::AVC {

inline constexpr std::uint64_t START_CODE_PREFIX_SIZE = 3;
/// No NAL unit is searched for its end further than this.
inline constexpr std::uint64_t MAX_NAL_UNIT_SIZE = 0xFFFFFFFF;

/// Makes a finder of the bytes 00 00 01 with any byte behind them.
inline DataIO::SyncWordFinder startCodeFinder(DataIO::SliceReader& reader) { return {reader, 0x00010000, 0x00FFFFFF}; }

/// Makes a finder of the bytes 00 00 00 01, which are a start code with its zero_byte.
inline DataIO::SyncWordFinder longStartCodeFinder(DataIO::SliceReader& reader)
{
    return {reader, 0x01000000, 0xFFFFFFFF};
}

inline bool endsWithZeroByte(DataIO::Chain const& bytes)
{
    return !bytes.empty() && *bytes.makeSlice(bytes.size() - 1, 1)->data() == 0;
}

} // namespace Quorvel::Essence::MPEG::AVC
