/*
 * A Chain holds slices of reference-counted blocks, and these tests check how it joins, moves,
 * cuts and copies them. The fixture makes two blocks whose byte values tell their place, so text()
 * can show a whole chain as short strings while it checks size() and empty() against the slices.
 * The counts from references() show whether slices are released.
 */
#include <Quorvel/DataIO/Chain.h>
#include <Quorvel/DataIO/Memory/MemoryBlockFactory.h>

#include <gtest/gtest.h>

#include <limits>
#include <numeric>
#include <string>

using namespace Quorvel::DataIO;

namespace {

constexpr auto MAX = std::numeric_limits<std::uint64_t>::max();

/// Blocks of 10 bytes: A holds 0 to 9, B 10 to 19.
class ChainTest : public testing::Test {
protected:
    static BlockHolder block(std::uint8_t first)
    {
        auto holder = Memory::MemoryBlockFactory::instance()->create(10);
        std::iota(holder.block()->buffer(), holder.block()->buffer() + 10, first);
        return holder;
    }
    static std::unique_ptr<Slice> view(BlockHolder const& block, std::uint64_t offset, std::uint64_t size)
    {
        return std::make_unique<Slice>(block.block(), offset, size);
    }
    Chain both() const
    {
        Chain chain;
        chain.push_back(view(a, 0, 10));
        chain.push_back(view(b, 0, 10));
        return chain;
    }
    /// The references to a block beside its holder's.
    static int references(BlockHolder const& block)
    {
        // removeRef returns the count that is left, so the pair only reads it. With the holder and
        // one slice it goes from 2 to 3 and back to 2, and the result is 1.
        block.block()->addRef();
        return block.block()->removeRef() - 1;
    }

    BlockHolder const a = block(0);
    BlockHolder const b = block(10);
};

/// The slices of a chain, each as "first byte+size", after a check that the chain is consistent.
std::string text(Chain const& chain)
{
    std::string result;
    std::uint64_t size = 0;
    for (Slice const* slice : chain) {
        result += result.empty() ? "" : " ";
        result += std::to_string(*slice->data()) + "+" + std::to_string(slice->size());
        size += slice->size();
    }
    EXPECT_EQ(size, chain.size());
    EXPECT_EQ(chain.empty(), size == 0);
    return result;
}

TEST_F(ChainTest, AdjoiningSlicesBecomeOne)
{
    Chain chain;
    chain.push_back(view(a, 4, 2));
    chain.push_back(view(a, 6, 4));
    chain.push_front(view(a, 1, 3));
    EXPECT_EQ(text(chain), "1+9");
    // Three views went in, but one slice and so one reference is left.
    EXPECT_EQ(references(a), 1);

    // Empty slices and null leave no trace. The view of byte 1 overlaps the slice after it and
    // does not adjoin it, and byte 10 lies in another block, so both stay slices of their own.
    chain.push_front(view(a, 5, 0));
    chain.push_back(nullptr);
    chain.push_front(view(a, 1, 1));
    chain.push_back(view(b, 0, 1));
    EXPECT_EQ(text(chain), "1+1 1+9 10+1");
}

TEST_F(ChainTest, MovesWholeChains)
{
    Chain chain, other = both();
    chain.push_back(other);
    EXPECT_EQ(text(chain), "0+10 10+10");
    EXPECT_EQ(text(other), "");

    Chain head, tail;
    chain.chopBegin(3, head);
    chain.chopEnd(3, tail);
    chain.push_front(head);
    chain.push_back(std::move(tail));
    EXPECT_EQ(text(chain), "0+10 10+10");

    // A chain added to itself must neither lose nor double its slices.
    chain.push_back(chain);
    chain.push_front(chain);
    EXPECT_EQ(text(chain), "0+10 10+10");
    // Assignment must release the old slices, or the count would be 2.
    chain = both();
    EXPECT_EQ(references(a), 1);
    chain = Chain();
    EXPECT_EQ(references(a), 0);
}

TEST_F(ChainTest, CutsAtBothEnds)
{
    struct {
        std::uint64_t count;
        char const *begin, *restOfBegin, *end, *restOfEnd;
    } const cases[] = {
        {0, "", "0+10 10+10", "", "0+10 10+10"},
        {4, "0+4", "4+6 10+10", "16+4", "0+10 10+6"},
        {10, "0+10", "10+10", "10+10", "0+10"},
        {13, "0+10 10+3", "13+7", "7+3 10+10", "0+7"},
        {MAX, "0+10 10+10", "", "0+10 10+10", ""},
    };
    for (auto const& expected : cases) {
        Chain chain = both(), out;
        // A count above the size takes all there is. Chops add to the chain they are given and do
        // not replace what it has, hence the clear() before the next one.
        chain.chopBegin(expected.count, out);
        EXPECT_EQ(text(out), expected.begin);
        EXPECT_EQ(text(chain), expected.restOfBegin);

        chain = both();
        out.clear();
        chain.chopEnd(expected.count, out);
        EXPECT_EQ(text(out), expected.end);
        EXPECT_EQ(text(chain), expected.restOfEnd);
    }
}

TEST_F(ChainTest, PiecesCutOneByOneJoinAgain)
{
    Chain chain = both(), out;
    for (int i = 0; i < 11; ++i)
        chain.chopBegin(1, out);
    EXPECT_EQ(text(out), "0+10 10+1");
    // chopBegin adds behind what its target has, chopEnd in front of it. Bytes 10, 9 and so on
    // down to 1 therefore land before 11 to 19 in their old order and join their neighbours again.
    for (int i = 0; i < 10; ++i)
        out.chopEnd(1, chain);
    EXPECT_EQ(text(out), "0+1");
    EXPECT_EQ(text(chain), "1+9 10+10");
}

TEST_F(ChainTest, MakesOneSliceOfARange)
{
    // A range within one slice gives a view of its block, and a range over both gives a copy.
    // Sizes are cut at the end of the chain, without trust in offset + size: 9 + (MAX - 5) wraps
    // to 3, yet the 11 bytes from 9 on must come out.
    struct {
        std::uint64_t offset, size;
        std::string bytes;
        bool copied;
    } const cases[] = {
        {4, 3, "\4\5\6", false},
        {3, 0, "", false},
        {8, 4, "\x8\x9\xA\xB", true},
        {10, 2, "\xA\xB", true}, // a boundary belongs to the slice before it
        {18, 5, "\x12\x13", false},
        {18, MAX, "\x12\x13", false},
        {9, MAX - 5, "\x9\xA\xB\xC\xD\xE\xF\x10\x11\x12\x13", true},
        {20, 1, "", false},
        {21, 1, "", false},
        {MAX, 2, "", false},
    };
    Chain const chain = both();
    for (auto const& expected : cases) {
        auto const slice = chain.makeSlice(expected.offset, expected.size);
        EXPECT_EQ(std::string(slice->data(), slice->data() + slice->size()), expected.bytes) << expected.offset;
        bool const isView = slice->block() == a.block() || slice->block() == b.block() || slice->size() == 0;
        EXPECT_EQ(!isView, expected.copied) << expected.offset;
    }
    EXPECT_EQ(Chain().makeSlice(0, 1)->size(), 0u);
}

TEST_F(ChainTest, CloneSharesTheBlocks)
{
    Chain const chain = both();
    EXPECT_EQ(text(chain.clone()), text(chain));
    Chain const copy = chain.clone();
    // One reference is the chain's and one the copy's; the clone made for the comparison above is
    // gone.
    EXPECT_EQ(references(a), 2);
    EXPECT_TRUE(**copy.begin() == **chain.begin());
}

TEST(Block, EmptySlicesNeedNoMemoryAndCanMakeBlocks)
{
    Slice const slice;
    EXPECT_EQ(slice.size(), 0u);
    // Even a default slice has a block, and clone() takes the size of the new block from its
    // argument.
    EXPECT_EQ(slice.block()->clone(3).block()->size(), 3u);
}

} // namespace
