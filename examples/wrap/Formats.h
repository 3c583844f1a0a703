#pragma once

#include "Wrap.h"

#include <Quorvel/DataIO/SliceSource.h>

#include <span>
#include <string_view>

namespace Wrap {

using Stream = Quorvel::Templates::SharedPtr<Quorvel::DataIO::SliceSource>;

/// A kind of raw essence.
struct Format {
    std::string_view extension;
    /// Makes an analyzer that is a `Usage` too, set up for the layout. The edit rate is 0 while it is not known.
    Analyzer (*makeAnalyzer)(Stream const& stream, Options const& options);
    /// Such a file has bytes that are no essence, as the header of a WAVE file.
    bool hasOwnHeader = false;
};

std::span<Format const> formats();

} // namespace Wrap
