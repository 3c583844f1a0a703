/*
 * Produces the file unit by unit: the header, any external essence, the body with its streams
 * taking turns, and the footer. Each call of writeUnit runs the part that fits the current status,
 * and that part may queue further steps which still belong to the same unit. The body is steered
 * by flags: writing essence sets partitionPending_ when a limit is reached or the stream changes,
 * and the next call at a KLV boundary begins a partition instead of writing essence.
 */
#include "CreatorStateMachine.h"

#include <Quorvel/Metadata/Structural/ContentStorage.h>
#include <Quorvel/Metadata/Structural/ExistingPreface.h>
#include <Quorvel/Metadata/Structural/Preface.h>

#include <algorithm>

namespace Quorvel::MXFIO {

using Seconds = Templates::Rational<long long>;

PullCreator::Status CreatorStateMachine::writeUnit(Packs::PartitionPack::PartitionStatus status, DataIO::Chain& output)
{
    if (failed_)
        QUORVEL_THROW(InvalidState, "The file cannot go on, since an earlier unit has failed halfway.");
    CreatorUnit const unit(output, position_, status);
    // What an earlier, failed attempt had finished comes first, so the repeated unit begins with
    // the same bytes at the same offset.
    output.push_back(unfinished_);
    std::uint64_t stepStart = position_;
    try {
        if (steps_.empty())
            beginUnit(unit);
        // A step is removed after it has succeeded, so one that throws stays at the front and is
        // run again by the next call.
        for (; !steps_.empty(); steps_.pop_front()) {
            stepStart = unit.offset();
            steps_.front()(unit);
        }
    } catch (...) {
        // Going on is possible if the failed step has added no bytes. When an index partition of
        // 4096 bytes is done and the footer step then throws at once, those 4096 bytes move to
        // unfinished_ and the call can be repeated. The flag is set first, so that it also holds
        // if moving the bytes throws.
        failed_ = true;
        if (unit.offset() == stepStart) {
            output.chopEnd(unit.offset() - position_, unfinished_);
            failed_ = false;
        }
        throw;
    }
    position_ = unit.offset();
    return status_;
}

void CreatorStateMachine::beginUnit(CreatorUnit const& unit)
{
    switch (status_) {
    case PullCreator::BEFORE_HEADER:
        return statusBeforeHeader(unit);
    case PullCreator::EXTERNAL_ESSENCE:
        return statusExternalEssence();
    case PullCreator::AFTER_HEADER:
        return settings_.indexesAfterEssence ? statusAfterHeaderWithIndexesAfterEssence(unit) : statusAfterHeader(unit);
    case PullCreator::BEFORE_FOOTER:
        return statusBeforeFooter(unit);
    case PullCreator::FINISHED:
        QUORVEL_THROW(Assertion, "Invalid status");
    }
}

void CreatorStateMachine::handleSubstitution(std::uint32_t bodySID)
{
    // Other streams need nothing here, because switchTo asks for a partition whenever their turn
    // comes.
    if (bodySID != current_)
        return;
    partitionPending_ = true;
    unitBoundary_ = true;
    // The completion belonged to the old source, and the stream must not be closed on its account.
    containerCompletePending_ = false;
}

// The header

void CreatorStateMachine::statusBeforeHeader(CreatorUnit const& unit)
{
    // The first entry is the default handler, so the first stream with content of its own is the
    // second.
    if (handlers_.size() > 1)
        current_ = std::next(handlers_.begin())->first;
    createEssenceContainerData();

    // A generic stream cannot write the header, so its data must wait for a partition of its own.
    AbstractPartitionWriter& writer = headerWriter();
    bool const withEssence = settings_.headerPartitionHasEssence && &writer == &currentWriter();
    partitions_.writeHeaderPartition(writer, withEssence, unit);

    status_ = streams_.externalSources().empty() ? statusOfBody() : PullCreator::EXTERNAL_ESSENCE;
    partitionPending_ = !withEssence;
    // If the current stream has already ended, as an empty one has, the turn goes on to the next.
    // Otherwise the first seek finds the current stream itself and nothing changes.
    if (partitionPending_)
        passTurn();
}

void CreatorStateMachine::createEssenceContainerData()
{
    auto* const storage = Metadata::Structural::existingPreface(*settings_.metadata).contentStorage();
    QUORVEL_ENFORCE(InvalidFormat, storage, "contentStorage != 0", "Preface has no ContentStorage");
    for (auto const& [bodySID, handler] : handlers_)
        handler.writer->updateEssenceContainerData(*settings_.metadata, *storage, takenContainerData_);
}

// Looks for the first writer that is a PartitionWriter, and falls back on the default handler when
// the header needs no container or none qualifies.
AbstractPartitionWriter& CreatorStateMachine::headerWriter() const
{
    if (settings_.headerPartitionHasEssence || settings_.useFirstContainerForIndexTableGenerationOnHeader)
        for (auto const& [bodySID, handler] : handlers_)
            if (dynamic_cast<PartitionWriter const*>(handler.writer.get()))
                return *handler.writer;
    return *handlers_.begin()->second.writer;
}

PullCreator::Status CreatorStateMachine::statusOfBody() const
{
    return handlers_.size() == 1 ? PullCreator::BEFORE_FOOTER : PullCreator::AFTER_HEADER;
}

// External essence

void CreatorStateMachine::statusExternalEssence()
{
    if (nextExternalSource_ == streams_.externalSources().size()) {
        status_ = statusOfBody();
        return;
    }
    GenericContainer::Source& source = *streams_.externalSources()[nextExternalSource_];
    DataIO::Chain dropped;
    EssencePiece piece;
    bool const hasMore = source.next(dropped, piece.unitBoundary, piece.updater, piece.seconds) || !dropped.empty();
    // Asking done() as well finalizes a source together with its last piece, not one call later.
    if (!hasMore || source.done()) {
        source.finalize();
        ++nextExternalSource_;
    }
}

// The body

void CreatorStateMachine::statusAfterHeader(CreatorUnit const& unit)
{
    if (partitionPending_ && unitBoundary_) {
        writeSeparateIndex(unit);
        // The index partition above may already have been written, and a step writes one partition
        // at most, so the body partition is a step of its own.
        then([this](CreatorUnit const& rest) {
            partitions_.writeBodyPartition(currentWriter(), !bodyComplete_, rest);
            partitionPending_ = bodyComplete_;
        });
        // Once the body is complete, partitionPending_ stays set. Each further unit then comes
        // here and drops one handler, until one is left and the status becomes BEFORE_FOOTER.
        if (bodyComplete_)
            then([this](CreatorUnit const& rest) { dropCurrentHandler(rest); });
        return;
    }
    writeEssence(unit);
    firstSeekStartsAtCurrent_ = false;
    // The end of a stream is handled before the limits, since containerComplete chooses the next
    // stream itself and resets its counters.
    if (currentWriter().isComplete())
        return containerComplete();
    cutPartitionAtLimit();
    if (unitBoundary_ && turnIsOver())
        passTurn();
}

void CreatorStateMachine::statusAfterHeaderWithIndexesAfterEssence(CreatorUnit const& unit)
{
    if (partitionPending_ && unitBoundary_) {
        writeSeparateIndex(unit);
        // The index above had to be written while the ended or interrupted stream was still the
        // current one. Only now may the turn pass.
        if (containerCompletePending_) {
            containerComplete();
            containerCompletePending_ = false;
        } else if (switchPending_) {
            passTurn();
            switchPending_ = false;
        }
        then([this](CreatorUnit const& rest) {
            // containerComplete may have queued the steps of bodyComplete ahead of this one, so
            // bodyComplete_ and the current handler are looked up when the step runs.
            if (!bodyComplete_ && !currentWriter().isComplete())
                partitions_.writeBodyPartition(currentWriter(), true, rest);
            partitionPending_ = false;
        });
        return;
    }
    writeEssence(unit);
    if (currentWriter().isComplete()) {
        containerCompletePending_ = true;
        partitionPending_ = true;
        return;
    }
    cutPartitionAtLimit();
    // The switch waits until a partition is due. With a multiplex period of 1 second and
    // partitions of 10 seconds, the stream changes at the 10-second cut.
    if (turnIsOver())
        switchPending_ = true;
}

void CreatorStateMachine::writeEssence(CreatorUnit const& unit)
{
    SourceHandler& handler = current();
    // Taken before the essence is appended, so that listeners get the offset where this piece
    // begins.
    std::uint64_t const offset = unit.offset();
    EssencePiece piece{unitBoundary_};
    handler.writer->writeData(unit.output(), piece);
    // A source that has ended counts as a boundary in any case, or the partition that must follow
    // would wait for ever.
    unitBoundary_ = piece.unitBoundary || handler.writer->isComplete();

    ++handler.editUnitsInPartition;
    handler.partitionTime = handler.partitionTime + piece.seconds;
    handler.multiplexTime = handler.multiplexTime + piece.seconds;
    if (piece.updater)
        for (CreatorListener* const listener : std::set(settings_.listeners))
            listener->handleFutureUpdater(offset, piece.updater);
}

void CreatorStateMachine::writeSeparateIndex(CreatorUnit const& unit)
{
    if (settings_.createSeparatePartitionsForIndex && currentWriter().hasIndexSegments(IndexSelection::BODY_SEGMENTS))
        partitions_.writeIndexPartition(currentWriter(), IndexSelection::BODY_SEGMENTS, unit);
}

void CreatorStateMachine::cutPartitionAtLimit()
{
    SourceHandler& handler = current();
    std::uint32_t const editUnits = settings_.masterEditUnitsPerPartition;
    Seconds const& seconds = settings_.masterSecondsPerPartition;
    // With a limit of 25, the 25th piece requests a partition and the count starts again at 0. The
    // multiplex time is left alone, as a cut does not end the turn.
    if ((editUnits != 0 && handler.editUnitsInPartition >= editUnits) ||
        (seconds != Seconds() && handler.partitionTime >= seconds)) {
        partitionPending_ = true;
        handler.editUnitsInPartition = 0;
        handler.partitionTime = {};
    }
}

bool CreatorStateMachine::turnIsOver() const
{
    Seconds const& period = settings_.partitionMultiplexPeriod;
    return period != Seconds() && current().multiplexTime >= period;
}

void CreatorStateMachine::passTurn()
{
    if (auto const next = seekNextUnfinishedContainer(); next && *next != current_)
        switchTo(*next);
}

// Goes round the streams in the order of their body SIDs. With streams 1, 2 and 3 and 2 as the
// current one, it tries 3, then 1, then 2, so it may return the current stream. The default
// handler is left out of the second search.
std::optional<std::uint32_t> CreatorStateMachine::seekNextUnfinishedContainer()
{
    auto const isUnfinished = [](auto const& entry) { return !entry.second.writer->isComplete(); };
    auto const start = firstSeekStartsAtCurrent_ ? handlers_.find(current_) : handlers_.upper_bound(current_);
    firstSeekStartsAtCurrent_ = false;

    auto found = std::find_if(start, handlers_.end(), isUnfinished);
    if (found == handlers_.end())
        found = std::find_if(std::next(handlers_.begin()), handlers_.end(), isUnfinished);
    return found == handlers_.end() ? std::nullopt : std::optional(found->first);
}

void CreatorStateMachine::switchTo(std::uint32_t bodySID)
{
    current_ = bodySID;
    partitionPending_ = true;

    SourceHandler& handler = current();
    handler.editUnitsInPartition = 0;
    handler.partitionTime = {};
    // What the stream has overrun in its last turn counts for the new one.
    Seconds const& period = settings_.partitionMultiplexPeriod;
    bool const hasExcess = period != Seconds() && handler.multiplexTime != Seconds();
    // With a period of 2 seconds, a stream that stopped at 2.5 starts its new turn at 0.5 and
    // gives up after 1.5 seconds more, which keeps the shares even over time.
    handler.multiplexTime = hasExcess ? handler.multiplexTime - period : Seconds();
}

void CreatorStateMachine::containerComplete()
{
    // This must come before the switch, which makes currentWriter() another one.
    currentWriter().finalizeEssenceMetadata();
    if (auto const next = seekNextUnfinishedContainer())
        switchTo(*next);
    else
        bodyComplete();
}

// The footer

void CreatorStateMachine::statusBeforeFooter(CreatorUnit const& unit)
{
    if (settings_.indexTableIsOnNextBodyPartition && currentWriter().hasIndexSegments(IndexSelection::BODY_SEGMENTS))
        partitions_.writeIndexPartition(currentWriter(), IndexSelection::BODY_SEGMENTS, unit);
    then([this](CreatorUnit const& rest) {
        partitions_.writeFooterPartition(currentWriter(), rest);
        partitions_.writeRIP(rest);
        // FINISHED is set last, so a footer step that throws before writing is repeated and the
        // status does not run ahead.
        status_ = PullCreator::FINISHED;
    });
}

} // namespace Quorvel::MXFIO
