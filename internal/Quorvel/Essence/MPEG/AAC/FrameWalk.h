#pragma once

#include <cstdint>
#include <span>

namespace Quorvel::Essence::MPEG::AAC {

struct ADTSHeader;

/// What the raw data blocks of a frame tell beyond its header.
struct FrameContents {
    /// The number of channels that program config elements declare. It is 0 when the frame has no such element.
    unsigned int programChannelCount = 0;
    /// A fill element holds spectral band replication data, which doubles the sampling rate of the decoded sound.
    bool hasSBR = false;
    /// The number of bytes of the body up to the end of the last raw data block that was walked whole.
    std::uint64_t walkedSize = 0;
};

/// Walks the body of an AAC LC frame element by element, without decoding any sound. The header must have a valid
/// sampling_frequency_index. The walk ends early, with what it has found, at SBR data and at damaged syntax.
FrameContents walkFrame(ADTSHeader const& header, std::span<std::uint8_t const> body);

} // namespace Quorvel::Essence::MPEG::AAC
