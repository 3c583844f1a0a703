#include "CreatorStateMachine.h"

// The end of the body: where the index table segments go that the footer does not take.
namespace Quorvel::MXFIO {

void CreatorStateMachine::bodyComplete(CreatorUnit const& unit)
{
    // A source that has ended without a turn of its own, such as an empty one, is not finalized yet.
    for (auto const& [bodySID, handler] : handlers_)
        handler.writer->finalizeEssenceMetadata();

    if (!settings_.indexesAfterEssence)
        writeRemainingIndexesForContainersBeforeFooter(unit);
    removeContainersWithoutIndexesForFooterPartition(unit);
    if (!settings_.indexesAfterEssence)
        writeAllIndexesNeededBeforeFooter(unit);

    bodyComplete_ = true;
    partitionPending_ = true;
    current_ = handlers_.begin()->first;
    status_ = statusOfBody();
}

void CreatorStateMachine::writeRemainingIndexesForContainersBeforeFooter(CreatorUnit const& unit)
{
    for (auto const& [bodySID, handler] : handlers_) {
        AbstractPartitionWriter& writer = *handler.writer;
        bool const wasCutInItsTurn = handler.multiplexTime != handler.partitionTime;
        bool const isWanted = !writer.indexesAfterEndOfEssence() || settings_.forceIndexSerializedBeforeFooter ||
                              (settings_.indexSerializedBeforeFooter && wasCutInItsTurn);
        if (isWanted && writer.hasIndexSegments(IndexSelection::BODY_SEGMENTS))
            partitions_.writeIndexPartition(writer, IndexSelection::BODY_SEGMENTS, unit);
    }
}

void CreatorStateMachine::removeContainersWithoutIndexesForFooterPartition(CreatorUnit const& unit)
{
    for (auto handler = std::next(handlers_.begin()); handler != handlers_.end();)
        handler = handler->second.writer->indexesAfterEndOfEssence() ? std::next(handler) : erase(handler, unit);
    if (handlers_.size() > 1)
        erase(handlers_.begin(), unit);
}

void CreatorStateMachine::writeAllIndexesNeededBeforeFooter(CreatorUnit const& unit)
{
    constexpr std::size_t PASSED_OVER = 2;
    if (handlers_.size() <= PASSED_OVER)
        return;
    for (auto handler = std::next(handlers_.begin(), PASSED_OVER); handler != handlers_.end(); ++handler)
        partitions_.writeIndexPartition(*handler->second.writer, IndexSelection::BODY_SEGMENTS, unit);
}

void CreatorStateMachine::dropCurrentHandler(CreatorUnit const& unit)
{
    erase(handlers_.find(current_), unit);
    status_ = statusOfBody();
}

CreatorStreams::Handlers::iterator CreatorStateMachine::erase(
    CreatorStreams::Handlers::iterator handler, CreatorUnit const& unit)
{
    AbstractPartitionWriter& writer = *handler->second.writer;
    if (IndexSelection const unwritten = writer.unwrittenIndex(); unwritten != IndexSelection::NONE)
        partitions_.writeIndexPartition(writer, unwritten, unit);
    auto const next = handlers_.erase(handler);
    if (!handlers_.contains(current_))
        current_ = handlers_.begin()->first;
    return next;
}

} // namespace Quorvel::MXFIO
