// Builds header metadata from nothing, writes it as the header partition of an unfinished file and reads it back.

#include <Quorvel/DataIO/File/FileDataSink.h>
#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/KLV/Reader.h>
#include <Quorvel/MetaMetadata/Loading/BinaryLoader.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/Sets.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>

#include <cstdio>

using namespace Quorvel;
using namespace Quorvel::Metadata;
using namespace Quorvel::Metadata::Structural;
using Packs::PartitionPack, Packs::PrimerPack;
namespace Keys = StructuralMetadataKeys;

constexpr KLV::ValueLabel<"01.0d.01.02.01.01.01.01.00"> OP1A;

template <typename Set>
Set& create(PartitionMetadata& metadata, KLV::Key const& key)
{
    // The key and the class Set must belong together. A cast to a reference throws std::bad_cast
    // when they do not, so a mismatch ends here and not at some later setter.
    return dynamic_cast<Set&>(*metadata.createMetadataSet(key));
}

/// Setters take a pointer, because null removes a property.
template <typename Value>
Value const* to(Value const& value)
{
    // The pointer is often to a temporary, which lives until the end of the full expression. It
    // therefore suits the argument of a setter but must not be kept in a variable.
    return &value;
}

void build(PartitionMetadata& metadata)
{
    auto& application = create<Identification>(metadata, Keys::identification());
    application.companyName(to(Types::UTF16String(L"Host")));
    application.productName(to(Types::UTF16String(L"build_header")));
    auto& preface = create<Preface>(metadata, Keys::preface());
    auto& storage = create<ContentStorage>(metadata, Keys::contentStorage());
    preface.operationalPattern(&OP1A());
    preface.addIdentification(0, &application);
    preface.contentStorage(&storage);

    // Both packages must be in the storage before the loop below, because the loop finds them
    // through it.
    storage.appendPackage(&create<MaterialPackage>(metadata, Keys::materialPackage()));
    auto& source = create<SourcePackage>(metadata, Keys::sourcePackage());
    storage.appendPackage(&source);
    // The material and the source package get the same structure: track 1 with a timecode and
    // track 2 with a picture clip. The clip has the length 250 of its track, which is ten seconds
    // at 25 frames a second.
    for (unsigned int i = 0; i < storage.packagesCount(); ++i) {
        GenericPackage& package = *storage.package(i);
        auto const addTrack = [&](unsigned int id, Types::UniversalLabel const& kind) {
            return createTimelineTrack(metadata, package, kind, id, 0, Types::Position(0), 25, 250)->sequence();
        };
        auto& timecode = create<TimecodeComponent>(metadata, Keys::timecodeComponent());
        // The start is counted in frames: 10 * 3600 * 25 = 900000 stands for 10:00:00:00. No frame
        // numbers are dropped, since 25 is a whole rate.
        timecode.startTimecode(to(Types::Position(10 * 3600 * 25)));
        timecode.dropFrame(to(Types::Boolean(false)));
        addTrack(1, DataDefinitionULs::timecode12MInactive())->addStructuralComponent(0, &timecode);
        addSourceClip(metadata, addTrack(2, DataDefinitionULs::picture()), DataDefinitionULs::picture(), 0, 250);
    }

    // The source package alone gets a descriptor, since it is the one that stands for the stored
    // essence.
    auto& descriptor = create<CDCIEssenceDescriptor>(metadata, Keys::cdciEssenceDescriptor());
    descriptor.storedWidth(to(Types::UInt32(1920)));
    descriptor.storedHeight(to(Types::UInt32(1080)));
    source.descriptor(&descriptor);
}

int main()
{
    Templates::SharedPtr<MetaMetadata::Dictionary> dictionary(new MetaMetadata::Dictionary);
    MetaMetadata::Loading::BinaryLoader().load(DICTIONARY, *dictionary);
    PartitionMetadata metadata(std::make_unique<PartitionDictionary>(dictionary, std::make_unique<PrimerPack>()));
    build(metadata);

    auto const key = Packs::buildPartitionPackKey(PartitionPack::HEADER_PARTITION, PartitionPack::OPEN_INCOMPLETE);
    PartitionPack pack(key, 1, 0, 0, OP1A(), nullptr);
    // The pack comes first in the file but holds the byte count of the metadata after it, so the
    // size is worked out before anything is written.
    pack.headerByteCount(metadata.serializedSize(true, true));
    DataIO::File::FileDataSink sink(L"header.mxf", false, -1);
    pack.serialize(sink);
    metadata.serialize(sink, true, PartitionMetadata::KeyOrder, true);
    // The sink is still open when the file is opened again below, so its bytes must have left the
    // buffer by then.
    if (!sink.flush())
        return 1;

    DataIO::File::FileDataSource source(L"header.mxf", -1);
    KLV::Reader reader(source);
    std::uint64_t skipped = 0;
    reader.nextKLV(skipped, 0); // the partition pack
    // Packets are taken by position: the partition pack was the first, and the primer is the
    // second. The copy needs this primer, not a new one, because it maps the local tags in the
    // sets to their labels.
    auto primer = std::make_unique<PrimerPack>(*reader.nextKLV(skipped, 0));
    PartitionMetadata copy(std::make_unique<PartitionDictionary>(dictionary, std::move(primer)));
    // No essence or footer was written, so whatever follows the primer up to the end belongs to
    // the header metadata.
    while (!source.endOfStream())
        copy.load(*reader.nextKLV(skipped, 0));
    std::printf("%u sets written, %u read\n", metadata.size(), copy.size());
    // Success means that as many sets came back as were written. Their contents are not compared.
    return copy.size() == metadata.size() ? 0 : 1;
}
