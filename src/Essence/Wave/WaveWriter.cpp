/*
 * Streams sound into a sink as a wave file. The header goes out before the first sound byte with
 * its sizes marked unknown, and updateHeader writes it again with the real byte count. Samples,
 * slices and KLV values all end in writeSound, which keeps that count. A value that failed midway
 * may be handed over again and goes on where it stopped; any other sound first completes its
 * sample frame.
 */
#include <Quorvel/Essence/Wave/WaveWriter.h>

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/DataSink.h>
#include <Quorvel/DataIO/Slice.h>
#include <Quorvel/Essence/Wave/FormatChunks.h>
#include <Quorvel/Essence/Wave/HeaderWriting.h>
#include <Quorvel/KLV/ReadRest.h>
#include <Quorvel/KLV/Value.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Templates/SafeCast.h>

#include <algorithm>
#include <vector>

namespace Quorvel::Essence::Wave {

namespace {

// writeSample keeps a sample in four bytes and sends bytesPerSample of them, so a higher limit
// would need a wider buffer there.
constexpr std::uint16_t MAXIMUM_BITS_PER_SAMPLE = 32;
constexpr int HEADER_PARTS = 3;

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
    leaveValue();
    // The low bytes come first, so a shorter prefix keeps the value: in two bytes, 0x1234 goes out
    // as 34 12.
    writeSound(bytes, bytesPerSample(format_.bitsPerSample));
}

void WaveWriter::write(DataIO::Slice const& slice)
{
    leaveValue();
    writeSound(slice.data(), slice.size());
}

void WaveWriter::handleData(KLV::Value& value)
{
    writeHeader(0);
    // If both match what a failed call left behind, the chunk still in taken_ belongs to this
    // value, and padding here would tear it apart.
    bool const isRepeated = value.absoluteOffset() == valuePosition_ && value.remaining() == valueRest_;
    if (!isRepeated)
        leaveValue();
    valueRest_ = value.remaining();
    do {
        // Noted before the sink is touched, so that a failing write leaves it equal to the value's
        // offset. Each chunk is written one round after it was read.
        valuePosition_ = value.absoluteOffset();
        writeTaken();
        takenSize_ = KLV::readSome(value, taken_.data(), taken_.size());
        valueRest_ -= takenSize_;
    } while (takenSize_ > 0);
}

void WaveWriter::writeTaken()
{
    if (takenSize_ > 0)
        writeSound(taken_.data(), takenSize_);
    takenSize_ = 0;
}

/// Makes sure that what comes next begins a sample frame, also when a value has failed and is given up.
void WaveWriter::leaveValue()
{
    writeTaken();
    // With a value of 12 bytes, frames of 4 and 5 bytes taken, 7 are left, and 7 % 4 = 3 zero
    // bytes complete the second frame.
    if (std::uint64_t const missing = valueRest_ % format_.numberBlockAlign; missing > 0)
        writeSound(std::vector<std::uint8_t>(missing).data(), missing);
    valueRest_ = 0;
}

void WaveWriter::writeHeader(std::uint32_t dataSize)
{
    // When a part fails, a repeated call goes on with it.
    while (headerPartsWritten_ < HEADER_PARTS)
        writeHeaderPart(headerPartsWritten_, dataSize);
}

void WaveWriter::updateHeader()
{
    for (int part = 0; part < HEADER_PARTS; ++part)
        writeHeaderPart(part, chunkSizeOrUnknown(dataBytesWritten_));
}

void WaveWriter::writeHeaderPart(int part, std::uint32_t dataSize)
{
    // Zero stands for a size not yet known; the sum with headerSize() is then capped to
    // UNKNOWN_CHUNK_SIZE as well.
    std::uint64_t const size = dataSize == 0 ? UNKNOWN_CHUNK_SIZE : dataSize;
    if (part == 0)
        writeRIFFHeaderAndFormat(sink_, chunkSizeOrUnknown(headerSize() + size), format_);
    else if (part == 1)
        writeAdditionalChunks();
    else
        Wave::writeChunkHeader(sink_, DATA_CHUNK_LABEL, chunkSizeOrUnknown(size));
    headerPartsWritten_ = std::max(headerPartsWritten_, part + 1); // A part that is written again counts once.
}

std::uint32_t WaveWriter::headerSize() const { return minimalHeaderSize(format_.bitsPerSample); }

void WaveWriter::writeChunkHeader(char const* chunkId, std::uint32_t size)
{
    // Without the qualifier, lookup would stop at this member and miss the function of the
    // namespace.
    Wave::writeChunkHeader(sink_, reinterpret_cast<std::uint8_t const*>(chunkId), size);
}

void WaveWriter::writeSound(std::uint8_t const* bytes, std::uint64_t size)
{
    writeHeader(0);
    sink_.write(bytes, size);
    dataBytesWritten_ += size;
}

} // namespace Quorvel::Essence::Wave
