#pragma once

#include "Target.h"

#include <Quorvel/DataIO/Slice.h>
#include <Quorvel/DataIO/SliceSource.h>
#include <Support/Analysis.h>

namespace Quorvel::Fuzzing {

/// Returns the input as a stream of pieces, whose size follows from that of the input.
inline Templates::SharedPtr<DataIO::SliceSource> streamOf(Input input)
{
    return Tests::inPieces(std::string(input.begin(), input.end()), 1 + input.size() % 200);
}

/// Reads a source to its end, so that one which never ends is a finding.
inline void drain(DataIO::SliceSource& source)
{
    while (!source.endOfStream())
        source.read(1000);
}

} // namespace Quorvel::Fuzzing
