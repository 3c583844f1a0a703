#pragma once

#include <Quorvel/Essence/Converters/S331MMuxHelpers/PCMWaveReader.h>

#include <array>
#include <cstdint>
#include <string>

namespace Quorvel::GenericContainer::Wave {

/// The values of WaveExtendedReader::compressionType().
inline constexpr std::uint32_t WAVE_FORMAT_UNKNOWN = 0;
inline constexpr std::uint32_t WAVE_FORMAT_PCM = Essence::Wave::FORMAT_TAG_PCM;
inline constexpr std::uint32_t WAVE_FORMAT_ALAW = Essence::Wave::FORMAT_TAG_ALAW;
inline constexpr std::uint32_t WAVE_FORMAT_MPEG = Essence::Wave::FORMAT_TAG_MPEG;

/// A WAVE reader that also takes MPEG audio, and keeps the broadcast extension chunk of EBU Tech 3285 if that comes
/// before the sound.
class WaveExtendedReader : public Essence::Converters::S331MMuxHelpers::PCMWaveReader {
public:
    using PCMWaveReader::PCMWaveReader;

    /// Walks the chunks up to the sound on the first call. Answers false, and throws no InvalidFormat, when the format
    /// is missing or is refused, or a "bext" chunk is too short.
    bool preload() override;

    std::uint32_t compressionType() const { return compressionType_; }
    /// Tells whether a format chunk has been decoded.
    bool hasWaveInfo() const { return compressionType_ != WAVE_FORMAT_UNKNOWN; }
    /// Returns the size that the "data" chunk states.
    std::uint32_t totalDataChunkLength() const { return dataSize(); }

    bool hasBExtInfo() const { return hasBExtInfo_; }
    // These texts end with a zero byte, even if they fill their field.
    char const* bextDescription() const { return bext_.description.data(); }
    char const* bextOriginator() const { return bext_.originator.data(); }
    char const* bextOriginatorReference() const { return bext_.originatorReference.data(); }
    /// Returns the ten bytes of "yyyy-mm-dd", with any separators.
    char const* bextOriginationDate() const { return bext_.originationDate.data(); }
    /// Returns the eight bytes of "hh:mm:ss", with any separators.
    char const* bextOriginationTime() const { return bext_.originationTime.data(); }
    /// The time reference counts the sample frames from midnight to the start of the sound.
    std::uint32_t bextTimeReferenceLow() const { return bext_.timeReferenceLow; }
    std::uint32_t bextTimeReferenceHigh() const { return bext_.timeReferenceHigh; }
    /// Returns 64 bytes, of which a basic UMID takes the first 32.
    std::uint8_t const* bextUMID() const { return bext_.umid.data(); }
    /// Returns all bytes behind the fixed fields, zero bytes included.
    std::string const& bextCodingHistory() const { return bext_.codingHistory; }

protected:
    void handleBroadcastExtensionChunk(std::uint64_t chunkLength) override;
    void handleFormatExtensibleChunk(std::unique_ptr<DataIO::Slice> formatChunk) override;
    void handleUnknownFormatChunk(std::uint16_t formatTag, std::unique_ptr<DataIO::Slice> formatChunk) override;
    void decodePCMFormat(Essence::Wave::FormatPCMChunk const& format) override;

private:
    /// A text field of `Width` bytes, and a zero byte behind it.
    template <std::size_t Width>
    using Text = std::array<char, Width + 1>;

    struct BroadcastExtension {
        Text<256> description{};
        Text<32> originator{};
        Text<32> originatorReference{};
        Text<10> originationDate{};
        Text<8> originationTime{};
        std::uint32_t timeReferenceLow = 0;
        std::uint32_t timeReferenceHigh = 0;
        std::array<std::uint8_t, 64> umid{};
        std::string codingHistory;
    };

    bool walkToSound();
    void decodeMPEGFormat(Essence::Wave::FormatPCMChunk const& format, std::uint16_t validBitsPerSample);

    BroadcastExtension bext_;
    bool hasBExtInfo_ = false;
    std::uint32_t compressionType_ = WAVE_FORMAT_UNKNOWN;
    bool refused_ = false;
};

} // namespace Quorvel::GenericContainer::Wave
