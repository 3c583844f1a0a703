#pragma once

#include <Quorvel/Essence/Wave/Chunks.h>

#include <cstdint>
#include <memory>

namespace Quorvel::DataIO {
class Slice;
class SliceReader;
} // namespace Quorvel::DataIO

namespace Quorvel::Essence::Wave {

/// Reads the whole payload of a "fmt " chunk. Throws InvalidFormat when it is too short for a FormatBaseChunk.
std::unique_ptr<DataIO::Slice> readFormatChunk(DataIO::SliceReader& reader, std::uint64_t chunkLength);

/// Parses a payload that readFormatChunk() gave.
FormatBaseChunk parseFormatBaseChunk(DataIO::Slice const& chunk);
/// These two throw InvalidFormat with the message `tooShort` when the payload does not hold the structure.
FormatPCMChunk parseFormatPCMChunk(DataIO::Slice const& chunk, char const* tooShort);
FormatExtensibleChunk parseFormatExtensibleChunk(DataIO::Slice const& chunk, char const* tooShort);

/// Throws InvalidFormat unless sound of this format can be cut into sample frames and those into samples. A format
/// that states no bits per sample comes back with those that its block align leaves each channel.
FormatPCMChunk checkedPCMFormat(FormatPCMChunk format);

/// The bits of a sample that carry sound. A claim of none, or of more than the container has, means all of them.
constexpr std::uint16_t effectiveValidBits(std::uint16_t claimed, std::uint16_t containerBits)
{
    return claimed == 0 || claimed > containerBits ? containerBits : claimed;
}

/// The whole bytes that a sample of so many bits takes, at least one.
constexpr unsigned bytesPerSample(unsigned bitsPerSample) { return bitsPerSample == 0 ? 1 : (bitsPerSample + 7) / 8; }

} // namespace Quorvel::Essence::Wave
