// Builds the header metadata of a file with one picture track, writes it as a header partition and reads it back.

#include <Quorvel/DataIO/File/FileDataSink.h>
#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/KLV/Reader.h>
#include <Quorvel/MetaMetadata/Loading/BinaryLoader.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/PrefaceFunctions.h>
#include <Quorvel/Metadata/Structural/Sets.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataULs.h>
#include <Quorvel/Types/Factories/TimeStamp.h>
#include <Quorvel/Types/Factories/UID.h>
#include <Quorvel/Utils/Text.h>

#include <cstdio>

using namespace Quorvel;
using namespace Quorvel::Metadata;
using namespace Quorvel::Metadata::Structural;
namespace Keys = StructuralMetadataKeys;
namespace UID = Types::Factories::UID;

namespace {

constexpr KLV::ValueLabel<"01.0d.01.02.01.01.01.01.00"> OP1A;
constexpr KLV::ValueLabel<"01.0d.01.03.01.02.05.7f.01"> UNCOMPRESSED_PICTURES;
constexpr int FRAME_RATE = 25;
constexpr int DURATION = 10 * FRAME_RATE;
constexpr unsigned int PICTURE_TRACK = 2;

PartitionMetadata emptyMetadata(std::unique_ptr<Packs::PrimerPack> primer)
{
    Templates::SharedPtr<MetaMetadata::Dictionary> dictionary(new MetaMetadata::Dictionary);
    MetaMetadata::Loading::BinaryLoader().load(DICTIONARY, *dictionary);
    return PartitionMetadata(std::make_unique<PartitionDictionary>(dictionary, std::move(primer)));
}

template <typename Set>
Set& create(PartitionMetadata& metadata, KLV::Key const& key)
{
    return dynamic_cast<Set&>(*metadata.createMetadataSet(key));
}

/// For the setters, which take pointers because null removes a property.
template <typename Value>
Value const* to(Value const& value)
{
    return &value;
}

/// Adds a timecode track and a picture track. The picture comes from that of the source, when there is one.
void addTracks(PartitionMetadata& metadata, GenericPackage& package, GenericPackage const* source)
{
    auto const& timecode = DataDefinitionULs::timecode12MInactive();
    Track const* track =
        createTimelineTrack(metadata, package, timecode, 1, 0, Types::Position(0), FRAME_RATE, DURATION);
    auto& component = create<TimecodeComponent>(metadata, Keys::timecodeComponent());
    component.dataDefinition(&timecode);
    component.duration(to(Types::Length(DURATION)));
    component.roundedTimecodeBase(to(Types::UInt16(FRAME_RATE)));
    component.startTimecode(to(Types::Position(10 * 3600 * FRAME_RATE)));
    component.dropFrame(to(Types::Boolean(false)));
    track->sequence()->addStructuralComponent(0, &component);

    auto const& picture = DataDefinitionULs::picture();
    track = createTimelineTrack(metadata, package, picture, PICTURE_TRACK, 0, Types::Position(0), FRAME_RATE, DURATION);
    SourceClip* const clip = addSourceClip(metadata, track->sequence(), picture, 0, DURATION);
    if (source) {
        clip->sourcePackage(source);
        clip->sourceTrack(source->track(Types::UInt32(PICTURE_TRACK)));
    }
}

template <typename Package>
Package& createPackage(PartitionMetadata& metadata, KLV::Key const& key, GenericPackage const* source)
{
    auto& package = create<Package>(metadata, key);
    package.packageUID(to(UID::generateBasicUMID(
        UID::MATERIAL_PICTURE, UID::MNMI_UUID, UID::INSTANCE_NOT_DEFINED, UID::TIME_SNAP_VERSION_1, 0)));
    package.packageCreationDate(to(Types::Factories::TimeStamp::getCurrentDate()));
    package.packageModifiedDate(package.packageCreationDate());
    addTracks(metadata, package, source);
    return package;
}

void describePicture(PartitionMetadata& metadata, SourcePackage& package)
{
    auto& descriptor = create<CDCIEssenceDescriptor>(metadata, Keys::cdciEssenceDescriptor());
    descriptor.linkedTrack(package.track(Types::UInt32(PICTURE_TRACK)));
    descriptor.essenceContainer(&UNCOMPRESSED_PICTURES());
    descriptor.sampleRate(to(Types::Rational(FRAME_RATE, 1)));
    descriptor.frameLayout(to(Types::UInt8(0)));
    descriptor.storedWidth(to(Types::UInt32(1920)));
    descriptor.storedHeight(to(Types::UInt32(1080)));
    descriptor.aspectRatio(to(Types::Rational(16, 9)));
    descriptor.addVideoLineMap(0, Types::Int32(42));
    descriptor.componentDepth(to(Types::UInt32(10)));
    descriptor.horizontalSubsampling(to(Types::UInt32(2)));
    package.descriptor(&descriptor);
}

void build(PartitionMetadata& metadata)
{
    auto& source = createPackage<SourcePackage>(metadata, Keys::sourcePackage(), nullptr);
    describePicture(metadata, source);
    auto& storage = create<ContentStorage>(metadata, Keys::contentStorage());
    storage.appendPackage(&createPackage<MaterialPackage>(metadata, Keys::materialPackage(), &source));
    storage.appendPackage(&source);

    auto& application = create<Identification>(metadata, Keys::identification());
    application.thisGenerationUID(to(UID::generateUUID(UID::TIME_SNAP_VERSION_1)));
    application.companyName(to(Types::UTF16String(L"A host's maker")));
    application.productName(to(Types::UTF16String(L"build_header")));
    application.versionString(to(Types::UTF16String(L"1")));
    application.productUID(to(Types::UUID(L"6ba7b810-9dad-11d1-80b4-00c04fd430c8", Types::RFC4122_REPRESENTATION)));
    application.modifiedDate(to(Types::Factories::TimeStamp::getCurrentDate()));

    auto& preface = create<Preface>(metadata, Keys::preface());
    preface.version(to(Types::VersionType(1, 3)));
    preface.lastModifiedDate(application.modifiedDate());
    preface.operationalPattern(&OP1A());
    preface.appendEssenceContainer(UNCOMPRESSED_PICTURES());
    preface.appendDMScheme(StructuralMetadataULs::null()); // the property must be there, though it is empty
    preface.removeDMScheme(0);
    preface.addIdentification(0, &application);
    preface.contentStorage(&storage);
}

bool write(PartitionMetadata& metadata, std::wstring const& path)
{
    auto const status = verifyPartitionMetadataStatus(metadata, true);
    Packs::PartitionPack pack(Packs::buildPartitionPackKey(Packs::PartitionPack::HEADER_PARTITION, status), 1, 0, 0,
        OP1A(), essenceContainers(metadata));
    pack.headerByteCount(metadata.serializedSize(true, true));
    DataIO::File::FileDataSink file(path.c_str(), false, -1);
    pack.serialize(file);
    metadata.serialize(file, true, PartitionMetadata::KeyOrder, true);
    return file.flush();
}

/// Reads it back, and says whether it is complete.
bool read(std::wstring const& path)
{
    DataIO::File::FileDataSource file(path.c_str(), -1);
    KLV::Reader reader(file);
    std::uint64_t skipped = 0;
    Packs::PartitionPack const pack(*reader.nextKLV(skipped, 0));
    PartitionMetadata metadata = emptyMetadata(std::make_unique<Packs::PrimerPack>(*reader.nextKLV(skipped, 0)));
    while (!file.endOfStream())
        metadata.load(*reader.nextKLV(skipped, 0));

    GenericPackage const& material = *findPreface(metadata)->contentStorage()->package(0);
    std::wstring const start = startTimecode(material).toString(true, false);
    std::printf("%u sets, material from %s\n", metadata.size(), Utils::wstringToString(start).c_str());
    return !pack.isOpen() && pack.isComplete();
}

} // namespace

int main(int argc, char* argv[])
{
    if (argc != 2) {
        std::fputs("Usage: build_header FILE\n", stderr);
        return 2;
    }
    std::wstring const path = Utils::stringToWstring(argv[1]);
    PartitionMetadata metadata = emptyMetadata(std::make_unique<Packs::PrimerPack>());
    build(metadata);
    return write(metadata, path) && read(path) ? 0 : 1;
}
