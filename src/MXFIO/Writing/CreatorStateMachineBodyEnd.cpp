/*
 * Queues the steps that follow the last essence: index partitions are written where the settings
 * ask for them, and handlers that have nothing for the footer are erased. The steps share the map
 * of handlers and run in the order in which they are queued, each seeing what the earlier ones
 * have left. The last step sets the state from which the remaining handlers are dropped.
 */
#include "CreatorStateMachine.h"

// The end of the body: where the index table segments go that the footer does not take.
namespace Quorvel::MXFIO {

void CreatorStateMachine::bodyComplete()
{
    // A source that has ended without a turn of its own, such as an empty one, is not finalized yet.
    for (auto const& [bodySID, handler] : handlers_)
        handler.writer->finalizeEssenceMetadata();

    if (!settings_.indexesAfterEssence)
        thenForEachHandler(&CreatorStateMachine::writeRemainingIndexBeforeFooter);
    thenForEachHandler(&CreatorStateMachine::removeWithoutIndexForFooter);
    // The default handler is first in the map. It is needed for the footer only if no other
    // handler has survived the step before.
    then([this](CreatorUnit const& unit) {
        if (handlers_.size() > 1)
            erase(handlers_.begin(), unit);
    });
    if (!settings_.indexesAfterEssence)
        thenForEachHandler(&CreatorStateMachine::writeIndexNeededBeforeFooter);
    // This is a step too, because the first handler and the number left are known only after the
    // erasures.
    then([this](CreatorUnit const&) {
        bodyComplete_ = true;
        partitionPending_ = true;
        current_ = handlers_.begin()->first;
        status_ = statusOfBody();
    });
}

/// Takes the handlers that are left when their turn comes.
void CreatorStateMachine::thenForEachHandler(void (CreatorStateMachine::*step)(Handler, CreatorUnit const&))
{
    // The body SID is captured and looked up again later, since an earlier step may have erased
    // the handler and an iterator to it would dangle.
    for (auto const& entry : handlers_)
        then([this, step, bodySID = entry.first](CreatorUnit const& unit) {
            if (auto const handler = handlers_.find(bodySID); handler != handlers_.end())
                (this->*step)(handler, unit);
        });
}

void CreatorStateMachine::writeRemainingIndexBeforeFooter(Handler handler, CreatorUnit const& unit)
{
    AbstractPartitionWriter& writer = *handler->second.writer;
    // Both times grow together in writeEssence. They differ once a cut has reset the partition
    // time alone, such as 12 against 2 seconds after a cut at 10, or once switchTo has carried an
    // excess over.
    bool const wasCutInItsTurn = handler->second.multiplexTime != handler->second.partitionTime;
    bool const isWanted = !writer.indexesAfterEndOfEssence() || settings_.forceIndexSerializedBeforeFooter ||
                          (settings_.indexSerializedBeforeFooter && wasCutInItsTurn);
    if (isWanted && writer.hasIndexSegments(IndexSelection::BODY_SEGMENTS))
        partitions_.writeIndexPartition(writer, IndexSelection::BODY_SEGMENTS, unit);
}

void CreatorStateMachine::removeWithoutIndexForFooter(Handler handler, CreatorUnit const& unit)
{
    if (handler != handlers_.begin() && !handler->second.writer->indexesAfterEndOfEssence())
        erase(handler, unit);
}

void CreatorStateMachine::writeIndexNeededBeforeFooter(Handler handler, CreatorUnit const& unit)
{
    constexpr int PASSED_OVER = 2;
    // With three streams left, the distances are 0, 1 and 2, so only the third gets an index
    // partition here.
    if (std::distance(handlers_.begin(), handler) >= PASSED_OVER)
        partitions_.writeIndexPartition(*handler->second.writer, IndexSelection::BODY_SEGMENTS, unit);
}

void CreatorStateMachine::dropCurrentHandler(CreatorUnit const& unit)
{
    erase(handlers_.find(current_), unit);
    status_ = statusOfBody();
}

// Callers make sure that another handler remains, as current_ must stay a key of the map. The
// unwritten index goes out first, while the writer still exists, and if that throws, the handler
// is still there for the repeated step.
void CreatorStateMachine::erase(Handler handler, CreatorUnit const& unit)
{
    AbstractPartitionWriter& writer = *handler->second.writer;
    if (IndexSelection const unwritten = writer.unwrittenIndex(); unwritten != IndexSelection::NONE)
        partitions_.writeIndexPartition(writer, unwritten, unit);
    handlers_.erase(handler);
    if (!handlers_.contains(current_))
        current_ = handlers_.begin()->first;
}

} // namespace Quorvel::MXFIO
