/*
 * Replaces the global allocation functions with ones that can be made to fail, and checks that
 * running out of memory is still reported as BadAlloc, with empty texts and no line.
 */
#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/Platform/Allocator.h>

#include <gtest/gtest.h>

#include <cstdlib>
#include <limits>
#include <new>

namespace {

/// While it is set, the standard allocation of this whole program fails.
bool heapIsExhausted = false;

} // namespace

void* operator new(std::size_t size)
{
    // Uses malloc directly, which is why both forms of delete must call free.
    if (void* const block = heapIsExhausted ? nullptr : std::malloc(size))
        return block;
    throw std::bad_alloc();
}
void operator delete(void* block) noexcept { std::free(block); }
void operator delete(void* block, std::size_t) noexcept { std::free(block); }

namespace {

TEST(ExhaustedHeap, IsReportedWithoutTheMemoryForATextAboutIt)
{
    bool reported = false;
    heapIsExhausted = true;
    try {
        Quorvel::Platform::malloc_alloc::allocate(std::numeric_limits<std::ptrdiff_t>::max());
    } catch (Quorvel::Exceptions::BadAlloc const& failure) {
        reported = *failure.message() == L'\0' && *failure.what() == L'\0' && failure.lineNumber() == 0;
    } catch (std::bad_alloc const&) {
    }
    // Has to be reset before the check, because the test framework itself may allocate.
    heapIsExhausted = false;
    EXPECT_TRUE(reported);
}

} // namespace
