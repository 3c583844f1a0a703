#pragma once

#include <Quorvel/MXFIO/PartitionProvider.h>

namespace Quorvel::MXFIO {

class Reader;

/// This provider walks from partition to partition: backwards with a Reader2, and forwards otherwise.
class BasicPartitionProvider : public PartitionProvider {
public:
    /// With `streaming` a backward walk starts from the last partition loaded instead of the footer.
    BasicPartitionProvider(Reader& reader, std::uint32_t bodySID, bool streaming)
        : reader_(reader),
          bodySID_(bodySID),
          streaming_(streaming)
    {
    }

    Partition* partition(std::uint64_t streamOffset, std::uint64_t editUnit) override;

private:
    Reader& reader_;
    std::uint32_t bodySID_;
    bool streaming_;
};

} // namespace Quorvel::MXFIO
