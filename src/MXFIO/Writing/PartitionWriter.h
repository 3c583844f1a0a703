#pragma once

#include "BasePartitionWriter.h"

#include <Quorvel/GenericContainer/Source.h>

#include <memory>

namespace Quorvel::MXFIO {

/// An essence container as the host has added it.
struct ContainerSetup {
    std::unique_ptr<GenericContainer::Source> source;
    IndexTableGeneration headerAndBody;
    IndexTableGeneration footer;
    /// The essence is pulled and counted, but not written.
    bool external;
    IndexTableSegmentType segmentType;
};

/// Writes the partitions, the index and the essence of one essence container, whose source it owns.
class PartitionWriter final : public BasePartitionWriter {
public:
    /// Throws InvalidState for a source without an index table generator.
    PartitionWriter(ContainerSetup setup, std::uint32_t bodySID, std::uint32_t indexSID,
        OPBuilders::WrappingContext context, MetadataSpace const& space);

    GenericContainer::Source* source() const { return setup_.source.get(); }
    std::uint32_t bodySID() const override { return bodySID_; }
    std::uint32_t indexSID() const override { return indexSID_; }

    void writeData(DataIO::Chain& output, EssencePiece& piece) override;

    bool indexesAfterEndOfEssence() const override { return generator().indexesAfterEndOfEssence(); }
    IndexSelection unwrittenIndex() const override;

    void updateEssenceContainerData(Metadata::PartitionMetadata& metadata,
        Metadata::Structural::ContentStorage& storage, EssenceContainerDataSets& taken) override;
    void finalizeEssenceMetadata() override;

private:
    bool essenceHasEnded() const override { return exhausted_ || finalized_ || setup_.source->done(); }
    std::uint64_t bodyOffset() const override { return bodyOffset_; }
    std::uint32_t kagSizeOf(PartitionRequest const& request) const override;

    void updateIndex() override { generator().updateIndex(); }
    std::uint64_t rawIndexByteCount(IndexSelection selection) const override;
    void writeIndexSegments(IndexSelection selection, DataIO::DataSink& sink) override;
    IndexTableGenerator& generator() const;

    ContainerSetup setup_;
    std::uint32_t bodySID_;
    std::uint32_t indexSID_;
    std::uint32_t essenceKAGSize_;
    std::uint64_t bodyOffset_ = 0;
    bool indexIsWritten_ = false; // No essence has come since the index was last written.
    bool hasEssenceContainerData_ = false;
    bool exhausted_ = false;
    bool finalized_ = false;
};

} // namespace Quorvel::MXFIO
