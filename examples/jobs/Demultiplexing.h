#pragma once

// Wraps the pictures and the sound of transport and program streams in step.

#include "Wrapping.h"
#include "parts/Common.h"

#include <set>
#include <string>

namespace Jobs {

struct DemultiplexingOptions {
    WrapOptions wrapping = {};
    /// These PIDs, or ids of a program stream, are wrapped. An empty set stands for all streams of the first program
    /// that have MPEG-1, MPEG-2 or H.264 pictures, MPEG audio or AAC.
    std::set<int> streams = {};
};

/// Writes 0.mxf, 1.mxf and so on into a new folder. A file ends where packets were lost, another recording begins, the
/// pictures change their format or another sound begins, and the next one starts with the next group of pictures.
/// Another recording begins where the clock of the program goes back, or the tables announce other pictures or another
/// coding of a stream.
///
/// The files have their names from the start, so that players can follow them. What has been written stays after a
/// failure too, and the last file then reads like a recording that was never finished. A live source waits until it has
/// data, and ends, not throws, when the connection does.
Notes wrapTransportStream(Bytes const& source, std::wstring const& folder, Dictionary const& dictionary,
    DemultiplexingOptions const& options = {});

/// Does the same with a program stream, which is read once for each of its streams.
Notes splitProgramStream(Opener const& open, std::wstring const& folder, Dictionary const& dictionary,
    DemultiplexingOptions const& options = {});

/// Writes a single file, and throws where the other function would begin another one.
Notes wrapProgramStream(wchar_t const* path, wchar_t const* output, Dictionary const& dictionary,
    DemultiplexingOptions const& options = {});

} // namespace Jobs
