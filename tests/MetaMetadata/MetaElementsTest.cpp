/*
 * Checks property maps, the texts of the required statuses and the descriptions of metadata
 * elements. Arguments that a constructor must refuse stand in a table of closures, next to the
 * text that Tests::failureOf gives for the exception. The elements are made on the spot from
 * label(n) and key(n), so equal numbers have to give equal identifiers for the comparisons to
 * hold. The last test goes through the has template, which asks a const and a non-const visitor
 * about the same element and expects one answer from both.
 */
#include "Fixtures.h"

#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/MetaMetadata/AttributeRequiredStatus.h>
#include <Quorvel/MetaMetadata/MetaElements.h>
#include <Quorvel/MetaMetadata/Visitors.h>
#include <Quorvel/Types/Numbers.h>
#include <Support/Failure.h>

#include <gtest/gtest.h>

#include <functional>

using namespace Quorvel;
using namespace Quorvel::MetaMetadata;
using namespace Quorvel::Types::Identifiers;

namespace {

using Limits = MetaCollectionElement::CollectionSizeLimits;

TEST(PropertyMap, HoldsOneValueForEachName)
{
    // Adding a name again replaces its value, and the empty name is a key like others, so the
    // three calls leave two properties.
    PropertyMap map;
    map.addProperty(L"name", L"old");
    map.addProperty(L"name", L"new");
    map.addProperty(L"", L"empty");
    EXPECT_STREQ(map.getProperty(L"name"), L"new");
    EXPECT_STREQ(map.getProperty(L""), L"empty");
    EXPECT_EQ(std::distance(map.propertiesBegin(), map.propertiesEnd()), 2);

    // A failed optional lookup must leave the caller's variable alone, so that it can be preset
    // with a default. The name "nam" is only the beginning of a stored one, which shows that names
    // are matched whole.
    wchar_t const* value = L"kept";
    EXPECT_FALSE(map.getOptionalProperty(L"nam", value));
    EXPECT_STREQ(value, L"kept");
    EXPECT_EQ(Tests::failureOf([&] { map.getProperty(L"nam"); }), L"NotFound: Property not found: nam");
}

TEST(AttributeRequiredStatus, ReadsItsOwnTextsOnly)
{
    auto const& statuses = AttributeRequiredStatus::instance();
    // The statuses with a text are numbered 0 to 4, and 5, tried at the end, is the first number
    // without one.
    for (std::uint32_t i = 0; i < 5; ++i) {
        auto const status = static_cast<AttributeRequiredStatus::Status>(i);
        EXPECT_EQ(statuses.stringToStatus(statuses.statusToString(status)), status);
    }
    EXPECT_EQ(statuses.stringToStatus(L"B.Effort"), AttributeRequiredStatus::BEST_EFFORT);
    // Texts must match exactly: other case, a trailing blank, an empty text and a mere beginning
    // of "Req" are refused.
    for (wchar_t const* text : {L"req", L"Req ", L"", L"Re"})
        EXPECT_THROW(statuses.stringToStatus(text), Exceptions::NotFound);
    EXPECT_THROW(statuses.statusToString(static_cast<AttributeRequiredStatus::Status>(5)), Exceptions::NotFound);
}

TEST(MetaElements, RefuseTypesThatTheirKindDoesNotAdmit)
{
    struct {
        std::function<void()> make;
        wchar_t const* failure;
    } const cases[] = {
        {[] { MetaSimpleElement(label(1), Array); },
            L"InvalidMetaElement: Tried to create a MetaSimpleElement with dataType: Array"},
        {[] { MetaSimpleElement(label(1), WeakReference); },
            L"InvalidMetaElement: Tried to create a MetaSimpleElement with dataType: WeakReference"},
        {[] { MetaCollection(label(1), {}, UInt8, Array); },
            L"InvalidMetaElement: Tried to create a MetaCollectionElement derived class with dataType: UInt8"},
        {[] {
             // The lower limit of 5 exceeds the upper one of 2. Equal limits, as in the next case,
             // pass this check and fail on the sub type instead.
             MetaCollection(label(1), {5, 2}, Array, Array);
         },
            L"InvalidMetaElement: Tried to create a MetaCollectionElement derived class with invalid limits: [5;2]"},
        {[] {
             MetaCollection(label(1), {2, 2}, Array, StrongReference);
         },
            L"InvalidMetaElement: Tried to create a MetaCollection with dataSubType: StrongReference"},
        {[] { MetaReferenceElement(label(1), {}, UL); },
            L"InvalidMetaElement: Tried to create a MetaReferenceElement with dataType: UL"},
        {[] { MetaReferenceCollection(label(1), {}, {}, Batch, UInt8); },
            L"InvalidMetaElement: Tried to create a MetaReferenceCollection with dataType: UInt8"},
    };
    for (auto const& [make, failure] : cases)
        EXPECT_EQ(Tests::failureOf(make), failure);
}

TEST(MetaElements, AreComparedByAllButTheirEnumeration)
{
    // The values are held by unique pointers, so the list has to be moved into the element.
    std::vector<std::unique_ptr<Types::BaseType>> enumeration;
    enumeration.push_back(std::make_unique<Types::UInt8>(7));
    MetaSimpleElement const plain(label(1), UInt8);
    MetaSimpleElement const enumerated(label(1), std::move(enumeration), UInt8);
    MetaSimpleElement named = enumerated;
    EXPECT_TRUE(plain == enumerated);
    EXPECT_EQ(named.enumeration(), enumerated.enumeration());
    // Properties do count in a comparison: the copy stops being equal to its source once it has a
    // name.
    named.addProperty(L"name", L"Seven");
    EXPECT_FALSE(named == enumerated);
    EXPECT_FALSE(plain == MetaSimpleElement(label(2), UInt8));
    EXPECT_FALSE(plain == MetaSimpleElement(label(1), Int8));

    MetaReferenceElement const references(label(1), {key(1), key(2)}, StrongReference);
    EXPECT_TRUE(references == MetaReferenceElement(label(1), {key(1), key(2)}, StrongReference));
    // The same two keys in another order make a different element.
    EXPECT_FALSE(references == MetaReferenceElement(label(1), {key(2), key(1)}, StrongReference));

    // Default limits are the widest ones, 0 to 0xFFFFFFFF, and therefore equal to those written
    // out in the next line.
    MetaCollection const collection(label(1), {}, Array, UInt8);
    EXPECT_TRUE(collection == MetaCollection(label(1), {0, 0xFFFFFFFF}, Array, UInt8));
    EXPECT_FALSE(collection == MetaCollection(label(1), {0, 2}, Array, UInt8));
    EXPECT_FALSE(collection == MetaCollection(label(1), {}, Array, Int8));
}

// Tells whether the element is a Part. A visitor's get() stays null after accept() when the
// element has no such part, and both visitors must return the same address.
template <typename Part>
bool has(MetaElement& element)
{
    Visitors::GetMetaElementVisitor<Part> visitor;
    Visitors::GetNonConstMetaElementVisitor<Part> nonConstVisitor;
    std::as_const(element).accept(visitor);
    element.accept(nonConstVisitor);
    EXPECT_EQ(visitor.get(), nonConstVisitor.get());
    return visitor.get() != nullptr;
}

TEST(MetaElements, VisitorsFindTheirParts)
{
    MetaSimpleElement simple(label(1), UInt8);
    MetaCollection collection(label(1), {}, Array, UInt8);
    MetaReferenceElement reference(label(1), {}, StrongReference);
    MetaReferenceCollection references(label(1), {}, {}, Array, StrongReference);
    struct {
        // A reference keeps the elements from being copied. It also stays non-const in the loop
        // over const rows, which has needs, and lets the loop recognise the simple element by its
        // address.
        MetaElement& element;
        bool isCollection;
        bool isReference;
    } const cases[] = {
        {simple, false, false}, {collection, true, false}, {reference, false, true}, {references, true, true}};
    for (auto const& [element, isCollection, isReference] : cases) {
        EXPECT_EQ(has<MetaCollectionElement>(element), isCollection);
        EXPECT_EQ(has<MetaReferenceHolder>(element), isReference);
        EXPECT_EQ(has<MetaSimpleElement>(element), &element == &simple);
    }
}

} // namespace
