#pragma once

#include <memory>

namespace Quorvel::XMLUtils {

struct Release {
    template <typename T>
    void operator()(T* object) const
    {
        object->release();
    }
};

/// Owns an object of Xerces's DOM, which must be released, never deleted.
template <typename T>
using Released = std::unique_ptr<T, Release>;

} // namespace Quorvel::XMLUtils
