/*
 * Checks the Batch and Array collections: what they refuse when read, how they change and what
 * they write. The serialized form is a four-byte element count, a four-byte element size and then
 * the elements, with both numbers big-endian. Refused input must come back inside the exception,
 * and a failed change must leave the collection as it was. Elements are mostly two-byte numbers
 * made by number.
 */
#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/Types/Collection.h>
#include <Quorvel/Types/Numbers.h>
#include <Quorvel/Types/OpaqueValues.h>
#include <Support/Bytes.h>
#include <Support/Failure.h>

#include <gtest/gtest.h>

using namespace Quorvel;
using namespace Quorvel::Types;
using namespace Quorvel::Tests;

namespace {

std::unique_ptr<SimpleDataType> number(unsigned short value) { return std::make_unique<UInt16>(value); }

TEST(Collection, RefusesWhatIsNoCollectionAndKeepsItsBytes)
{
    std::wstring const size = L"Invalid data size in collection. Not enough data to read ";
    std::wstring const element = L"Invalid data size in Value to create an element in the collection.";
    // The count 0x20001 is 131073, and that many one-byte elements really follow, so nothing but
    // the limit on the count can refuse this.
    Bytes many{0, 2, 0, 1, 0, 0, 0, 1};
    many.resize(8 + 0x20001);
    // The cases fail one step later each: no count, no size, size zero, too little data, an
    // element too small for its type, too many elements. With both numbers at 0xFFFFFFFF, a
    // product cut to 32 bits would be 1, and the one byte that follows would satisfy it.
    struct {
        Bytes bytes;
        Identifiers::Identifier type;
        std::wstring message;
    } const cases[] = {
        {{0, 0, 0}, Identifiers::UUID, size + L"number of elements"},
        {{0, 0, 0, 1, 0}, Identifiers::UUID, size + L"element entry size"},
        {{0, 0, 0, 1, 0, 0, 0, 0, 9}, Identifiers::UUID,
            L"Incoherent size in collection. Element size is zero and element count is not zero"},
        {{0, 0, 0, 2, 0, 0, 0, 2, 1, 2, 3}, Identifiers::UInt16, size + L"2 elements of size 2"},
        {{0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 1}, Identifiers::Unknown,
            size + L"4294967295 elements of size 4294967295"},
        {{0, 0, 0, 2, 0, 0, 0, 2, 1, 2, 3, 4, 5}, Identifiers::UUID, element},
        {many, Identifiers::UInt8, L"Invalid data size in collection. Too many elements: 131073"},
    };
    for (auto const& [bytes, type, message] : cases) {
        try {
            read<Batch>(bytes, type);
            ADD_FAILURE() << "no exception";
        } catch (Exceptions::InvalidLength const& exception) {
            EXPECT_EQ(exception.message(), message);
            // The exception holds the header as well, although it had been read before the fault
            // was found.
            EXPECT_EQ(Bytes(exception.readData(), exception.readData() + exception.readDataLength()), bytes);
        }
    }
    EXPECT_THROW(read<Batch>({0, 0, 0, 1, 0, 0, 0, 1, 1}, Identifiers::Key), Exceptions::NoFactory);
}

TEST(Collection, KeepsLittleOfALongFileForAFault)
{
    // The header and one MiB is the most that an exception keeps. The claimed length of 2^60 must
    // not lead to reading or storing more, so the five bytes beyond stay in the source.
    constexpr std::size_t KEPT = 8 + 1024 * 1024;
    Bytes bytes{0, 0, 0, 1, 0, 0, 0, 0};
    bytes.resize(KEPT + 5);
    DataIO::Memory::MemoryDataSource source(bytes.data(), bytes.size());
    KLV::Value value(source, std::uint64_t{1} << 60);
    try {
        Array(value, Identifiers::UInt8);
        ADD_FAILURE() << "no exception";
    } catch (Exceptions::InvalidLength const& exception) {
        EXPECT_EQ(exception.readDataLength(), KEPT);
        EXPECT_EQ(source.remaining(), 5u);
    }
}

TEST(Collection, KeepsItsElementsOfOneSize)
{
    Batch batch(0);
    EXPECT_EQ(written(batch), Bytes(8));
    // A Batch made with size 0 takes its element size from the first element, here 2, and from
    // then on refuses other sizes.
    batch.append(number(1));
    EXPECT_EQ(batch.elementSize(), 2u);
    EXPECT_EQ(
        failureOf([&] { batch.append(std::make_unique<UInt8>(1)); }), L"InvalidElement: Appending an invalid element");
    // An element without bytes is refused even while the size is still open.
    EXPECT_EQ(failureOf([&] { Batch(0).append(std::make_unique<Unknown>(nullptr, 0)); }),
        L"InvalidElement: Appending an invalid element");
    EXPECT_THROW(batch.append(nullptr), Exceptions::InvalidElement);
    EXPECT_EQ(written(batch), (Bytes{0, 0, 0, 1, 0, 0, 0, 2, 0, 1}));
}

TEST(Collection, InsertsAndRemoves)
{
    Array array(2);
    // The array grows to 3, then 1 3, then 1 2 3, then 1 2 3 4; removing index 1 leaves 1 3 4.
    // Inserting at the index equal to the size appends, and only a larger one is out of bounds.
    array.insertAt(0, number(3));
    array.insertAt(0, number(1));
    array.insertAt(1, number(2));
    array.insertAt(3, number(4));
    array.remove(1);
    EXPECT_EQ(written(array), (Bytes{0, 0, 0, 3, 0, 0, 0, 2, 0, 1, 0, 3, 0, 4}));
    EXPECT_EQ(failureOf([&] { array.insertAt(4, number(0)); }),
        L"IndexOutOfBounds: Trying to insert an element past the end of the data");
    // insertAt does not take over the size of the first element as append does above, so size 0
    // refuses the number.
    EXPECT_EQ(
        failureOf([&] { Array(0).insertAt(0, number(0)); }), L"InvalidElement: Trying to insert an invalid element");
    EXPECT_EQ(
        failureOf([&] { array.remove(3); }), L"IndexOutOfBounds: Trying to remove an element beyond the end of data");
    EXPECT_EQ(failureOf([&] { array.at(3); }), L"IndexOutOfBounds: Exceptions::IndexOutOfBounds");
}

TEST(Collection, KeepsTheElementSizeOfTheFile)
{
    Bytes const empty{0, 0, 0, 0, 0, 0, 0, 16};
    EXPECT_EQ(written(read<Batch>(empty, Identifiers::UUID)), empty);

    // Entries are 3 bytes apart but a UInt16 uses 2. The spare byte, 9, is skipped on reading and
    // written as 0, and the entry size of 3 survives the copy.
    Bytes const bytes{0, 0, 0, 2, 0, 0, 0, 3, 0, 1, 9, 0, 2, 9};
    auto const numbers = read<Array>(bytes, Identifiers::UInt16);
    Array const copy = numbers;
    EXPECT_EQ(copy.serializedSize(), bytes.size());
    EXPECT_EQ(written(copy), (Bytes{0, 0, 0, 2, 0, 0, 0, 3, 0, 1, 0, 0, 2, 0}));
}

TEST(Collection, IsAssignedWholeOrNotAtAll)
{
    Batch source(0);
    source.append(number(7));
    Batch target(0);
    target = source;
    EXPECT_EQ(written(target), written(source));
    // Assignment clones the elements, so changing one in target must not reach source.
    static_cast<UInt16&>(target.at(0)) = UInt16(8);
    EXPECT_NE(written(target), written(source));

    Batch bytes(1);
    bytes.append(std::make_unique<UInt8>(5));
    // The two-byte element does not fit the size 1 of bytes, and the old element 5 must still be
    // there after the failure.
    EXPECT_EQ(failureOf([&] { bytes = source; }), L"InvalidElement: Appending an invalid element");
    EXPECT_EQ(written(bytes), (Bytes{0, 0, 0, 1, 0, 0, 0, 1, 5}));
}

TEST(Collection, RefusesToWriteAnElementThatHasGrown)
{
    auto values = read<Array>({0, 0, 0, 1, 0, 0, 0, 1, 5}, Identifiers::Unknown);
    // The element now has 3 bytes while the header would still say 1, so readers would lose their
    // place in the data.
    static_cast<Unknown&>(values.at(0)) = read<Unknown>({1, 2, 3});
    EXPECT_THROW(written(values), Exceptions::InvalidElement);
}

} // namespace
