#pragma once

#include <Quorvel/Essence/Wave/Chunks.h>

#include <cstdint>

namespace Quorvel::DataIO {
class DataSink;
}

namespace Quorvel::Essence::Wave {

// A call that fails can be repeated, since what these functions write reaches the sink in one piece.

/// Writes the four bytes of `chunkId` and the size, behind a pad byte when the sink stands at an odd offset.
void writeChunkHeader(DataIO::DataSink& sink, std::uint8_t const* chunkId, std::uint32_t size);

/// Writes the RIFF header and the "fmt " chunk, which is an extensible one for more than 16 bits.
/// `format.bitsPerSample` counts the valid bits; the size of their container follows from the block align.
void writeRIFFHeaderAndFormat(DataIO::DataSink& sink, std::uint32_t riffSize, FormatPCMChunk const& format);

/// The bytes that the RIFF size counts besides the sound, in a file of a "fmt " and a "data" chunk.
std::uint32_t minimalHeaderSize(std::uint16_t bitsPerSample);

} // namespace Quorvel::Essence::Wave
