#pragma once

#include <Quorvel/Essence/Wave/Chunks.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <array>
#include <cstddef>
#include <cstdint>

namespace Quorvel::DataIO {
class DataSink;
class Slice;
} // namespace Quorvel::DataIO

namespace Quorvel::KLV {
class Value;
}

namespace Quorvel::Essence::Wave {

/// Writes a WAVE stream to a sink, which must outlive the writer. The header goes out in front of the first byte of
/// sound, with sizes that say "not known"; updateHeader() writes it again with the real ones.
///
/// When the sink or a value fails, the call can be repeated and no sound is lost.
class WaveWriter {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// Writes nothing yet. More than 16 bits are written as extensible PCM, whatever `formatTag` says. Throws
    /// InvalidValue for more than 32 bits and for no channels.
    WaveWriter(DataIO::DataSink& sink, std::uint16_t bitsPerSample, std::uint32_t samplesPerSecond,
        std::uint16_t numberOfChannels, std::uint16_t formatTag);
    virtual ~WaveWriter() = default;

    /// Writes one sample of one channel: as many of the low bytes of `sample` as the bit depth needs.
    void writeSample(std::uint32_t sample);
    void write(DataIO::Slice const& slice);
    /// Copies the rest of the value. Throws InvalidLength when its source ends before the value does. When other sound
    /// follows a value that has failed, zeros take the place of what its last sample frame lacks.
    void handleData(KLV::Value& value);

    /// Writes the header unless it has been written. A `dataSize` of 0 is written as "not known".
    void writeHeader(std::uint32_t dataSize);
    /// Writes the header again, at the sink's present position: seek to the start of the stream first. Sizes that do
    /// not fit 32 bits stay "not known".
    void updateHeader();

    /// A derived writer adds its chunks here, between the format and the sound, and counts them in headerSize().
    virtual void writeAdditionalChunks() {}
    /// The bytes that the RIFF size counts besides the sound.
    virtual std::uint32_t headerSize() const;
    /// Writes the four characters of `chunkId` and the size, behind a pad byte when the sink is at an odd offset.
    void writeChunkHeader(char const* chunkId, std::uint32_t size);

protected:
    DataIO::DataSink& sink() const { return sink_; }

private:
    void writeHeaderPart(int part, std::uint32_t dataSize);
    void writeSound(std::uint8_t const* bytes, std::uint64_t size);
    void writeTaken();
    void leaveValue();

    DataIO::DataSink& sink_;
    FormatPCMChunk format_;
    std::uint64_t dataBytesWritten_ = 0;
    int headerPartsWritten_ = 0;
    // These bytes were taken out of a value, and the sink has yet to get them.
    std::array<std::uint8_t, 4096> taken_;
    std::size_t takenSize_ = 0;
    // This is where the last value stood, and the number of bytes that it still owed. A repeated call finds it there.
    std::uint64_t valuePosition_ = 0;
    std::uint64_t valueRest_ = 0;
};

} // namespace Quorvel::Essence::Wave
