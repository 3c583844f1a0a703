#pragma once

#include <Quorvel/Utils/ClassAllocation.h>

#include <pthread.h>

namespace Quorvel::Platform::Synchronization {

/// Mutex is a recursive mutex; hold it with std::lock_guard.
class Mutex {
public:
    QUORVEL_CLASS_ALLOCATION;

    Mutex();
    Mutex(Mutex const&) = delete;
    Mutex& operator=(Mutex const&) = delete;
    ~Mutex();

    void lock();
    /// Throws BadAlloc when the calling thread does not hold the mutex.
    void unlock();

private:
    pthread_mutex_t mutex_;
};

/// Both change the count by 1 with a full memory barrier, and return the new value.
int interlockedIncrement(int& count) noexcept;
int interlockedDecrement(int& count) noexcept;

} // namespace Quorvel::Platform::Synchronization
