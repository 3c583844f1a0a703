/*
 * Prepares the lookup of edit units for one bodySID and indexSID: it chooses how index segments
 * and partitions are found, then takes edit rate and sizes from the first segment. The choice
 * rests on whether the reader is a Reader2, whether it has a random index pack and whether the
 * file is streamed. The index providers share indexTableCache_ with segmentOf(), which hands out
 * segments from that cache and remembers the latest in recentSegment_. A profile set later may
 * replace the providers, but the cache stays.
 */
#include <Quorvel/MXFIO/Seeker.h>

#include "FileLayout.h"
#include "Lookup.h"
#include "ProfileOptions.h"
#include "SegmentCoverage.h"
#include "TrackNumbers.h"

#include <Quorvel/MXFIO/BasicPartitionProvider.h>
#include <Quorvel/MXFIO/DelayLoadITEstimateProvider.h>
#include <Quorvel/MXFIO/EstimatePartitionProvider.h>
#include <Quorvel/MXFIO/FixedEditUnitCountPartitionProvider.h>
#include <Quorvel/MXFIO/IndexTableCompleteCache.h>
#include <Quorvel/MXFIO/IndexTableNullProvider.h>
#include <Quorvel/MXFIO/IndexTableParseOnRequestProvider.h>
#include <Quorvel/MXFIO/IndexTablePositionEstimateProvider.h>
#include <Quorvel/MXFIO/IndexTableStreamingProvider.h>
#include <Quorvel/MXFIO/Reader2.h>
#include <Quorvel/MXFIO/StreamingPartitionProvider.h>

namespace Quorvel::MXFIO {

using Profile = ContentStorageProfile;

namespace {

/// Returns the first packet in the body that is neither fill nor part of a system item.
std::optional<KLV::PacketHeader> firstElementOf(Reader& reader, Partition const& partition)
{
    partition.rewind();
    std::optional<KLV::PacketHeader> header;
    while ((header = partition.nextBodyHeader(reader.maximumToSkip())) && !isEssenceElement(header->key))
        reader.klvReader().skipValue(*header);
    return header;
}

} // namespace

Seeker::Seeker(Reader& reader, bool loadRIP, std::uint32_t bodySID, std::uint32_t indexSID, bool streaming,
    Templates::SharedPtr<Profile> const& profile)
    : reader_(reader),
      reader2_(dynamic_cast<Reader2*>(&reader)),
      bodySID_(bodySID),
      indexSID_(indexSID),
      delayParseIndexTableSegments_(optionOr(profile.get(), &Profile::delayParseIndexTableSegments, true)),
      indexTableCache_(new IndexTableCompleteCache(indexSID, bodySID))
{
    Lookup const lookup(reader_);
    // The random index pack is loaded first, because the choice of both providers below depends on
    // rip().
    if (loadRIP)
        reader_.loadRIP();
    if (reader2_ && !streaming && !reader_.rip())
        learnPartitionsFromFooter();
    chooseIndexTableProvider(streaming, profile.get());
    choosePartitionProvider(streaming);
    // This needs the index provider, so it comes after that is chosen. It must precede
    // loadFirstIndexSegmentInfo(), which would otherwise take its values from an index that is
    // about to be dropped.
    if (misplacesFirstEditUnit())
        ignoreIndex();
    loadFirstIndexSegmentInfo();
    applyPartitionOptions(profile);
    forceRandomAccessFlagCheck_ = optionOr(profile.get(), &Profile::forceRandomAccessFlagCheck, false);
    customWrapping_.analysisDue = !optionOr(profile.get(), &Profile::skipSeekingCapabilityComputation, false);
}

Seeker::~Seeker() = default;

void Seeker::setContentStorageProfile(Templates::SharedPtr<Profile> const& profile)
{
    if (!profile)
        return;
    Lookup const lookup(reader_);
    // An option that the profile does not answer keeps its present value.
    delayParseIndexTableSegments_ =
        optionOr(profile.get(), &Profile::delayParseIndexTableSegments, delayParseIndexTableSegments_);
    IndexTableProvider* const provider = indexTableProvider_.get();
    if (auto* const streamingProvider = dynamic_cast<IndexTableStreamingProvider*>(provider))
        streamingProvider->setProfile(*profile);
    else if (delayParseIndexTableSegments_ ? dynamic_cast<IndexTablePositionEstimateProvider*>(provider) != nullptr
                                           : dynamic_cast<DelayLoadITEstimateProvider*>(provider) != nullptr)
        loadEstimateProvider();
    applyPartitionOptions(profile);
    forceRandomAccessFlagCheck_ =
        optionOr(profile.get(), &Profile::forceRandomAccessFlagCheck, forceRandomAccessFlagCheck_);
}

// Following PreviousPartition reads one pack for each partition, where a forward walk would read every key.
void Seeker::learnPartitionsFromFooter()
{
    Partition* const footer = reader2_->footerPartition();
    try {
        // The result is not needed. The walk is made so that nextPartition() later finds the
        // partitions loaded.
        partitionsBehind(reader_, nullptr, footer);
    } catch (Exceptions::InvalidFormat const&) { // The forward walk may still get through.
    }
}

void Seeker::chooseIndexTableProvider(bool streaming, Profile const* profile)
{
    // The order of the cases matters. A plain Reader that streams ends at the last one, since
    // loadEstimateProvider() returns false without a Reader2.
    if (indexSID_ == 0)
        indexTableProvider_ = std::make_unique<IndexTableNullProvider>(indexTableCache_, indexSID_);
    else if (streaming && reader2_)
        indexTableProvider_ =
            std::make_unique<IndexTableStreamingProvider>(indexTableCache_, *reader2_, indexSID_, profile);
    else if (!loadEstimateProvider())
        indexTableProvider_ = std::make_unique<IndexTableParseOnRequestProvider>(indexTableCache_, reader_, indexSID_);
}

// The estimates start from the segments of the footer or, when that has none, of the last partition with an index.
bool Seeker::loadEstimateProvider()
{
    Partition* const footer = reader2_ && reader_.rip() ? reader2_->footerPartition() : nullptr;
    if (!footer)
        return false;
    auto const load =
        delayParseIndexTableSegments_ ? &Seeker::loadDelayLoadEstimateProvider : &Seeker::loadPositionEstimateProvider;
    if ((this->*load)(*footer))
        return true;
    Partition* const previous = reader_.previousIndexPartition(footer, indexSID_);
    return previous && (this->*load)(*previous);
}

bool Seeker::loadDelayLoadEstimateProvider(Partition& partition)
{
    partition.rewind();
    // Two segments are read only to choose the provider. The second call goes on where the first
    // stopped, so the partition is rewound once, before both.
    SharedIndexSegment const first = loadNextSegment(partition, indexSID_);
    if (!first)
        return false;
    // Segments that have to be numbered anew are parsed in their order.
    SharedIndexSegment const second = loadNextSegment(partition, indexSID_);
    if (second && continuesInStream(*first, *second))
        return loadPositionEstimateProvider(partition);
    indexTableProvider_ = std::make_unique<DelayLoadITEstimateProvider>(
        indexTableCache_, *reader2_, *reader_.rip(), indexSID_, bodySID_, &partition);
    return true;
}

bool Seeker::loadPositionEstimateProvider(Partition& partition)
{
    CoveredRun const run(loadPartitionSegments(&partition, indexSID_, *indexTableCache_));
    if (run.count <= 0)
        return false;
    indexTableProvider_ = std::make_unique<IndexTablePositionEstimateProvider>(
        indexTableCache_, *reader2_, *reader_.rip(), indexSID_, bodySID_, run.first, run.count, &partition);
    return true;
}

void Seeker::choosePartitionProvider(bool streaming)
{
    // The footer may take a long search, so the last case asks for it only when the file is not
    // streamed.
    if (reader2_ && streaming)
        partitionProvider_ = std::make_unique<StreamingPartitionProvider>(*reader2_, bodySID_);
    else if (reader2_ && reader_.rip())
        partitionProvider_ = std::make_unique<EstimatePartitionProvider>(*reader2_, *reader_.rip(), bodySID_);
    else
        partitionProvider_ = std::make_unique<BasicPartitionProvider>(
            reader_, bodySID_, streaming || (reader2_ && !reader2_->footerPartition()));
}

void Seeker::applyPartitionOptions(Templates::SharedPtr<Profile> const& profile)
{
    // The count itself is not used: it matters only whether the profile has an answer, as the new
    // provider is given the profile. Without an answer the present provider stays.
    std::uint64_t count = 0;
    Profile::Answer const answer = profile ? profile->editUnitsPerPartition(&count) : Profile::NO_ANSWER;
    if ((answer == Profile::ANSWERED || answer == Profile::ESTIMATED) && reader2_ && reader_.rip())
        partitionProvider_ =
            std::make_unique<FixedEditUnitCountPartitionProvider>(*reader2_, *reader_.rip(), bodySID_, profile);
}

// An index that numbers the edit units of each partition anew puts the first one behind other essence.
bool Seeker::misplacesFirstEditUnit() const
{
    IndexTables::IndexEntry const* const entry = indexEntryOf(0);
    if (!entry || entry->streamOffset() == 0)
        return false;
    Partition* const first = skipEmptyBodies(reader_, firstPartitionOf(reader_, bodySID_), bodySID_);
    std::optional<KLV::PacketHeader> const element = first ? firstElementOf(reader_, *first) : std::nullopt;
    // Fill and system items may precede the first element, so an offset above 0 is not wrong in
    // itself. If the body starts at 10000 and that element ends at 15000, an offset of 200 is
    // accepted, but one of 5000 or more lies behind the element.
    return element && entry->streamOffset() >= element->endOffset() - first->settledBodyAbsoluteOffset();
}

void Seeker::ignoreIndex()
{
    // This points into the old cache, so it is cleared before the cache is replaced and would
    // otherwise dangle.
    recentSegment_ = nullptr;
    indexTableCache_ = Templates::SharedPtr<IndexTableCache>(new IndexTableCompleteCache(indexSID_, bodySID_));
    indexTableProvider_ = std::make_unique<IndexTableNullProvider>(indexTableCache_, indexSID_);
}

void Seeker::loadFirstIndexSegmentInfo()
{
    Segment const* const first = segmentOf(0);
    if (!first)
        return;
    deltaEntryArray_ = first->deltaEntryArray();
    indexEditRate_ = editRateOf(*first);
    editUnitByteCount_ = editUnitByteCountOf(*first);
    // A byte count of 0 means that edit units vary in size, so there is nothing to compare later
    // segments with.
    if (editUnitByteCount_ == 0)
        return;
    // SMPTE ST 377-1 lets the first edit unit have a size, and so a segment, of its own.
    long long const duration = first->indexDuration().value();
    bool const isOfFirstUnitOnly = startOf(*first) == 0 && duration == 1;
    firstEditUnitDiffers_ = isOfFirstUnitOnly && segmentOf(1);
    // After a first segment of 250 edit units, later segments must have the same byte count. After
    // one that holds only edit unit 0 they may differ, so the check is off, as it is for a
    // duration of 0.
    checkCBEEditUnitByteCount_ = duration > 0 && !isOfFirstUnitOnly;
}

Seeker::Segment const* Seeker::segmentOf(long long editUnit) const
{
    // The end is exclusive: a segment from 100 to 350 serves edit unit 349 but not 350.
    if (recentSegment_ && startOf(*recentSegment_) <= editUnit && editUnit < endOf(*recentSegment_))
        return recentSegment_;
    Lookup const lookup(reader_);
    // What a provider parses may duplicate a cached segment. Only the one in the cache stays alive.
    SharedIndexSegment const segment =
        indexTableProvider_->indexSegment(editUnit) ? indexTableCache_->indexSegment(editUnit) : nullptr;
    if (!segment)
        return nullptr;
    // The check comes before recentSegment_ is set, so a segment that fails it is not handed out
    // by the shortcut above on the next call.
    QUORVEL_ENFORCE(InvalidFormat, !checkCBEEditUnitByteCount_ || editUnitByteCountOf(*segment) == editUnitByteCount_,
        "editUnitByteCount_ == segment -> editUnitByteCount () -> value ()",
        "Found two CBE Index Table Segments with different edit unit byte count values for the same index SID. This is "
        "only allowed when the first entry is different, according to 11.1.9 in SMPTE ST 377-1:2013.");
    return recentSegment_ = segment.get();
}

} // namespace Quorvel::MXFIO
