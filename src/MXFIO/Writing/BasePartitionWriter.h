#pragma once

#include "AbstractPartitionWriter.h"

#include <Quorvel/DataIO/DataSink.h>

namespace Quorvel::MXFIO {

/// The room that a partition keeps for its header metadata to grow.
struct MetadataSpace {
    std::uint64_t spare = 0;
    /// The spare bytes end where the header metadata has this size. 0 stands for no limit.
    std::uint64_t maximum = 0;
};

/// Writes partitions with header metadata, and with the index table segments that a derived class has. By itself it
/// writes the header and the footer partitions that belong to no essence container.
class BasePartitionWriter : public AbstractPartitionWriter {
public:
    BasePartitionWriter(OPBuilders::WrappingContext context, MetadataSpace const& space)
        : AbstractPartitionWriter(context),
          space_(space)
    {
    }

    WrittenPartition writePartition(
        Metadata::PartitionMetadata& metadata, PartitionRequest const& request, DataIO::Chain& output) final;
    bool hasIndexSegments(IndexSelection selection) const final { return rawIndexByteCount(selection) != 0; }

protected:
    /// Ends the index table segment of the essence so far.
    virtual void updateIndex() {}
    /// Returns the size of the segments without fill.
    virtual std::uint64_t rawIndexByteCount(IndexSelection) const { return 0; }
    virtual void writeIndexSegments(IndexSelection, DataIO::DataSink&) {}

private:
    std::uint64_t withSpareSpace(std::uint64_t contentSize) const;
    void writeIndex(PartitionRequest const& request, std::uint64_t indexByteCount, DataIO::Chain& output);

    MetadataSpace space_;
};

} // namespace Quorvel::MXFIO
