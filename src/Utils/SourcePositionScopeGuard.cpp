#include <Quorvel/Utils/SourcePositionScopeGuard.h>

#include <Quorvel/DataIO/RandomAccess.h>

namespace Quorvel::Utils {

SourcePositionScopeGuard::SourcePositionScopeGuard(DataIO::RandomAccessDataSource& source)
    : source_(source),
      position_(source.absoluteOffset())
{
}

SourcePositionScopeGuard::~SourcePositionScopeGuard()
{
    try {
        if (!dismissed_ && source_.absoluteOffset() != position_)
            source_.seek(position_);
    } catch (...) {
        // The scope may be ending because of another exception.
    }
}

} // namespace Quorvel::Utils
