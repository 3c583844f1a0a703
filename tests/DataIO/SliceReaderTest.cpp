/*
 * Checks how a reader turns slices of arbitrary sizes into one byte stream that can be read,
 * skipped, given back and cut to a size or an alignment. The reader tests script their source as a
 * list of pieces, where std::nullopt is a moment without data, and follow bytes, cache and offset
 * from call to call. Those calls share one reader, so their order matters. The last two tests fill
 * a buffer source by hand.
 */
#include <Quorvel/DataIO/BufferSliceSource.h>
#include <Quorvel/DataIO/RecordableSliceSource.h>
#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/Exceptions/Exceptions.h>
#include <Support/Failure.h>
#include <Support/Slices.h>

#include <gtest/gtest.h>

#include <limits>
#include <utility>

using namespace Quorvel;
using namespace Quorvel::DataIO;
using Quorvel::Tests::bytesOf;
using Quorvel::Tests::exceptionOf;
using Quorvel::Tests::failingOnce;
using Quorvel::Tests::makeSlice;
using Quorvel::Tests::pieces;
using Quorvel::Tests::piecesOfConnection;

namespace {

std::string readAll(SliceReader& reader)
{
    // The largest possible size makes the reader go on until its source brings nothing more.
    Chain rest;
    reader.read(std::numeric_limits<std::uint64_t>::max(), rest);
    return bytesOf(rest);
}

TEST(SliceReader, NextSliceKeepsToItsSizeAndReadDoesNot)
{
    SliceReader reader(pieces({"0123456789", "abc"}));
    auto slice = reader.nextSlice(4);
    EXPECT_EQ(bytesOf(*slice), "0123");
    // The source gave ten bytes at once; the six not handed out wait in the cache, and the offset
    // counts only the four that were.
    EXPECT_EQ(reader.cachedSize(), 6u);
    EXPECT_EQ(reader.absoluteOffset(), 4u);

    // Giving the slice back also takes the offset back, from 4 to 0.
    reader.unget(std::move(slice));
    EXPECT_EQ(reader.absoluteOffset(), 0u);
    EXPECT_EQ(bytesOf(*reader.nextSlice(2)), "01");
    // For read() the size is no upper bound: it hands out all eight cached bytes. nextSlice(4)
    // then returns only three, because it does not join pieces.
    EXPECT_EQ(bytesOf(*reader.read(1)), "23456789");
    EXPECT_EQ(bytesOf(*reader.nextSlice(4)), "abc");
    EXPECT_TRUE(reader.endOfStream());
    EXPECT_EQ(reader.nextSlice(4)->size(), 0u);
}

TEST(SliceReader, ReadAlignedJoinsPieces)
{
    SliceReader reader(pieces({"012", "", "345", "6789a"}));
    EXPECT_EQ(reader.readAligned(0)->size(), 0u);
    EXPECT_EQ(bytesOf(*reader.readAligned(8)), "01234567");
    // Eight bytes take "012", "345" and two of "6789a", so "89a" stays cached.
    EXPECT_EQ(reader.cachedSize(), 3u);
    EXPECT_EQ(bytesOf(*reader.readAligned(2)), "89");
    EXPECT_EQ(reader.absoluteOffset(), 10u);
}

TEST(SliceReader, ReadAlignedLosesNothingWhenItFails)
{
    std::pair<Templates::SharedPtr<SliceSource>, wchar_t const*> const cases[] = {
        {pieces({"012", "345"}), L"NotEnoughData"}, {pieces({"012", "345", std::nullopt, "6789"}), L"NotEnoughData"},
        {pieces({"012", "345"}, true), L"IOError"}, // It is dry, but has not ended.
    };
    for (auto const& [source, exception] : cases) {
        SliceReader reader(source);
        // The six bytes collected before the failure must go back into the cache, or the smaller
        // request below could not succeed.
        EXPECT_EQ(exceptionOf([&] { reader.readAligned(std::numeric_limits<std::uint64_t>::max()); }), exception);
        EXPECT_EQ(reader.cachedSize(), 6u);
        EXPECT_EQ(bytesOf(*reader.readAligned(6)), "012345");
    }
    SliceReader atEnd(pieces({}));
    EXPECT_EQ(Tests::failureOf([&] { atEnd.readAligned(1); }),
        L"NotEnoughData: !this -> eof (): Not enough data to read from the source");
}

TEST(SliceReader, ReadsIntoChains)
{
    SliceReader reader(pieces({"012", "", "", "345", std::nullopt, "678"}));
    Chain chain;
    reader.read(4, chain);
    EXPECT_EQ(bytesOf(chain), "0123");
    // This read appends to the chain and stops at the gap with two of its four bytes.
    reader.read(4, chain);
    EXPECT_EQ(bytesOf(chain), "012345");
    // Giving a chain back empties it. The gap is already used up, so the next read gets through to
    // "678".
    reader.unget(chain);
    EXPECT_TRUE(chain.empty());
    EXPECT_EQ(readAll(reader), "012345678");

    for (auto const& source : {pieces({"012", "345"}, true), failingOnce(pieces({"012", "345", "678"}), 3)}) {
        SliceReader failing(source);
        EXPECT_THROW(readAll(failing), Exceptions::IOError);
        failing.read(6, chain);
        EXPECT_EQ(bytesOf(chain), "012345") << "The read that failed has consumed nothing.";
        // Reading appends, so the second round needs an empty chain.
        chain.clear();
    }
}

TEST(SliceReader, NextSliceAlignedCutsToTheAlignment)
{
    // With alignment 4, ten bytes are cut to eight. A size of 7 that the slice can fill is met
    // exactly, without rounding to 4. A first piece of three bytes borrows one from the next, but
    // at the end of the stream it comes out short. Alignment 0 switches the cutting off.
    struct {
        Tests::PieceSource::Pieces pieces;
        std::uint64_t size, alignment;
        std::string slice, rest;
    } const cases[] = {
        {{"0123456789"}, 100, 4, "01234567", "89"},
        {{"0123456789"}, 7, 4, "0123456", "789"},
        {{"01234567", "89"}, 100, 4, "01234567", "89"},
        {{"012", "3456"}, 100, 4, "0123", "456"},
        {{"012"}, 100, 4, "012", ""},
        {{"012", "3"}, 100, 0, "012", "3"},
    };
    for (auto const& expected : cases) {
        SliceReader reader(pieces(expected.pieces));
        EXPECT_EQ(bytesOf(*reader.nextSliceAligned(expected.size, expected.alignment)), expected.slice);
        EXPECT_EQ(readAll(reader), expected.rest);
    }
    SliceReader reader(pieces({std::nullopt, "012", std::nullopt, "3"}));
    // A gap before any byte gives a null slice. A gap after "012" throws instead, and the three
    // bytes are kept for the third call.
    EXPECT_EQ(reader.nextSliceAligned(100, 4), nullptr);
    EXPECT_THROW(reader.nextSliceAligned(100, 4), Exceptions::NotEnoughData);
    EXPECT_EQ(bytesOf(*reader.nextSliceAligned(100, 4)), "0123");
}

TEST(SliceReader, SkipsCachedBytesFirst)
{
    SliceReader reader(pieces({"012345", "6789abcd"}));
    reader.nextSlice(3);
    EXPECT_EQ(reader.skip(1), 1u);
    // Two of these five bytes, "45", come from the cache and three from the source, which makes
    // the offset 3 + 1 + 5 = 9.
    EXPECT_EQ(reader.skip(5), 5u);
    EXPECT_EQ(reader.absoluteOffset(), 9u);
    EXPECT_EQ(bytesOf(*reader.nextSlice(1)), "9");
    EXPECT_EQ(reader.skip(100), 4u);
    EXPECT_EQ(reader.skip(100), 0u);
}

TEST(SliceReader, SkipsOnWhereItsSourceStopsForAMoment)
{
    // The raw pointer serves only to start the recording; the shared pointer given to the reader
    // becomes the owner.
    auto* const source = new RecordableSliceSource(pieces({"0123", "", "4567"}));
    source->record();
    SliceReader reader{Templates::SharedPtr<SliceSource>(source)};
    // The empty piece lies behind the fourth byte, and the skip has to carry on past it for the
    // other two.
    EXPECT_EQ(reader.skip(6), 6u);
    EXPECT_EQ(bytesOf(*reader.nextSlice(4)), "67");
}

TEST(SliceReader, TakesNotEnoughDataOfItsSourceForTheEnd)
{
    SliceReader reader(piecesOfConnection({"0123", "4567"}));
    // The eight bytes fetched for this question stay cached for the read that follows.
    EXPECT_FALSE(reader.hasData(9));
    EXPECT_EQ(readAll(reader), "01234567");
    EXPECT_EQ(reader.read(1), nullptr);
    EXPECT_TRUE(reader.endOfStream());
}

TEST(SliceReader, ReadsLittleEndianIntegers)
{
    SliceReader reader(pieces({"\x34\x12\xFF\x78\x56", "\x34\x92"}));
    std::uint16_t two = 0;
    std::uint8_t one = 0;
    std::uint32_t four = 0;
    reader.readLittleEndian(two);
    reader.readLittleEndian(one);
    // These four bytes, 78 56 34 92, are spread over both pieces.
    reader.readLittleEndian(four);
    EXPECT_EQ(two, 0x1234);
    EXPECT_EQ(one, 0xFF);
    EXPECT_EQ(four, 0x92345678);
    EXPECT_THROW(reader.readLittleEndian(one), Exceptions::NotEnoughData);
}

TEST(BufferSliceSource, HandsOutWhatWasWritten)
{
    BufferSliceSource source;
    auto const bytes = makeSlice("01234567");
    // Both slices are neighbours in one block, so a single read returns them joined; "89" lies in
    // another block and stays apart.
    source.write(std::make_unique<Slice>(bytes->block(), 0, 4));
    source.write(std::make_unique<Slice>(bytes->block(), 4, 4));
    source.write(makeSlice("89"));
    EXPECT_EQ(source.accessible(), 10u);
    EXPECT_EQ(bytesOf(*source.read(1)), "01234567");
    EXPECT_EQ(source.skip(1), 1u);
    EXPECT_EQ(source.absoluteOffset(), 9u);

    source.close();
    // Closing refuses new bytes but keeps the one still unread, and the end is reported only once
    // that is gone.
    EXPECT_THROW(source.write(makeSlice("a")), Exceptions::IOError);
    EXPECT_FALSE(source.endOfStream());
    EXPECT_EQ(source.skip(100), 1u);
    EXPECT_TRUE(source.endOfStream());
}

TEST(BufferSliceSource, IsNotAtItsEndWhileOpen)
{
    BufferSliceSource source;
    // An empty slice here means nothing yet, so its size must not be taken for the end.
    EXPECT_EQ(source.read(1)->size(), 0u);
    EXPECT_FALSE(source.endOfStream());
}

} // namespace
