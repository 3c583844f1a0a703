#pragma once

#include <array>
#include <cstdint>

// These structures hold a four-character code as the little-endian number of its bytes.
namespace Quorvel::Essence::AVI {

/// The "avih" chunk, in the layout of the published structure. The first two fields stay 0.
struct AVIMainHeader {
    std::uint32_t chunkId = 0;
    std::uint32_t chunkSize = 0;
    std::uint32_t microSecondsPerFrame = 0;
    std::uint32_t maximumBytesPerSecond = 0;
    std::uint32_t paddingGranularity = 0;
    std::uint32_t flags = 0;
    std::uint32_t totalFrames = 0;
    std::uint32_t initialFrames = 0;
    std::uint32_t numberOfStreams = 0;
    std::uint32_t suggestedBufferSize = 0;
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::array<std::uint32_t, 4> reserved{};
};

/// What the header list of an AVI file says of one stream.
struct AVIStreamInfo {
    /// The code "vids", "auds", "iavs" or another.
    std::uint32_t type = 0;
    std::uint32_t handler = 0;
    /// The compression of pictures, the format tag of sound, the handler of "iavs", and 0 for other types.
    std::uint32_t compression = 0;
    /// The two characters that the ids of the stream's chunks begin with, as a little-endian number: 0x3130 for "01".
    std::uint32_t streamWord = 0;
    /// The payload of the "strf" chunk, which is valid while the reader lives, or null.
    std::uint8_t const* format = nullptr;
    std::uint32_t formatSize = 0;
};

} // namespace Quorvel::Essence::AVI
