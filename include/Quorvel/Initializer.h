#pragma once

#include <Quorvel/Platform/Synchronization.h>

#include <vector>

namespace Quorvel {

/// Initializer owns the mutex under which the library does what concerns the whole process, and the host's clean-up
/// functions.
class Initializer {
public:
    /// Returns the one initializer of the process, made at the first call.
    static Initializer& instance();
    /// Does nothing: the initializer ends with the process.
    static void shutdown() noexcept {}

    Initializer(Initializer const&) = delete;
    Initializer& operator=(Initializer const&) = delete;

    /// Returns that mutex, which is recursive. A host holds it for one scope at a time.
    Platform::Synchronization::Mutex& singletonMutex() noexcept { return mutex_; }
    /// Has a function called at the end of the process, the first registered first. It may use the library, and must
    /// not belong to a plug-in that is unloaded before. Hosts that register from several threads hold the mutex
    /// meanwhile.
    void registerSingleton(void (*cleanUp)());

private:
    Initializer() = default;
    void cleanUp();

    std::vector<void (*)()> cleanUps_;
    Platform::Synchronization::Mutex mutex_;
};

} // namespace Quorvel
