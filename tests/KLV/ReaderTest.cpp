/*
 * Checks how Reader finds KLV packets in a source: which keys it accepts, how many bytes it may
 * pass over, how it decodes the length, and where it leaves the source. Most cases are byte
 * strings built by withKey around one known key and described by firstPacket. The remaining tests
 * make several calls on one Reader, since a peeked key and the position of the source carry over
 * from call to call.
 */
#include <Quorvel/DataIO/Memory/MemoryDataSource.h>
#include <Quorvel/KLV/KeyPatterns.h>
#include <Quorvel/KLV/Reader.h>
#include <Support/Failure.h>
#include <Support/GrowingSource.h>

#include <gtest/gtest.h>

#include <algorithm>

using namespace Quorvel;
using namespace Quorvel::KLV;
using DataIO::Memory::MemoryDataSource;
using Tests::failureOf;

namespace {

using Bytes = std::vector<std::uint8_t>;

/// The bytes of a key whose category, byte 4, is given, between others.
Bytes withKey(Bytes before, std::uint8_t category, Bytes const& after)
{
    Bytes key(std::begin(INDEXTABLE_SEGMENT_KEY), std::end(INDEXTABLE_SEGMENT_KEY));
    // Byte 4 decides whether nextKLV takes the key: in these tests it stops at 0, 2 and 5 and
    // passes over 4 and 6.
    key[4] = category;
    before.insert(before.end(), key.begin(), key.end());
    before.insert(before.end(), after.begin(), after.end());
    return before;
}

/// Describes the first packet of the bytes, or the failure to find one.
std::wstring firstPacket(Bytes const& bytes, std::uint64_t maxSkip)
{
    MemoryDataSource source(bytes.data(), bytes.size());
    std::wstring result;
    std::wstring const failure = failureOf([&] {
        // A value that no case expects, so a reader that forgets to set it is noticed.
        std::uint64_t skipped = 99;
        auto const packet = Reader(source).nextKLV(skipped, maxSkip);
        // The source must be left at the first byte of the value, behind the 16 bytes of the key
        // and the length field.
        EXPECT_EQ(source.absoluteOffset(), packet->keyAbsoluteOffset() + 16 + packet->berLength());
        result = L"skipped " + std::to_wstring(skipped) + L", key at " + std::to_wstring(packet->keyAbsoluteOffset()) +
                 L", length " + std::to_wstring(packet->length());
    });
    return failure.empty() ? result : failure;
}

// A first length byte of 0x83 announces three more bytes, so 0x83, 0, 1, 0 means 256 in a field of
// four bytes. The skip limit is inclusive: eight zeros pass with a limit of 8 and fail with 7.
TEST(Reader, FindsTheNextPacket)
{
    Bytes const zeros(8);
    std::wstring const ended = L"NotEnoughData: Not enough data";
    // Two beginnings that break off. The bytes at 2 match three bytes of a key before the real key
    // starts at 5, so the search must not jump over bytes it has already compared.
    Bytes const almostKey = {0x06, 0x0E, 0x06, 0x0E, 0x2B};
    struct {
        char const* what;
        Bytes bytes;
        std::uint64_t maxSkip;
        std::wstring expected;
    } const cases[] = {
        {"short length", withKey({}, 2, {5}), 0, L"skipped 0, key at 0, length 5"},
        {"long length", withKey({}, 2, {0x83, 0, 1, 0}), 0, L"skipped 0, key at 0, length 256"},
        {"reserved length byte", withKey({}, 2, Bytes(9, 0xFF)), 0, L"InvalidFormat: Invalid BER size: 0xff"},
        {"largest length", withKey({}, 2, {0x88, 255, 255, 255, 255, 255, 255, 255, 255}), 0,
            L"skipped 0, key at 0, length 18446744073709551615"},
        {"length of ten bytes", withKey({}, 2, Bytes(11, 0x8A)), 0,
            L"InvalidFormat: berLength <= 9: Invalid BER length. Please refer to S377M, heading 5.3.4 for more "
            L"details."},
        {"as much to skip as allowed", withKey(zeros, 2, {5}), 8, L"skipped 8, key at 8, length 5"},
        {"more to skip than allowed", withKey(zeros, 2, {5}), 7,
            L"KeyNotFound: Exceeded maximum bytes to skip before finding a key. Started to search at 0x0 Skipped 0x8 "
            L"current "
            L"position: 0xd"},
        {"false starts of a key", withKey(almostKey, 2, {5}), 100, L"skipped 5, key at 5, length 5"},
        {"category 0", withKey({}, 0, {5}), 0, L"skipped 0, key at 0, length 5"},
        {"a label and an unknown category first", withKey(withKey({}, 4, {}), 6, withKey({}, 5, {5})), 100,
            L"skipped 32, key at 32, length 5"},
        {"only zeros", Bytes(100), ~std::uint64_t{0}, ended},
        {"less than a key", Bytes(4), 0, ended},
        {"cut key", Bytes(INDEXTABLE_SEGMENT_KEY, INDEXTABLE_SEGMENT_KEY + 15), 0, ended},
        {"no length", withKey({}, 2, {}), 0, ended},
        {"cut length", withKey({}, 2, {0x83, 0, 1}), 0, ended},
    };
    for (auto const& [what, bytes, maxSkip, expected] : cases)
        EXPECT_EQ(firstPacket(bytes, maxSkip), expected) << what;
}

TEST(Reader, GoesOnWhereThePacketEnds)
{
    // The first packet takes 16 + 1 + 3 = 20 bytes, and its value is never read. The next search
    // must still start behind it.
    Bytes const bytes = withKey(withKey({}, 2, {3, 1, 2, 3}), 2, {0});
    MemoryDataSource source(bytes.data(), bytes.size());
    Reader reader(source);
    std::uint64_t skipped = 0;
    reader.nextKLV(skipped, 0);
    EXPECT_EQ(reader.nextKLV(skipped, 0)->keyAbsoluteOffset(), 20u);
    EXPECT_TRUE(source.endOfStream());
}

TEST(Reader, GivesThePeekedKeyToTheNextPacket)
{
    // The label starts at 2 and ends with its length byte at 18, so the second key starts at 19.
    Bytes const bytes = withKey(withKey({0, 0}, 4, {0}), 2, {0});
    MemoryDataSource source(bytes.data(), bytes.size());
    Reader reader(source);
    std::uint64_t skipped = 0;
    Key const label = reader.peekNextKey(skipped, Reader::PEEK_ANY, 10);
    EXPECT_EQ(label[4], 4);
    EXPECT_EQ(skipped, 2u);
    EXPECT_EQ(reader.peekNextKey(skipped, 0), label);
    EXPECT_EQ(skipped, 0u);
    // nextKLV would pass over category 4 in a search of its own; it returns this key only because
    // it was peeked.
    EXPECT_EQ(reader.nextKLV(skipped, 0)->keyAbsoluteOffset(), 2u);

    reader.peekNextKey(skipped, 0);
    source.seek(1); // the key that was peeked elsewhere no longer counts
    EXPECT_EQ(reader.nextKLV(skipped, 100)->keyAbsoluteOffset(), 19u);
    // From offset 1 the search passes over the label as well: 19 - 1 = 18.
    EXPECT_EQ(skipped, 18u);
}

TEST(Reader, SubclassesMayKnowOtherKeys)
{
    struct TextReader : Reader {
        using Reader::Reader;
        // Only the beginning is compared, so count may not exceed the length of the literal. The
        // key still takes 16 bytes, here "TEXT:and a name!", and the byte 4 behind it is the
        // length.
        bool isValidStartKey(std::uint8_t const* bytes, std::uint64_t count) override
        {
            return std::equal(bytes, bytes + count, "TEXT:");
        }
    };
    std::string const text = "..TEXT:and a name!\4four";
    MemoryDataSource source(reinterpret_cast<std::uint8_t const*>(text.data()), text.size());
    std::uint64_t skipped = 0;
    EXPECT_EQ(TextReader(source).nextKLV(skipped, 2)->length(), 4u);
    EXPECT_EQ(skipped, 2u);
}

TEST(Reader, WaitsForASourceThatGrows)
{
    Bytes const bytes = withKey(withKey({}, 2, {4, 1, 2, 3, 4}), 2, {0x83, 0, 0, 0});
    // The sizes fall inside the first key, the first value and the second length field. The two
    // packets need 21 + 20 = 41 bytes, and the source ends at 40.
    Tests::GrowingSource source(bytes, {3, 10, 19, 39, 40});
    Reader reader(source);
    std::uint64_t skipped = 0;
    EXPECT_EQ(reader.nextKLV(skipped, 0)->length(), 4u);
    EXPECT_EQ(
        failureOf([&] { reader.nextKLV(skipped, 0); }), L"NotEnoughData: Not enough data"); // complete, one byte short
}

} // namespace
