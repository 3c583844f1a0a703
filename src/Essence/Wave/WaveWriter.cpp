#include <Quorvel/Essence/Wave/WaveWriter.h>

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/DataSink.h>
#include <Quorvel/DataIO/Slice.h>
#include <Quorvel/Essence/Wave/FormatChunks.h>
#include <Quorvel/Essence/Wave/HeaderWriting.h>
#include <Quorvel/KLV/Value.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Templates/SafeCast.h>

#include <algorithm>

namespace Quorvel::Essence::Wave {

namespace {

constexpr std::uint16_t MAXIMUM_BITS_PER_SAMPLE = 32;
constexpr std::uint64_t COPY_BUFFER_SIZE = 4096;

std::uint32_t chunkSizeOrUnknown(std::uint64_t size)
{
    return static_cast<std::uint32_t>(std::min<std::uint64_t>(size, UNKNOWN_CHUNK_SIZE));
}

} // namespace

WaveWriter::WaveWriter(DataIO::DataSink& sink, std::uint16_t bitsPerSample, std::uint32_t samplesPerSecond,
    std::uint16_t numberOfChannels, std::uint16_t formatTag)
    : sink_(sink)
{
    if (bitsPerSample > MAXIMUM_BITS_PER_SAMPLE)
        QUORVEL_THROW(InvalidValue, "Number of bits per sample is not supported");
    if (numberOfChannels == 0)
        QUORVEL_THROW(InvalidValue, "A wave file needs at least one channel.");
    format_.formatTag = formatTag;
    format_.numberOfChannels = numberOfChannels;
    format_.samplesPerSecond = samplesPerSecond;
    format_.avgBytesPerSecond = bitsPerSample * samplesPerSecond * numberOfChannels / 8;
    format_.numberBlockAlign =
        Templates::safeCast<std::uint16_t, Exceptions::InvalidValue>(numberOfChannels * bytesPerSample(bitsPerSample));
    format_.bitsPerSample = bitsPerSample;
}

void WaveWriter::writeSample(std::uint32_t sample)
{
    std::uint8_t bytes[sizeof sample];
    ByteCoders::storeLittleEndian(sample, bytes);
    writeSound(bytes, bytesPerSample(format_.bitsPerSample));
}

void WaveWriter::write(DataIO::Slice const& slice) { writeSound(slice.data(), slice.size()); }

void WaveWriter::handleData(KLV::Value& value)
{
    writeHeader(0);
    std::uint8_t buffer[COPY_BUFFER_SIZE];
    while (!value.endOfStream()) {
        std::uint64_t const size = std::min(value.remaining(), COPY_BUFFER_SIZE);
        value.readValue(buffer, size);
        writeSound(buffer, size);
    }
}

void WaveWriter::writeHeader(std::uint32_t dataSize)
{
    if (headerWritten_)
        return;
    std::uint64_t const size = dataSize == 0 ? UNKNOWN_CHUNK_SIZE : dataSize;
    writeRIFFHeaderAndFormat(sink_, chunkSizeOrUnknown(headerSize() + size), format_);
    writeAdditionalChunks();
    Wave::writeChunkHeader(sink_, DATA_CHUNK_LABEL, chunkSizeOrUnknown(size));
    headerWritten_ = true;
}

void WaveWriter::updateHeader()
{
    headerWritten_ = false;
    writeHeader(chunkSizeOrUnknown(dataBytesWritten_));
}

std::uint32_t WaveWriter::headerSize() const { return minimalHeaderSize(format_.bitsPerSample); }

void WaveWriter::writeChunkHeader(char const* chunkId, std::uint32_t size)
{
    Wave::writeChunkHeader(sink_, reinterpret_cast<std::uint8_t const*>(chunkId), size);
}

void WaveWriter::writeSound(std::uint8_t const* bytes, std::uint64_t size)
{
    writeHeader(0);
    sink_.write(bytes, size);
    dataBytesWritten_ += size;
}

} // namespace Quorvel::Essence::Wave
