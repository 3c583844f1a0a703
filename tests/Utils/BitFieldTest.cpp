/*
 * Tests how bit fields load from a reader: fixed and variable widths, flags and Exp-Golomb codes.
 * One template reads the same ten bytes from a sliced and from a contiguous source, so both
 * readers must agree bit for bit. The last test covers a scoped reader that hands the bytes read
 * to a chain.
 */
#include <Quorvel/Utils/BitField.h>

#include <Quorvel/DataIO/MemoryBitReader.h>
#include <Quorvel/Utils/ScopedCacheReader.h>
#include <Support/Bits.h>
#include <Support/Slices.h>

#include <gtest/gtest.h>

#include <optional>

namespace Quorvel::Utils {
namespace {

using Tests::Bits;

// The 80 bits split into 3 + 1 + 64 + 11, and one zero bit is left over. The first byte 0xBF gives
// 101, 1 and 1111, so the wide field starts in mid-byte.
void expectMixedFields(BitReader auto& reader)
{
    BitField<std::uint8_t, 3> small;
    Flag flag;
    BitField<std::uint64_t, 64> wide;
    BitField<std::uint32_t, 32> variable;
    small.load(reader);
    flag.load(reader);
    wide.load(reader);
    variable.load(reader, 11);
    EXPECT_EQ(small.data(), 5);
    EXPECT_TRUE(flag.data());
    EXPECT_EQ(wide.data(), 0xF123456789ABCDEFu);
    EXPECT_EQ(variable.data(), 0x4D2u);
    EXPECT_EQ(readBits(reader, 0), 0u);
    EXPECT_FALSE(readFlag(reader));
    EXPECT_THROW(readFlag(reader), Exceptions::NotEnoughData);
}

TEST(BitField, ReadsAcrossBytesFromSlicesAndFromMemory)
{
    Bits const bits = Bits().append("\xBF\x12\x34\x56\x78\x9A\xBC\xDE\xF9\xA4");
    DataIO::BitSliceReader slices(Tests::pieces({bits.bytes().substr(0, 3), bits.bytes().substr(3)}));
    expectMixedFields(slices);
    DataIO::MemoryBitReader memory(bits.span());
    expectMixedFields(memory);
}

/// The value that a field loads from the bits, or nothing when it refuses them.
template <typename Field>
std::optional<std::int64_t> loaded(Bits const& bits)
{
    DataIO::MemoryBitReader reader(bits.span());
    Field field;
    try {
        field.load(reader);
    } catch (Exceptions::InvalidFormat const&) {
        // An exception that is no InvalidFormat passes through and fails the test.
        return std::nullopt;
    }
    return field.data();
}

TEST(BitField, ExpGolombCodesAreBoundedByTheirType)
{
    using Unsigned8 = ExpGolombBitField<std::uint8_t>;
    using Unsigned32 = ExpGolombBitField<std::uint32_t>;
    using Signed8 = SignedExpGolombBitField<std::int8_t>;
    using Signed32 = SignedExpGolombBitField<std::int32_t>;
    EXPECT_EQ(loaded<Unsigned8>(Bits().u(1, 0b1)), 0);
    EXPECT_EQ(loaded<Unsigned8>(Bits().u(5, 0b00110)), 5);
    EXPECT_EQ(loaded<Unsigned8>(Bits().ue(255)), 255);
    EXPECT_EQ(loaded<Unsigned8>(Bits().ue(256)), std::nullopt);
    // The code of 255 has eight leading zeros, so sixteen are refused as a format error, not as
    // missing data.
    EXPECT_EQ(loaded<Unsigned8>(Bits().u(16, 0)), std::nullopt);
    EXPECT_EQ(loaded<Unsigned32>(Bits().ue(0xFFFFFFFF)), 0xFFFFFFFF);
    EXPECT_EQ(loaded<Unsigned32>(Bits().ue(0x100000000)), std::nullopt);
    // Odd code numbers are positive and even ones negative: 5 gives 3 and 256 gives -128, but 255
    // would give 128, which int8_t cannot hold.
    EXPECT_EQ(loaded<Signed8>(Bits().u(5, 0b00110)), 3);
    EXPECT_EQ(loaded<Signed8>(Bits().ue(256)), -128);
    EXPECT_EQ(loaded<Signed8>(Bits().ue(255)), std::nullopt);
    EXPECT_EQ(loaded<Signed32>(Bits().ue(0xFFFFFFFE)), -0x7FFFFFFF);
    EXPECT_EQ(loaded<Signed32>(Bits().ue(0xFFFFFFFF)), std::nullopt);
}

TEST(ScopedCacheReader, HandsOverTheBytesAlsoWhenALoadFails)
{
    DataIO::BitSliceReader reader(Tests::pieces({"ab"}));
    DataIO::Chain chain;
    auto const loadTooMuch = [&] {
        ScopedCacheReader const rawBytes(chain, reader);
        // Only 16 bits are there, so this throws and ends the scope of rawBytes.
        readBits(reader, 17);
    };
    EXPECT_THROW(loadTooMuch(), Exceptions::NotEnoughData);
    EXPECT_EQ(Tests::bytesOf(chain), "ab");
}

} // namespace
} // namespace Quorvel::Utils
