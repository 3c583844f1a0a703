#pragma once

#include <Quorvel/DataIO/Chain.h>
#include <Quorvel/DataIO/DataSink.h>

namespace Quorvel::DataIO {

/// A destination for whole chains.
class ChainSink {
public:
    virtual ~ChainSink() = default;

    virtual void write(Chain const& chain) = 0;
};

/// Writes chains to a data sink, which must outlive it, with one write for each slice.
class ChainSinkDataAdapter : public ChainSink {
public:
    QUORVEL_CLASS_ALLOCATION;

    explicit ChainSinkDataAdapter(DataSink& sink) : sink_(sink) {}

    void write(Chain const& chain) override
    {
        for (Slice const* const slice : chain)
            sink_.write(slice->data(), slice->size());
    }

private:
    DataSink& sink_;
};

} // namespace Quorvel::DataIO
