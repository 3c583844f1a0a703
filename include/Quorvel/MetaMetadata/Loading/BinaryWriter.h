#pragma once

#include <Quorvel/Utils/ClassAllocation.h>

namespace Quorvel::MetaMetadata {
class Dictionary;
}

namespace Quorvel::MetaMetadata::Loading {

/// BinaryWriter writes dictionaries in the library's own binary form.
class BinaryWriter {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// Creates or empties the file. When that fails, it holds what was written before.
    void write(wchar_t const* path, Dictionary const& dictionary);
};

} // namespace Quorvel::MetaMetadata::Loading
