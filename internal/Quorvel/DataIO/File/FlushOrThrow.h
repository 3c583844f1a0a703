#pragma once

namespace Quorvel::DataIO::File {

class FileDataSink;

/// Ends the writing of a file: throws IOError when the system does not take all of it.
void flushOrThrow(FileDataSink& sink);

} // namespace Quorvel::DataIO::File
