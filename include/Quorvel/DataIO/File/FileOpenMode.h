#pragma once

namespace Quorvel::DataIO::File {

enum class FileOpenMode {
    READ = 0,
    CREATE_NEW = 1, ///< fails when the file exists
    CREATE = 2,     ///< empties a file that exists
    UPDATE = 3,     ///< fails when the file does not exist
};

} // namespace Quorvel::DataIO::File
