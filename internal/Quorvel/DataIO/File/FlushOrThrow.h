#pragma once

namespace Quorvel::DataIO {
class DataSink;
}

namespace Quorvel::DataIO::File {

class FileDataSink;

/// Ends the writing of a file: throws IOError when the system does not take all of it.
void flushOrThrow(FileDataSink& sink);

/// Does the same if the sink is a file. Such a sink buffers, and its destructor cannot report a failure.
void flushIfFile(DataSink& sink);

/// Only hands all that was written to the system. The question whether a server keeps it may take long: some send it
/// the whole file each time.
void writeOutIfFile(DataSink& sink);

} // namespace Quorvel::DataIO::File
