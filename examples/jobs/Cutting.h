#pragma once

// Takes frames out of MXF files and joins them in a new one. Nothing is encoded anew.

#include "parts/Common.h"

#include <Quorvel/DataIO/RandomAccess.h>

#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace Jobs {

struct Part {
    std::wstring file;
    long long first; // The frames of a programme are counted from 0.
    long long duration;
};

struct CutOptions {
    FileOptions file = {};
    /// Opens the file of a part where that is no file of the system. The name is that of the part.
    std::function<std::unique_ptr<Quorvel::DataIO::RandomAccessDataSource>(std::wstring const& name)> open = nullptr;
    /// Further tracks, such as new sound. They begin with the first frame of the new file.
    std::vector<Analyzer> newTracks = {};
};

/// Joins the parts in a new file, which may also replace an input. All sound and data, names, descriptions, reels and
/// documents come with them. Throws when a file does not have these frames, and when the parts do not fit together.
Notes cut(std::vector<Part> const& parts, wchar_t const* output, Dictionary const& dictionary,
    CutOptions const& options = {});

/// Returns the number of the frame that has a timecode, as ffprobe and mediainfo show it.
long long frameAt(wchar_t const* file, Dictionary const& dictionary, int hours, int minutes, int seconds, int frames);

} // namespace Jobs
