#include <Quorvel/MXFIO/ContentStorageReader.h>

#include "ContainerWalker.h"
#include "FileLayout.h"
#include "Lookup.h"
#include "ProfileOptions.h"
#include "TrackNumbers.h"
#include "UnfinishedClip.h"

#include <Quorvel/DataIO/StreamingDataSource.h>
#include <Quorvel/GenericContainer/RP224UniversalLabels.h>
#include <Quorvel/KLV/Sizes.h>
#include <Quorvel/MXFIO/Reader2.h>
#include <Quorvel/MXFIO/Seeker.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/Children.h>
#include <Quorvel/Metadata/Structural/EssenceContainerData.h>
#include <Quorvel/Metadata/Structural/FileDescriptor.h>
#include <Quorvel/Metadata/Structural/Sequence.h>
#include <Quorvel/Metadata/Structural/SourcePackage.h>
#include <Quorvel/Metadata/Structural/TimelineTrack.h>
#include <Quorvel/Types/ValueOr.h>
#include <Quorvel/Utils/Padding.h>

#include <algorithm>
#include <utility>

namespace Quorvel::MXFIO {

namespace {

using namespace Metadata::Structural;
using GenericContainer::RP224UniversalLabels;

/// So many bytes that are no KLV packet may stand in the first content package.
constexpr std::uint32_t MAX_SKIP_IN_FIRST_PACKAGE = 4096;

std::uint32_t bodySIDOf(EssenceContainerData const& containerData)
{
    QUORVEL_ENFORCE(InvalidID, containerData.bodySID(), "bodySID != 0", "missing bodySID from essenceContainerdata.");
    return containerData.bodySID()->value();
}

/// Passes over the system item and over fill and dark packets, of which so many may stand in one place.
std::optional<KLV::PacketHeader> nextEssence(ContainerWalker& walker)
{
    constexpr int MAX_PACKETS_BEFORE = 1000;
    for (int i = 0; i < MAX_PACKETS_BEFORE; ++i) {
        std::optional<KLV::PacketHeader> const header = walker.next(MAX_SKIP_IN_FIRST_PACKAGE);
        if (!header || isEssenceElement(header->key))
            return header;
    }
    return std::nullopt;
}

/// Tells whether more essence follows in the container, as far as the data go.
bool hasMoreEssence(ContainerWalker& walker)
{
    try {
        return nextEssence(walker).has_value();
    } catch (Exceptions::KeyNotFound const&) {
        return true;
    }
}

bool isOPAtom(Partition const& partition)
{
    constexpr int ITEM_COMPLEXITY_BYTE = 12;
    constexpr std::uint8_t ATOM = 0x10;
    return partition.partitionPack().operationalPattern().rawBuffer()[ITEM_COMPLEXITY_BYTE] == ATOM;
}

bool isLabelledAsClip(FileDescriptor const* descriptor)
{
    Types::UniversalLabel const* const label = descriptor->essenceContainer();
    try {
        return label && RP224UniversalLabels::essenceContainerInfo(*label).wrapKind == RP224UniversalLabels::WRAP_CLIP;
    } catch (Exceptions::InvalidValue const&) { // The label names no wrapping that there is.
        return false;
    }
}

/// The label of several mappings names no wrapping, but those of the descriptors below it may.
bool holdsOnlyClips(FileDescriptor const* descriptor)
{
    std::vector<FileDescriptor*> const parts = descriptorsIn(dynamic_cast<MultipleDescriptor const*>(descriptor));
    return !parts.empty() && std::ranges::all_of(parts, isLabelledAsClip);
}

/// Without an index, only the tracks tell the rate of the content packages. It is that of the pictures, as sound may be
/// timed in samples or in frames of its own. Without pictures it is the lowest. A track without essence, such as that
/// of the timecode, has no item type in its number.
Templates::Rational<int> contentPackageRateOf(std::vector<TimelineTrack*> const& tracks)
{
    auto const rankAndRate = [](TimelineTrack const* track) {
        std::uint8_t const itemType = itemTypeOf(valueOr(track->trackNumber(), 0U));
        bool const isPicture = itemType == ItemType::CP_PICTURE || itemType == ItemType::GC_PICTURE;
        return std::pair(isPicture ? 0 : itemType != 0 ? 1 : 2, track->editRate()->value());
    };
    auto const best = std::ranges::min_element(tracks, {}, rankAndRate);
    return best != tracks.end() ? (*best)->editRate()->value() : 0;
}

/// Tells whether the partition says that its footer starts right behind the packet, or the fill item after that.
bool reachesFooter(Reader const& reader, Partition const& partition, KLV::PacketHeader const& packet)
{
    Packs::PartitionPack const& pack = partition.partitionPack();
    std::uint64_t const end = packet.endOffset();
    std::uint64_t const footer = Templates::saturatingSum(reader.runInLength(), pack.footerPartition());
    std::uint64_t const sizeSoFar = Templates::saturatingDifference(end, partition.partitionAbsoluteOffset());
    return end <= footer && footer - end <= Utils::alignBytes(pack.kagSize(), sizeSoFar, KLV::SMALLEST_FILL_ITEM);
}

/// On a source that grows, this waits for the first essence of the container. An index that stands before it has then
/// arrived too, and the seeker, which does not wait, finds it.
void waitForEssence(Reader& reader, std::uint32_t bodySID)
{
    if (mayGrow(reader))
        skipEmptyBodies(reader, firstPartitionOf(reader, bodySID), bodySID); // The search waits.
}

bool leadsToFooter(Reader& reader, Partition* partition)
{
    while (partition && !isFooter(partition))
        partition = reader.nextPartition(partition);
    return partition;
}

} // namespace

ContentStorageReader::ContentStorageReader(Reader& reader, EssenceContainerData& containerData, bool loadRIP,
    bool scanContainerSize, Templates::SharedPtr<ContentStorageProfile> profile)
    : reader_(reader),
      reader2_(dynamic_cast<Reader2*>(&reader)),
      containerData_(containerData),
      profile_(std::move(profile)),
      bodySID_(bodySIDOf(containerData))
{
    waitForEssence(reader_, bodySID_);
    streaming_ = isStreaming();
    std::uint32_t const indexSID = containerData.indexSID() ? containerData.indexSID()->value() : 0;
    seeker_ = std::make_unique<Seeker>(reader_, loadRIP && !streaming_, bodySID_, indexSID, streaming_, profile_);
    walker_ = std::make_unique<ContainerWalker>(reader_, *seeker_, bodySID_);
    metadataInfo_ = readMetadataInfo(containerData_, seeker_->indexEditRate());
    editRate_ = metadataInfo_.unitRate;
    duration_ = metadataInfo_.duration;

    bool const hasPartition = walker_->rewind();
    if (hasPartition)
        learnWrappingAndElements();
    if (hasPartition && scanContainerSize)
        measureAverageEditUnitSize();
    if (wrapping_ == Wrapping::CLIP)
        makeClipOneEditUnit();
    if (streaming_ && reader2_) {
        QUORVEL_ENFORCE(
            NotFound, hasPartition, "bodySIDPartition != 0", "Unable to find partition for the bodySID specified.");
        sizeAtLastEstimate_ = dataEnd(reader_);
        refreshSource();
    }
    walker_->rewind();
}

bool ContentStorageReader::isStreaming() const
{
    if (!reader2_)
        return dynamic_cast<DataIO::StreamingDataSource*>(&reader_.source());
    std::uint64_t const window = optionOr(profile_.get(), &ContentStorageProfile::lastPartitionSearchWindow, 0);
    Partition const* const last = window != 0 ? reader2_->lastPartition(window) : reader2_->footerPartition();
    // The index of a footer that has only partly arrived is still to come.
    return !isFooter(last) || (mayGrow(reader_) && !hasArrivedUpToBody(reader_, *last));
}

ContentStorageReader::MetadataInfo ContentStorageReader::readMetadataInfo(
    EssenceContainerData const& containerData, Templates::Rational<int> const& indexEditRate)
{
    QUORVEL_ENFORCE(OperationNotAllowed, dynamic_cast<Metadata::PartitionMetadata*>(containerData.owner()),
        "metadata != 0", "Invalid MetadataSetOwner. Only PartitionMetadata is supported.");
    MetadataInfo info;
    GenericPackage const* const package = containerData.linkedPackage();
    std::vector<TimelineTrack*> tracks = package ? tracksOf<TimelineTrack>(*package) : std::vector<TimelineTrack*>();
    std::erase_if(tracks, [](TimelineTrack const* track) {
        return !track->sequence() || !track->editRate() || track->editRate()->isUndefined();
    });
    info.unitRate = indexEditRate != 0 ? indexEditRate : contentPackageRateOf(tracks);
    for (TimelineTrack const* const track : tracks)
        addTrackInfo(*track, info);
    return info;
}

void ContentStorageReader::addTrackInfo(TimelineTrack const& track, MetadataInfo& info)
{
    if (track.trackNumber() && track.trackID())
        info.trackNumber2TrackID.emplace(track.trackNumber()->value(), track.trackID()->value());
    Types::Length const* const duration = track.sequence()->duration();
    if (!duration)
        return;
    Templates::Rational<int> const rate = track.editRate()->value();
    info.lastTrackEditRate = rate;
    if (duration->value() >= 0)
        info.duration = std::max(info.duration, editUnitsConverter(duration->value(), rate, info.unitRate));
    if (track.origin())
        info.origin = std::max(info.origin, editUnitsConverter(track.origin()->value(), rate, info.unitRate));
}

void ContentStorageReader::learnWrappingAndElements()
{
    std::optional<Wrapping> const labelled = labelledWrapping();
    wrapping_ = labelled.value_or(Wrapping::FRAME);
    Partition* const first = skipEmptyBodies(reader_, walker_->place().partition, bodySID_);
    if (first)
        walker_->goToBodyOf(*first);
    if (!first || !(firstPacket_ = nextEssence(*walker_)))
        return;
    // Some writers of OP-Atom put their clip under the label of frame wrapping.
    if ((wrapping_ == Wrapping::CLIP || isOPAtom(*first)) && isUnfinishedClip(reader_, *firstPacket_)) {
        wrapping_ = Wrapping::CLIP;
        firstPacket_->length = lengthOfUnfinishedClip(reader_, *first, *firstPacket_);
        walker_->correctLength(*firstPacket_);
    } else if (wrapping_ == Wrapping::FRAME) {
        wrapping_ = evidentWrapping(labelled.has_value());
    }
    std::vector<std::uint32_t> trackNumbers;
    for (auto const& [trackNumber, trackID] : metadataInfo_.trackNumber2TrackID) {
        if (itemTypeOf(trackNumber) != 0) // The others, such as timecode tracks, have no essence.
            trackNumbers.push_back(trackNumber);
    }
    seeker_->fillTrackNumbers(first, MAX_SKIP_IN_FIRST_PACKAGE, wrapping_ == Wrapping::CLIP,
        wrapping_ == Wrapping::CUSTOM, !labelled, trackNumbers);
}

std::optional<ContentStorageReader::Wrapping> ContentStorageReader::labelledWrapping() const
{
    auto const* const package = dynamic_cast<SourcePackage const*>(containerData_.linkedPackage());
    QUORVEL_ENFORCE(BrokenLink, package, "linkedPackage != 0", "Source package not found.");
    auto const* const descriptor = dynamic_cast<FileDescriptor const*>(package->descriptor());
    QUORVEL_ENFORCE(BrokenLink, descriptor, "descriptor != 0", "File Descriptor not found.");
    Types::UniversalLabel const* const label = descriptor->essenceContainer();
    QUORVEL_ENFORCE(NotFound, label, "essenceContainerUL != 0", "Essence Container UL not found.");

    auto const [essenceKind, wrapKind] = RP224UniversalLabels::essenceContainerInfo(*label);
    if (essenceKind == RP224UniversalLabels::ESSENCE_UNKNOWN) {
        bool const holdsClips = !hasIndexingInformation() && holdsOnlyClips(descriptor); // An index tells by itself.
        return holdsClips ? std::optional(Wrapping::CLIP) : std::nullopt;
    }
    if (wrapKind == RP224UniversalLabels::WRAP_CLIP)
        return Wrapping::CLIP;
    return wrapKind == RP224UniversalLabels::WRAP_OTHER ? Wrapping::CUSTOM : Wrapping::FRAME;
}

// Some writers put a clip under the label of frame wrapping. The walker stands behind the first packet.
ContentStorageReader::Wrapping ContentStorageReader::evidentWrapping(bool isLabelled)
{
    std::uint64_t secondUnit = 0;
    bool const hasIndex = seeker_->containsIndexInformation();
    // In frame wrapping the second edit unit lies behind the first value by at least its key and length.
    bool const holdsFirstUnit = hasIndex && seeker_->byteOffsetForEditUnit(1, secondUnit) && secondUnit > 0 &&
                                secondUnit <= firstPacket_->length;
    if (hasIndex ? !holdsFirstUnit : metadataInfo_.duration <= 1)
        return Wrapping::FRAME;

    Partition* const first = walker_->place().partition;
    if (reachesFooter(reader_, *first, *firstPacket_))
        return Wrapping::CLIP;
    // Without an index there is no telling before something has arrived behind the packet. Frames are waited for
    // anyway, to learn the elements.
    std::optional<Lookup> lookup;
    if (hasIndex)
        lookup.emplace(reader_);
    if (!hasMoreEssence(*walker_))
        return hasIndex || leadsToFooter(reader_, first) ? Wrapping::CLIP : Wrapping::FRAME;
    bool const holdsSeveralUnits = editUnitByteCount() != 0 && editUnitByteCount() < firstPacket_->length;
    return !isLabelled && holdsSeveralUnits ? Wrapping::CUSTOM : Wrapping::FRAME;
}

} // namespace Quorvel::MXFIO
