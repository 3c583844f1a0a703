/*
 * Reads the chunks of a wave stream until its format is known, and keeps that format for the
 * caller. preload drives the walk, and the format chunk is passed by its tag to a handler, which
 * either ends in storeFormat or throws. The stored format is meaningful only after preload has
 * returned true.
 */
#include <Quorvel/Essence/Converters/S331MMuxHelpers/PCMWaveReader.h>

#include <Quorvel/Essence/Wave/FormatChunks.h>
#include <Quorvel/Templates/Enforcement.h>

#include <utility>

namespace Quorvel::Essence::Converters::S331MMuxHelpers {

namespace {

constexpr char const* NOT_PCM = "Wave file does not contain PCM essence";

} // namespace

bool PCMWaveReader::preload()
{
    if (!WaveReader::preload())
        return false;
    // Stops right after the format, before the sound is passed over. If the walk leaves the space
    // between chunks without a format, the result is false.
    while (!formatLoaded_ && state() == BetweenChunks)
        nextChunk();
    return formatLoaded_;
}

void PCMWaveReader::handleFormatChunk(std::uint64_t chunkLength)
{
    auto chunk = Wave::readFormatChunk(reader(), chunkLength);
    std::uint16_t const formatTag = Wave::parseFormatBaseChunk(*chunk).formatTag;
    if (formatTag == Wave::FORMAT_TAG_EXTENSIBLE)
        handleFormatExtensibleChunk(std::move(chunk));
    else if (formatTag == Wave::FORMAT_TAG_PCM || formatTag == Wave::FORMAT_TAG_ALAW)
        handleFormatPCMChunk(std::move(chunk));
    else
        handleUnknownFormatChunk(formatTag, std::move(chunk));
}

void PCMWaveReader::handleFormatPCMChunk(std::unique_ptr<DataIO::Slice> formatChunk)
{
    decodePCMFormat(Wave::parseFormatPCMChunk(*formatChunk, "Wave file Format PCM chunk is shorter than expected"));
}

void PCMWaveReader::handleFormatExtensibleChunk(std::unique_ptr<DataIO::Slice> formatChunk)
{
    auto const format =
        Wave::parseFormatExtensibleChunk(*formatChunk, "Wave file Format Extensible chunk is shorter than expected");
    if (format.subFormat != Wave::FORMAT_EXTENSIBLE_PCM_LABEL)
        QUORVEL_THROW(InvalidFormat, NOT_PCM);
    // Must come before the next line, because it sets the valid bits to the full sample size. For
    // 20 valid bits in 24, the member is 24 first and then takes the value from the chunk.
    decodePCMFormat(format);
    validBitsPerSample_ = Wave::effectiveValidBits(format.validBitsPerSample, format_.bitsPerSample);
}

void PCMWaveReader::handleUnknownFormatChunk(std::uint16_t, std::unique_ptr<DataIO::Slice>)
{
    QUORVEL_THROW(InvalidFormat, NOT_PCM);
}

void PCMWaveReader::decodePCMFormat(Wave::FormatPCMChunk const& format)
{
    Wave::FormatPCMChunk const checked = Wave::checkedPCMFormat(format);
    storeFormat(checked, checked.bitsPerSample);
}

void PCMWaveReader::storeFormat(Wave::FormatPCMChunk const& format, std::uint16_t validBitsPerSample)
{
    format_ = format;
    validBitsPerSample_ = validBitsPerSample;
    // Not reached when checkedPCMFormat throws, so a format that failed the check does not count
    // as loaded.
    formatLoaded_ = true;
}

} // namespace Quorvel::Essence::Converters::S331MMuxHelpers
