#pragma once

#include "AbstractPartitionWriter.h"

#include <Quorvel/GenericStream/Source.h>

#include <memory>

namespace Quorvel::MXFIO {

/// Writes the partitions and the data of one generic stream (SMPTE ST 410), whose source it owns. Its packs always have
/// the version 1.2 and the BodyOffset 0.
class GenericStreamPartitionWriter final : public AbstractPartitionWriter {
public:
    GenericStreamPartitionWriter(std::unique_ptr<GenericStream::Source> source, std::uint32_t bodySID)
        : AbstractPartitionWriter({1, 2}),
          source_(std::move(source)),
          bodySID_(bodySID)
    {
    }

    std::uint32_t bodySID() const override { return bodySID_; }

    /// Throws InvalidValue for anything but a body partition with essence and without header metadata.
    WrittenPartition writePartition(
        Metadata::PartitionMetadata& metadata, PartitionRequest const& request, DataIO::Chain& output) override;
    void writeData(DataIO::Chain& output, EssencePiece& piece) override;

private:
    bool essenceHasEnded() const override { return exhausted_; }

    std::unique_ptr<GenericStream::Source> source_;
    std::uint32_t bodySID_;
    bool exhausted_ = false;
    std::uint64_t packetByteCount_ = 0; // The current packet may come in pieces, and begins on the grid.
};

} // namespace Quorvel::MXFIO
