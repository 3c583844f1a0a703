#pragma once

#include <Quorvel/Utils/ClassAllocation.h>

namespace Quorvel::DataIO {
class DataSource;
}

namespace Quorvel::MetaMetadata {
class Dictionary;
}

namespace Quorvel::MetaMetadata::Loading {

/// BinaryLoader reads dictionaries in the library's own binary form, which KeysRegistry.h describes.
class BinaryLoader {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// Adds what the source holds, from its position to its end. When that fails, what came before the fault stays.
    void load(DataIO::DataSource& source, Dictionary& dictionary);
    void load(wchar_t const* path, Dictionary& dictionary);
};

} // namespace Quorvel::MetaMetadata::Loading
