#pragma once

#include <Quorvel/MXFIO/IndexTableProviderBase.h>

namespace Quorvel::MXFIO {

/// This provider never searches, so it answers just what its cache does.
class IndexTableNullProvider : public IndexTableProviderBase {
public:
    using IndexTableProviderBase::IndexTableProviderBase;

    SharedIndexSegment lookForSegment(long long) override { return nullptr; }
};

} // namespace Quorvel::MXFIO
