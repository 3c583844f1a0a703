#pragma once

#include <cstdint>

namespace Quorvel::DataIO {
class RandomAccessDataSource;
}

namespace Quorvel::Utils {

/// SourcePositionScopeGuard puts a source, which it does not own, back where it was when the scope ends. A seek that
/// fails then is ignored.
class SourcePositionScopeGuard {
public:
    explicit SourcePositionScopeGuard(DataIO::RandomAccessDataSource& source);
    SourcePositionScopeGuard(SourcePositionScopeGuard const&) = delete;
    SourcePositionScopeGuard& operator=(SourcePositionScopeGuard const&) = delete;
    ~SourcePositionScopeGuard();

    /// Leaves the source where it will be.
    void dismiss() { dismissed_ = true; }

private:
    DataIO::RandomAccessDataSource& source_;
    std::uint64_t position_;
    bool dismissed_ = false;
};

} // namespace Quorvel::Utils
