#pragma once

#include "CreatorStreams.h"
#include "PartitionUnits.h"

#include <Quorvel/MXFIO/PullCreator.h>

#include <deque>
#include <functional>
#include <optional>

namespace Quorvel::MXFIO {

/// Decides which unit of the file comes next: whose essence is written, where partitions are cut, and what stands
/// between the last essence and the footer.
///
/// When all essence has ended, the handlers are erased until one is left, which writes the footer. That is the last
/// container whose index is meant for the footer, or else the default handler.
class CreatorStateMachine {
public:
    QUORVEL_CLASS_ALLOCATION;

    CreatorStateMachine(CreatorSettings const& settings, CreatorStreams& streams)
        : settings_(settings),
          streams_(streams),
          handlers_(streams.handlers()),
          partitions_(settings)
    {
    }

    PullCreator::Status status() const { return status_; }
    /// Returns the offset at which the next unit begins.
    std::uint64_t position() const { return position_; }
    PullCreator::Status writeUnit(Packs::PartitionPack::PartitionStatus status, DataIO::Chain& output);

    void restartRepetition() { partitions_.restartRepetition(); }
    /// Lets the new source of a stream begin with a partition of its own.
    void handleSubstitution(std::uint32_t bodySID);

private:
    /// A part of a unit. It writes one partition at most, and changes nothing before that is composed. So when header
    /// metadata cannot be written, the next call goes on with the step that has failed.
    using Step = std::function<void(CreatorUnit const&)>;

    /// Does the first part of a unit. It keeps to the rule of the steps, since it is repeated like them when it has
    /// failed.
    void beginUnit(CreatorUnit const& unit);
    void then(Step step) { steps_.push_back(std::move(step)); }
    void statusBeforeHeader(CreatorUnit const& unit);
    void statusExternalEssence();
    void statusAfterHeader(CreatorUnit const& unit);
    void statusAfterHeaderWithIndexesAfterEssence(CreatorUnit const& unit);
    void statusBeforeFooter(CreatorUnit const& unit);

    void createEssenceContainerData();
    AbstractPartitionWriter& headerWriter() const;
    PullCreator::Status statusOfBody() const;

    SourceHandler& current() const { return handlers_.at(current_); }
    AbstractPartitionWriter& currentWriter() const { return *current().writer; }
    void writeEssence(CreatorUnit const& unit);
    void writeSeparateIndex(CreatorUnit const& unit);
    void cutPartitionAtLimit();
    bool turnIsOver() const;
    void passTurn();
    std::optional<std::uint32_t> seekNextUnfinishedContainer();
    void switchTo(std::uint32_t bodySID);
    void containerComplete();

    // CreatorStateMachineBodyEnd.cpp has these.
    using Handler = CreatorStreams::Handlers::iterator;
    void bodyComplete();
    void thenForEachHandler(void (CreatorStateMachine::*step)(Handler, CreatorUnit const&));
    void writeRemainingIndexBeforeFooter(Handler handler, CreatorUnit const& unit);
    void removeWithoutIndexForFooter(Handler handler, CreatorUnit const& unit);
    void writeIndexNeededBeforeFooter(Handler handler, CreatorUnit const& unit);
    void dropCurrentHandler(CreatorUnit const& unit);
    void erase(Handler handler, CreatorUnit const& unit);

    CreatorSettings const& settings_;
    CreatorStreams& streams_;
    CreatorStreams::Handlers& handlers_;
    PartitionUnits partitions_;

    PullCreator::Status status_ = PullCreator::BEFORE_HEADER;
    std::uint64_t position_ = 0;
    std::deque<Step> steps_;   // what is left of the current unit
    DataIO::Chain unfinished_; // what the current unit had written when a step failed
    bool failed_ = false;
    EssenceContainerDataSets takenContainerData_; // Each container has a set of its own.
    std::size_t nextExternalSource_ = 0;
    std::uint32_t current_ = CreatorStreams::DEFAULT_HANDLER; // This is a key of the handlers.
    bool firstSeekStartsAtCurrent_ = true;
    bool unitBoundary_ = true; // No KLV is open, so a partition may begin.
    bool partitionPending_ = false;
    bool bodyComplete_ = false;

    // With indexes after the essence, these steps wait for the next partition unit.
    bool switchPending_ = false;
    bool containerCompletePending_ = false;
};

} // namespace Quorvel::MXFIO
