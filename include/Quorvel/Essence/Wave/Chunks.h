#pragma once

#include <array>
#include <cstdint>

namespace Quorvel::Essence::Wave {

inline constexpr std::uint8_t RIFF_CHUNK_LABEL[]{'R', 'I', 'F', 'F'};
inline constexpr std::uint8_t WAVE_CHUNK_LABEL[]{'W', 'A', 'V', 'E'};
inline constexpr std::uint8_t FORMAT_CHUNK_LABEL[]{'f', 'm', 't', ' '};
inline constexpr std::uint8_t BEXT_CHUNK_LABEL[]{'b', 'e', 'x', 't'};
inline constexpr std::uint8_t DATA_CHUNK_LABEL[]{'d', 'a', 't', 'a'};

/// A chunk of this size runs to the end of the stream.
inline constexpr std::uint32_t UNKNOWN_CHUNK_SIZE = 0xFFFFFFFF;

inline constexpr std::uint16_t FORMAT_TAG_PCM = 0x0001;
inline constexpr std::uint16_t FORMAT_TAG_ALAW = 0x0006;
inline constexpr std::uint16_t FORMAT_TAG_MPEG = 0x0050;
inline constexpr std::uint16_t FORMAT_TAG_EXTENSIBLE = 0xFFFE;

/// The GUID that names the coding of an extensible format, in the byte order of the file.
using SubFormat = std::array<std::uint8_t, 16>;

// clang-format off
inline constexpr SubFormat FORMAT_EXTENSIBLE_PCM_LABEL {0x01, 0, 0, 0, 0, 0, 0x10, 0, 0x80, 0, 0, 0xAA, 0, 0x38, 0x9B, 0x71};
inline constexpr SubFormat FORMAT_EXTENSIBLE_MPEG_LABEL{0x50, 0, 0, 0, 0, 0, 0x10, 0, 0x80, 0, 0, 0xAA, 0, 0x38, 0x9B, 0x71};
// clang-format on

/// The fields that every "fmt " chunk begins with. SIZE is the number of bytes that a structure takes in a file.
struct FormatBaseChunk {
    static constexpr std::uint32_t SIZE = 14;

    std::uint16_t formatTag = 0;
    std::uint16_t numberOfChannels = 0;
    std::uint32_t samplesPerSecond = 0;
    std::uint32_t avgBytesPerSecond = 0;
    /// The bytes of one sample frame, which holds a sample of every channel.
    std::uint16_t numberBlockAlign = 0;
};

/// The "fmt " chunk of PCM and A-law sound.
struct FormatPCMChunk : FormatBaseChunk {
    static constexpr std::uint32_t SIZE = 16;

    std::uint16_t bitsPerSample = 0;
};

/// The "fmt " chunk with FORMAT_TAG_EXTENSIBLE. Its `bitsPerSample` is the size of a sample's container.
struct FormatExtensibleChunk : FormatPCMChunk {
    static constexpr std::uint32_t SIZE = 40;

    /// The bytes of the chunk that follow this field.
    std::uint16_t cbSize = 22;
    std::uint16_t validBitsPerSample = 0;
    std::uint32_t channelMask = 0;
    SubFormat subFormat{};
};

/// The "fmt " chunk with FORMAT_TAG_MPEG. Its further fields repeat what the frames' headers say and are not read.
struct FormatMPEG1Chunk : FormatPCMChunk {
    static constexpr std::uint32_t SIZE = 40;
};

} // namespace Quorvel::Essence::Wave
