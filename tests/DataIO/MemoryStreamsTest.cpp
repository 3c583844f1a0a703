/*
 * MemoryDataSource reads from a private copy of bytes, and MemoryDataSink collects bytes in a
 * buffer that grows. The tests are mostly about ends: reads and skips past the last byte, empty
 * input, and sizes that no longer fit 32 bits.
 */
#include <Quorvel/DataIO/Memory/MemoryDataSink.h>
#include <Quorvel/DataIO/Memory/MemoryDataSource.h>
#include <Support/Failure.h>

#include <gtest/gtest.h>

#include <limits>

using namespace Quorvel::DataIO::Memory;
using Quorvel::Tests::failureOf;

namespace {

TEST(MemoryDataSource, StopsAtTheEndOfItsOwnCopy)
{
    std::uint8_t bytes[] = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9};
    MemoryDataSource source(bytes, 10);
    // Byte 8 must still read as 8 below, as the source made its copy before this change.
    bytes[8] = 99;
    EXPECT_EQ(source.seek(8), 8u);
    std::uint8_t out[4] = {};
    EXPECT_EQ(source.read(out, 4), 2u);
    EXPECT_EQ(out[0], 8);
    EXPECT_TRUE(source.endOfStream());
    EXPECT_EQ(source.read(out, 4), 0u);

    EXPECT_EQ(source.seek(3), 3u);
    // From 3, the sum with this count would wrap to 2; the skip must stop at 10 and return 7.
    EXPECT_EQ(source.skip(std::numeric_limits<std::uint64_t>::max()), 7u);
    EXPECT_EQ(source.seek(11), 10u);
    source.seek(0);
    source.discard();
    EXPECT_EQ(source.remaining(), 0u);

    MemoryDataSource empty(nullptr, 0);
    EXPECT_TRUE(empty.endOfStream());
    EXPECT_EQ(empty.read(out, 4), 0u);
}

TEST(MemoryDataSink, HandsOutWhatWasWritten)
{
    MemoryDataSink sink(100);
    EXPECT_EQ(sink.rawBuffer(), nullptr);
    std::uint8_t const bytes[] = {1, 2, 3};
    sink.write(bytes, 3);
    sink.write(bytes, 2);
    EXPECT_EQ(std::vector(sink.rawBuffer(), sink.rawBuffer() + sink.serializedSize()),
        (std::vector<std::uint8_t>{1, 2, 3, 1, 2}));
}

TEST(MemoryDataSink, RefusesWhatPassesItsLimit)
{
    auto const* const expected = L"IOError: Type size exceeded when converting from unsigned value.";
    std::uint8_t const byte = 1;
    MemoryDataSink sink;
    sink.write(&byte, 1);
    // 0xFFFFFFFF fits 32 bits alone, but not with the byte already written, and the largest value
    // plus 1 wraps to 0. Both must be refused before a byte is copied, since the input has only
    // one.
    for (std::uint64_t size : {std::uint64_t{0xFFFFFFFF}, std::numeric_limits<std::uint64_t>::max()})
        EXPECT_EQ(failureOf([&] { sink.write(&byte, size); }), expected);
    EXPECT_EQ(sink.serializedSize(), 1u);
    EXPECT_EQ(failureOf([] { MemoryDataSink(0x100000000); }), expected);
}

} // namespace
