/*
 * Checks the search for a masked 32-bit word in a stream of slices. The finder takes bytes from a
 * reader, collects those it passes and leaves the reader standing on the match, so passed bytes
 * and rest always make up the stream again. The tests vary where slices end, where the match lies
 * and how much may be skipped, and check that a search can be continued and that it does not copy.
 */
#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/DataIO/SyncWordFinder.h>
#include <Support/Slices.h>

#include <gtest/gtest.h>

#include <limits>

using namespace Quorvel::DataIO;
using namespace std::string_literals;
using Quorvel::Tests::bytesOf;
using Quorvel::Tests::pieces;

namespace {

constexpr auto MAX = std::numeric_limits<std::uint64_t>::max();

struct Sync {
    std::uint32_t word, mask;
};
// The first byte of the stream is the lowest byte of the word. 00 00 01 B3 is read as 0xB3010000,
// and the mask leaves 0x00010000 whatever the fourth byte is.
constexpr Sync START_CODE{0x00010000, 0x00FFFFFF};

/// The stream in pieces of a given size.
Quorvel::Templates::SharedPtr<SliceSource> cut(std::string const& stream, std::size_t size)
{
    // The last piece may be shorter. The size must not be zero, or the loop would never advance.
    Quorvel::Tests::PieceSource::Pieces result;
    for (std::size_t i = 0; i < stream.size(); i += size)
        result.emplace_back(stream.substr(i, size));
    return pieces(std::move(result));
}

TEST(SyncWordFinder, FindsTheFirstMatchWhereverTheSlicesEnd)
{
    // The limit is inclusive: ten bytes before the match are found with a limit of 10, eleven are
    // not. A match needs all four bytes, even those the mask ignores. The literals need their
    // suffix, since they contain zero bytes that would end a plain string.
    struct {
        std::string stream;
        Sync sync;
        std::uint64_t maxSkip;
        bool found;
        std::uint64_t skipped;
        std::uint32_t word;
    } const cases[] = {
        {"\0\0\1\xB3"s, START_CODE, 0, true, 0, 0xB3010000},
        {"ab\0\0\0\1\xB3\0\0\1\xB4"s, START_CODE, MAX, true, 3, 0xB3010000},
        {"0123456789\0\0\1\xB3"s, START_CODE, 10, true, 10, 0xB3010000},
        {"0123456789a\0\0\1\xB3"s, START_CODE, 10, false, 10, 0}, {"0123\0\0\1\xB3"s, START_CODE, 0, false, 0, 0},
        {"0123456\0\0\1"s, START_CODE, MAX, false, 10, 0}, // the code byte is missing
        {"0123456\0\0\1"s, START_CODE, 8, false, 8, 0}, {""s, START_CODE, MAX, false, 0, 0},
        {"ab\xFF\x40\xFF\xE0gh"s, {0xE0FF, 0xE0FF}, MAX, true, 4, 0x6867E0FF}, // no byte of it is whole but the first
        {"abc\xF3\x0F\x01\x02"s, {0x0F03, 0x0F0F}, MAX, true, 3, 0x02010FF3},  // none is
        {"abcdefgh"s, {0x01, 0x00}, MAX, false, 8, 0},                         // a bit outside the mask
    };
    for (auto const& expected : cases)
        for (std::size_t const size : {1, 2, 3, 4, 5, 7, 100}) {
            SCOPED_TRACE(expected.stream + " in pieces of " + std::to_string(size));
            SliceReader reader(cut(expected.stream, size));
            SyncResult result;
            bool const found =
                SyncWordFinder(reader, expected.sync.word, expected.sync.mask).find(expected.maxSkip, result);
            EXPECT_EQ(found, expected.found);
            EXPECT_EQ(result.foundSync, expected.found);
            EXPECT_EQ(result.syncWord, expected.word);
            EXPECT_EQ(bytesOf(result.skipped), expected.stream.substr(0, expected.skipped));
            Chain rest;
            reader.read(MAX, rest);
            // The rest starts with the sync word itself, which the finder neither consumes nor
            // counts as skipped.
            EXPECT_EQ(bytesOf(rest), expected.stream.substr(expected.skipped));
        }
}

TEST(SyncWordFinder, FindsEveryPlaceInALongSlice)
{
    struct {
        Sync sync;
        std::string bytes;
    } const cases[] = {{START_CODE, "\0\0\1\xB3"s}, {{0x01000000, 0xFFFFFFFF}, "\0\0\0\1"s}, {{0x47, 0xFF}, "\x47"s},
        {{0xE0FF, 0xE0FF}, "\xFF\xF3"s}, {{0x02010000, 0xFFFF0000}, "ab\1\2"s}};
    // The zeros around the pattern never match by themselves, so the first match is exactly where
    // the pattern was put. Even the last position, 599, leaves the four bytes a word needs within
    // the 604.
    for (auto const& [sync, bytes] : cases)
        for (std::size_t position = 0; position < 600; ++position) {
            std::string stream(604, '\0');
            stream.replace(position, bytes.size(), bytes);
            SliceReader reader(pieces({stream}));
            SyncResult result;
            EXPECT_TRUE(SyncWordFinder(reader, sync.word, sync.mask).find(MAX, result));
            EXPECT_EQ(result.skipped.size(), position) << sync.word;
        }
}

TEST(SyncWordFinder, SearchesOnFromWhereItStands)
{
    SliceReader reader(pieces({"0123456789a\0"s, "", "", "\0\1\xB3"s, std::nullopt}));
    SyncWordFinder finder(reader, START_CODE.word, START_CODE.mask);
    SyncResult result;
    // Eleven bytes lie before the match, so the first search stops after ten. The second passes
    // only the "a" and adds it to the same result.
    EXPECT_FALSE(finder.find(10, result));
    EXPECT_TRUE(finder.find(10, result));
    EXPECT_EQ(bytesOf(result.skipped), "0123456789a");
    // Steps off the match, which would otherwise be found again. The one zero left before the 01
    // is not enough for another.
    EXPECT_EQ(reader.skip(1), 1u);
    EXPECT_FALSE(finder.find(MAX, result));
    EXPECT_FALSE(result.foundSync);
}

TEST(SyncWordFinder, PassesOverSlicesWithoutCopying)
{
    auto const bytes = Quorvel::Tests::makeSlice("0123456789\0\0\1\xB3"s);
    SliceReader reader(pieces({}));
    // Puts a slice with a known address into the reader, so that the pointers below show whether
    // the bytes were copied.
    reader.unget(std::make_unique<Slice>(*bytes));
    SyncResult result;
    EXPECT_TRUE(SyncWordFinder(reader, START_CODE.word, START_CODE.mask).find(MAX, result));
    EXPECT_EQ((*result.skipped.begin())->data(), bytes->data());
    EXPECT_EQ(reader.nextSlice(4)->data(), bytes->data() + 10);
}

} // namespace
