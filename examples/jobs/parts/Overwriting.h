#pragma once

// Overwrites bytes of a file, all or none.

#include <Quorvel/DataIO/File/FileDataSource.h>

#include <cstdint>
#include <string>
#include <vector>

namespace Jobs {

/// These bytes of a file are replaced by others of the same number.
struct Replacement {
    std::uint64_t place;
    std::vector<std::uint8_t> before;
    std::vector<std::uint8_t> after;
};

/// Writes all replacements. When the disk fails, it puts the old bytes back and throws. Until all is written, FILE.undo
/// beside the file has these bytes.
void overwrite(std::wstring const& path, std::vector<Replacement> const& replacements);

/// Opens a file that is to be changed or copied as a whole. If `overwrite` has not come to its end there, since the
/// process or the disk had failed, this puts the old bytes back first.
Quorvel::DataIO::File::FileDataSource openWhole(std::wstring const& path);

} // namespace Jobs
