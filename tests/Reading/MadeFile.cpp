/*
 * Builds MXF bytes and header metadata in memory, so that the tests can give a reader layouts of
 * their choice, including wrong ones. Packets and index segments are made first and put into the
 * partitions of a MadeFile, whose bytes() derives the offsets and SIDs of each partition pack. The
 * result can then be damaged in place, or read through WatchedSource, which counts and throws on
 * demand. MadeHeader works apart from these bytes and describes tracks and SIDs that should match
 * them.
 */
#include "MadeFile.h"

#include <Quorvel/KLV/PacketBuffer.h>
#include <Quorvel/MXFIO/EssenceUtils.h>
#include <Quorvel/Metadata/SetProperty.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Types/Collection.h>
#include <Quorvel/Types/Factories/UID.h>

namespace Quorvel::Tests {

namespace {

using namespace Metadata::Structural;
using Metadata::setProperty;
using Packs::PartitionPack;
using Types::UInt32;

// The 20 bytes of key and length plus 88 of value, for a pack that lists no essence containers.
// offsets() adds this for each partition, so it must equal the size of the pack that bytes()
// writes.
constexpr std::uint64_t PACK_SIZE = 108;

// The length field takes 4 bytes whatever the size, which with the 16 of the key gives KL. The
// value "dark" makes a packet of 24 bytes.
Bytes packetWithKey(KLV::Key const& key, std::string const& value)
{
    KLV::PacketBuffer buffer(key, 4, value.size());
    buffer.write(reinterpret_cast<std::uint8_t const*>(value.data()), value.size());
    return bytesOf(buffer);
}

void append(Bytes& bytes, Bytes const& more) { bytes.insert(bytes.end(), more.begin(), more.end()); }

Types::UniversalLabel const& dataDefinitionOf(std::uint32_t trackNumber)
{
    // Compares only the highest byte: 0x16010102 is sound like SOUND, while SYSTEM and COMPOUND
    // count as picture.
    return trackNumber >> 24 == SOUND >> 24 ? DataDefinitionULs::audio() : DataDefinitionULs::picture();
}

} // namespace

Bytes packet(std::uint32_t trackNumber, std::string const& value)
{
    return packetWithKey(MXFIO::trackNumber2Key(UInt32(trackNumber)), value);
}

Bytes packets(std::uint32_t trackNumber, std::vector<std::string> const& values)
{
    Bytes bytes;
    for (std::string const& value : values)
        append(bytes, packet(trackNumber, value));
    return bytes;
}

Bytes fill(std::size_t valueLength) { return packetWithKey(KLV::fillItemKey(), std::string(valueLength, '\0')); }

Bytes darkPacket(std::uint32_t trackNumber)
{
    Bytes bytes = packet(trackNumber, "dark");
    bytes[8] = 0x0E;
    bytes[9] = 0x7F;
    return bytes;
}

Bytes Segment::bytes() const
{
    IndexTables::IndexTableSegment segment(4);
    segment.bodySID(UInt32(bodySID));
    segment.indexSID(UInt32(indexSID));
    segment.indexEditRate(Types::Rational(rate));
    segment.indexStartPosition(Types::Position(start));
    segment.indexDuration(Types::Length(duration.value_or(entries.size())));
    segment.editUnitByteCount(UInt32(editUnitByteCount));
    // Both counts come from the first entry and hold for the whole segment, so all entries need
    // the same shape. Without entries they are 0.
    segment.sliceCount(Types::UInt8(entries.empty() ? 0 : entries[0].sliceOffsetCount()));
    segment.posTableCount(Types::UInt8(entries.empty() ? 0 : entries[0].posTableCount()));
    for (auto const& delta : deltas)
        segment.addDeltaEntry(segment.deltaEntryCount(), delta);
    for (auto const& entry : entries)
        segment.addIndexEntry(segment.indexEntryCount(), entry);
    return written(segment);
}

std::vector<IndexTables::IndexEntry> entriesAt(std::vector<std::uint64_t> const& offsets)
{
    return {offsets.begin(), offsets.end()};
}

std::vector<std::uint64_t> MadeFile::offsets() const
{
    // Each step adds the end of a partition, which is the start of the next; the end of the last
    // one is dropped. If the first has a body of 21 bytes and no index, the second starts at 129.
    // The run-in is not counted.
    std::vector<std::uint64_t> result{0};
    for (MadePartition const& partition : partitions)
        result.push_back(result.back() + PACK_SIZE + partition.index.size() + partition.body.size());
    result.pop_back();
    return result;
}

Bytes MadeFile::bytes() const
{
    std::vector<std::uint64_t> const starts = offsets();
    std::map<std::uint32_t, std::uint64_t> containerSizes;
    Packs::RandomIndexPack rip;
    Bytes file(runIn, 'r');
    for (std::size_t i = 0; i < partitions.size(); ++i) {
        MadePartition const& made = partitions[i];
        bool const isFooter = hasFooter && i + 1 == partitions.size();
        // The header wins over the footer: a single partition is a header even with hasFooter, and
        // the footer offset in its pack is then 0.
        auto const kind = i == 0     ? PartitionPack::HEADER_PARTITION
                          : isFooter ? PartitionPack::FOOTER_PARTITION
                                     : PartitionPack::BODY_PARTITION;
        std::uint32_t const bodySID = made.bodySID.value_or(made.body.empty() ? 0 : BODY_SID);
        PartitionPack pack(Packs::buildPartitionPackKey(kind, false, true), 1, starts[i],
            made.bodyOffset.value_or(containerSizes[bodySID]), UNKNOWN_WRAPPING(), nullptr);
        pack.previousPartition(i == 0 ? 0 : starts[i - 1]);
        pack.footerPartition(hasFooter && headerNamesFooter ? starts.back() : 0);
        pack.bodySID(bodySID);
        pack.indexSID(made.index.empty() ? 0 : made.indexSID);
        pack.indexByteCount(made.index.size() + made.indexByteCountError);
        append(file, joined({written(pack), made.index, made.body}));
        // Must follow the making of the pack, whose BodyOffset counts only earlier bodies. Three
        // bodies of 21 bytes get the offsets 0, 21 and 42.
        containerSizes[bodySID] += made.body.size();
        rip.add(bodySID, starts[i]);
    }
    if (hasFooter && hasRIP)
        append(file, written(rip));
    return file;
}

void patch(Bytes& file, std::uint64_t partitionOffset, PackField field, std::uint64_t value)
{
    // Overwrites eight bytes, the width of each PackField. The offset counts from the start of the
    // file, so a run-in has to be added to what offsets() gives.
    ByteCoders::storeBigEndian(value, &file.at(partitionOffset + field));
}

void damageFirstSet(Bytes& file)
{
    Bytes const instanceUID{0x3C, 0x0A, 0x00, 0x10};
    auto const firstItem = std::search(file.begin(), file.end(), instanceUID.begin(), instanceUID.end());
    // The byte ahead of the first item is the lowest of the set's length, so the set must be
    // shorter than 256 bytes and begin with its InstanceUID.
    std::uint8_t const setLength = firstItem[-1];
    // Tag and length take four bytes, and with this value the item ends one byte before the set. A
    // set of 100 bytes gets 95, as 4 + 95 = 99.
    firstItem[3] = static_cast<std::uint8_t>(setLength - instanceUID.size() - 1);
}

std::uint64_t WatchedSource::read(std::uint8_t* buffer, std::uint64_t size)
{
    // The count is compared before it is lowered. With 2, two reads succeed, the third throws and
    // leaves -1, and later reads succeed again. While failsToRead is set, the count stands still.
    if (failsToRead || (readsBeforeFailure && (*readsBeforeFailure)-- == 0))
        QUORVEL_THROW(IOError, "The disk is gone.");
    bytesRead += size;
    return MemoryDataSource::read(buffer, std::min(size, largestRead));
}

std::uint64_t WatchedSource::skip(std::uint64_t size)
{
    if (failsToSkip)
        QUORVEL_THROW(IOError, "The disk is gone.");
    return MemoryDataSource::skip(size);
}

std::uint64_t WatchedSource::seek(std::uint64_t position)
{
    ++seeks;
    return MemoryDataSource::seek(position);
}

template <typename Set>
Set* MadeHeader::make(KLV::Key const& key)
{
    return dynamic_cast<Set*>(metadata_->createMetadataSet(key));
}

template <typename Package>
Package* MadeHeader::makePackage(KLV::Key const& key)
{
    using namespace Types::Factories::UID;
    auto* const package = make<Package>(key);
    setProperty(*package, &GenericPackage::packageUID,
        generateBasicUMID(MATERIAL_MIXED, MNMI_UUID, INSTANCE_RANDOM, TIME_SNAP_VERSION_4, 0));
    // Needs the content storage, so the constructor sets that before it makes the material
    // package.
    preface_->contentStorage()->appendPackage(package);
    return package;
}

// metadata_ is declared ahead of preface_ and so exists when make() uses it here.
MadeHeader::MadeHeader() : preface_(make<Preface>(StructuralMetadataKeys::preface()))
{
    preface_->contentStorage(make<ContentStorage>(StructuralMetadataKeys::contentStorage()));
    material_ = makePackage<MaterialPackage>(StructuralMetadataKeys::materialPackage());
}

SourcePackage* MadeHeader::addContainer(Types::UniversalLabel const& wrapping, std::vector<SourceTrack> const& tracks,
    std::uint32_t bodySID, std::uint32_t indexSID)
{
    auto* const package = makePackage<SourcePackage>(StructuralMetadataKeys::sourcePackage());
    for (SourceTrack const& track : tracks) {
        auto const& kind = dataDefinitionOf(track.trackNumber);
        // tracksCount() is read before the track is added, so the IDs run from 1.
        TimelineTrack const* const made = createTimelineTrack(*metadata_, *package, kind, package->tracksCount() + 1,
            track.trackNumber, Types::Position(track.origin), track.rate, track.duration);
        addSourceClip(*metadata_, made->sequence(), kind, 0, track.duration);
    }
    auto* const descriptor = make<FileDescriptor>(StructuralMetadataKeys::cdciEssenceDescriptor());
    descriptor->essenceContainer(&wrapping);
    package->descriptor(descriptor);

    auto* const data = make<EssenceContainerData>(StructuralMetadataKeys::essenceContainerData());
    data->linkedPackage(package);
    setProperty(*data, &EssenceContainerData::bodySID, bodySID);
    setProperty(*data, &EssenceContainerData::indexSID, indexSID);
    preface_->contentStorage()->appendEssenceContainerData(data);
    return package;
}

void MadeHeader::addMaterialTrack(std::vector<Clip> const& clips, Rate const& rate)
{
    // The track needs its length when it is made, so the clips are summed first: 10 and 15 give
    // 25.
    long long duration = 0;
    for (Clip const& clip : clips)
        duration += clip.duration;
    TimelineTrack const* const track = createTimelineTrack(*metadata_, *material_, DataDefinitionULs::picture(),
        material_->tracksCount() + 1, 0, Types::Position(0), rate, duration);
    for (Clip const& clip : clips) {
        SourceClip* const made =
            addSourceClip(*metadata_, track->sequence(), DataDefinitionULs::picture(), clip.start, clip.duration);
        made->sourcePackage(clip.package);
        setProperty(*made, &SourceClip::sourceTrackID, clip.trackID);
    }
}

std::unique_ptr<MXFIO::ContentStorageReader> MadeHeader::container(
    MXFIO::Reader& reader, Templates::SharedPtr<MXFIO::ContentStorageProfile> const& profile) const
{
    // Takes entry 0, so addContainer() has to come first.
    return std::make_unique<MXFIO::ContentStorageReader>(
        reader, *preface_->contentStorage()->essenceContainerData(0), true, true, profile);
}

std::unique_ptr<MXFIO::EssenceReader> MadeHeader::essence(MXFIO::Reader& reader, GenericPackage const* package,
    Templates::SharedPtr<MXFIO::ContentStorageProfile> const& profile) const
{
    return std::make_unique<MXFIO::EssenceReader>(
        reader, *preface_, package ? *package : *material_, false, false, profile);
}

} // namespace Quorvel::Tests
