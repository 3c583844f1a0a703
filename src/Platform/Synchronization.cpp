#include <Quorvel/Platform/Synchronization.h>

#include <Quorvel/Templates/Enforcement.h>

#include <atomic>

namespace Quorvel::Platform::Synchronization {

Mutex::Mutex()
{
    struct Attributes {
        pthread_mutexattr_t value;
        Attributes()
        {
            int const result = pthread_mutexattr_init(&value);
            QUORVEL_ENFORCE(BadAlloc, result == 0, "res == 0", "Failed to initialize mutex attributes");
        }
        ~Attributes() { pthread_mutexattr_destroy(&value); }
    } attributes;

    int result = pthread_mutexattr_settype(&attributes.value, PTHREAD_MUTEX_RECURSIVE);
    QUORVEL_ENFORCE(BadAlloc, result == 0, "res == 0", "Failed to set recursive attributes on mutex");
    result = pthread_mutex_init(&mutex_, &attributes.value);
    QUORVEL_ENFORCE(BadAlloc, result == 0, "res == 0", "Failed to create a mutex");
}

Mutex::~Mutex() { pthread_mutex_destroy(&mutex_); }

void Mutex::lock()
{
    if (pthread_mutex_lock(&mutex_) != 0)
        QUORVEL_THROW(BadAlloc, "Failed to lock mutex");
}

void Mutex::unlock()
{
    if (pthread_mutex_unlock(&mutex_) != 0)
        QUORVEL_THROW(BadAlloc, "Failed to lock mutex");
}

int interlockedIncrement(int& count) noexcept { return std::atomic_ref(count).fetch_add(1) + 1; }

int interlockedDecrement(int& count) noexcept { return std::atomic_ref(count).fetch_sub(1) - 1; }

} // namespace Quorvel::Platform::Synchronization
