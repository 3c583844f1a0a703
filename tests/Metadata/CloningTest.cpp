/*
 * Checks what MetadataSet::clone copies into the same or another header metadata, and what it
 * leaves out. The fixture builds a set with plain values, owned children and a reference to itself
 * in the source; the tests clone it and look the copies up in the target. A deep clone makes new
 * sets with new identities and points the references at them, so the tests follow a reference by
 * looking for its value as an instance UID. Later tests cover properties that the target's
 * dictionary does not know or declares differently, which end up among the invalid elements of the
 * copy.
 */
#include "Fixtures.h"

#include <Quorvel/MetaMetadata/MetaElements.h>
#include <Quorvel/Metadata/DarkParsedGroup.h>
#include <Quorvel/Metadata/MetadataULs.h>
#include <Support/Failure.h>

#include <gtest/gtest.h>

using namespace Quorvel;
using namespace Quorvel::Metadata;
using MetaMetadata::UnknownAttribute;
using Tests::exceptionOf;
using Tests::failureOf;

namespace {

class Cloning : public testing::Test {
protected:
    // The members are initialised before this body runs, so the sets it fills already exist.
    // FRIENDS refers back to the set itself, which must not count as owning it.
    Cloning()
    {
        elementOf<SimpleElement>(set_, COUNT).set(number(5));
        elementOf<ArrayElement>(set_, NUMBERS).append(number(6));
        elementOf<ReferenceElement>(set_, CHILD).set(child_);
        elementOf<ArrayReferenceElement>(set_, CHILDREN).append(secondChild_);
        elementOf<BatchReferenceElement>(set_, FRIENDS).append(set_);
    }

    // This has to stay ahead of the set pointers, whose initialisers call it. They are plain
    // pointers to sets that live in this metadata.
    std::unique_ptr<PartitionMetadata> source_ = newMetadata();
    std::unique_ptr<PartitionMetadata> target_ = newMetadata();
    MetadataSet* set_ = source_->createMetadataSet(key(1));
    MetadataSet* child_ = source_->createMetadataSet(key(2));
    // Has the same key as the first child, so only the instance UID tells them apart.
    MetadataSet* secondChild_ = source_->createMetadataSet(key(2));
};

TEST_F(Cloning, CopiesASetWithAllThatItOwns)
{
    Templates::SharedPtr<Recorder> const recorder(new Recorder);
    target_->addMetadataListener(recorder, false);
    MetadataSet* const copy = set_->clone(true, target_.get());
    // The listener hears of the set itself before its children.
    EXPECT_EQ(recorder->heard().substr(0, 9), "created1 ");

    // The set and its two children. The entry in FRIENDS adds no copy.
    EXPECT_EQ(target_->size(), 3u);
    EXPECT_FALSE(*copy->instanceUID() == *set_->instanceUID());
    // The number is stored with its highest byte first, so a small value sits in the last of its
    // four bytes.
    EXPECT_EQ(elementOf<SimpleElement>(copy, COUNT).value()->rawBuffer()[3], 5);
    EXPECT_EQ(elementOf<ArrayElement>(copy, NUMBERS).at(0).rawBuffer()[3], 6);
    // FRIENDS does not own what it refers to, so a deep clone leaves it empty too.
    EXPECT_TRUE(copy->find(FRIENDS)->empty());
    EXPECT_TRUE(copy->find(SCHEMES)->empty());

    // Both children share this key and come in the order of their creation: the one from CHILD
    // first, then the one from CHILDREN.
    auto const children = target_->find(key(2));
    auto const found = [&](Types::SimpleDataType const& reference) {
        return target_->find(MetadataULs::instanceUID(), reference);
    };
    EXPECT_EQ(found(*elementOf<ReferenceElement>(copy, CHILD).value()), std::vector{children.at(0)});
    auto const& list = elementOf<ArrayReferenceElement>(copy, CHILDREN);
    ASSERT_EQ(list.size(), 1u);
    EXPECT_EQ(found(list.at(0)), std::vector{children.at(1)});
}

TEST_F(Cloning, LeavesReferencesOutUnlessItIsDeep)
{
    // Without a target the copy goes into the metadata of its source, which grows from three sets
    // to four.
    MetadataSet* const copy = set_->clone(false, nullptr);
    EXPECT_EQ(source_->size(), 4u);
    EXPECT_FALSE(copy->find(COUNT)->empty());
    EXPECT_TRUE(copy->find(CHILD)->empty());
    EXPECT_TRUE(copy->find(CHILDREN)->empty());
}

TEST_F(Cloning, LeavesOutReferencesToSetsThatAreNotThere)
{
    source_->removeMetadataSet(*child_->instanceUID());
    source_->removeMetadataSet(*secondChild_->instanceUID());
    MetadataSet* const copy = set_->clone(true, target_.get());
    EXPECT_TRUE(copy->find(CHILD)->empty());
    // The single reference has no value left, while the array is present with no items, which is
    // not the same as being empty.
    EXPECT_FALSE(copy->find(CHILDREN)->empty());
    EXPECT_EQ(elementOf<ArrayReferenceElement>(copy, CHILDREN).size(), 0u);
}

TEST_F(Cloning, CopiesNothingWhenSetsAreOwnedTwice)
{
    // The first child is now owned through CHILD and through CHILDREN.
    elementOf<ArrayReferenceElement>(set_, CHILDREN).append(child_);
    EXPECT_EQ(failureOf([&] { set_->clone(true, target_.get()); }),
        L"InvalidFormat: Circular reference for this instanceUID: " +
            child_->instanceUID()->toString(Types::DOTTED_HEXADECIMAL_REPRESENTATION));
    // Not even the set itself may remain in the target after the failure.
    EXPECT_EQ(target_->size(), 0u);
}

TEST_F(Cloning, CopiesChainsOfAnyLength)
{
    MetadataSet* last = set_;
    // With this depth, a clone that called itself for every child would risk running out of stack.
    for (int i = 0; i < 20'000; ++i) {
        MetadataSet* const next = source_->createMetadataSet(key(1));
        elementOf<ArrayReferenceElement>(last, CHILDREN)
            .appendUnverifiedReference(std::make_unique<Types::StrongReference>(*next->instanceUID()));
        last = next;
    }
    set_->clone(true, target_.get());
    // The 20,000 links, the set at the head and its two children.
    EXPECT_EQ(target_->size(), 20'003u);
}

TEST_F(Cloning, GivesSetsWithoutAnOwnerAnIdentity)
{
    // The set belongs to no metadata, so without a target there is nowhere to put the copy.
    MetadataSet const set(key(2), source_->partitionDictionary()->dictionary()->find(key(2)), nullptr);
    EXPECT_EQ(exceptionOf([&] { set.clone(true, nullptr); }), L"InvalidValue");
    EXPECT_TRUE(set.clone(true, target_.get())->instanceUID());
}

TEST_F(Cloning, CopiesAnInstanceUIDThatIsNone)
{
    // Declares the instance UID as a 32-bit number. Such a value cannot identify a set, so the
    // clone has to carry it along as an invalid element.
    MetaMetadata::MetaSimpleElement const declaration(MetadataULs::instanceUID(), Types::Identifiers::UInt32);
    DarkParsedGroup set(key(9), target_.get());
    Element* const element =
        set.createInvalidElement(Element::Attribute(new MetaMetadata::MisplacedAttribute(declaration)));
    dynamic_cast<SimpleElement&>(*element).set(number(7));
    // With no target given, the copy goes to the owner of the set, here target_.
    MetadataSet const* const copy = set.clone(false, nullptr);
    ASSERT_EQ(copy->invalidSize(), 1u);
    EXPECT_EQ(dynamic_cast<SimpleElement const&>(*copy->invalidBegin()[0]).value()->rawBuffer()[3], 7);
}

/// What the tag of an invalid element stands for in the header metadata that has the element; null when nothing.
Types::UniversalLabel const* labelOf(Element const& element)
{
    // The cast throws for an attribute of another class, so this serves only elements with an
    // unknown attribute.
    auto const& attribute = dynamic_cast<UnknownAttribute const&>(*element.metaAttribute());
    return element.metadataSet().owner()->partitionDictionary()->resolve(attribute.localTag(), false).label;
}

TEST_F(Cloning, KeepsTheMeaningOfUnknownProperties)
{
    // Adds an invalid element whose value is the two bytes of its own tag.
    auto const addUnknown = [&](Types::LocalTag const& tag) {
        Element* const element = set_->createInvalidElement(
            Element::Attribute(new UnknownAttribute(tag, UnknownAttribute::InvalidValueLength)));
        dynamic_cast<SimpleElement&>(*element).set(std::make_unique<Types::Unknown>(tag.rawBuffer(), 2));
    };
    Types::UniversalLabel const foreign = label(99);
    addUnknown(*source_->partitionDictionary()->findOrGenerate(foreign));
    // This tag is put on an element without being registered, so it has no label in the source.
    std::uint8_t const noLabel[] = {0x80, 0x01};
    addUnknown(Types::LocalTag(noLabel));
    // Labels are added to the target first so that the tags it generates are taken there and stand
    // for something else than in the source.
    target_->partitionDictionary()->findOrGenerate(label(97));
    target_->partitionDictionary()->findOrGenerate(label(98)); // with that tag

    MetadataSet* const copy = set_->clone(false, target_.get());
    ASSERT_EQ(copy->invalidSize(), 2u);
    ASSERT_TRUE(labelOf(*copy->invalidBegin()[0]));
    // The labels are compared, not the tags, since the copy may need another tag in the target to
    // keep its meaning.
    EXPECT_TRUE(*labelOf(*copy->invalidBegin()[0]) == foreign);
    // A tag that meant nothing in the source must not take on the meaning it has in the target.
    EXPECT_EQ(labelOf(*copy->invalidBegin()[1]), nullptr);
}

TEST_F(Cloning, LeavesThePropertiesToTheDictionaryOfTheTarget)
{
    // COUNT is a number of another size there, NUMBERS stands in no class, and nothing else is known.
    Templates::SharedPtr<MetaMetadata::Dictionary> const dictionary(new MetaMetadata::Dictionary);
    using namespace MetaMetadata;
    dictionary->add(COUNT, std::make_unique<MetaSimpleElement>(COUNT, Types::Identifiers::UInt64));
    dictionary->add(NUMBERS, std::make_unique<MetaCollection>(NUMBERS, MetaCollectionElement::CollectionSizeLimits(),
                                 Types::Identifiers::Array, Types::Identifiers::UInt32));
    MetaMetadataSet metaMetadataSet(key(1));
    metaMetadataSet.addMetaAttribute(Templates::SharedPtr<MetaAttribute>(
        new MetaAttribute(*dictionary->findMetaElement(COUNT), AttributeRequiredStatus::OPTIONAL, nullptr, nullptr)));
    // The set knows COUNT alone, although the dictionary declares NUMBERS as well.
    dictionary->add(key(1), metaMetadataSet);
    PartitionMetadata target(std::make_unique<PartitionDictionary>(dictionary, std::make_unique<Packs::PrimerPack>()));

    MetadataSet* const copy = set_->clone(false, &target);
    // The source goes before the copy is examined, so the copy must not depend on anything in it.
    // The set pointers of the fixture are dangling from here on.
    source_.reset();
    EXPECT_TRUE(copy->find(COUNT)->empty());
    // These are COUNT, NUMBERS and the instance UID. The references are missing because the clone
    // is not deep.
    ASSERT_EQ(copy->invalidSize(), 3u);
    EXPECT_TRUE(*labelOf(*copy->invalidBegin()[0]) == COUNT);
    // The dictionary declares NUMBERS, so it stays a readable array even outside its set. The
    // other two are known by their labels only.
    auto const& numbers = dynamic_cast<ArrayElement const&>(*copy->invalidBegin()[1]);
    EXPECT_TRUE(numbers.metaElement()->universalLabel() == NUMBERS);
    EXPECT_EQ(numbers.size(), 1u);
    EXPECT_TRUE(*labelOf(*copy->invalidBegin()[2]) == MetadataULs::instanceUID());
}

} // namespace
