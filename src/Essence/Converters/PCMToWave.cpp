/*
 * Puts a wave header in front of a PCM stream. The constructor checks the requested format and
 * serializes the header into a chain, which reads hand out before they turn to the sound. Offsets
 * and skips treat header and sound as one continuous stream.
 */
#include <Quorvel/Essence/Converters/PCMToWave.h>

#include <Quorvel/DataIO/Memory/MemoryDataSink.h>
#include <Quorvel/DataIO/NewSlice.h>
#include <Quorvel/Essence/Wave/HeaderWriting.h>
#include <Quorvel/Templates/Enforcement.h>

#include <string>
#include <utility>

namespace Quorvel::Essence::Converters {

namespace {

void check(PCMToWave::WaveHeaderStructure const& header)
{
    if (header.numberOfChannels == 0)
        QUORVEL_THROW(InvalidFormat, "A wave file needs at least one channel.");
    // Widened before the multiplication, so that 16-bit values cannot overflow. Two channels of 24
    // bits need 48 bits: a block align of 6 passes, and one of 5 holds 40 and is refused.
    if (std::uint32_t{header.bitsPerSample} * header.numberOfChannels > header.numberBlockAlign * 8u) {
        QUORVEL_THROW(InvalidFormat, L"Requested a wave header to be constructed in PCMToWave with block align of '" +
                                         std::to_wstring(header.numberBlockAlign) +
                                         L"' bytes, which is not big enough to hold '" +
                                         std::to_wstring(header.numberOfChannels) + L"' channels carrying '" +
                                         std::to_wstring(header.bitsPerSample) + L"' bits per sample each.");
    }
}

std::unique_ptr<DataIO::Slice> serialize(PCMToWave::WaveHeaderStructure const& header)
{
    Wave::FormatPCMChunk format;
    format.formatTag = header.formatTag;
    format.numberOfChannels = header.numberOfChannels;
    format.samplesPerSecond = header.samplesPerSecond;
    format.avgBytesPerSecond = header.avgBytesPerSecond;
    format.numberBlockAlign = header.numberBlockAlign;
    format.bitsPerSample = header.bitsPerSample;

    DataIO::Memory::MemoryDataSink sink;
    Wave::writeRIFFHeaderAndFormat(sink, Wave::UNKNOWN_CHUNK_SIZE, format);
    // The header goes out before the sound has been read, so its length cannot be filled in here.
    Wave::writeChunkHeader(sink, Wave::DATA_CHUNK_LABEL, Wave::UNKNOWN_CHUNK_SIZE);
    return DataIO::newSlice({sink.rawBuffer(), sink.serializedSize()});
}

} // namespace

PCMToWave::PCMToWave(Templates::SharedPtr<DataIO::SliceSource> pcm, WaveHeaderStructure header) : pcm_(std::move(pcm))
{
    check(header);
    pendingHeader_.push_back(serialize(header));
    headerSize_ = pendingHeader_.size();
}

std::unique_ptr<DataIO::Slice> PCMToWave::read(std::uint64_t maximumSize)
{
    return pendingHeader_.empty() ? pcm_.nextSlice(maximumSize) : pendingHeader_.pop_front();
}

std::uint64_t PCMToWave::absoluteOffset() const
{
    // If the header has 44 bytes and 34 are still pending, the offset is 10. Once none are
    // pending, the position in the sound is added to 44.
    return pendingHeader_.empty() ? headerSize_ + pcm_.absoluteOffset() : headerSize_ - pendingHeader_.size();
}

std::uint64_t PCMToWave::skip(std::uint64_t count)
{
    DataIO::Chain skipped;
    // The header gives up its bytes first and the sound covers the rest: with 44 bytes pending, a
    // skip of 100 takes 56 from pcm_.
    pendingHeader_.chopBegin(count, skipped);
    return skipped.size() + pcm_.skip(count - skipped.size());
}

} // namespace Quorvel::Essence::Converters
