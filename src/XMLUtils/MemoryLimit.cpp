/*
 * Gives Xerces a memory manager that draws on an allowance of the current thread, which a
 * MemoryLimit sets and its end lifts.
 */
#include <Quorvel/XMLUtils/MemoryLimit.h>

#include <Quorvel/Templates/Enforcement.h>

#include <xercesc/util/PlatformUtils.hpp>

#include <limits>

namespace Quorvel::XMLUtils {

using namespace xercesc;

namespace {

constexpr std::uint64_t UNLIMITED = std::numeric_limits<std::uint64_t>::max();
thread_local std::uint64_t allowance = UNLIMITED;

class LimitedMemory : public MemoryManager {
public:
    void* allocate(XMLSize_t size) override
    {
        if (size > allowance) {
            allowance = UNLIMITED; // Xerces takes memory to clean up, too
            QUORVEL_THROW(ParseError, "The document stands for much more than it holds");
        }
        // Freed memory is not credited, so the limit is on the sum of all requests, not on what is
        // in use at one time.
        allowance -= size;
        return XMLPlatformUtils::fgMemoryManager->allocate(size);
    }
    void deallocate(void* memory) override { XMLPlatformUtils::fgMemoryManager->deallocate(memory); }
    // Exceptions take their memory outside the allowance.
    MemoryManager* getExceptionMemoryManager() override { return XMLPlatformUtils::fgMemoryManager; }
};

} // namespace

MemoryManager& limitedMemory()
{
    static LimitedMemory& memory = *new LimitedMemory;
    return memory;
}

MemoryLimit::MemoryLimit(std::uint64_t bytes) { allowance = bytes; }

// Limits do not nest: the end of an inner one lifts the outer one as well.
MemoryLimit::~MemoryLimit() { allowance = UNLIMITED; }

} // namespace Quorvel::XMLUtils
