#include "Checking.h"

#include "parts/EssenceTracks.h"

#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/MXFIO/EssenceReader.h>
#include <Quorvel/MXFIO/Reader2.h>
#include <Quorvel/Metadata/Listeners/MetadataSetRelationshipManager.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/PrefaceFunctions.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataULs.h>
#include <Quorvel/Utils/Text.h>

#include <algorithm>
#include <memory>
#include <set>
#include <stdexcept>
#include <utility>

namespace Jobs {

using namespace Quorvel;
using namespace Quorvel::Metadata::Structural;
using Packs::PartitionPack;

namespace {

/// Tells whether a key would be that of a known set if one of its bytes were another. The version may be any, and the
/// last bytes number the sets, of which there may be newer ones.
bool isNearlyKnown(KLV::Key const& key, MetaMetadata::Dictionary const& dictionary)
{
    constexpr int VERSION = 7, NUMBER = 13;
    auto const differsInOneByte = [&](auto const& entry) {
        int differences = 0;
        for (int i = 0; i < key.size(); ++i)
            if (i != VERSION && key[i] != entry.first[i])
                differences += i < NUMBER ? 1 : 2;
        return differences == 1;
    };
    return !dictionary.find(key) &&
           std::any_of(dictionary.metaMetadataSetBegin(), dictionary.metaMetadataSetEnd(), differsInOneByte);
}

/// Tells whether a property has a tag that means nothing in this file. Those of private properties have a label.
bool hasDamagedTag(std::unique_ptr<Metadata::Element> const& property)
{
    using MetaMetadata::UnknownAttribute;
    auto const* const unknown = dynamic_cast<UnknownAttribute const*>(property->metaAttribute().get());
    return unknown &&
           (unknown->reason() == UnknownAttribute::NotInPrimer || unknown->reason() == UnknownAttribute::NullLocalTag);
}

/// Tells whether a set is missing to which another refers, or is of an unknown class where only known ones may stand.
bool lacksSet(Metadata::PartitionMetadata& metadata)
{
    using Metadata::Listeners::MetadataSetRelationshipManager;
    using namespace StructuralMetadataULs;
    std::set<Types::UniversalLabel> const toKnownClasses{contentStorage(), identificationList(), packages(),
        essenceContainerData(), tracks(), sequence(), structuralComponents()};
    Templates::SharedPtr<MetadataSetRelationshipManager> const manager(new MetadataSetRelationshipManager(&metadata));
    metadata.addMetadataListener(manager, true);
    bool const hasDarkSets = metadata.darkBegin() != metadata.darkEnd(); // Others may refer to them.
    for (auto const& [identity, references] : manager->uuid2ReferencesMap())
        for (Metadata::Element const* const reference : references->strongReferences) {
            auto const* const set = metadata.findFirst(instanceUID(), identity);
            bool const needsKnown =
                reference->metaElement() && toKnownClasses.contains(reference->metaElement()->universalLabel());
            if (set ? needsKnown && !set->metaMetadataSet() : needsKnown || !hasDarkSets)
                return true;
        }
    return false;
}

/// `Partition::metadata` leaves out damaged sets and properties. Here all sets are loaded once more to find them.
void checkSets(MXFIO::Reader const& reader, MXFIO::Partition const& partition, Faults& faults)
{
    DataIO::RandomAccessDataSource& file = reader.source();
    file.seek(partition.metadataAbsoluteOffset());
    KLV::Reader packets(file);
    std::uint64_t skipped = 0;
    auto primer = std::make_unique<Packs::PrimerPack>(*packets.nextKLV(skipped, 0));
    Metadata::PartitionMetadata metadata(
        std::make_unique<Metadata::PartitionDictionary>(reader.dictionary(), std::move(primer)));
    while (file.absoluteOffset() < partition.indexTableAbsoluteOffset()) {
        auto const packet = packets.nextKLV(skipped, 0);
        if (isNearlyKnown(packet->key(), *reader.dictionary()))
            faults.push_back("The key of a set is damaged.");
        try {
            if (packet->key()[4] == 2) // This is a set, and no fill item.
                metadata.load(*packet);
        } catch (Exceptions::InvalidLength const&) {
            faults.push_back("A set is cut off.");
        } catch (Exceptions::InvalidMetadataSet const&) {
            faults.push_back("A set is damaged.");
        }
        packet->value().discard(); // A packet that is dropped would hide what the source throws.
    }

    for (auto const& [key, set] : metadata)
        if (std::any_of(set->invalidBegin(), set->invalidEnd(), hasDamagedTag))
            faults.push_back("A set has a damaged property.");
    if (lacksSet(metadata))
        faults.push_back("A set is missing.");
    auto const status = Metadata::verifyPartitionMetadataStatus(metadata, true);
    bool const isOpen = status == PartitionPack::OPEN_INCOMPLETE || status == PartitionPack::OPEN_COMPLETE;
    if (isOpen && !partition.partitionPack().isOpen())
        faults.push_back("A set lacks a required property.");
}

MaterialPackage const* findPackage(Metadata::PartitionMetadata const* metadata, Faults& faults)
{
    try {
        return &materialPackageOf(metadata);
    } catch (std::runtime_error const& failure) {
        faults.push_back(failure.what());
        return nullptr;
    }
}

/// Tells whether a key is that of an essence element. The library reads some whose key is damaged, but not everybody
/// does.
bool isElementKey(KLV::Key const& key)
{
    constexpr std::uint8_t START[] = {0x06, 0x0E, 0x2B, 0x34, 0x01, 0x02, 0x01, 0x01};
    bool const isStandard = key[8] == 0x0D && key[9] == 0x01, isPrivate = key[8] == 0x0E;
    return std::equal(std::begin(START), std::end(START), key.rawBuffer()) && (isStandard || isPrivate) &&
           key[10] == 0x03 && key[11] == 0x01;
}

/// Passes over all essence, and compares its duration with what the header metadata says.
void checkEssence(MXFIO::Reader& reader, Preface const& preface, MaterialPackage const& package, Faults& faults)
{
    Templates::SharedPtr<MXFIO::ContentStorageProfile> const profile(new EditorProfile);
    MXFIO::EssenceReader essence(reader, preface, package, false, false, profile);
    bool const hasOneContainer = preface.contentStorage()->essenceContainerDataCount() == 1;
    std::map<std::uint32_t, Seconds> missing; // by TrackID
    for (TimelineTrack const* const track : essenceTracksOf(package))
        if (track->trackID() && track->editRate()) {
            Seconds start, end;
            if (!trackBoundsInSeconds(track, start, end)) // The file was written to a pipe.
                end = hasOneContainer ? essence.indexableDuration() : 0;
            missing[track->trackID()->value()] = end - start - 1 / Seconds(track->editRate()->value());
        }

    bool hasDamagedKey = false;
    essence.changeMasterEditRate(1); // Clips come in pieces of a second.
    for (MXFIO::EssenceReader::ElementEditUnit unit;;) {
        essence.nextElementEditUnit(0, unit);
        if (!unit.editUnit.packet)
            break;
        missing[unit.trackID] = missing[unit.trackID] - unit.duration;
        hasDamagedKey = hasDamagedKey || !isElementKey(unit.editUnit.packet->key());
    }
    if (hasDamagedKey)
        faults.push_back("The key of an essence packet is damaged.");
    if (essence.essenceTracks() == 0)
        faults.push_back("There is no essence.");
    for (std::uint32_t const trackID : essence.essenceTrackIDs())
        if (missing[trackID] >= 0) // Less than an edit unit may be missing, since sound ends within one.
            faults.push_back("Track " + std::to_string(trackID) + " is too short.");
}

/// Checks all but the packets.
void checkContent(MXFIO::Reader2& reader, bool mayBeOpen, Faults& faults)
{
    reader.loadRIP(); // Then nobody needs to search for partitions.
    for (auto* copy = reader.headerPartition(); copy; copy = reader.nextPartition(copy))
        if (copy->partitionPack().headerByteCount() > 0)
            checkSets(reader, *copy, faults);

    MXFIO::Partition const& partition = *reader.backwardFirstPartitionWithFinalMetadata();
    bool const isOpen = partition.partitionPack().isOpen();
    if (isOpen && mayBeOpen)
        std::erase(faults, END_IS_MISSING);
    else if (isOpen)
        faults.push_back("The header metadata was never finished.");
    auto const metadata = partition.metadata();
    if (MaterialPackage const* const package = findPackage(metadata.get(), faults))
        checkEssence(reader, *findPreface(*metadata), *package, faults);
}

} // namespace

Faults faultsOf(DataIO::RandomAccessDataSource& file, Dictionary const& dictionary, bool mayBeOpen)
{
    Faults faults;
    file.seek(0);
    checkPackets(file, faults);
    try {
        MXFIO::Reader2 reader(file, dictionary, MAXIMUM_TO_SKIP, MXFIO::Partition::DEFAULT_FLAGS);
        checkContent(reader, mayBeOpen, faults);
    } catch (Exceptions::IOError const&) {
        throw;
    } catch (Exceptions::BaseException const& failure) {
        if (faults.empty()) // Otherwise they are the reason.
            faults.push_back("It cannot be read: " + Utils::wstringToString(failure.message()));
    }
    return faults;
}

Faults faultsOf(wchar_t const* path, Dictionary const& dictionary, bool mayBeOpen)
{
    DataIO::File::FileDataSource file(path, 8 * 1024); // Of most packets only the first bytes are read.
    return faultsOf(file, dictionary, mayBeOpen);
}

void checkPackets(DataIO::DataSource& source, Faults& faults)
{
    Faults const found = CheckedStream(source).faults();
    faults.insert(faults.end(), found.begin(), found.end());
}

namespace {

/// Appends all bytes of a document that stand in a partition.
void readDocument(MXFIO::Partition const& partition, std::string& document)
{
    partition.gotoBodyRelativePosition(partition.partitionPack().bodyOffset());
    while (auto const packet = partition.nextBodyKLV(0)) {
        if (KLV::isFillItem(packet->key()))
            continue;
        for (std::uint8_t buffer[4096];
             std::uint64_t const size = std::min(packet->value().remaining(), std::uint64_t{sizeof buffer});) {
            packet->value().readValue(buffer, size); // This throws where the file is cut short.
            document.append(buffer, buffer + size);
        }
    }
}

/// Tells whether a part of a document or a whole one may be missing between a partition and the next that was found,
/// which is null behind the last. Essence may be missing there.
bool mayLackDocument(MXFIO::Reader& reader, MXFIO::Partition const& partition, MXFIO::Partition const* next)
{
    PartitionPack const& pack = partition.partitionPack();
    if (!next)
        return pack.isGenericStreamsPartition() || (pack.partitionKind() != PartitionPack::FOOTER_PARTITION &&
                                                       reader.headerPartition()->partitionPack().footerPartition() > 0);
    bool const isWhole = next->partitionAbsoluteOffset() - partition.partitionAbsoluteOffset() ==
                         next->partitionPack().thisPartition() - pack.thisPartition();
    bool const isNext = next->partitionPack().previousPartition() == pack.thisPartition();
    return !isWhole && (pack.isGenericStreamsPartition() || !isNext);
}

} // namespace

std::map<std::uint32_t, std::string> genericStreamsOf(MXFIO::Reader& reader)
{
    std::runtime_error const failure("Something is missing in the file, which may belong to a document.");
    MXFIO::Partition* partition = reader.headerPartition();
    if (!partition || partition->partitionPack().partitionKind() != PartitionPack::HEADER_PARTITION)
        throw failure;
    std::map<std::uint32_t, std::string> streams;
    while (partition) {
        if (partition->partitionPack().isGenericStreamsPartition())
            readDocument(*partition, streams[partition->partitionPack().bodySID()]);
        MXFIO::Partition* const next = reader.nextPartition(partition);
        if (mayLackDocument(reader, *partition, next))
            throw failure;
        partition = next;
    }
    return streams;
}

} // namespace Jobs
