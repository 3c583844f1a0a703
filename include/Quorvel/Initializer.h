#pragma once

#include <Quorvel/Platform/Synchronization.h>

#include <vector>

namespace Quorvel {

/// The mutex under which the library does what concerns the whole process, and the host's clean-up functions.
class Initializer {
public:
    /// The one initializer of the process, made at the first call.
    static Initializer& instance();
    /// Does nothing: the initializer ends with the process.
    static void shutdown() noexcept {}

    Initializer(Initializer const&) = delete;
    Initializer& operator=(Initializer const&) = delete;

    /// Hold it for one scope. It is recursive.
    Platform::Synchronization::Mutex& singletonMutex() noexcept { return mutex_; }
    /// Has a function called at the end of the process, the first registered first. Hosts that register from several
    /// threads hold the mutex meanwhile.
    void registerSingleton(void (*cleanUp)());

private:
    Initializer() = default;
    void cleanUp();

    std::vector<void (*)()> cleanUps_;
    Platform::Synchronization::Mutex mutex_;
};

} // namespace Quorvel
