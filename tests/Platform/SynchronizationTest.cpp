/*
 * Checks with two threads that the mutex is recursive and bound to its owner, and that the
 * interlocked functions lose no update.
 */
#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/Platform/Synchronization.h>

#include <gtest/gtest.h>

#include <mutex>
#include <thread>

using namespace Quorvel::Platform::Synchronization;

namespace {

TEST(Mutex, IsRecursiveAndRefusesAForeignUnlock)
{
    Mutex mutex;
    int turns = 0;
    std::unique_lock outer(mutex);
    std::thread other([&] {
        // This throws whether the main thread still holds the mutex or has released it, since this
        // thread has not locked it yet.
        EXPECT_THROW(mutex.unlock(), Quorvel::Exceptions::BadAlloc);
        std::lock_guard const guard(mutex);
        EXPECT_EQ(turns, 1);
    });
    {
        std::lock_guard const inner(mutex);
    }
    // The count rises before the outer lock is released, so the other thread reads 1 however the
    // two are scheduled. Had the inner guard released the mutex fully, it could read 0.
    ++turns;
    outer.unlock();
    other.join();
}

TEST(Interlocked, LosesNoCount)
{
    int count = 0;
    auto const work = [&] {
        for (int i = 0; i < 100000; ++i)
            interlockedIncrement(count);
    };
    std::thread other(work);
    work();
    other.join();
    EXPECT_EQ(count, 200000);
    EXPECT_EQ(interlockedDecrement(count), 199999);
}

} // namespace
