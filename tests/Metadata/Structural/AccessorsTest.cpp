/*
 * Checks the accessors that give the elements of a set typed getters and setters, for single
 * values, references to other sets and lists of either. The Accessors tests call them on
 * structural sets that live in one PartitionMetadata, through which a stored reference is turned
 * back into a set. The last test calls the function templates, such as getValue() and
 * insertReference(), on a set from the test dictionary, with labels that are missing or belong to
 * an element of another kind.
 */
#include "Sets.h"

#include <Metadata/Fixtures.h>
#include <Quorvel/Metadata/Accessors.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataULs.h>
#include <Support/Failure.h>

#include <gtest/gtest.h>

#include <functional>

using namespace Quorvel;
using namespace Quorvel::Metadata;
using namespace Quorvel::Metadata::Structural;
using Tests::add;
using Tests::failureOf;
using Types::UInt32;
namespace ULs = StructuralMetadataULs;

namespace {

class Accessors : public testing::Test {
protected:
    // Must stay the first member: the sets below are created in it, and members are initialised in
    // the order of their declaration.
    std::unique_ptr<PartitionMetadata> metadata_ = Tests::newHeader();
    Preface& preface_ = add<Preface>(*metadata_);
    ContentStorage& storage_ = add<ContentStorage>(*metadata_);
    TimelineTrack& track_ = add<TimelineTrack>(*metadata_);
    SourceClip& clip_ = add<SourceClip>(*metadata_);
};

TEST_F(Accessors, StoreCopiesOfValues)
{
    EXPECT_EQ(track_.trackID(), nullptr);
    {
        // The value ends with this scope, so reading 7 after it proves that the setter made a
        // copy.
        UInt32 const id(7);
        track_.trackID(&id);
        // Hands the setter its own stored value, which it must copy before it lets the old one go.
        track_.trackID(track_.trackID());
    }
    EXPECT_EQ(track_.trackID()->value(), 7u);
    EXPECT_EQ(failureOf([&] { track_.trackID(nullptr); }),
        L"InvalidChange: Value 'Track ID' is required according to Schema");
    EXPECT_EQ(track_.trackID()->value(), 7u);

    Types::UTF16String const name(L"V1");
    track_.trackName(&name);
    EXPECT_EQ(track_.trackName()->value(), std::wstring(L"V1"));
    track_.trackName(nullptr);
    EXPECT_EQ(track_.trackName(), nullptr);
}

TEST_F(Accessors, ReferToSetsOfTheRightClass)
{
    EXPECT_EQ(preface_.contentStorage(), nullptr);
    preface_.contentStorage(&storage_);
    EXPECT_EQ(preface_.contentStorage(), &storage_);
    preface_.contentStorage(nullptr); // although it is required
    EXPECT_EQ(preface_.contentStorage(), nullptr);

    auto& package = add<MaterialPackage>(*metadata_);
    preface_.primaryPackage(&package); // a weak reference
    EXPECT_EQ(preface_.primaryPackage(), &package);
    Types::UUID const identity = *package.instanceUID();
    metadata_->removeMetadataSet(identity);
    EXPECT_EQ(preface_.primaryPackage(), nullptr);
    // The reference to the removed package has kept its UUID. Giving that UUID to the content
    // storage makes the reference lead to a set again, but to one of the wrong class.
    dynamic_cast<SimpleElement&>(*storage_.find(ULs::instanceUID())).set(identity.clone());
    EXPECT_EQ(preface_.primaryPackage(), nullptr) << "a content storage is no package";
}

TEST_F(Accessors, KeepListsOfValues)
{
    // The list grows from 1 to 1, 3 and then to 1, 2, 3, since the third call inserts before the
    // item at index 1; removing the first leaves 2, 3.
    clip_.addChannelID(0, UInt32(1));
    clip_.addChannelID(1, UInt32(3));
    clip_.addChannelID(1, UInt32(2));
    clip_.removeChannelID(0);
    ASSERT_EQ(clip_.channelIDCount(), 2u);
    EXPECT_EQ(clip_.channelID(0)->value(), 2u);
    EXPECT_EQ(clip_.channelID(1)->value(), 3u);
    EXPECT_EQ(
        failureOf([&] { clip_.channelID(2); }), L"IndexOutOfBounds: Trying to access a element beyond the end of data");
    EXPECT_EQ(failureOf([&] { clip_.removeChannelID(2); }), L"IndexOutOfBounds: Index out of bounds");

    preface_.appendEssenceContainer(ULs::trackID());
    preface_.appendEssenceContainer(ULs::packageUID());
    EXPECT_EQ(preface_.essenceContainersCount(), 2u);
    EXPECT_TRUE(*preface_.essenceContainer(1) == ULs::packageUID());
}

TEST_F(Accessors, KeepListsOfReferences)
{
    auto& package = add<SourcePackage>(*metadata_);
    auto& other = add<StaticTrack>(*metadata_);
    package.addTrack(0, &track_);
    package.addTrack(0, &other);
    package.addTrack(0, nullptr);
    // Each insertion at 0 moves the earlier track back, and null adds nothing, so the list is
    // other, track_.
    ASSERT_EQ(package.tracksCount(), 2u);
    EXPECT_EQ(package.track(0), &other);
    EXPECT_EQ(package.track(1), &track_);
    EXPECT_EQ(
        failureOf([&] { package.track(2); }), L"IndexOutOfBounds: Trying to access a element beyond the end of data");

    metadata_->removeMetadataSet(*other.instanceUID());
    // Removing the set does not shorten the list: the item stays and reads as null, so the indices
    // of the other tracks do not shift.
    EXPECT_EQ(package.tracksCount(), 2u);
    EXPECT_EQ(package.track(0), nullptr);

    storage_.appendPackage(nullptr);
    storage_.appendPackage(&package);
    EXPECT_EQ(storage_.package(0), &package);
    storage_.removePackage(0);
    EXPECT_EQ(storage_.packagesCount(), 0u);
}

TEST_F(Accessors, GiveEverySetItsPlugInObjects)
{
    auto& object = add<ApplicationPlugInObject>(*metadata_);
    clip_.appendApplicationPlugInObject(&object);
    ASSERT_EQ(clip_.applicationPlugInObjectCount(), 1u);
    EXPECT_EQ(clip_.applicationPlugInObject(0), &object);
    clip_.removeApplicationPlugInObject(0);
    EXPECT_EQ(clip_.applicationPlugInObjectCount(), 0u);
}

TEST_F(Accessors, FindNoSetsWithoutAnOwner)
{
    // Belongs to no PartitionMetadata, so there is nowhere to look up what its references name,
    // and the getters answer null.
    Preface preface(preface_.metaMetadataSet(), nullptr);
    preface.contentStorage(&storage_);
    preface.addIdentification(0, &add<Identification>(*metadata_));
    EXPECT_EQ(preface.contentStorage(), nullptr);
    EXPECT_EQ(preface.identification(0), nullptr);
    EXPECT_EQ(preface.generation(), nullptr);
}

/// What the accessors do when the dictionary does not declare a property, or not as they expect it.
TEST(AccessorsOfOtherProperties, FindNothingAndRefuseChanges)
{
    auto const metadata = newMetadata();
    MetadataSet& set = *metadata->createMetadataSet(key(1));
    MetadataSet const& target = *metadata->createMetadataSet(key(2));
    UInt32 const value(5);
    // These elements get contents so that the null answers below come from the wrong type or kind
    // and not from emptiness.
    elementOf<SimpleElement>(&set, COUNT).set(value.clone());
    elementOf<ArrayElement>(&set, NUMBERS).append(value.clone());
    elementOf<ArrayReferenceElement>(&set, CHILDREN).append(&target);

    EXPECT_EQ(getValue<Types::Int32>(set, COUNT), nullptr) << "The value is of another type.";
    EXPECT_EQ(getItem<Types::Int32>(set, NUMBERS, 0), nullptr);
    for (auto const& label : {MISPLACED, CHILDREN})
        EXPECT_EQ(getValue<UInt32>(set, label), nullptr);
    for (auto const& label : {MISPLACED, NUMBERS}) {
        // The extra parentheses keep the macro from splitting the call at the comma between the
        // template arguments.
        EXPECT_EQ((getReference<MetadataSet, Types::StrongReference>(set, label)), nullptr);
        EXPECT_EQ(countItems<CollectionReferenceElement>(set, label), 0u);
        EXPECT_EQ(getReferenceItem<MetadataSet>(set, label, 0), nullptr);
    }
    EXPECT_EQ(getItem<UInt32>(set, COUNT, 0), nullptr);
    // Reading an item of a missing element throws, whereas getValue() answers null for the same
    // label.
    EXPECT_EQ(failureOf([&] { getItem<UInt32>(set, MISPLACED, 0); }).find(L"NotFound"), 0u);

    using Action = std::function<void(Types::UniversalLabel const&)>;
    // Each change runs twice: on MISPLACED, which the set lacks, where the message must begin with
    // failureWhenMissing, and on otherKind, which the set has as another sort of element. For
    // example, appendReference() throws NotFound for MISPLACED and InvalidMetaAttribute for CHILD,
    // a single reference and not a list.
    struct {
        Action change;
        wchar_t const* failureWhenMissing;
        Types::UniversalLabel const& otherKind;
    } const cases[] = {
        {[&](auto& label) { setValue(set, label, &value); }, L"NotFound", NUMBERS},
        {[&](auto& label) { setReference(set, label, &target); },
            L"Assertion: Element not found in Metadata Set! Check Dictionary.", COUNT},
        {[&](auto& label) { appendItem(set, label, value); }, L"NotFound", CHILDREN},
        {[&](auto& label) { insertItem(set, label, 0, value); },
            L"Assertion: Element not found in Metadata Set! Check Metadata Set builder.", SCHEMES},
        {[&](auto& label) { removeItem<CollectionElement>(set, label, 0); }, L"NotFound", CHILDREN},
        {[&](auto& label) { appendReference(set, label, &target); }, L"NotFound", CHILD},
        {[&](auto& label) { insertReference(set, label, 0, &target); }, L"NotFound", FRIENDS},
        {[&](auto& label) { removeItem<CollectionReferenceElement>(set, label, 0); }, L"NotFound", NUMBERS},
    };
    for (auto const& test : cases) {
        EXPECT_EQ(failureOf([&] { test.change(MISPLACED); }).find(test.failureWhenMissing), 0u);
        EXPECT_EQ(failureOf([&] { test.change(test.otherKind); }),
            L"InvalidMetaAttribute: The dictionary declares the property as one of another kind.");
    }
}

} // namespace
