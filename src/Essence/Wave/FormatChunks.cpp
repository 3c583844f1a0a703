/*
 * Reads the format chunk of a wave file and parses it at fixed little-endian offsets. The three
 * parsers build on one another: the extensible one starts from the PCM one, which starts from the
 * base fields. readFormatChunk() fetches the chunk whole, and checkedPCMFormat() then refuses or
 * completes values that later arithmetic could not work with.
 */
#include <Quorvel/Essence/Wave/FormatChunks.h>

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Templates/SafeCast.h>

#include <algorithm>
#include <utility>

namespace Quorvel::Essence::Wave {

using ByteCoders::loadLittleEndian;

std::unique_ptr<DataIO::Slice> readFormatChunk(DataIO::SliceReader& reader, std::uint64_t chunkLength)
{
    // parseFormatBaseChunk() does not test the size, so this check is what covers its loads when
    // it is used directly on the chunk.
    if (chunkLength < FormatBaseChunk::SIZE)
        QUORVEL_THROW(InvalidFormat, "Wave file Format chunk is shorter than expected");
    return reader.readAligned(chunkLength);
}

FormatBaseChunk parseFormatBaseChunk(DataIO::Slice const& chunk)
{
    FormatBaseChunk format;
    format.formatTag = loadLittleEndian<std::uint16_t>(chunk.data());
    format.numberOfChannels = loadLittleEndian<std::uint16_t>(chunk.data() + 2);
    format.samplesPerSecond = loadLittleEndian<std::uint32_t>(chunk.data() + 4);
    format.avgBytesPerSecond = loadLittleEndian<std::uint32_t>(chunk.data() + 8);
    format.numberBlockAlign = loadLittleEndian<std::uint16_t>(chunk.data() + 12);
    return format;
}

// The caller supplies the message for a chunk that is too short.
FormatPCMChunk parseFormatPCMChunk(DataIO::Slice const& chunk, char const* tooShort)
{
    if (chunk.size() < FormatPCMChunk::SIZE)
        QUORVEL_THROW(InvalidFormat, tooShort);
    FormatPCMChunk format{parseFormatBaseChunk(chunk)};
    format.bitsPerSample = loadLittleEndian<std::uint16_t>(chunk.data() + 14);
    return format;
}

FormatExtensibleChunk parseFormatExtensibleChunk(DataIO::Slice const& chunk, char const* tooShort)
{
    // Covers the loads up to the end of the sub-format, which starts at byte 24.
    if (chunk.size() < FormatExtensibleChunk::SIZE)
        QUORVEL_THROW(InvalidFormat, tooShort);
    FormatExtensibleChunk format{parseFormatPCMChunk(chunk, tooShort)};
    format.cbSize = loadLittleEndian<std::uint16_t>(chunk.data() + 16);
    format.validBitsPerSample = loadLittleEndian<std::uint16_t>(chunk.data() + 18);
    format.channelMask = loadLittleEndian<std::uint32_t>(chunk.data() + 20);
    std::copy_n(chunk.data() + 24, format.subFormat.size(), format.subFormat.begin());
    return format;
}

FormatPCMChunk checkedPCMFormat(FormatPCMChunk format)
{
    if (format.numberOfChannels == 0)
        QUORVEL_THROW(InvalidFormat, "The sound has no channels.");
    // The rate must also fit a signed int, so 2147483648 and above is refused although the field
    // could hold it.
    if (format.samplesPerSecond == 0 || !std::in_range<int>(format.samplesPerSecond))
        QUORVEL_THROW(InvalidFormat, "The sampling rate of the sound is out of range.");
    if (format.numberBlockAlign < format.numberOfChannels * bytesPerSample(format.bitsPerSample))
        QUORVEL_THROW(InvalidFormat, "The block align of the sound is too small for its channels.");
    // A missing depth is derived from the block align: 4 bytes for 2 channels give 2 bytes, hence
    // 16 bits. The channel check above makes the division possible, and a result beyond 16 bits of
    // storage, such as 65535 * 8 for one channel, throws InvalidFormat.
    if (format.bitsPerSample == 0) {
        format.bitsPerSample = Templates::safeCast<std::uint16_t, Exceptions::InvalidFormat>(
            format.numberBlockAlign / format.numberOfChannels * 8);
    }
    return format;
}

} // namespace Quorvel::Essence::Wave
