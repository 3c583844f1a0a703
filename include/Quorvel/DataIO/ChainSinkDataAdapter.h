#pragma once

#include <Quorvel/DataIO/ChainSink.h>
#include <Quorvel/DataIO/DataSink.h>

namespace Quorvel::DataIO {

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
