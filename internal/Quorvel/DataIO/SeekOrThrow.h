#pragma once

#include <Quorvel/DataIO/RandomAccess.h>
#include <Quorvel/Templates/Enforcement.h>

#include <string>

namespace Quorvel::DataIO {

/// Moves the sink to bytes that are to be rewritten. Throws IOError when it reaches another position.
inline void seekOrThrow(RandomAccessDataSink& sink, std::uint64_t position)
{
    if (sink.seek(position) != position)
        QUORVEL_THROW(IOError, L"The sink does not reach the position " + std::to_wstring(position) + L".");
}

} // namespace Quorvel::DataIO
