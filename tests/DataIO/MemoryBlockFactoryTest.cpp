/*
 * Freed blocks go into a store for reuse, and these tests check its limit, its release when an
 * allocation fails, and that threads never share a block. They look into the store through
 * SpareMemory::release(), which empties it and returns how much it held.
 */
#include <Quorvel/DataIO/Memory/MemoryBlockFactory.h>
#include <Quorvel/Platform/SpareMemory.h>
#include <Support/Failure.h>

#include <gtest/gtest.h>

#include <limits>
#include <thread>
#include <vector>

namespace Quorvel::DataIO::Memory {
namespace {

namespace SpareMemory = Platform::SpareMemory;

constexpr std::uint64_t LARGE = 64 << 10;

BlockHolder newBlock(std::uint64_t size) { return MemoryBlockFactory::instance()->create(size); }

TEST(MemoryBlockFactory, KeepsOnlyABoundedStoreOfFreedBlocks)
{
    std::vector<BlockHolder> blocks;
    for (std::uint64_t size = LARGE; size < 40 * LARGE; size += LARGE / 3)
        blocks.push_back(newBlock(size));
    blocks.clear();
    EXPECT_LE(SpareMemory::release(), SpareMemory::LIMIT);
}

TEST(MemoryBlockFactory, GivesItsStoreBackWhenMemoryRunsOut)
{
    // The unnamed holder dies at once and leaves its block to the store. The impossible request
    // after it must empty the store before it gives up.
    newBlock(LARGE);
    EXPECT_EQ(Tests::exceptionOf([] { newBlock(std::numeric_limits<std::ptrdiff_t>::max()); }), L"BadAlloc");
    EXPECT_EQ(SpareMemory::release(), 0u);
}

TEST(MemoryBlockFactory, NeverGivesOneBlockToTwoThreads)
{
    auto const fillAndCheck = [](std::uint8_t mark) {
        for (std::uint64_t size = LARGE - 1000; size < LARGE + 1000; ++size) {
            BlockHolder const holder = newBlock(size);
            std::uint8_t* const bytes = holder.block()->buffer();
            bytes[0] = bytes[size - 1] = mark;
            // Another thread that had been given the same block would overwrite the marks here.
            std::this_thread::yield();
            ASSERT_TRUE(bytes[0] == mark && bytes[size - 1] == mark);
        }
    };
    std::jthread const first(fillAndCheck, 1), second(fillAndCheck, 2), third(fillAndCheck, 3);
}

} // namespace
} // namespace Quorvel::DataIO::Memory
