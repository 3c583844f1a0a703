/*
 * Checks in which order header metadata writes its sets. The fixture serializes the metadata into
 * memory, reads the result back as KLV packets and returns their keys, so the tests compare what a
 * reader of the file would meet. MaterialPackageFirst also rearranges the lists of packages and
 * tracks in the metadata itself, while the orders for decoder tests are checked by the keys alone.
 * Preface and content storage exist from the start but are not linked, as one test needs them
 * apart.
 */
#include "Sets.h"

#include <Quorvel/DataIO/BorrowedDataSource.h>
#include <Quorvel/DataIO/Memory/MemoryDataSink.h>
#include <Quorvel/KLV/Reader.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Support/Failure.h>

#include <gmock/gmock.h>

using namespace Quorvel;
using namespace Quorvel::Metadata;
using namespace Quorvel::Metadata::Structural;
using testing::ElementsAre;
using Tests::add;
using Tests::failureOf;

namespace {

class SerializationOrders : public testing::Test {
protected:
    /// The keys of the sets in the order in which they are written.
    std::vector<KLV::Key> write(PartitionMetadata::SerializationOrder order)
    {
        // Comes before serialize, which needs local tags for the properties it writes.
        metadata_->generateLocalTags();
        DataIO::Memory::MemoryDataSink sink;
        metadata_->serialize(sink, true, order, false);
        DataIO::BorrowedDataSource source({sink.rawBuffer(), sink.serializedSize()});
        KLV::Reader reader(source);
        std::vector<KLV::Key> keys;
        for (std::uint64_t skipped = 0; !source.endOfStream();)
            keys.push_back(reader.nextKLV(skipped, 0)->key());
        return keys;
    }

    /// Adds a set of a class that no dictionary knows.
    KLV::Key addForeign(std::uint8_t designator, std::uint8_t number)
    {
        // The designator becomes the ninth byte and the number the fifteenth, so sets of one
        // designator still get different keys.
        std::uint8_t const bytes[16] = {
            0x06, 0x0E, 0x2B, 0x34, 0x02, 0x53, 0x01, 0x01, designator, 0, 0, 0, 0, 0, number, 0};
        KLV::Key const key(bytes);
        // The temporary set has no owner and dies at the end of the statement. What stays in the
        // metadata is its clone.
        MetadataSet(key, nullptr, nullptr).clone(false, metadata_.get());
        return key;
    }

    std::unique_ptr<PartitionMetadata> metadata_ = Tests::newHeader();
    Preface& preface_ = add<Preface>(*metadata_);
    ContentStorage& storage_ = add<ContentStorage>(*metadata_);
};

TEST_F(SerializationOrders, MayBeginWithMaterialPackagesAndTimecodes)
{
    preface_.contentStorage(&storage_);
    auto& first = add<SourcePackage>(*metadata_);
    auto& material = add<MaterialPackage>(*metadata_);
    auto& lost = add<SourcePackage>(*metadata_);
    for (GenericPackage* const package : {static_cast<GenericPackage*>(&first), static_cast<GenericPackage*>(&lost),
             static_cast<GenericPackage*>(&material)})
        storage_.appendPackage(package);
    // Leaves a dangling reference in the middle of the package list: first, lost, material. The
    // reordering has to cope with it.
    metadata_->removeMetadataSet(*lost.instanceUID());
    auto const addTrack = [&](Types::UniversalLabel const& kind) {
        return createTimelineTrack(*metadata_, material, kind, 1, 0, Types::Position(0), {25, 1}, 0);
    };
    Track* const picture = addTrack(DataDefinitionULs::picture());
    Track* const timecode = addTrack(DataDefinitionULs::timecode12MActive());
    Track* const sound = addTrack(DataDefinitionULs::audio());
    Track* const secondTimecode = addTrack(DataDefinitionULs::timecode309M());

    // The second round starts from lists that are already in order and must change nothing.
    for (int i = 0; i < 2; ++i) {
        auto const keys = write(PartitionMetadata::MaterialPackageFirst);
        // Preface, content storage, two packages, four tracks and a sequence for each track: 1 + 1
        // + 2 + 4 + 4 = 12. The material package and its eight sets fill the places from 2 to 10,
        // which leaves 11 for the source package.
        ASSERT_EQ(keys.size(), 12u);
        EXPECT_EQ(keys[2], StructuralMetadataKeys::materialPackage());
        EXPECT_EQ(keys[11], StructuralMetadataKeys::sourcePackage());
        ASSERT_EQ(storage_.packagesCount(), 3u);
        EXPECT_EQ(storage_.package(0), &material);
        EXPECT_EQ(storage_.package(1), &first);
        EXPECT_EQ(storage_.package(2), nullptr) << "The reference stays although its set is not there.";
        // Timecode tracks move to the front. Within both groups the tracks keep the order in which
        // they were added.
        EXPECT_THAT((std::array{material.track(0), material.track(1), material.track(2), material.track(3)}),
            ElementsAre(timecode, secondTimecode, picture, sound));
    }
}

TEST_F(SerializationOrders, TakePackagesOnceThatAreListedAgainAndAgain)
{
    preface_.contentStorage(&storage_);
    auto& package = add<MaterialPackage>(*metadata_);
    auto const& track = add<StaticTrack>(*metadata_);
    for (unsigned int i = 0; i < 130'000; ++i) { // Quadratic code would exceed the time limit of the test program.
        storage_.appendPackage(&package);
        package.addTrack(i, &track);
    }
    // Sorting has to finish first, despite 130,000 entries for the same package and track. Writing
    // then fails because the sets are referenced repeatedly. A position of 0 means that the
    // message begins with this text.
    EXPECT_EQ(
        failureOf([&] { write(PartitionMetadata::MaterialPackageFirst); }).find(L"InvalidFormat: Circular r"), 0u);
}

TEST_F(SerializationOrders, ForTestsOfDecodersGoBackwards)
{
    using namespace StructuralMetadataKeys;
    preface_.contentStorage(&storage_);
    storage_.appendPackage(&add<MaterialPackage>(*metadata_));
    // Nothing refers to the foreign sets. They are created in the order first, second,
    // experimental and expected in reverse.
    KLV::Key const firstForeign = addForeign(0x0D, 1);
    KLV::Key const secondForeign = addForeign(0x0D, 2);
    KLV::Key const experimental = addForeign(0x0F, 1);
    EXPECT_THAT(write(PartitionMetadata::DecoderTest),
        ElementsAre(preface(), materialPackage(), contentStorage(), experimental, secondForeign, firstForeign));
    // Compared with the order above, the experimental set alone moves to the front.
    EXPECT_THAT(write(PartitionMetadata::DecoderTestExperimentalFirst),
        ElementsAre(experimental, preface(), materialPackage(), contentStorage(), secondForeign, firstForeign));
}

TEST_F(SerializationOrders, NeedPackages)
{
    auto const failure = [&] { return failureOf([&] { write(PartitionMetadata::MaterialPackageFirst); }); };
    // The preface exists but has no storage. Once it is linked, the next check complains about the
    // empty package list.
    EXPECT_EQ(failure(), L"InvalidFormat: contentStorage != 0: No ContentStorage");
    preface_.contentStorage(&storage_);
    EXPECT_EQ(failure(), L"InvalidFormat: contentStorage -> packagesCount () > 0: No ContentStorage packages");
}

} // namespace
