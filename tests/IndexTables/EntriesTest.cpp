/*
 * Checks the byte form of single index and delta entries and of the arrays that hold them. Entries
 * are read from literal bytes, changed and written again; arrays are also given lengths that
 * contradict each other. An array has one entry size, set by the slice and position counts it is
 * made with, and both reading and writing depend on it.
 */
#include <Quorvel/IndexTables/DeltaEntryArray.h>
#include <Quorvel/IndexTables/IndexEntryArray.h>
#include <Support/Bytes.h>
#include <Support/Failure.h>

#include <gmock/gmock.h>

namespace Quorvel::IndexTables {
namespace {

using namespace Tests;
using testing::HasSubstr;
using testing::StartsWith;

TEST(IndexEntry, HasTheFormOfTheStandard)
{
    Bytes const bytes{
        0x02, 0xFD, 0xC3,             // TemporalOffset 2, KeyFrameOffset -3, Flags
        0, 0, 0, 1, 0, 0, 0x03, 0xE8, // StreamOffset
        0, 0, 0x01, 0x00,             // the offset of slice 1
        0, 0, 0, 2, 0, 0, 0, 4,       // a PosTable value of 2/4
    };
    // The two ones are the counts of slice offsets and of PosTable values. An entry does not store
    // them, so its 11 + 4 + 8 = 23 bytes cannot be read without them.
    IndexEntry entry = read<IndexEntry>(bytes, 1, 1);
    EXPECT_EQ(entry.temporalOffset(), 2);
    EXPECT_EQ(entry.keyFrameOffset(), -3);
    // The offset is 2^32 + 1000, so it comes out right only if both 32-bit halves are used.
    EXPECT_EQ(entry.streamOffset(), 0x1000003E8U);
    EXPECT_EQ(entry.sliceOffset(0), 256U);
    EXPECT_EQ(entry.posTable(0), Templates::Rational<int>(1, 2));

    // Only the top bit of the flags goes, 0xC3 becoming 0x43. The fraction read as 2/4 is written
    // in lowest terms as 1/2.
    entry.randomAccess(false);
    EXPECT_EQ(written(entry),
        (Bytes{0x02, 0xFD, 0x43, 0, 0, 0, 1, 0, 0, 0x03, 0xE8, 0, 0, 0x01, 0x00, 0, 0, 0, 1, 0, 0, 0, 2}));
    EXPECT_EQ(written(IndexEntry(1000)), (Bytes{0, 0, 0x80, 0, 0, 0, 0, 0, 0, 0x03, 0xE8}));
    // The Booleans fill the flags from the top bit down: false, true, false, true gives 0x40 +
    // 0x10.
    EXPECT_EQ(IndexEntry(0, 0, false, true, false, true, 0).flags(), 0x50);
    EXPECT_EQ(written(read<DeltaEntry>(written(DeltaEntry(-1, 2, 258)))), (Bytes{0xFF, 0x02, 0, 0, 0x01, 0x02}));
}

TEST(IndexEntry, KeepsLongListsInOrderAndApartFromItsCopies)
{
    IndexEntry entry(0);
    // Inserting at 0 reverses the order, so index i holds 254 - i. At 255 values the lists are
    // full and refuse another.
    for (std::uint32_t offset = 0; offset < 255; ++offset) {
        entry.addSliceOffset(0, offset);
        entry.addPosTable(0, offset);
    }
    EXPECT_EQ(exceptionOf([&] { entry.addSliceOffset(0, 0); }), L"IndexOutOfBounds");
    EXPECT_EQ(exceptionOf([&] { entry.addPosTable(0, 0); }), L"IndexOutOfBounds");

    IndexEntry const copy = entry;
    entry.removeSliceOffset(1);
    entry.removePosTable(1);
    // Removing index 1 took out 253, and what followed moved up: entry 1 now holds 252, while the
    // copy still holds 253. Index 0 lies before the gap and does not follow the formula.
    for (std::uint8_t i = 1; i < 254; ++i) {
        ASSERT_EQ(entry.sliceOffset(i), 253U - i);
        ASSERT_EQ(entry.posTable(i), 253 - i);
        ASSERT_EQ(copy.sliceOffset(i), 254U - i);
    }
    EXPECT_EQ(exceptionOf([&] { entry.sliceOffset(254); }), L"IndexOutOfBounds");
}

TEST(EntryArray, RefusesLengthsThatDisagree)
{
    struct Case {
        char const* what;
        Bytes bytes;
        wchar_t const* message;
    };
    // The wrapping count is 0x80000000 entries of 6 bytes, which is 3 * 2^32 and thus 0 in 32
    // bits, just the number of bytes that follow. The last case has a consistent length, but 8 is
    // not the 6 bytes of a delta entry.
    Case const cases[] = {
        {"no count", {0, 0}, L"Invalid data size in Value"},
        {"no entry length", {0, 0, 0, 1, 0}, L"Not enough data to read element entry size"},
        {"too few entries", {0, 0, 0, 2, 0, 0, 0, 6, 1, 2, 3, 4, 5, 6}, L"Number of expected values differ"},
        {"a count whose bytes wrap", {0x80, 0, 0, 0, 0, 0, 0, 6}, L"Number of expected values differ"},
        {"longer entries", {0, 0, 0, 1, 0, 0, 0, 8, 1, 2, 3, 4, 5, 6, 7, 8}, L"Mismatch between Delta Entry Array"},
    };
    for (Case const& c : cases) {
        EXPECT_THAT(failureOf([&] { read<DeltaEntryArray>(c.bytes); }),
            AllOf(StartsWith(L"InvalidLength"), HasSubstr(c.message)))
            << c.what;
    }
    EXPECT_EQ(read<DeltaEntryArray>({0, 0, 0, 0, 0, 0, 0, 7}).elementSize(), 7U) << "An empty array may claim any.";
}

TEST(EntryArray, HoldsOnlyEntriesOfItsSize)
{
    IndexEntryArray array(0, 0);
    array.append(IndexEntry(1));
    // Inserting at the size of the array is allowed and appends. The streams are 1, 2, 3 before
    // the removal and 2, 3 after it.
    array.insertAt(1, IndexEntry(3));
    array.insertAt(1, IndexEntry(2));
    array.remove(0);
    EXPECT_EQ(read<IndexEntryArray>(written(array), 0, 0).at(0).streamOffset(), 2U);
    EXPECT_EQ(exceptionOf([&] { array.remove(2); }), L"IndexOutOfBounds");
    EXPECT_EQ(exceptionOf([&] { array.insertAt(3, IndexEntry(0)); }), L"IndexOutOfBounds");

    // The entry is changed in place and grows from 11 to 15 bytes behind the back of the array.
    // The array must notice this before it writes its first byte.
    array.at(1).addSliceOffset(0, 5);
    EXPECT_EQ(failureOf([&] { array.append(array.at(1)); }), L"InvalidElement: Trying to append an invalid element");
    DataIO::Memory::MemoryDataSink sink;
    EXPECT_EQ(exceptionOf([&] { array.serialize(sink); }), L"InvalidLength");
    EXPECT_EQ(sink.serializedSize(), 0U);
}

} // namespace
} // namespace Quorvel::IndexTables
