/*
 * Checks the dictionary and its parts in memory, without a file. Attributes refer to elements that
 * are kept elsewhere, and much here is about that link when elements are replaced and dictionaries
 * are copied or destroyed. The helper attribute makes optional attributes, and smallDictionary
 * joins one element and one set by such a link. The helper declaredElement follows the link from
 * the set, so that its end can be compared with a lookup by label.
 */
#include "Fixtures.h"

#include <Quorvel/MetaMetadata/Dictionary.h>
#include <Quorvel/MetaMetadata/MetaElements.h>
#include <Quorvel/Types/Numbers.h>
#include <Support/Failure.h>

#include <gtest/gtest.h>

#include <optional>

using namespace Quorvel;
using namespace Quorvel::MetaMetadata;
using Types::Identifiers::UInt8;

namespace {

using Attribute = Templates::SharedPtr<MetaAttribute>;

// The result refers to the element passed in and does not copy it, so the element must live as
// long as the attribute is used.
Attribute attribute(MetaElement const& element, Types::LocalTag const* tag = nullptr,
    std::unique_ptr<Types::BaseType> distinguishedValue = nullptr)
{
    return Attribute(new MetaAttribute(element, AttributeRequiredStatus::OPTIONAL, std::move(distinguishedValue), tag));
}

TEST(PropertyMap, ChangesOnlyItselfAlthoughCopiesShareTheirTexts)
{
    PropertyMap const original(PropertyMap::Properties{{L"name", L"Track"}, {L"use", L"Req"}});
    PropertyMap copy = original;
    copy.addProperty(L"use", L"Opt");
    EXPECT_STREQ(original.getProperty(L"use"), L"Req");
    EXPECT_STREQ(copy.getProperty(L"use"), L"Opt");
    EXPECT_STREQ(copy.getProperty(L"name"), L"Track");
}

TEST(MetaAttributes, AreComparedByTheirElementAndTheTagOfTheLeft)
{
    MetaSimpleElement const element(label(1), UInt8);
    MetaSimpleElement const twin(label(1), UInt8);
    Types::LocalTag const tagged = tag(0x0A);
    // The distinguished value takes no part in the comparison.
    EXPECT_TRUE(attribute(element) == attribute(element, nullptr, std::make_unique<Types::UInt8>(1)));
    // Elements count by identity: twin has the same label and type and still makes a difference.
    EXPECT_FALSE(attribute(element) == attribute(twin));
    EXPECT_FALSE(attribute(element, &tagged) == attribute(element));
    // Without a tag on the left, the tag on the right is ignored. The same pair was unequal the
    // other way round in the line above, so the comparison is not symmetric.
    EXPECT_TRUE(attribute(element) == attribute(element, &tagged));
    EXPECT_FALSE(attribute(element) == Attribute());
    EXPECT_TRUE(Attribute() == Attribute());
}

TEST(MetaAttributes, LeadToTheirElement)
{
    MetaSimpleElement const element(label(1), UInt8);
    using Helpers::abstractMetaAttributeToMetaElement;
    using Shared = Templates::SharedPtr<AbstractMetaAttribute const>;
    EXPECT_EQ(abstractMetaAttributeToMetaElement(attribute(element)), &element);
    EXPECT_EQ(abstractMetaAttributeToMetaElement(Shared(new MisplacedAttribute(element))), &element);
    // An unknown attribute has no element, which is reported by null just as for a null pointer.
    EXPECT_EQ(abstractMetaAttributeToMetaElement(Shared(new UnknownAttribute(tag(1), UnknownAttribute::NotInPrimer))),
        nullptr);
    EXPECT_EQ(abstractMetaAttributeToMetaElement(nullptr), nullptr);
}

TEST(MetaMetadataSet, HasOneAttributeForEachLabel)
{
    MetaSimpleElement const first(label(1), UInt8);
    MetaSimpleElement const second(label(2), UInt8);
    MetaMetadataSet set(key(1));
    Attribute const kept = attribute(first);
    set.addMetaAttribute(attribute(second));
    set.addMetaAttribute(kept);
    // The refused attribute must leave no trace: the count stays 2 and the set goes on holding
    // kept.
    EXPECT_EQ(Tests::failureOf([&] { set.addMetaAttribute(attribute(first)); }),
        L"AlreadySet: A MetaAttribute with UL 06.0e.2b.34.01.01.01.01.00.00.00.00.00.00.00.01 already exists in this "
        L"MetaMetadataSet\n");
    EXPECT_EQ(set.metaAttributeCount(), 2u);
    // Attributes are ordered by label, so label(1) comes first although it was added second.
    EXPECT_EQ(set.metaAttributesBegin()->second.get(), kept.get());

    MetaMetadataSet const copy = set;
    // A copied set shares its attributes with the original, hence the same pointer.
    EXPECT_EQ(copy.findMetaAttribute(label(1)).get(), kept.get());
    EXPECT_FALSE(copy.findMetaAttribute(label(3)));
    EXPECT_TRUE(copy == set);
    set.addProperty(L"name", L"Set");
    // Equality takes in the properties of the set, not just its key and attributes.
    EXPECT_FALSE(copy == set);
    EXPECT_FALSE(MetaMetadataSet(key(1)) == MetaMetadataSet(key(2)));
}

TEST(Dictionary, KeepsTheOlderPartnerOfALocalTag)
{
    Dictionary dictionary;
    dictionary.add(tag(1), label(1));
    // The two directions are kept apart. Now tag(1) leads to label(2), while label(1) still leads
    // to tag(1).
    dictionary.add(tag(1), label(2));
    EXPECT_EQ(*dictionary.find(tag(1)), label(2));
    EXPECT_EQ(*dictionary.find(label(2)), tag(1));
    EXPECT_EQ(*dictionary.find(label(1)), tag(1));
    // The same from the other side: label(2) moves on to tag(2), and tag(1) keeps label(2).
    dictionary.add(tag(2), label(2));
    EXPECT_EQ(*dictionary.find(label(2)), tag(2));
    EXPECT_EQ(*dictionary.find(tag(1)), label(2));
    EXPECT_EQ(dictionary.find(tag(3)), nullptr);
    EXPECT_EQ(dictionary.find(label(3)), nullptr);
}

/// A dictionary with one element and one set class that declares it.
Dictionary smallDictionary()
{
    Dictionary dictionary;
    auto element = std::make_unique<MetaSimpleElement>(label(1), UInt8);
    element->addProperty(L"name", L"Width");
    MetaMetadataSet set(key(1));
    set.addProperty(L"name", L"Picture");
    // This must come before the move, which leaves element empty. The object itself stays where it
    // is, so the attribute's reference remains good.
    set.addMetaAttribute(attribute(*element));
    dictionary.add(label(1), std::move(element));
    dictionary.add(key(1), set);
    return dictionary;
}

MetaElement const& declaredElement(Dictionary const& dictionary)
{
    return dictionary.find(key(1))->findMetaAttribute(label(1))->metaElement();
}

TEST(Dictionary, KeepsReplacedElementsForTheAttributesThatReferToThem)
{
    Dictionary dictionary = smallDictionary();
    dictionary.add(label(1), std::make_unique<MetaSimpleElement>(label(1), Types::Identifiers::Int8));
    EXPECT_EQ(dictionary.findMetaElement(label(1))->dataType(), Types::Identifiers::Int8);
    // The attribute still leads to the old element, so the dictionary has to keep it alive after
    // the replacement.
    EXPECT_EQ(declaredElement(dictionary).dataType(), UInt8);

    MetaMetadataSet const* const found = dictionary.find(key(1));
    dictionary.add(key(1), MetaMetadataSet(key(1)));
    // A set is replaced in place, unlike an element: the pointer found earlier stays valid and now
    // shows the new, empty set.
    EXPECT_EQ(dictionary.find(key(1)), found);
    EXPECT_EQ(found->metaAttributeCount(), 0u);
}

TEST(Dictionary, CopiesOutliveEachOther)
{
    std::optional<Dictionary> source = smallDictionary();
    // The target starts out filled, so the assignment has to replace old content.
    Dictionary copy = smallDictionary();
    copy = *source;
    // Assigning a dictionary to itself must not clear the content before it is copied.
    copy = *&copy;
    source.reset();
    // The attributes of a copy refer to the copy's own elements. Links into source would dangle
    // after the reset.
    EXPECT_EQ(&declaredElement(copy), copy.findMetaElement(label(1)));
    EXPECT_STREQ(declaredElement(copy).getProperty(L"name"), L"Width");

    source = copy;
    copy = Dictionary();
    EXPECT_EQ(copy.findMetaElement(label(1)), nullptr);
    EXPECT_STREQ(declaredElement(*source).getProperty(L"name"), L"Width");
}

TEST(Dictionary, SearchesForPropertiesWithExactlyThatValue)
{
    Dictionary dictionary = smallDictionary();
    MetaMetadataSet set(key(2));
    auto const* const element = dictionary.findMetaElement(label(1));
    MetaSimpleElement const other(label(2), UInt8);
    // Both attributes get the value searched for, yet their set must be reported once.
    for (Attribute const& marked : {attribute(*element), attribute(other)}) {
        marked->addProperty(L"LocalTag", L"3c.01");
        set.addMetaAttribute(marked);
    }
    dictionary.add(key(2), set);

    using Sets = std::vector<MetaMetadataSet const*>;
    using Elements = std::vector<MetaElement const*>;
    EXPECT_EQ(dictionary.findMetaMetadataSetProperty(L"name", L"Picture"), Sets{dictionary.find(key(1))});
    // The beginning of a value is no match.
    EXPECT_EQ(dictionary.findMetaMetadataSetProperty(L"name", L"Pict"), Sets{});
    EXPECT_EQ(
        dictionary.findMetaMetadataSetWithMetaAtributeProperty(L"LocalTag", L"3c.01"), Sets{dictionary.find(key(2))});
    EXPECT_EQ(dictionary.findMetaElementProperty(L"name", L"Width"), Elements{element});
    EXPECT_EQ(dictionary.findMetaElementProperty(L"symbol", L"Width"), Elements{});
}

} // namespace
