#pragma once

#include <Quorvel/DataIO/BitSliceReader.h>

namespace Quorvel::Utils {

/// Moves the bytes that a reader has consumed to the end of a chain when the scope ends, also by an exception. A syntax
/// structure keeps its raw bytes this way. The chain and the reader must outlive the guard.
class ScopedCacheReader {
public:
    ScopedCacheReader(DataIO::Chain& chain, DataIO::BitSliceReader& reader) : chain_(chain), reader_(reader) {}
    ScopedCacheReader(ScopedCacheReader const&) = delete;
    ScopedCacheReader& operator=(ScopedCacheReader const&) = delete;
    ~ScopedCacheReader() { reader_.readCache(chain_); }

private:
    DataIO::Chain& chain_;
    DataIO::BitSliceReader& reader_;
};

} // namespace Quorvel::Utils
