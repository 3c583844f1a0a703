/*
 * Reads a wave file chunk by chunk and delivers the bytes of its first data chunk. The state
 * starts as Unloaded and becomes BetweenChunks once the RIFF header is accepted, or InvalidHeader
 * if not. nextChunk() then passes chunks to the handler methods, enters the sound as InDataChunk,
 * or sets Ended. read() and skip() find the sound by themselves, while dataSize_ and dataPosition_
 * keep them from running into the next chunk.
 */
#include <Quorvel/Essence/Wave/WaveReader.h>

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/GuardInput.h>
#include <Quorvel/Essence/Riff.h>

#include <algorithm>
#include <limits>
#include <utility>

namespace Quorvel::Essence::Wave {

namespace {

constexpr std::uint64_t RIFF_HEADER_SIZE = Riff::CHUNK_HEADER_SIZE + Riff::LABEL_SIZE;

} // namespace

WaveReader::WaveReader(Templates::SharedPtr<DataIO::SliceSource> source) : reader_(std::move(source)) {}

std::unique_ptr<DataIO::Slice> WaveReader::read(std::uint64_t maximumSize)
{
    gotoNextDataChunk();
    if (state_ == InDataChunk && remainingData() == 0) {
        // Going on past the sound lets the handlers see the chunks stored behind it.
        nextChunk();
        gotoNextDataChunk(); // Later "data" chunks do not count, so this walks to the end.
    }
    if (state_ != InDataChunk)
        return std::make_unique<DataIO::Slice>();
    auto slice = reader_.nextSlice(limitedToData(maximumSize));
    if (slice)
        dataPosition_ += slice->size();
    return slice;
}

bool WaveReader::endOfStream() const
{
    // Used-up sound counts as the end even if other chunks follow in the file.
    if (state_ == Ended || state_ == InvalidHeader || (state_ == InDataChunk && remainingData() == 0))
        return true;
    return !inputFailed_ && reader_.endOfStream();
}

std::uint64_t WaveReader::skip(std::uint64_t count)
{
    // Between chunks or after the end, skip() moves nothing and answers 0.
    if (state_ == Unloaded)
        gotoNextDataChunk();
    if (state_ != InDataChunk)
        return 0;
    std::uint64_t const skipped = reader_.skip(limitedToData(count));
    dataPosition_ += skipped;
    return skipped;
}

// The header is tried once; later calls just report whether it was accepted.
bool WaveReader::preload() { return state_ == Unloaded ? tryToLoadRIFFHeader() : state_ != InvalidHeader; }

WaveReader::State WaveReader::nextChunk()
{
    if (state_ == Unloaded)
        tryToLoadRIFFHeader();
    if (state_ != InvalidHeader && state_ != Ended)
        DataIO::guardInput(inputFailed_, [this] { enterNextChunk(); });
    return state_;
}

void WaveReader::enterNextChunk()
{
    if (state_ == InDataChunk)
        skip(limitedToData(std::numeric_limits<std::int64_t>::max()));
    // Must come before endOfStream(), which would answer true for a used-up data chunk and hide
    // the chunks behind it.
    state_ = BetweenChunks;

    ChunkId chunkId;
    std::uint32_t chunkSize = 0;
    if (endOfStream() || !loadChunkHeader(chunkId, chunkSize)) {
        state_ = Ended;
    } else if (isChunkType(chunkId.data(), DATA_CHUNK_LABEL) && !dataChunkFound_) {
        dataChunkFound_ = true;
        // A recorder that was cut off has counted no sound in either size, but in an empty file nothing follows.
        bool const isUnfinished = chunkSize == 0 && riffEnd_ <= reader_.absoluteOffset() && reader_.hasData();
        // If the RIFF size was left at 0, riffEnd_ is 8, which lies before a data chunk at 44.
        // With a chunk size of 0 and bytes still following, the sound is then read to the end of
        // the input.
        dataSize_ = isUnfinished ? UNKNOWN_CHUNK_SIZE : chunkSize;
        state_ = InDataChunk;
        handleDataChunkBegin(dataSize_);
    } else {
        passChunkToHook(chunkId, chunkSize);
    }
}

bool WaveReader::loadRIFFHeader()
{
    // Set in advance, so that a failed read or a wrong label leaves the header marked as invalid.
    state_ = InvalidHeader;
    auto const header = reader_.readAligned(RIFF_HEADER_SIZE);
    if (!isChunkType(header->data(), RIFF_CHUNK_LABEL) ||
        !isChunkType(header->data() + Riff::CHUNK_HEADER_SIZE, WAVE_CHUNK_LABEL))
        return false;
    auto const riffSize = ByteCoders::loadLittleEndian<std::uint32_t>(header->data() + Riff::LABEL_SIZE);
    // The RIFF size counts from the WAVE label. After 12 bytes read, a size of 36 gives 12 - 4 +
    // 36 = 44.
    riffEnd_ = reader_.absoluteOffset() - Riff::LABEL_SIZE + riffSize;
    state_ = BetweenChunks;
    return true;
}

bool WaveReader::loadChunkHeader(ChunkId& chunkId, std::uint32_t& chunkSize)
{
    skipPadBytes();
    // A remainder too short for a chunk header ends the file without an error.
    if (!reader_.hasData(Riff::CHUNK_HEADER_SIZE))
        return false;
    auto const header = reader_.readAligned(Riff::CHUNK_HEADER_SIZE);
    chunkId.assign(header->data(), Riff::LABEL_SIZE);
    chunkSize = ByteCoders::loadLittleEndian<std::uint32_t>(header->data() + Riff::LABEL_SIZE);
    return true;
}

void WaveReader::gotoNextDataChunk()
{
    preload();
    while (state_ == BetweenChunks)
        nextChunk();
}

void WaveReader::skipChunkRemainingData(std::uint64_t chunkLength, std::uint64_t consumed)
{
    // The test also keeps the unsigned subtraction from wrapping when a handler has read beyond
    // its chunk.
    if (consumed < chunkLength)
        reader_.skip(chunkLength - consumed);
}

std::uint64_t WaveReader::remainingData() const
{
    // For an unknown size this is a marker and not a count, which is why limitedToData() tests for
    // it first.
    return dataSize_ == UNKNOWN_CHUNK_SIZE ? UNKNOWN_CHUNK_SIZE : dataSize_ - dataPosition_;
}

bool WaveReader::isChunkType(std::uint8_t const* a, std::uint8_t const* b)
{
    return std::equal(a, a + Riff::LABEL_SIZE, b);
}

bool WaveReader::tryToLoadRIFFHeader()
{
    if (reader_.hasData(RIFF_HEADER_SIZE))
        return loadRIFFHeader();
    state_ = InvalidHeader;
    return false;
}

/// No identifier begins with a zero byte, so this serves writers that pad a chunk of odd size and those that do not.
void WaveReader::skipPadBytes()
{
    while (reader_.hasData()) {
        auto slice = reader_.read(Riff::CHUNK_HEADER_SIZE);
        std::uint8_t const* const bytes = slice->data();
        // Strips the leading zeros: from 00 and "data" with three size bytes, seven bytes go back
        // to the reader. A slice of nothing but zeros is dropped, and the loop reads on.
        slice->removePrefix(std::find_if(bytes, bytes + slice->size(), [](auto byte) { return byte != 0; }) - bytes);
        if (slice->size() > 0)
            return reader_.unget(std::move(slice));
    }
}

void WaveReader::passChunkToHook(ChunkId const& chunkId, std::uint32_t chunkSize)
{
    // Handlers may read as much of the chunk as they need; the difference in offsets tells how
    // much remains to be skipped. A further data chunk matches no branch and is passed over whole.
    std::uint64_t const start = reader_.absoluteOffset();
    if (isChunkType(chunkId.data(), FORMAT_CHUNK_LABEL))
        handleFormatChunk(chunkSize);
    else if (isChunkType(chunkId.data(), BEXT_CHUNK_LABEL))
        handleBroadcastExtensionChunk(chunkSize);
    else if (!isChunkType(chunkId.data(), DATA_CHUNK_LABEL))
        handleUnknownChunk(chunkId, chunkSize);
    skipChunkRemainingData(chunkSize, reader_.absoluteOffset() - start);
}

std::uint64_t WaveReader::limitedToData(std::uint64_t size) const
{
    return dataSize_ == UNKNOWN_CHUNK_SIZE ? size : std::min(size, remainingData());
}

} // namespace Quorvel::Essence::Wave
