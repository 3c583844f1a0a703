#pragma once

#include <Quorvel/XMLUtils/Initializer.h>
#include <Support/Failure.h>

#include <xercesc/framework/MemoryManager.hpp>
#include <xercesc/util/OutOfMemoryException.hpp>
#include <xercesc/util/PlatformUtils.hpp>

#include <new>
#include <set>
#include <string>
#include <unordered_set>
#include <utility>

namespace Quorvel::Tests {

/// Memory for Xerces, of which a single allocation fails.
class ScarceMemory : public xercesc::MemoryManager {
public:
    /// Lets so many allocations succeed before the one that fails.
    void failAfter(int successes) { left_ = successes; }
    bool hasFailed() const { return left_ < 0; }

    void* allocate(XMLSize_t size) override
    {
        if (left_-- == 0)
            throw xercesc::OutOfMemoryException();
        return *blocks_.insert(::operator new(size)).first;
    }
    void deallocate(void* memory) override
    {
        blocks_.erase(memory);
        ::operator delete(memory);
    }
    MemoryManager* getExceptionMemoryManager() override { return this; }

private:
    int left_ = 0;
    std::unordered_set<void*> blocks_; // Xerces loses some of them after a failure, which is no leak of the library.
};

/// Runs the action until each of Xerces's allocations has failed once, and returns the classes of what it throws.
template <typename Action>
std::set<std::wstring> failuresWithScarceMemory(Action const& action)
{
    XMLUtils::Initializer::instance();               // Xerces does not bear a failure while it starts.
    static ScarceMemory& memory = *new ScarceMemory; // Xerces may refer to it as long as it runs.
    auto* const usual = std::exchange(xercesc::XMLPlatformUtils::fgMemoryManager, &memory);
    std::set<std::wstring> failures;
    for (int successes = 0;; ++successes) {
        memory.failAfter(successes);
        std::wstring const failure = exceptionOf(action);
        if (!memory.hasFailed())
            break;
        failures.insert(failure);
    }
    xercesc::XMLPlatformUtils::fgMemoryManager = usual;
    return failures;
}

} // namespace Quorvel::Tests
