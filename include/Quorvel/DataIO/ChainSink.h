#pragma once

#include <Quorvel/DataIO/Chain.h>

namespace Quorvel::DataIO {

/// A destination for whole chains.
class ChainSink {
public:
    virtual ~ChainSink() = default;

    virtual void write(Chain const& chain) = 0;
};

} // namespace Quorvel::DataIO
