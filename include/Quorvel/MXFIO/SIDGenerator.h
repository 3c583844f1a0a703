#pragma once

#include <Quorvel/Utils/ClassAllocation.h>

#include <cstdint>

namespace Quorvel::MXFIO {

/// Chooses the stream IDs of the n-th stream that is added to a creator, where n counts from 1. An ID must not be 0.
class AbstractSIDGenerator {
public:
    virtual ~AbstractSIDGenerator() = default;

    virtual std::uint32_t bodySID(std::uint32_t n) = 0;
    virtual std::uint32_t indexSID(std::uint32_t n) = 0;
};

/// Gives the streams the BodySIDs 1, 3, 5 and the IndexSIDs 2, 4, 6, and so on.
class DefaultSIDGenerator : public AbstractSIDGenerator {
public:
    QUORVEL_CLASS_ALLOCATION;

    std::uint32_t bodySID(std::uint32_t n) override { return 2 * n - 1; }
    std::uint32_t indexSID(std::uint32_t n) override { return 2 * n; }
};

} // namespace Quorvel::MXFIO
