/*
 * Splits an SEI NAL unit into its messages while keeping the raw bytes. The unit is measured
 * first, then messages are read in turn until only the trailing bits remain. Picture timing is the
 * one payload that is parsed; the other known types are passed over. Two counts run side by side:
 * the end of the unit is in raw bytes, whereas payload sizes leave out emulation prevention bytes.
 */
#include <Quorvel/Essence/MPEG/AVC/SupplementalEnhancementInformation.h>

#include <Quorvel/Essence/MPEG/AVC/PictureTimingSEIMessage.h>
#include <Quorvel/Essence/MPEG/AVC/StartCodes.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Utils/ScopedCacheReader.h>

#include <algorithm>
#include <limits>
#include <utility>

namespace Quorvel::Essence::MPEG::AVC {

namespace {

/// Returns the number of bytes up to the next start code, without consuming them.
std::uint64_t measureNalUnit(DataIO::SliceReader& reader)
{
    DataIO::SyncResult search;
    startCodeFinder(reader).find(MAX_NAL_UNIT_SIZE, search);
    std::uint64_t const size = search.skipped.size();
    // A zero directly in front of the start code found is counted with that start code: of 9 bytes
    // skipped, the last one zero, 8 belong to the NAL unit.
    bool const zeroByte = size >= 2 && endsWithZeroByte(search.skipped);
    reader.unget(search.skipped);
    return zeroByte ? size - 1 : size;
}

/// Says whether another message stands in the `bytesLeft` bytes that the NAL unit still has.
bool moreRbspData(DataIO::SliceReader& reader, std::uint64_t bytesLeft)
{
    constexpr std::uint8_t RBSP_TRAILING_BITS = 0x80;
    constexpr std::uint64_t TYPE_SIZE_AND_TRAILING_BITS = 3;
    // Type, size and trailing bits take at least one byte each, so with 2 bytes left no message
    // can follow and nothing is read.
    if (bytesLeft < TYPE_SIZE_AND_TRAILING_BITS)
        return false;
    auto next = reader.readAligned(1);
    bool const more = *next->data() != RBSP_TRAILING_BITS;
    reader.unget(std::move(next));
    return more;
}

/// Reads payloadType or payloadSize, which is the sum of its bytes.
std::uint64_t readByteSum(DataIO::BitSliceReader& reader)
{
    constexpr unsigned int FF_BYTE = 0xFF;
    std::uint64_t sum = 0;
    unsigned int byte = 0;
    do {
        // 0xFF says that another byte follows: FF FF 05 gives 255 + 255 + 5 = 515, and FF 00 gives
        // 255.
        byte = Utils::readBits(reader, 8);
        sum += byte;
    } while (byte == FF_BYTE);
    return sum;
}

/// Returns a position that does not count emulation prevention bytes.
std::uint64_t rbspPosition(DataIO::BitSliceReader const& reader)
{
    return reader.absoluteOffset() - reader.emulationPreventionBytesDiscarded();
}

/// Passes over `count` bytes of payload. Emulation prevention concerns only what follows two zero bytes, so the bit
/// reader sees just those places and everything between them is moved as slices.
void skipRbspBytes(DataIO::BitSliceReader& reader, DataIO::Chain& rawBytes, std::uint64_t count)
{
    DataIO::SyncWordFinder twoZeroBytes(reader, 0x0000, 0xFFFF);
    while (count > 0) {
        --count;
        // Behind a zero the next byte must come through the bit reader too, or the 03 after two
        // zeros would count as payload. For 11 22 00 00 03 01 and a count of 5, 11 is read, 22 is
        // moved as a slice, 00, 00 and 01 are read, and 03 drops out.
        if (Utils::readBits(reader, 8) == 0)
            continue;
        reader.readCache(rawBytes);
        DataIO::SyncResult search;
        twoZeroBytes.find(count, search);
        count -= search.skipped.size();
        rawBytes.push_back(search.skipped);
    }
}

} // namespace

void SupplementalEnhancementInformation::load(DataIO::BitSliceReader& reader, VUIParameters* vui)
{
    reader.readCache(*this);
    Utils::ScopedCacheReader const rawBytes(*this, reader);
    std::uint64_t const start = reader.absoluteOffset();
    std::uint64_t const end = start + measureNalUnit(reader);
    do {
        SEIMessage message;
        message.load(reader, *this, vui);
        messages.push_back(std::move(message));
        // This has to come before the loop condition, whose unsigned subtraction would wrap if a
        // message had run past the end.
        QUORVEL_ENFORCE(InvalidFormat, reader.absoluteOffset() <= end,
            "currentPos - seiStartPos <= seiTotalPayloadSize", "An SEI message was larger than expected.");
    } while (moreRbspData(reader, end - reader.absoluteOffset()));
}

void SupplementalEnhancementInformation::validate(
    VUIParameters const* vui, SliceHeader const* sliceHeader, SequenceParameterSet const& sps) const
{
    for (SEIMessage const& message : messages) {
        // The pointer is null for each message whose payload was passed over.
        if (message.payload.message)
            message.payload.message->validate(vui, sliceHeader, sps);
    }
}

void SEIMessage::load(DataIO::BitSliceReader& reader, DataIO::Chain& rawBytes, VUIParameters* vui)
{
    payloadType = readByteSum(reader);
    payloadSize = readByteSum(reader);
    // A sum beyond 32 bits becomes the largest 32-bit value, which is then rejected as unexpected;
    // a plain cast could wrap it to a known type.
    type = static_cast<AbstractSEIPayloadMessage::SEIPayloadType>(
        std::min<std::uint64_t>(payloadType, std::numeric_limits<std::uint32_t>::max()));
    payload.load(reader, rawBytes, type, payloadSize, vui);
}

void SEIPayload::load(DataIO::BitSliceReader& reader, DataIO::Chain& rawBytes,
    AbstractSEIPayloadMessage::SEIPayloadType type, std::uint64_t payloadSize, VUIParameters* vui)
{
    std::uint64_t const start = rbspPosition(reader);
    auto const skipRest = [&] {
        reader.skipToByteBoundary();
        // With a size of 10, a message that took 4 bytes leaves 6 to skip. One that took 12 leaves
        // 10 - 10 = 0, since std::min keeps the subtraction from wrapping.
        skipRbspBytes(reader, rawBytes, payloadSize - std::min(payloadSize, rbspPosition(reader) - start));
    };
    try {
        if (type > AbstractSEIPayloadMessage::STEREO_VIDEO_INFO)
            QUORVEL_THROW(InvalidFormat, "Unexpected SEI Payload Type.");
        if (type == AbstractSEIPayloadMessage::PIC_TIMING) {
            message.reset(new PictureTimingSEIMessage);
            message->load(reader, payloadSize, vui);
        }
    } catch (Exceptions::InvalidFormat const&) {
        // Even when the payload is rejected, its remaining bytes are passed over first, so the
        // reader stands behind it when the caller gets the exception.
        skipRest();
        throw;
    }
    skipRest();
}

} // namespace Quorvel::Essence::MPEG::AVC
