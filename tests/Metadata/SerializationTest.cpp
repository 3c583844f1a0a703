/*
 * Checks how a whole partition's metadata is written: the order of the sets, their start on the
 * grid, the sizes, the tags in the primer and the failures. The fixture builds trees of sets below
 * a preface, and its written() compares the size announced beforehand with the bytes that come
 * out, so that nearly every call is also a check of the size. Tests that look into the result
 * either parse it with countsOf() or read it back as a header. Properties need a tag in the primer
 * to be written, and several tests deal with when they get it.
 */
#include "Fixtures.h"

#include <Quorvel/DataIO/BorrowedDataSource.h>
#include <Quorvel/KLV/LocalElement.h>
#include <Quorvel/Metadata/MetadataKeys.h>
#include <Quorvel/Metadata/MetadataULs.h>
#include <Support/Failure.h>
#include <Support/Header.h>

#include <gmock/gmock.h>

using namespace Quorvel;
using namespace Quorvel::Metadata;
using testing::ElementsAre;
using Tests::failureOf;
using Order = PartitionMetadata::SerializationOrder;

namespace {

class Serialization : public testing::Test {
protected:
    /// A set that is told from others by its count, and that the parent owns.
    MetadataSet* add(std::uint32_t count, MetadataSet* parent = nullptr, KLV::Key const& key = MetaMetadata::key(1))
    {
        MetadataSet* const set = metadata_->createMetadataSet(key);
        elementOf<SimpleElement>(set, COUNT).set(number(count));
        if (parent)
            own(parent, set);
        return set;
    }
    static void own(MetadataSet* parent, MetadataSet* child)
    {
        // The reference goes by the UID of the child, which must therefore not change afterwards.
        elementOf<ArrayReferenceElement>(parent, CHILDREN)
            .appendUnverifiedReference(std::make_unique<Types::StrongReference>(*child->instanceUID()));
    }
    MetadataSet* addPreface() { return add(0, nullptr, MetadataKeys::preface()); }

    Bytes written(Order order = Order::KeyOrder, bool withDark = true)
    {
        DataIO::Memory::MemoryDataSink sink;
        // Asks for the size first, as a writer does that must announce it. It has to allow for
        // tags that serialize will yet put into the primer.
        std::uint64_t const size = metadata_->serializedSize(withDark, true);
        metadata_->serialize(sink, withDark, order, true);
        EXPECT_EQ(sink.serializedSize(), size);
        return bytesOf(sink);
    }

    std::unique_ptr<PartitionMetadata> metadata_ = newMetadata();
};

/// The counts of the sets, in the order of the file.
std::vector<int> countsOf(Bytes const& header)
{
    DataIO::BorrowedDataSource source(header);
    KLV::Reader reader(source);
    std::uint64_t skipped = 0;
    // Skips the primer pack, which comes before the sets.
    reader.nextKLV(skipped, 0);
    std::vector<int> counts;
    while (!source.endOfStream()) {
        auto const packet = reader.nextKLV(skipped, 0);
        while (packet->value().remaining() > 0) {
            // Takes the next item from the value of the packet, so the inner loop ends when the
            // value is used up.
            KLV::LocalElement item(packet->value());
            if (item.tag() == tag(1))
                counts.push_back(static_cast<int>(Types::UInt32(item.value()).value()));
        }
    }
    return counts;
}

TEST_F(Serialization, HasTheSetsInTheOrderAskedFor)
{
    // The preface has the count 0 and owns 1 and 2; 1 owns 11 and 2 owns 21. Set 21 is made before
    // 11, so that the order of making differs from the order of the references. The key order puts
    // the preface first and keeps sets with the same key as they were made. The others follow the
    // references, either down each branch or level by level, and put the set without an owner
    // last.
    add(9); // belongs to nobody
    MetadataSet* const preface = addPreface();
    MetadataSet* const first = add(1, preface);
    MetadataSet* const second = add(2, preface);
    add(21, second);
    add(11, first);
    EXPECT_THAT(countsOf(written(Order::KeyOrder)), ElementsAre(0, 9, 1, 2, 21, 11));
    EXPECT_THAT(countsOf(written(Order::ForwardReferencesDepthFirst)), ElementsAre(0, 1, 11, 2, 21, 9));
    EXPECT_THAT(countsOf(written(Order::ForwardReferencesChildrenFirst)), ElementsAre(0, 1, 2, 11, 21, 9));
}

TEST_F(Serialization, FollowsReferencesHoweverDeepTheyGo)
{
    MetadataSet* last = addPreface();
    // Each set owns the next, 50,000 levels deep. A walk that called itself for each level could
    // exhaust the stack.
    for (std::uint32_t i = 1; i <= 50'000; ++i)
        last = add(i, last);
    std::vector<MetadataSet const*> order;
    EXPECT_EQ(metadata_->calculateSerializationOrder(order, true, true), 0u);
    EXPECT_EQ(order.back(), last);
}

TEST_F(Serialization, StartsTheSetsOnTheGrid)
{
    addPreface();
    // The second size leaves out the primer pack, so the difference is what stands before the
    // sets.
    std::uint64_t const primerSize = written().size() - metadata_->serializedSize(true, false);
    // Sizes 0 and 1 ask for no filling, and a grid as wide as the primer pack leaves no gap. With
    // 10 bytes more the gap is 10, less than the 16 bytes that the key of a fill item needs, so
    // the sets start one grid step later, at twice the grid size.
    for (std::uint32_t const kagSize : {0u, 1u, static_cast<std::uint32_t>(primerSize), 512u,
             static_cast<std::uint32_t>(primerSize) + 10}) { // the last gap is too small for a fill item
        metadata_->prefaceKAGSize(kagSize);
        std::uint64_t const setsStart = written().size() - metadata_->serializedSize(true, false);
        EXPECT_EQ(kagSize < 2 ? setsStart - primerSize : setsStart % kagSize, 0u) << kagSize;
    }

    metadata_->prefaceKAGSize(512);
    DataIO::Memory::MemoryDataSink sink;
    // Moves the sink to offset 100, which is no multiple of 512. The sets could not be put on the
    // grid from there, so it is refused.
    sink.write(Bytes(100).data(), 100);
    EXPECT_EQ(failureOf([&] { metadata_->serialize(sink, true, Order::KeyOrder, true); }),
        L"IOError: sink.absoluteOffset () % prefaceKAGSize_ == 0: DataSink is misaligned to the KAG when serializing "
        L"PartitionMetadata. Current KAG is set to 512 and current sink offset is 100.");
}

TEST_F(Serialization, KnowsItsSizeAfterAnyChange)
{
    // A size that was remembered from before a change would show up in the next written(). The
    // changes touch a length field, the primer, the dark sets and an invalid element in turn.
    MetadataSet* const preface = addPreface();
    written();
    preface->berLength(8);
    written();
    // Makes the primer pack grow although no set uses the new tag.
    metadata_->partitionDictionary()->findOrGenerate(MISPLACED);
    written();
    Bytes const value(1000);
    DataIO::BorrowedDataSource source(value);
    KLV::Value dark(source, value.size());
    metadata_->addDarkMetadataSet(std::make_unique<DarkMetadataSet>(key(9), 1, dark));
    written();
    // Takes the value away but leaves the dark set in place, so it shrinks from 1,000 bytes of
    // value to none.
    metadata_->darkBegin()[0]->value(nullptr);
    written();
    preface->createInvalidElement(
        Element::Attribute(new MetaMetadata::UnknownAttribute(tag(5), MetaMetadata::UnknownAttribute::NotInPrimer)));
    written(Order::KeyOrder, false);
    metadata_->serializedSize(false, false); // gives no tags, so that the next one must
    elementOf<SimpleElement>(preface, EXPERIMENTAL).set(number(1));
    metadata_->serializedSize(false, false);
    written();
}

TEST_F(Serialization, LeavesThePrimerPackAloneWhenAskedForTheSize)
{
    MetadataSet* const preface = addPreface();
    written();
    elementOf<SimpleElement>(preface, EXPERIMENTAL).set(number(1));
    // Counts the tag that EXPERIMENTAL will need without giving it. The failure below proves that
    // the primer still lacks it, and the final size proves that it was counted.
    std::uint64_t const size = metadata_->serializedSize(true, true);
    DataIO::Memory::MemoryDataSink sink;
    EXPECT_EQ(failureOf([&] { metadata_->serialize(sink, true, Order::KeyOrder, false); }),
        L"LocalTagNotFound: No LocalTag defined for this UniversalLabel");
    EXPECT_EQ(written().size(), size);
}

TEST_F(Serialization, WidensOnlyTheLengthFieldsThatAreTooSmall)
{
    MetadataSet* const preface = addPreface();
    MetadataSet* const other = add(1, preface);
    preface->berLength(1);
    other->berLength(1);
    // 90 characters take 180 bytes. A length field of one byte reaches 127, one of two bytes
    // reaches 255, so the preface needs the wider one and the other set keeps its own.
    elementOf<SimpleElement>(preface, NAME).set(std::make_unique<Types::UTF16String>(std::wstring(90, L'x').c_str()));
    auto const read = Tests::readHeader(written(), smallDictionary());
    EXPECT_EQ(read->find(preface->key()).at(0)->berLength(), 2);
    EXPECT_EQ(read->find(other->key()).at(0)->berLength(), 1);
}

TEST_F(Serialization, GivesTagsToPublicPropertiesAndToThoseWithAValue)
{
    add(1);
    MetadataSet* const second = add(2);
    metadata_->generateLocalTags();
    Packs::PrimerPack const& primer = *metadata_->partitionDictionary()->primer();
    // NUMBERS has no value in either set and gets a tag all the same, while EXPERIMENTAL has to
    // wait for a value.
    EXPECT_NE(primer.find(NUMBERS), nullptr);
    EXPECT_EQ(primer.find(EXPERIMENTAL), nullptr);
    // Puts the value into the second of two sets with the same key, so it is not enough to look at
    // the first set of a class.
    elementOf<SimpleElement>(second, EXPERIMENTAL).set(number(1));
    metadata_->generateLocalTags();
    EXPECT_NE(primer.find(EXPERIMENTAL), nullptr);
}

TEST_F(Serialization, GivesNoTagOfUnknownBytesToAProperty)
{
    MetadataSet* const set = addPreface();
    // The first tag that would be given to a property. The unknown element below already uses it,
    // and the primer has no entry that would show this.
    Types::LocalTag const firstDynamic(L"80.00", Types::DOTTED_HEXADECIMAL_REPRESENTATION);
    Element* const unknown = set->createInvalidElement(Element::Attribute(
        new MetaMetadata::UnknownAttribute(firstDynamic, MetaMetadata::UnknownAttribute::NotInPrimer)));
    dynamic_cast<SimpleElement&>(*unknown).set(number(7));
    metadata_->generateLocalTags();
    // If a property got this tag, a reader would take the unknown bytes for that property. Read
    // back, they must still be an invalid element.
    EXPECT_EQ(metadata_->partitionDictionary()->primer()->find(firstDynamic), nullptr);
    EXPECT_EQ(Tests::readHeader(written(), smallDictionary())->begin()->second->invalidSize(), 1u);
}

TEST_F(Serialization, WritesNothingWhenItFails)
{
    struct {
        // Runs after metadata_ has been replaced, and works on the new one because it reaches it
        // through the fixture.
        std::function<void()> build;
        Order order;
        std::wstring failure;
    } const cases[] = {
        {[&] { add(1); }, Order::KeyOrder, L"InvalidStructure: Preface not found in PartitionMetadata"},
        {[&] { add(1); }, Order::ForwardReferencesDepthFirst, L"NotFound: Didn't find MetadataSet with specified key."},
        {[&] { addPreface(), addPreface(); }, Order::KeyOrder,
            L"InvalidStructure: More than one Preface found in PartitionMetadata"},
        {[&] { addPreface(); }, static_cast<Order>(6), L"Assertion: SerializationOrder not handled."},
        {[&] {
             MetadataSet* const preface = addPreface();
             // The preface refers to the same set twice, as add() has made it the owner already. A
             // second visit to a set is reported as circular.
             own(preface, add(1, preface));
         },
            Order::ForwardReferencesChildrenFirst, L"InvalidFormat: Circular reference for this instanceUID: "},
        {[&] {
             // Gives a second set the instance UID of the preface, so a reference could no longer
             // tell the two apart.
             auto const identity = addPreface()->instanceUID()->clone();
             elementOf<SimpleElement>(add(1), MetadataULs::instanceUID()).set(identity->clone());
         },
            Order::ForwardReferencesDepthFirst,
            L"InvalidFormat: The 06.0e.2b.34.02.53.01.01.0d.01.01.01.01.01.2f.00 metadataSet has an instance UID, "},
        {[&] {
             // 32,768 characters take 65,536 bytes, one more than a length field of two bytes can
             // express.
             std::wstring const text(32'768, L'x');
             elementOf<SimpleElement>(add(1, addPreface()), NAME)
                 .set(std::make_unique<Types::UTF16String>(text.c_str()));
         },
            Order::ForwardReferencesDepthFirst, L"InvalidElementLength"},
    };
    for (auto const& test : cases) {
        metadata_ = newMetadata();
        test.build();
        DataIO::Memory::MemoryDataSink sink;
        std::wstring const failure = failureOf([&] { metadata_->serialize(sink, true, test.order, true); });
        // Compares the beginning only, since some messages go on with details such as an instance
        // UID.
        EXPECT_EQ(failure.substr(0, test.failure.size()), test.failure);
        // Nothing may reach the sink before the failure, even when it is a value deep in the tree
        // that cannot be written.
        EXPECT_EQ(sink.serializedSize(), 0u);
    }
}

} // namespace
