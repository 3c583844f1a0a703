#pragma once

// The streams of an AVI file, as the chunks of the file have them.

#include "Common.h"

#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/Templates/SafeCast.h>

#include <cstdint>
#include <vector>

namespace Jobs {

/// Returns the number that four characters are in an AVI file.
constexpr std::uint32_t fourCC(char const* characters)
{
    return characters[0] | characters[1] << 8 | characters[2] << 16 | characters[3] << 24;
}

/// What is known of a stream beyond its AVIStreamInfo. Its units are chunks of pictures, or samples of sound.
struct AVIHeader {
    std::uint32_t scale = 1;
    std::uint32_t rate = 25;
    std::uint32_t start = 0;
    std::uint32_t length = 0;
    std::uint32_t streamWord = 0;
    Notes notes = {}; // These are for the host.

    Rate unitsPerSecond() const
    {
        using Failure = Quorvel::Exceptions::InvalidFormat;
        return {Quorvel::Templates::safeCast<int, Failure>(rate), Quorvel::Templates::safeCast<int, Failure>(scale)};
    }
    Seconds startTime() const { return start == 0 ? Seconds() : Seconds(start) / Seconds(unitsPerSecond()); }
};

/// Reads the headers of all streams.
std::vector<AVIHeader> headersOf(Bytes const& file);

/// Opens one stream. Each reads the file by itself, however far apart their chunks are.
Bytes openAVIStream(Bytes const& file, AVIHeader const& header);

/// Opens the pictures of a file, which has an empty chunk for each that was lost when it was captured. Lost ones can be
/// repeated where no picture needs another.
Bytes openAVIPictures(Bytes const& file, AVIHeader const& header, bool repeatsLost);

} // namespace Jobs
