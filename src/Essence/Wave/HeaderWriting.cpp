/*
 * Writes the beginning of a wave file: the RIFF header, the WAVE label and the format chunk.
 * Samples of up to 16 bits get the plain format and deeper ones the extensible format; one
 * function decides this for both the announced size and the fields, so that the two agree. Other
 * chunks can be started with writeChunkHeader(), which also takes care of the alignment.
 */
#include <Quorvel/Essence/Wave/HeaderWriting.h>

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/Memory/MemoryDataSink.h>
#include <Quorvel/Essence/Riff.h>

#include <algorithm>

namespace Quorvel::Essence::Wave {

namespace {

bool needsExtensibleFormat(std::uint16_t bitsPerSample) { return bitsPerSample > 16; }

std::uint32_t formatChunkSize(std::uint16_t bitsPerSample)
{
    return needsExtensibleFormat(bitsPerSample) ? FormatExtensibleChunk::SIZE : FormatPCMChunk::SIZE;
}

template <typename T>
void writeField(DataIO::DataSink& sink, T value)
{
    std::uint8_t bytes[sizeof(T)];
    ByteCoders::storeLittleEndian(value, bytes);
    sink.write(bytes, sizeof bytes);
}

/// Chunks begin at even offsets.
void writePadByte(DataIO::DataSink& sink)
{
    if (sink.absoluteOffset() % 2 != 0)
        writeField(sink, std::uint8_t{0});
}

void writeFormatChunk(DataIO::DataSink& sink, FormatPCMChunk const& format)
{
    bool const extensible = needsExtensibleFormat(format.bitsPerSample);
    // This is the storage size of a sample, not its depth: 20-bit stereo with a block align of 6
    // gives 6 * 8 / 2 = 24. The number of channels must not be zero.
    auto const containerBits = static_cast<std::uint16_t>(format.numberBlockAlign * 8 / format.numberOfChannels);

    writeChunkHeader(sink, FORMAT_CHUNK_LABEL, formatChunkSize(format.bitsPerSample));
    writeField(sink, extensible ? FORMAT_TAG_EXTENSIBLE : format.formatTag);
    writeField(sink, format.numberOfChannels);
    writeField(sink, format.samplesPerSecond);
    writeField(sink, format.avgBytesPerSecond);
    writeField(sink, format.numberBlockAlign);
    writeField(sink, containerBits);
    if (!extensible)
        return;
    FormatExtensibleChunk const defaults;
    writeField(sink, defaults.cbSize);
    // The true depth goes here, since the field above holds the container size.
    writeField(sink, format.bitsPerSample);
    writeField(sink, defaults.channelMask);
    sink.write(FORMAT_EXTENSIBLE_PCM_LABEL.data(), FORMAT_EXTENSIBLE_PCM_LABEL.size());
}

} // namespace

void writeChunkHeader(DataIO::DataSink& sink, std::uint8_t const* chunkId, std::uint32_t size)
{
    // The padding is written when the next chunk starts, so whoever writes a chunk of odd size
    // need not add it. After the last chunk none is written here.
    writePadByte(sink);
    std::uint8_t header[Riff::CHUNK_HEADER_SIZE];
    std::copy_n(chunkId, Riff::LABEL_SIZE, header);
    ByteCoders::storeLittleEndian(size, header + Riff::LABEL_SIZE);
    sink.write(header, sizeof header);
}

void writeRIFFHeaderAndFormat(DataIO::DataSink& sink, std::uint32_t riffSize, FormatPCMChunk const& format)
{
    // Collected in memory first, so that the header reaches the sink in a single write.
    DataIO::Memory::MemoryDataSink header;
    writeChunkHeader(header, RIFF_CHUNK_LABEL, riffSize);
    header.write(WAVE_CHUNK_LABEL, Riff::LABEL_SIZE);
    writeFormatChunk(header, format);
    // The padding inside the buffer counts from its own start, so it matches the sink just when
    // the header begins at an even offset.
    writePadByte(sink);
    sink.write(header.rawBuffer(), header.serializedSize());
}

std::uint32_t minimalHeaderSize(std::uint16_t bitsPerSample)
{
    // Counts what follows the RIFF size field up to the sound, including the header of the data
    // chunk. For 16 bits that is 4 + 8 + 16 + 8 = 36, and for the extensible format 60.
    return Riff::LABEL_SIZE + Riff::CHUNK_HEADER_SIZE + formatChunkSize(bitsPerSample) + Riff::CHUNK_HEADER_SIZE;
}

} // namespace Quorvel::Essence::Wave
