/*
 * Checks the exception classes and the helpers that throw them: their codes and texts, the
 * enforcement macro, the checked casts and the allocator that reports failure through them. Most
 * tests provoke a failure and compare its class and message as one text. The allocator tests also
 * work with the malloc handler, which is global state and has to be left as it was found.
 */
#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/Platform/Allocator.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Templates/SafeCast.h>
#include <Support/Failure.h>

#include <gtest/gtest.h>

#include <cstdint>
#include <limits>
#include <set>

using namespace Quorvel::Exceptions;
using Quorvel::Tests::failureOf;

namespace {

TEST(Exceptions, EveryClassHasACodeOfItsOwn)
{
    std::set<int> codes{InvalidLength("", "", 0).errorCode()};
    std::size_t classes = 1;
// The set drops repeated codes while the counter does not, so equal numbers mean that no two
// classes share a code. The counter starts at 1 for InvalidLength, which is inserted separately.
// Adding a class to the list changes the expected 48.
#define X(Class, Code)                                                                                                 \
    codes.insert(Class("", 0).errorCode());                                                                            \
    ++classes;
    QUORVEL_EXCEPTIONS(X)
#undef X
    EXPECT_EQ(classes, 48u);
    EXPECT_EQ(codes.size(), classes);
}

TEST(Exceptions, WhatNamesClassPlaceAndMessageAndStaysAsFirstBuilt)
{
    NotFound exception("Track not found.", "src/A.cpp", 120);
    std::wstring const expected = L"Exception 'Quorvel::Exceptions::NotFound' (src/A.cpp:120): Track not found.";
    // This call builds the text, and copies take it along. Changing line and file afterwards shows
    // in the getters but no longer in the text.
    EXPECT_EQ(exception.what(), expected);
    exception.lineNumber(7);
    exception.filename("b");
    EXPECT_EQ(NotFound(exception).what(), expected);
    EXPECT_EQ(NotFound(exception).lineNumber(), 7);
}

TEST(Exceptions, EnforcementJoinsConditionAndMessage)
{
    int evaluations = 0;
    auto const message = [&] { return ++evaluations, std::wstring(L"Failed"); };
    // The condition text is passed separately and appears in the message as written. The message
    // expression is evaluated only on failure, which the counter proves.
    auto const check = [&](int result) { QUORVEL_ENFORCE(IOError, result == 0, "res == 0", message()); };
    check(0);
    EXPECT_EQ(evaluations, 0);
    EXPECT_EQ(failureOf([&] { check(1); }), L"IOError: res == 0: Failed");
}

TEST(Exceptions, InvalidLengthKeepsTheBytesRead)
{
    std::uint8_t bytes[] = {1, 2, 3};
    InvalidLength const exception(bytes, 3, "short", __FILE__, __LINE__);
    // The exception must hold its own copy of the bytes, and so must a copy of the exception.
    bytes[2] = 0;
    InvalidLength const copy(exception);
    ASSERT_EQ(copy.readDataLength(), 3u);
    EXPECT_EQ(copy.readData()[2], 3);
    EXPECT_EQ(InvalidLength("short", __FILE__, __LINE__).readData(), nullptr);
}

TEST(Exceptions, SafeCastRefusesWhatDoesNotFit)
{
    using Quorvel::Templates::safeCast;
    // The extra parentheses keep the macro from splitting its arguments at the template's comma.
    EXPECT_EQ((safeCast<std::int8_t, InvalidValue>(-128)), -128);
    EXPECT_EQ(failureOf([] { safeCast<std::uint8_t, InvalidValue>(256u); }),
        L"InvalidValue: Type size exceeded when converting from unsigned value.");
    EXPECT_EQ(failureOf([] { safeCast<std::int8_t, InvalidValue>(128); }),
        L"InvalidValue: Type size exceeded when converting between signed types.");
    EXPECT_EQ(failureOf([] { safeCast<std::uint64_t, InvalidValue>(-1); }),
        L"InvalidValue: Type size exceeded when converting signed to unsigned value.");
}

TEST(Allocator, AsksTheHandlerUntilItGivesUp)
{
    // Static, because a lambda that captures nothing is needed to serve as a plain function
    // pointer. It is reset so that the test can be repeated.
    static int calls;
    calls = 0;
    // The third call removes the handler; with nobody left to ask, the allocation throws.
    auto const handler = [] {
        if (++calls == 3)
            __set_malloc_handler(nullptr);
    };
    EXPECT_EQ(__set_malloc_handler(handler), nullptr);
    std::size_t const tooMuch = std::numeric_limits<std::ptrdiff_t>::max();
    EXPECT_EQ(failureOf([=] { Quorvel::Platform::malloc_alloc::allocate(tooMuch); }),
        L"BadAlloc: Failed to allocate 9223372036854775807 bytes.");
    EXPECT_EQ(calls, 3);
}

TEST(Allocator, ResizingToNothingKeepsABlock)
{
    using Quorvel::Platform::malloc_alloc;
    // Even a size of zero must yield a block that the caller still has to release.
    void* const block = malloc_alloc::reallocate(malloc_alloc::allocate(8), 8, 0);
    EXPECT_NE(block, nullptr);
    malloc_alloc::deallocate(block, 0);
}

} // namespace
