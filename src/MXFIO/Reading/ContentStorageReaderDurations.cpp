#include <Quorvel/MXFIO/ContentStorageReader.h>

#include "FileLayout.h"
#include "Lookup.h"
#include "ProfileOptions.h"

#include <Quorvel/MXFIO/EssenceUtils.h>
#include <Quorvel/MXFIO/IndexTableStreamingProvider.h>
#include <Quorvel/MXFIO/Reader2.h>
#include <Quorvel/MXFIO/Seeker.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/ContentStorage.h>
#include <Quorvel/Metadata/Structural/EssenceContainerData.h>
#include <Quorvel/Metadata/Structural/Preface.h>
#include <Quorvel/Metadata/Structural/PrefaceFunctions.h>
#include <Quorvel/Templates/Fractions.h>
#include <Quorvel/Templates/SafeCast.h>

#include <algorithm>

namespace Quorvel::MXFIO {

namespace {

using namespace Metadata::Structural;
using Templates::Rational;

long long asSigned(std::uint64_t size) { return Templates::safeCast<long long, Exceptions::InvalidValue>(size); }

} // namespace

// Converts from the edit units that the index and the header metadata count, which differ for a clip.
Rational<long long> ContentStorageReader::inEditUnits(Rational<long long> const& units) const
{
    return editRate_ == metadataInfo_.unitRate ? units : editUnitsConverter(units, metadataInfo_.unitRate, editRate_);
}

Rational<long long> ContentStorageReader::indexableDuration() const
{
    long long const indexed = seeker_->getDurationFromIndexTable();
    if (!hasIndexingInformation())
        return 0;
    if (indexed < 1)
        return duration_;
    return metadataInfo_.origin < indexed ? inEditUnits(indexed - metadataInfo_.origin) : 0;
}

void ContentStorageReader::makeClipOneEditUnit()
{
    if (duration_ <= 0)
        return;
    editRate_ = narrowed<Exceptions::InvalidValue>(1 / editUnits2Seconds(duration_, editRate_));
    duration_ = 1;
}

void ContentStorageReader::measureAverageEditUnitSize()
{
    if (editUnitByteCount() != 0 || metadataInfo_.duration <= 0)
        return;
    Lookup const lookup(reader_);
    std::uint64_t const size = reader2_ ? sizeSoFar() : containerSize(reader_, bodySID_);
    seeker_->recalculateAverageEditUnit(asSigned(size), metadataInfo_.duration);
}

// Returns the bytes of the container that have arrived. Those of a clip count without its key and length.
std::uint64_t ContentStorageReader::sizeSoFar() const
{
    if (streaming_)
        reader2_->findNewPartitions(optionOr(profile_.get(), &ContentStorageProfile::lastPartitionSearchWindow,
            IndexTableStreamingProvider::DEFAULT_SEARCH_WINDOW));
    if (wrapping_ == Wrapping::CLIP && firstPacket_)
        return std::min(
            firstPacket_->length, Templates::saturatingDifference(dataEnd(reader_), firstPacket_->valueOffset()));
    return containerSize(*reader2_, bodySID_, streaming_);
}

void ContentStorageReader::refreshSource()
{
    if (!streaming_ || !reader2_)
        return;
    Lookup const lookup(reader_);
    std::uint64_t const fileSize = dataEnd(reader_);
    long long const size = asSigned(sizeSoFar());
    Partition const* const last = reader_.lastLoadedPartition();
    Partition const* const footer = isFooter(last) && hasArrivedUpToBody(reader_, *last) ? last : nullptr;

    long long const estimate = estimateDuration(size, footer);
    // When the file is complete and tells nothing new, what its header says is final.
    duration_ = estimate > 0 ? inEditUnits(estimate) : footer ? inEditUnits(metadataInfo_.duration) : -1;
    streaming_ = !footer || fileSize != sizeAtLastEstimate_;
    sizeAtLastEstimate_ = fileSize;
}

// Returns 0 when there is no telling. The footer is null until it has arrived.
long long ContentStorageReader::estimateDuration(long long size, Partition const* footer) const
{
    if (editUnitByteCount() != 0 && size > 0)
        return roundedUp(Templates::Rational<long long>(size, editUnitByteCount()));
    if (long long const stated = footer ? durationFromFooter(*footer) : 0; stated > 0)
        return stated;

    long long const indexed = std::max(seeker_->getDurationFromIndexTable(), 0LL);
    // The call above has taken the average from the newest index entry.
    Rational<long long> const average = seeker_->averageEditUnitByteCount();
    if (average <= 0 || (footer && indexed > 0))
        return indexed;
    // The bytes from the last indexed edit unit on are taken to hold edit units of the average size.
    long long const lastIndexed = std::max(indexed - 1, 0LL);
    std::uint64_t offset = 0;
    if (lastIndexed > 0 && !seeker_->byteOffsetForEditUnit(lastIndexed, offset))
        return indexed;
    return std::max(indexed, roundedUp(lastIndexed + (size - static_cast<long long>(offset)) / average));
}

// Returns 0 or less when the footer does not tell.
long long ContentStorageReader::durationFromFooter(Partition const& footer) const
{
    Types::UMID32 const* const packageUID = containerData_.linkedPackageUID();
    Templates::SharedPtr<Metadata::PartitionMetadata> const metadata = packageUID ? footer.metadata() : nullptr;
    Preface const* const preface = metadata ? findPreface(*metadata) : nullptr;
    ContentStorage const* const storage = preface ? preface->contentStorage() : nullptr;
    EssenceContainerData const* const finalData = storage ? storage->essenceContainerData(*packageUID) : nullptr;
    return finalData ? roundedUp(readMetadataInfo(*finalData, metadataInfo_.unitRate).duration) : 0;
}

} // namespace Quorvel::MXFIO
