#pragma once

#include <Quorvel/Essence/Wave/WaveReader.h>

namespace Quorvel::Essence::Converters::S331MMuxHelpers {

/// A WAVE reader that decodes the format of PCM and A-law sound, which `format().formatTag` tells apart. Any other
/// format, and one whose numbers do not add up, throws InvalidFormat.
class PCMWaveReader : public Wave::WaveReader {
public:
    using WaveReader::WaveReader;

    /// Walks the chunks until the format is known. Answers false when the sound or the end comes first.
    bool preload() override;

    /// These are valid once preload() has answered true.
    Wave::FormatPCMChunk const& format() const { return format_; }
    std::uint16_t bitsPerSample() const { return format_.bitsPerSample; }
    std::uint16_t validBitsPerSample() const { return validBitsPerSample_; }
    std::uint16_t numberOfChannels() const { return format_.numberOfChannels; }
    std::uint16_t numberBlockAlign() const { return format_.numberBlockAlign; }
    std::uint32_t samplesPerSecond() const { return format_.samplesPerSecond; }
    std::uint32_t avgBytesPerSecond() const { return format_.avgBytesPerSecond; }

protected:
    /// Reads the chunk and passes it to one of the next three hooks, by its format tag.
    void handleFormatChunk(std::uint64_t chunkLength) override;
    virtual void handleFormatPCMChunk(std::unique_ptr<DataIO::Slice> formatChunk);
    virtual void handleFormatExtensibleChunk(std::unique_ptr<DataIO::Slice> formatChunk);
    virtual void handleUnknownFormatChunk(std::uint16_t formatTag, std::unique_ptr<DataIO::Slice> formatChunk);
    /// Checks the format and stores it.
    virtual void decodePCMFormat(Wave::FormatPCMChunk const& format);

    /// Stores a format without checking it, and so lets preload() succeed.
    void storeFormat(Wave::FormatPCMChunk const& format, std::uint16_t validBitsPerSample);

private:
    Wave::FormatPCMChunk format_;
    std::uint16_t validBitsPerSample_ = 0;
    bool formatLoaded_ = false;
};

} // namespace Quorvel::Essence::Converters::S331MMuxHelpers
