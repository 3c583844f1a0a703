#include <Quorvel/MXFIO/PullCreator.h>

#include "CreatorStateMachine.h"

namespace Quorvel::MXFIO {

using Metadata::PartitionMetadata;
using Packs::PartitionPack;
using Templates::SharedPtr;
using Seconds = Templates::Rational<long long>;

PullCreator::PullCreator(SharedPtr<PartitionMetadata> metadata, std::uint64_t metadataSpareSpace,
    std::uint64_t metadataMaximumSpace, std::uint64_t startOffset, OPBuilders::WrappingContext context)
    : PullCreator(false, std::move(metadata), metadataSpareSpace, metadataMaximumSpace, startOffset, context)
{
}

PullCreator::PullCreator(bool indexesAfterEssence, SharedPtr<PartitionMetadata> metadata,
    std::uint64_t metadataSpareSpace, std::uint64_t metadataMaximumSpace, std::uint64_t startOffset,
    OPBuilders::WrappingContext context)
    : settings_(new CreatorSettings{
          std::move(metadata), {metadataSpareSpace, metadataMaximumSpace}, startOffset, context, indexesAfterEssence}),
      streams_(std::make_unique<CreatorStreams>(*settings_)),
      stateMachine_(std::make_unique<CreatorStateMachine>(*settings_, *streams_))
{
    if (!settings_->metadata)
        QUORVEL_THROW(InvalidValue, "The header metadata of a file must not be null.");
}

PullCreator::~PullCreator() = default;

// Streams

std::uint32_t PullCreator::addEssenceContainer(std::unique_ptr<GenericContainer::Source> source,
    IndexTableGeneration headerAndBody, IndexTableGeneration footer, bool external, IndexTableSegmentType segmentType)
{
    return streams_->addEssenceContainer({std::move(source), headerAndBody, footer, external, segmentType});
}

std::uint32_t PullCreator::substituteEssenceContainer(std::uint32_t bodySID,
    std::unique_ptr<GenericContainer::Source> source, IndexTableGeneration headerAndBody, IndexTableGeneration footer,
    bool external, IndexTableSegmentType segmentType)
{
    if (!streams_->hasStream(bodySID))
        return addEssenceContainer(std::move(source), headerAndBody, footer, external, segmentType);
    streams_->substitute(bodySID, {std::move(source), headerAndBody, footer, external, segmentType});
    stateMachine_->handleSubstitution(bodySID);
    return bodySID;
}

std::uint32_t PullCreator::addGenericStream(std::unique_ptr<GenericStream::Source> source, std::uint32_t kagSize)
{
    return streams_->addGenericStream(std::move(source), kagSize);
}

std::vector<GenericContainer::Source*> PullCreator::creatorSources() const { return streams_->containerSources(); }

void PullCreator::sidGenerator(std::unique_ptr<AbstractSIDGenerator> generator)
{
    streams_->sidGenerator(std::move(generator));
}

AbstractSIDGenerator* PullCreator::sidGenerator() { return streams_->sidGenerator(); }

// Header metadata

void PullCreator::metadataSpareSpace(std::uint64_t bytes) { settings_->metadataSpace.spare = bytes; }
void PullCreator::metadataMaximumSpace(std::uint64_t bytes) { settings_->metadataSpace.maximum = bytes; }
void PullCreator::footerHasMetadata(bool has) { settings_->footerHasMetadata = has; }
void PullCreator::serializationOrder(SerializationOrder order) { settings_->serializationOrder = order; }
PullCreator::SerializationOrder PullCreator::serializationOrder() const { return settings_->serializationOrder; }

void PullCreator::metadataRepetitionPeriod(std::uint32_t partitions)
{
    settings_->metadataRepetitionPeriod = partitions;
    stateMachine_->restartRepetition();
}

void PullCreator::setPartitionMetadataSerializationListener(SharedPtr<PartitionMetadataSerializationListener> listener)
{
    settings_->serializationListener = std::move(listener);
}

SharedPtr<PartitionMetadataSerializationListener> PullCreator::getPartitionMetadataSerializationListener() const
{
    return settings_->serializationListener;
}

// Partitions

void PullCreator::headerPartitionHasEssence(bool has) { settings_->headerPartitionHasEssence = has; }
void PullCreator::masterSecondsPerPartition(Seconds const& seconds) { settings_->masterSecondsPerPartition = seconds; }
void PullCreator::partitionMultiplexPeriod(Seconds const& seconds) { settings_->partitionMultiplexPeriod = seconds; }
void PullCreator::writeRIP(bool write) { settings_->writeRIP = write; }

void PullCreator::masterEditUnitsPerPartition(std::uint32_t editUnits)
{
    settings_->masterEditUnitsPerPartition = editUnits;
}

// The KLV alignment grid

void PullCreator::nonEssenceKAGSize(std::uint32_t kagSize)
{
    streams_->handlers().begin()->second.writer->kagSize(kagSize);
    footerKagAlignSize(kagSize);
}

void PullCreator::footerKagAlignSize(std::uint32_t kagSize) { settings_->footerKAGSize = kagSize; }
void PullCreator::runInKagAligned(bool aligned) { settings_->runInKagAligned = aligned; }
bool PullCreator::runInKagAligned() const { return settings_->runInKagAligned; }
std::uint64_t PullCreator::startOffset() const { return settings_->startOffset; }

// Index tables

void PullCreator::headerPartitionHasIndex(bool has) { settings_->headerPartitionHasIndex = has; }
bool PullCreator::headerPartitionHasIndex() const { return settings_->headerPartitionHasIndex; }
bool PullCreator::createSeparatePartitionsForIndex() const { return settings_->createSeparatePartitionsForIndex; }
void PullCreator::indexTableIsOnNextBodyPartition(bool onNext) { settings_->indexTableIsOnNextBodyPartition = onNext; }
bool PullCreator::indexTableIsOnNextBodyPartition() const { return settings_->indexTableIsOnNextBodyPartition; }
void PullCreator::indexSerializedBeforeFooter(bool before) { settings_->indexSerializedBeforeFooter = before; }
bool PullCreator::indexSerializedBeforeFooter() const { return settings_->indexSerializedBeforeFooter; }
void PullCreator::forceIndexSerializedBeforeFooter(bool force) { settings_->forceIndexSerializedBeforeFooter = force; }

void PullCreator::createSeparatePartitionsForIndex(bool separate)
{
    settings_->createSeparatePartitionsForIndex = separate;
}

void PullCreator::useFirstContainerForIndexTableGenerationOnHeader(bool use)
{
    settings_->useFirstContainerForIndexTableGenerationOnHeader = use;
}

bool PullCreator::useFirstContainerForIndexTableGenerationOnHeader() const
{
    return settings_->useFirstContainerForIndexTableGenerationOnHeader;
}

// Writing

void PullCreator::addListener(CreatorListener* listener)
{
    if (listener)
        settings_->listeners.insert(listener);
}

void PullCreator::removeListener(CreatorListener* listener) { settings_->listeners.erase(listener); }

PullCreator::Status PullCreator::nextUnit(PartitionStatus status, DataIO::Chain& output)
{
    return stateMachine_->writeUnit(status, output);
}

PullCreator::Status PullCreator::nextUnit(bool closed, DataIO::Chain& output)
{
    Status const status = stateMachine_->status();
    if (status == BEFORE_HEADER || status == BEFORE_FOOTER)
        return nextUnit(Metadata::verifyPartitionMetadataStatus(*settings_->metadata, closed), output);
    return nextUnit(closed ? PartitionPack::CLOSED_INCOMPLETE : PartitionPack::OPEN_INCOMPLETE, output);
}

PullCreator::Status PullCreator::status() const { return stateMachine_->status(); }

std::uint64_t PullCreator::nextUnitOffset() const { return stateMachine_->position(); }

} // namespace Quorvel::MXFIO
