/*
 * Makes new slices that hold a KLV key and its BER length, with or without the value behind them.
 * The callers choose the size of the length field, and berSizeFor helps them to find one that is
 * large enough.
 */
#include <Quorvel/GenericContainer/Packets.h>

#include <Quorvel/ByteCoders/BERCoder.h>
#include <Quorvel/DataIO/NewSlice.h>
#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/KLV/Key.h>
#include <Quorvel/Templates/SafeCast.h>

#include <algorithm>

namespace Quorvel::GenericContainer {

namespace {

// The buffer must have room for KEY_SIZE plus berSize bytes.
void writeKeyAndLength(KLV::Key const& key, std::uint64_t length, unsigned char berSize, std::uint8_t* out)
{
    std::copy_n(key.rawBuffer(), KEY_SIZE, out);
    ByteCoders::codeBER(length, berSize, out + KEY_SIZE);
}

} // namespace

std::uint32_t byteCount32(std::uint64_t byteCount)
{
    // A larger count throws InvalidValue instead of losing its upper bits.
    return Templates::safeCast<std::uint32_t, Exceptions::InvalidValue>(byteCount);
}

unsigned char berSizeFor(std::uint64_t length, unsigned char desiredSize)
{
    // A field of 4 bytes holds lengths up to 16777215, so 16777216 moves on to the long form.
    return ByteCoders::calculateBERSize(length) <= desiredSize ? desiredSize : LONG_BER_SIZE;
}

std::unique_ptr<DataIO::Slice> keyAndLength(KLV::Key const& key, std::uint64_t length, unsigned char berSize)
{
    auto slice = DataIO::newSlice(KEY_SIZE + berSize);
    writeKeyAndLength(key, length, berSize, slice->data());
    return slice;
}

std::unique_ptr<DataIO::Slice> shortPacket(KLV::Key const& key, std::span<std::uint8_t const> value)
{
    auto slice = DataIO::newSlice(SHORT_KL_SIZE + value.size());
    // The field size is fixed here, so the value must be short enough for it. An empty value
    // leaves just the key and a zero length.
    writeKeyAndLength(key, value.size(), SHORT_BER_SIZE, slice->data());
    std::copy(value.begin(), value.end(), slice->data() + SHORT_KL_SIZE);
    return slice;
}

} // namespace Quorvel::GenericContainer
