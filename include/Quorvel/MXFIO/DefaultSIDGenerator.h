#pragma once

#include <Quorvel/MXFIO/AbstractSIDGenerator.h>
#include <Quorvel/Utils/ClassAllocation.h>

namespace Quorvel::MXFIO {

/// Gives the streams the BodySIDs 1, 3, 5 and the IndexSIDs 2, 4, 6, and so on.
class DefaultSIDGenerator : public AbstractSIDGenerator {
public:
    QUORVEL_CLASS_ALLOCATION;

    std::uint32_t bodySID(std::uint32_t n) override { return 2 * n - 1; }
    std::uint32_t indexSID(std::uint32_t n) override { return 2 * n; }
};

} // namespace Quorvel::MXFIO
