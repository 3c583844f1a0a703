/*
 * Extends the PCM Wave reader with the broadcast extension and with A-law and MPEG formats.
 * preload() starts the walk through the chunks, during which the handlers store what they find,
 * and the walk ends at the sound data. Format handlers lead to one of the two decode methods,
 * which set the compression type.
 */
#include <Quorvel/GenericContainer/Wave/WaveExtendedReader.h>

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/Essence/Wave/FormatChunks.h>
#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>
#include <utility>

namespace Quorvel::GenericContainer::Wave {

using namespace Essence::Wave;

namespace {

/// A "bext" chunk must reach to the end of its UMID. Loudness values and reserved bytes lead on to the coding history.
constexpr std::uint64_t BEXT_MINIMUM_SIZE = 412;
constexpr std::uint64_t BEXT_CODING_HISTORY_OFFSET = 602;

constexpr char const* UNKNOWN_FORMAT = "Wave file contains unknown format essence";

template <std::size_t Size>
void readText(std::uint8_t const* field, std::array<char, Size>& text)
{
    // The last character of the array is left alone to keep room for a terminating zero, so the
    // field in the file is one byte shorter than the array.
    std::copy_n(field, Size - 1, text.begin());
}

} // namespace

bool WaveExtendedReader::preload()
{
    // Once the state has left Unloaded, further calls return the stored outcome without reading
    // again.
    if (state() == Unloaded) {
        refused_ = true; // That stays so when the walk throws.
        refused_ = !walkToSound();
    }
    return !refused_ && state() != InvalidHeader;
}

bool WaveExtendedReader::walkToSound()
{
    // A malformed file becomes a plain refusal. Other exceptions pass through to the caller, with
    // refused_ still set by preload().
    try {
        if (!PCMWaveReader::preload())
            return false;
        gotoNextDataChunk();
        return true;
    } catch (Exceptions::InvalidFormat const&) {
        return false;
    }
}

void WaveExtendedReader::handleBroadcastExtensionChunk(std::uint64_t chunkLength)
{
    // An extension that comes after the sound data is ignored.
    if (dataChunkFound())
        return;
    // The fixed offsets below reach up to 348 + 64 = 412, so this check must precede them.
    QUORVEL_ENFORCE(InvalidFormat, chunkLength >= BEXT_MINIMUM_SIZE, "chunkLength >= sizeof (BExtChunkCore)",
        "Wave file BEXT chunk is shorter than expected");
    auto const chunk = reader().readAligned(chunkLength);
    std::uint8_t const* const bytes = chunk->data();

    BroadcastExtension bext;
    readText(bytes, bext.description);
    readText(bytes + 256, bext.originator);
    readText(bytes + 288, bext.originatorReference);
    readText(bytes + 320, bext.originationDate);
    readText(bytes + 330, bext.originationTime);
    bext.timeReferenceLow = ByteCoders::loadLittleEndian<std::uint32_t>(bytes + 338);
    bext.timeReferenceHigh = ByteCoders::loadLittleEndian<std::uint32_t>(bytes + 342);
    // The Version at 346 is not needed: older versions have zeros in place of the UMID.
    std::copy_n(bytes + 348, bext.umid.size(), bext.umid.begin());
    // The history takes whatever lies beyond byte 602: 98 bytes of a 700-byte chunk. A chunk of
    // 412 to 602 bytes yields an empty history, because min() then makes both ends equal.
    bext.codingHistory.assign(bytes + std::min(chunkLength, BEXT_CODING_HISTORY_OFFSET), bytes + chunkLength);

    // Stored only after everything was read, so an exception on the way leaves the members
    // untouched.
    bext_ = std::move(bext);
    hasBExtInfo_ = true;
}

void WaveExtendedReader::handleFormatExtensibleChunk(std::unique_ptr<DataIO::Slice> formatChunk)
{
    auto const format =
        parseFormatExtensibleChunk(*formatChunk, "formatChunk -> size () >= sizeof (FormatExtensibleChunk): "
                                                 "Wave file Format Extensible chunk is shorter than expected");
    // The chunk is parsed first to learn its subformat, and ownership moves on to the base class
    // only for PCM.
    if (format.subFormat == FORMAT_EXTENSIBLE_PCM_LABEL)
        PCMWaveReader::handleFormatExtensibleChunk(std::move(formatChunk));
    else if (format.subFormat == FORMAT_EXTENSIBLE_MPEG_LABEL)
        decodeMPEGFormat(format, format.validBitsPerSample);
    else
        QUORVEL_THROW(InvalidFormat, UNKNOWN_FORMAT);
}

void WaveExtendedReader::handleUnknownFormatChunk(std::uint16_t formatTag, std::unique_ptr<DataIO::Slice> formatChunk)
{
    constexpr char const* TOO_SHORT = "Wave file Format MPEG chunk is shorter than expected";
    if (formatTag != FORMAT_TAG_MPEG)
        QUORVEL_THROW(InvalidFormat, UNKNOWN_FORMAT);
    // The full MPEG chunk is demanded, although just its leading PCM part is decoded.
    QUORVEL_ENFORCE(InvalidFormat, formatChunk->size() >= FormatMPEG1Chunk::SIZE,
        "formatChunk -> size () >= sizeof (FormatMPEG1Chunk)", TOO_SHORT);
    auto const format = parseFormatPCMChunk(*formatChunk, TOO_SHORT);
    decodeMPEGFormat(format, format.bitsPerSample);
}

void WaveExtendedReader::decodePCMFormat(FormatPCMChunk const& format)
{
    PCMWaveReader::decodePCMFormat(format);
    // Runs after the base class has accepted the format. Whatever is not tagged as A-law counts as
    // PCM.
    compressionType_ = format.formatTag == FORMAT_TAG_ALAW ? WAVE_FORMAT_ALAW : WAVE_FORMAT_PCM;
}

void WaveExtendedReader::decodeMPEGFormat(FormatPCMChunk const& format, std::uint16_t validBitsPerSample)
{
    // Stores the format directly, because decodePCMFormat() would label the sound as PCM.
    storeFormat(format, validBitsPerSample);
    compressionType_ = WAVE_FORMAT_MPEG;
}

} // namespace Quorvel::GenericContainer::Wave
