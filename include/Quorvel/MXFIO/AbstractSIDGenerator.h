#pragma once

#include <cstdint>

namespace Quorvel::MXFIO {

/// Chooses the stream IDs of the n-th stream that is added to a creator, where n counts from 1. An ID must not be 0.
class AbstractSIDGenerator {
public:
    virtual ~AbstractSIDGenerator() = default;

    virtual std::uint32_t bodySID(std::uint32_t n) = 0;
    virtual std::uint32_t indexSID(std::uint32_t n) = 0;
};

} // namespace Quorvel::MXFIO
