/*
 * Performs one step of a converging search for an edit unit: it loads the index segments of one
 * partition into the cache and records which run of edit units they cover.
 */
#include <Quorvel/MXFIO/IndexTablePositionEstimateProvider.h>

#include "SegmentCoverage.h"

#include <Quorvel/MXFIO/Reader2.h>

namespace Quorvel::MXFIO {

IndexTablePositionEstimateProvider::IndexTablePositionEstimateProvider(Templates::SharedPtr<IndexTableCache> cache,
    Reader2& reader, Packs::RandomIndexPack const& rip, std::uint32_t indexSID, std::uint32_t bodySID,
    std::uint64_t firstEditUnit, std::uint64_t editUnitCount, Partition* partition)
    : AbstractITConvergingProvider(std::move(cache), reader, rip, indexSID, bodySID, partition,
          static_cast<long long>(firstEditUnit), static_cast<long long>(editUnitCount)),
      reader_(reader)
{
}

SharedIndexSegment IndexTablePositionEstimateProvider::loadPartition(PartitionInfo& info, long long editUnit)
{
    // The record is filled in last, so that a partition whose reading fails is tried again.
    Partition* const partition = reader_.partitionAtOffset(info.byteOffset);
    CoveredRun const run(MXFIO::loadPartitionSegments(partition, indexSID(), segmentCache()));
    // The whole record is replaced, so the byte offset is carried over from the old one.
    info = {partition, info.byteOffset, run.first, run.count};
    // Null means that the segments cached so far, including those just loaded, do not cover the
    // edit unit.
    return segmentCache().indexSegment(editUnit);
}

} // namespace Quorvel::MXFIO
