/*
 * Bit fields are read from chains of slices by BitSliceReader and written into a fixed buffer by
 * BitWriter, with fields that cross bytes and slices. PreventionReader overrides the hook that
 * decides for each byte whether the reader drops it, which also lets a test refuse a byte in the
 * middle of reading.
 */
#include <Quorvel/DataIO/BitSliceReader.h>
#include <Quorvel/DataIO/BitWriter.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Support/Slices.h>

#include <gmock/gmock.h>

using namespace Quorvel;
using namespace Quorvel::DataIO;
using namespace std::string_literals;
using Quorvel::Tests::bytesOf;
using Quorvel::Tests::pieces;
using testing::ElementsAre;

namespace {

using Bytes = std::vector<unsigned char>;

// The size is rounded up, so 12 bits take two bytes. The filling of 0xEE shows whether the reader
// clears the bits behind a field, as the expected values demand.
Bytes readBits(BitSliceReader& reader, unsigned int count)
{
    Bytes out((count + 7) / 8, 0xEE);
    reader.readBits(count, out.data());
    return out;
}

/// Drops each 3 behind two zeros, and refuses FF.
class PreventionReader : public BitSliceReader {
public:
    using BitSliceReader::BitSliceReader;
    bool discardEmulationPreventionByte(unsigned char byte) override
    {
        if (byte == 0xFF)
            QUORVEL_THROW(InvalidFormat, "FF");
        // The zeros before this byte decide, so the test comes before the count changes. In 0, 0,
        // 3 the count is 2 at the 3, which is dropped and sets it back to 0.
        bool const discard = zeros_ >= 2 && byte == 3;
        zeros_ = byte == 0 ? zeros_ + 1 : 0;
        return discard;
    }

private:
    int zeros_ = 0;
};

TEST(BitSliceReader, ReadsFieldsLeftAligned)
{
    BitSliceReader reader(pieces({"\xB3", "\x5A\xB3\x5A\xC0"}));
    // B3 is 1011 0011: its first three bits, 101, give A0, and the other five, 10011, give 98. The
    // absolute offset is already 1, as it counts a byte once begun.
    EXPECT_THAT(readBits(reader, 3), ElementsAre(0xA0));
    EXPECT_EQ(reader.bitOffset(), 3u);
    EXPECT_EQ(reader.absoluteOffset(), 1u);
    EXPECT_THAT(readBits(reader, 5), ElementsAre(0x98));
    EXPECT_EQ(reader.bitOffset(), 0u);
    EXPECT_THAT(readBits(reader, 8), ElementsAre(0x5A));
    EXPECT_THAT(readBits(reader, 12), ElementsAre(0xB3, 0x50));
    EXPECT_THAT(readBits(reader, 6), ElementsAre(0xAC));
    reader.readBits(256, nullptr);
    EXPECT_EQ(reader.bitOffset(), 2u);
}

TEST(BitSliceReader, SkipsBits)
{
    BitSliceReader reader(pieces({"\x01\x02\x03\x04\x05\x06"}));
    reader.skipBits(8);
    EXPECT_THAT(readBits(reader, 8), ElementsAre(2));
    // This passes byte 3 and five bits of byte 4, whose last three, 100, give 0x80.
    reader.skipBits(13);
    EXPECT_THAT(readBits(reader, 3), ElementsAre(0x80));
    reader.skipBits(1);
    reader.skipToByteBoundary();
    // At a boundary a second call must not move, or byte 6 would be lost.
    reader.skipToByteBoundary();
    EXPECT_THAT(readBits(reader, 8), ElementsAre(6));
    EXPECT_THROW(reader.skipBits(1), Exceptions::NotEnoughData);
}

TEST(BitSliceReader, PeeksWithoutMoving)
{
    BitSliceReader reader(pieces({"\x12", "\x34\x56"}));
    readBits(reader, 4);
    unsigned char out[3] = {};
    for (int i = 0; i < 2; ++i) {
        reader.peekBits(12, out);
        EXPECT_THAT(out, ElementsAre(0x23, 0x40, 0));
        EXPECT_EQ(reader.bitOffset(), 4u);
        EXPECT_EQ(reader.absoluteOffset(), 1u);
    }
    // Only 20 bits are left. The failed peek must not use them up, as the next read takes all 20.
    EXPECT_THROW(reader.peekBits(21, out), Exceptions::NotEnoughData);
    EXPECT_THAT(readBits(reader, 20), ElementsAre(0x23, 0x45, 0x60));

    Chain cache;
    reader.readCache(cache);
    EXPECT_EQ(bytesOf(cache), "\x12\x34\x56");
}

TEST(BitSliceReader, KeepsTheBytesOfWhatItRead)
{
    PreventionReader reader(pieces({"\0\0\3\1\2\4\xFF\5"s}));
    EXPECT_THAT(readBits(reader, 20), ElementsAre(0, 0, 0));
    EXPECT_EQ(reader.emulationPreventionBytesDiscarded(), 1u);
    Chain cache;
    reader.readCache(cache);
    // The cache also holds the dropped 3. Taking or releasing it gives up the rest of a byte
    // begun: the next bit comes from the 2, and after releaseCache the reader goes on at the 4.
    EXPECT_EQ(bytesOf(cache), "\0\0\3\1"s);

    EXPECT_THAT(readBits(reader, 1), ElementsAre(0));
    reader.releaseCache();
    EXPECT_THAT(readBits(reader, 8), ElementsAre(4));
    EXPECT_THROW(reader.skipBits(8), Exceptions::InvalidFormat);
    reader.readCache(cache);
    EXPECT_EQ(bytesOf(cache), "\0\0\3\1\4\xFF"s);
    EXPECT_THAT(readBits(reader, 8), ElementsAre(5));
}

TEST(BitWriter, ChangesOnlyItsBits)
{
    Bytes buffer(2, 0xFF);
    BitWriter writer(buffer.data(), buffer.size());
    writer.writeBits(0, 0, 4);
    EXPECT_THAT(buffer, ElementsAre(0x0F, 0xFF));
    writer.writeBits(0xA0, 0, 3);
    EXPECT_THAT(buffer, ElementsAre(0x0B, 0xFF));
    // The second argument is the first bit to take from the value: bits 4 to 7 of 0x0A are 1010.
    // One goes into the last bit of the first byte, three into the second.
    writer.writeBits(0x0A, 4, 4);
    EXPECT_THAT(buffer, ElementsAre(0x0B, 0x5F));
    EXPECT_EQ(writer.bitOffset(), 11u);

    writer.seek(2);
    // Two ones and three zeros go into bits 2 to 6, which turns 0000 1011 into 0011 0001.
    writer.writeBits(0xFF, 6, 5); // three bits more than the value has
    EXPECT_THAT(buffer, ElementsAre(0x31, 0x5F));
    writer.writeBits(0xFF, ~0ul, 2);
    EXPECT_THAT(buffer, ElementsAre(0x30, 0x5F));
}

TEST(BitWriter, StaysInItsBuffer)
{
    unsigned char byte = 0;
    BitWriter writer(&byte, 1);
    // The eight bits that fit are written before the ninth throws.
    EXPECT_THROW(writer.writeBits(0xFF, 0, 9), Exceptions::IOError);
    EXPECT_EQ(byte, 0xFF);
    EXPECT_EQ(writer.bitOffset(), 8u);
    EXPECT_THROW(writer.seek(8), Exceptions::IOError);
    writer.seek(7);
    EXPECT_EQ(writer.bitOffset(), 7u);
}

} // namespace
