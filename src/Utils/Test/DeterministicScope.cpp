/*
 * Sets two environment variables and resets a counter for as long as an object lives, then writes
 * fixed values over the variables. Both steps hold the mutex of the Initializer singleton, so they
 * do not interleave with other holders.
 */
#include <Quorvel/Utils/Test/DeterministicScope.h>

#include <Quorvel/Initializer.h>
#include <Quorvel/Platform/Environment.h>
#include <Quorvel/Utils/DeterministicMode.h>

#include <mutex>

namespace Quorvel::Utils::Test {

DeterministicScope::DeterministicScope()
{
    std::lock_guard const lock(Initializer::instance().singletonMutex());
    Platform::setenv(L"deterministic_uids", L"true");
    Platform::setenv(L"QUORVEL_PLATFORM_NAME", L"win32");
    DeterministicMode::counter().reset();
}

DeterministicScope::~DeterministicScope()
{
    std::lock_guard const lock(Initializer::instance().singletonMutex());
    Platform::setenv(L"deterministic_uids", L"false");
    Platform::setenv(L"QUORVEL_PLATFORM_NAME", L"");
}

} // namespace Quorvel::Utils::Test
