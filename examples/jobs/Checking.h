#pragma once

#include "parts/CheckedStream.h"

#include <Quorvel/DataIO/RandomAccess.h>
#include <Quorvel/MXFIO/Reader.h>           // has the partitions, and is what `genericStreamsOf` takes
#include <Quorvel/MXFIO/SequentialReader.h> // reads pipes

#include <map>

namespace Jobs {

/// Tells what is wrong with a file. Damage within the pictures and sound does not show, and neither does a changed
/// value, such as a rate. Tracks are named by their TrackIDs.
///
/// With `mayBeOpen` a file is in order that is still being recorded, or was written to a pipe: its end may be missing,
/// and its header metadata need not know how long it is.
///
/// A source that fails throws, since the file may be in order.
Faults faultsOf(Quorvel::DataIO::RandomAccessDataSource& file, Dictionary const& dictionary, bool mayBeOpen = false);
Faults faultsOf(wchar_t const* path, Dictionary const& dictionary, bool mayBeOpen = false);

/// Reads a file or a stream to its end, and adds what is missing or damaged, except in the header metadata.
void checkPackets(Quorvel::DataIO::DataSource& source, Faults& faults);

/// Returns the documents of a file, such as subtitles, by their BodySID. They stand in partitions of their own. Throws
/// where one may lack bytes.
std::map<std::uint32_t, std::string> genericStreamsOf(Quorvel::MXFIO::Reader& reader);

} // namespace Jobs
