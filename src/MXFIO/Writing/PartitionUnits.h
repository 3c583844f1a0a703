#pragma once

#include "AbstractPartitionWriter.h"
#include "CreatorSettings.h"

#include <Quorvel/Packs/RandomIndexPack.h>

namespace Quorvel::MXFIO {

/// The unit that a PullCreator is appending to the host's chain.
class CreatorUnit {
public:
    /// `offset` is where the unit begins, counted from the header partition pack.
    CreatorUnit(DataIO::Chain& output, std::uint64_t offset, Packs::PartitionPack::PartitionStatus status)
        : output_(output),
          sizeBefore_(output.size()),
          start_(offset),
          status_(status)
    {
    }

    DataIO::Chain& output() const { return output_; }
    /// Returns the offset of the next byte that is appended.
    std::uint64_t offset() const { return start_ + (output_.size() - sizeBefore_); }
    /// Returns the status that the host wants for partitions with header metadata.
    Packs::PartitionPack::PartitionStatus status() const { return status_; }

private:
    DataIO::Chain& output_;
    std::uint64_t sizeBefore_;
    std::uint64_t start_;
    Packs::PartitionPack::PartitionStatus status_;
};

/// Decides what each kind of partition holds, links the partitions, and lists them for the random index pack.
class PartitionUnits {
public:
    explicit PartitionUnits(CreatorSettings const& settings) : settings_(settings) {}

    void writeHeaderPartition(AbstractPartitionWriter& writer, bool withEssence, CreatorUnit const& unit);
    void writeBodyPartition(AbstractPartitionWriter& writer, bool withEssence, CreatorUnit const& unit);
    void writeIndexPartition(AbstractPartitionWriter& writer, IndexSelection index, CreatorUnit const& unit);
    void writeFooterPartition(AbstractPartitionWriter& writer, CreatorUnit const& unit);
    void writeRIP(CreatorUnit const& unit) const;

    /// Begins a new period of the metadata repetition.
    void restartRepetition() { sinceRepetition_ = 0; }

private:
    /// `listedSID` is the BodySID under which the random index pack lists the partition.
    void writePartition(
        AbstractPartitionWriter& writer, PartitionRequest request, std::uint32_t listedSID, CreatorUnit const& unit);
    /// Tells whether the next body or index partition repeats the header metadata.
    bool isRepetitionDue() const;

    CreatorSettings const& settings_;
    Packs::RandomIndexPack randomIndexPack_;
    std::uint64_t previousPartition_ = 0;
    std::uint32_t sinceRepetition_ = 0;
    bool bodyPartitionWritten_ = false;
};

} // namespace Quorvel::MXFIO
