/*
 * Holds the choices of the host as plain values with defaults. CreatorStateMachine keeps a const
 * reference to it and reads the members anew at each step, so the object must outlive the state
 * machine, and a change takes effect at the next step that looks.
 */
#pragma once

#include "BasePartitionWriter.h"

#include <Quorvel/MXFIO/CreatorListener.h>
#include <Quorvel/MXFIO/PartitionMetadataSerializationListener.h>

#include <set>

namespace Quorvel::MXFIO {

/// What the host has told a PullCreator, whose operations of the same names explain the members.
struct CreatorSettings {
    QUORVEL_CLASS_ALLOCATION;

    Templates::SharedPtr<Metadata::PartitionMetadata> metadata;
    MetadataSpace metadataSpace;
    std::uint64_t startOffset = 0;
    OPBuilders::WrappingContext context;
    bool indexesAfterEssence = false;

    std::uint32_t metadataRepetitionPeriod = 0;
    bool footerHasMetadata = true;
    Metadata::PartitionMetadata::SerializationOrder serializationOrder = Metadata::PartitionMetadata::KeyOrder;

    bool headerPartitionHasEssence = true;
    // Counts pieces of essence, and 0 means no limit. When the limit in seconds below is set too,
    // the one reached first cuts the partition.
    std::uint32_t masterEditUnitsPerPartition = 0;
    Templates::Rational<long long> masterSecondsPerPartition = {};
    // Zero means that a stream keeps its turn until its essence ends.
    Templates::Rational<long long> partitionMultiplexPeriod = {};
    bool writeRIP = true;

    std::uint32_t footerKAGSize = 1;
    bool runInKagAligned = false;

    bool headerPartitionHasIndex = true;
    bool useFirstContainerForIndexTableGenerationOnHeader = false;
    bool createSeparatePartitionsForIndex = false;
    bool indexTableIsOnNextBodyPartition = false;
    bool indexSerializedBeforeFooter = false;
    bool forceIndexSerializedBeforeFooter = false;

    Templates::SharedPtr<PartitionMetadataSerializationListener> serializationListener = {};
    std::set<CreatorListener*> listeners = {};
};

} // namespace Quorvel::MXFIO
