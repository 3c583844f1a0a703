#pragma once

#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/Essence/Wave/Chunks.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <cstdint>
#include <memory>
#include <string>

namespace Quorvel::Essence::Wave {

/// Walks the chunks of a RIFF WAVE stream and delivers the payload of its first "data" chunk as a slice source. All
/// other chunks go to hooks, which derived readers override. A stream that is no WAVE delivers nothing.
class WaveReader : public DataIO::SliceSource {
public:
    QUORVEL_CLASS_ALLOCATION;

    enum State : std::uint32_t { Unloaded, BetweenChunks, InvalidHeader, InDataChunk, Ended };
    using ChunkId = std::basic_string<std::uint8_t>;

    /// Reads nothing yet.
    explicit WaveReader(Templates::SharedPtr<DataIO::SliceSource> source);

    /// Gives at most `maximumSize` bytes of sound. A read behind the last byte walks the chunks that follow.
    std::unique_ptr<DataIO::Slice> read(std::uint64_t maximumSize) override;
    /// Counts the bytes of sound only.
    std::uint64_t absoluteOffset() const override { return dataPosition_; }
    /// Is true when no more sound will come, whatever chunks follow it.
    bool endOfStream() const override;
    std::uint64_t skip(std::uint64_t count) override;

    /// Reads the RIFF header on the first call, and tells whether the stream is a WAVE.
    virtual bool preload();
    /// Moves on to the next chunk and hands it to its hook. In the "data" chunk it stops at the first byte of sound.
    virtual State nextChunk();
    State state() const { return state_; }

protected:
    /// A hook may read its chunk's payload from reader(); what it leaves is skipped.
    virtual void handleFormatChunk(std::uint64_t /*chunkLength*/) {}
    virtual void handleBroadcastExtensionChunk(std::uint64_t /*chunkLength*/) {}
    virtual void handleUnknownChunk(ChunkId const& /*chunkId*/, std::uint64_t /*chunkLength*/) {}
    /// Announces the sound, and must not read it.
    virtual void handleDataChunkBegin(std::uint64_t /*chunkLength*/) {}

    DataIO::SliceReader& reader() { return reader_; }
    /// Throws NotEnoughData when the stream is shorter than a RIFF header.
    bool loadRIFFHeader();
    /// Passes over pad bytes and reads a chunk header. Answers false when the stream ends before.
    bool loadChunkHeader(ChunkId& chunkId, std::uint32_t& chunkSize);
    /// Walks the chunks up to the sound or the end of the stream.
    void gotoNextDataChunk();
    void skipChunkRemainingData(std::uint64_t chunkLength, std::uint64_t consumed);
    /// Tells whether the walk has reached the sound, or passed it.
    bool dataChunkFound() const { return dataChunkFound_; }
    /// The size of the "data" chunk, and what is left of it. Both are UNKNOWN_CHUNK_SIZE when they are not known.
    std::uint32_t dataSize() const { return dataSize_; }
    std::uint64_t remainingData() const;
    /// Compares two identifiers of four bytes.
    static bool isChunkType(std::uint8_t const* a, std::uint8_t const* b);

private:
    bool tryToLoadRIFFHeader();
    void enterNextChunk();
    void skipPadBytes();
    void passChunkToHook(ChunkId const& chunkId, std::uint32_t chunkSize);
    std::uint64_t limitedToData(std::uint64_t size) const;

    DataIO::SliceReader reader_;
    bool inputFailed_ = false;
    State state_ = Unloaded;
    std::uint64_t riffEnd_ = 0;
    bool dataChunkFound_ = false;
    std::uint32_t dataSize_ = 0;
    std::uint64_t dataPosition_ = 0;
};

} // namespace Quorvel::Essence::Wave
