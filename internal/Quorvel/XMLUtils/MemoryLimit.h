#pragma once

#include <xercesc/framework/MemoryManager.hpp>

#include <cstdint>

namespace Quorvel::XMLUtils {

/// Xerces's own memory within the limit of the thread.
xercesc::MemoryManager& limitedMemory();

/// While it lives, the thread gets no more bytes of that memory than these, counting what it has given back. The first
/// request for more throws ParseError.
class MemoryLimit {
public:
    explicit MemoryLimit(std::uint64_t bytes);
    MemoryLimit(MemoryLimit const&) = delete;
    MemoryLimit& operator=(MemoryLimit const&) = delete;
    ~MemoryLimit();
};

} // namespace Quorvel::XMLUtils
