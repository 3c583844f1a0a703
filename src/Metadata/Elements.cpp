/*
 * Implements the kinds of element, from single values and references to arrays and batches, with
 * the checks that a change has to pass. Setters compare the new value with the property's
 * definition, throw if it does not fit, and then store it through replace, which tells the set's
 * owner. Insertion and removal change the list in place and tell the owner through
 * updatedElementCollection. References to a given set are made from its InstanceUID, after a check
 * that the definition allows the set's key.
 */
#include <Quorvel/Metadata/Elements.h>

#include <Quorvel/MetaMetadata/MetaElements.h>
#include <Quorvel/MetaMetadata/Visitors.h>
#include <Quorvel/Metadata/AllowedReferences.h>
#include <Quorvel/Metadata/MetadataSet.h>
#include <Quorvel/Metadata/MetadataSetOwner.h>
#include <Quorvel/Metadata/ReadValue.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Types/Visitors.h>
#include <Quorvel/Utils/Dotted.h>

#include <algorithm>
#include <string>

namespace Quorvel::Metadata {

namespace {

using MetaMetadata::MetaAttribute;
using MetaMetadata::MetaCollectionElement;
using MetaMetadata::MetaElement;
using Types::Identifiers::Identifier;
using Types::Identifiers::identifierToString;

constexpr char NO_ATTRIBUTE[] = "ReferenceElement can not be changed because there is no metaAttribute.";

Identifier typeOf(Types::BaseType const& value)
{
    Types::Visitors::GetIdentifierVisitor visitor;
    value.accept(visitor);
    return visitor.identifier();
}

/// The part T of the property's definition, or null.
template <typename T>
T const* partOf(MetaElement const* metaElement)
{
    MetaMetadata::Visitors::GetMetaElementVisitor<T> visitor;
    if (metaElement)
        metaElement->accept(visitor);
    return visitor.get();
}

/// The property as the set's class declares it, or null.
MetaAttribute const* declaration(Element const& element)
{
    return dynamic_cast<MetaAttribute const*>(element.metaAttribute().get());
}

// The reason follows the quoted name directly, so it brings its own colon or space: " is required
// according to Schema" gives "Value 'X' is required according to Schema".
[[noreturn]] void refuse(MetaElement const* metaElement, std::wstring const& reason)
{
    wchar_t const* name = L"<unknown>";
    if (metaElement)
        metaElement->getOptionalProperty(L"name", name);
    QUORVEL_THROW(InvalidChange, L"Value '" + std::wstring(name) + L"'" + reason);
}

// The limit itself is allowed: with a largest size of 3, a third item passes and a fourth is
// refused.
void checkLargest(MetaCollectionElement const& metaElement, std::uint64_t size)
{
    std::uint32_t const largest = metaElement.collectionSizeLimits().largest;
    if (size > largest)
        refuse(&metaElement,
            L": Schema only allows to add " + std::to_wstring(largest) + L" elements to this collection.");
}

void checkSmallest(MetaCollectionElement const& metaElement, std::uint64_t size)
{
    std::uint32_t const smallest = metaElement.collectionSizeLimits().smallest;
    if (size < smallest)
        refuse(&metaElement,
            L": Schema does not allow less than " + std::to_wstring(smallest) + L" elements in the collection.");
}

// The reference holds the target's InstanceUID, so a target that is null or has none is refused
// before the type is looked at. A type other than strong or weak reference counts as an error in
// the definition.
std::unique_ptr<Types::Reference> makeReference(Identifier type, MetadataSet const* target)
{
    Types::UUID const* const identity = target ? target->instanceUID() : nullptr;
    if (!identity)
        QUORVEL_THROW(InvalidChange, "Only a set with an InstanceUID can be referred to.");
    if (type == Types::Identifiers::StrongReference)
        return std::make_unique<Types::StrongReference>(*identity);
    if (type == Types::Identifiers::WeakReference)
        return std::make_unique<Types::WeakReference>(*identity);
    QUORVEL_THROW(InvalidMetaAttribute,
        "Trying to set a value to a ReferenceElement that differs from its MetaAttribute information");
}

std::unique_ptr<Types::Collection> makeList(Identifier type, std::uint64_t itemSize)
{
    if (type == Types::Identifiers::Array)
        return std::make_unique<Types::Array>(static_cast<int>(itemSize));
    return std::make_unique<Types::Batch>(static_cast<int>(itemSize));
}

// Only arrays have other places for an item than the end, where `append` also takes the first item of an array that was
// read without any.

void checkInsertion(Types::Collection const& items, unsigned int index, Types::SimpleDataType const* item)
{
    // With 3 items, index 3 appends and index 1 inserts. For a batch the caller must pass the size
    // as index, because the cast to Array takes the type for granted.
    if (index == items.size())
        items.checkAppend(item);
    else
        static_cast<Types::Array const&>(items).checkInsertAt(index, item);
}

void insertItem(Types::Collection& items, unsigned int index, std::unique_ptr<Types::SimpleDataType> item)
{
    if (index == items.size())
        items.append(std::move(item));
    else
        static_cast<Types::Array&>(items).insertAt(index, std::move(item));
}

} // namespace

void checkIfSetCanBeReferenced(MetaElement const* metaElement, MetadataSet const* target)
{
    if (!target)
        QUORVEL_THROW(InvalidChange, "There is no set to refer to.");
    auto const* const references = partOf<MetaMetadata::MetaReferenceHolder>(metaElement);
    if (!references)
        QUORVEL_THROW(InvalidMetaAttribute, "The property does not refer to sets.");
    auto const& allowed = references->allowedMetadataSets();
    // The target's key must equal one of the allowed keys; an empty list of allowed keys refuses
    // every target.
    if (std::find(allowed.begin(), allowed.end(), target->key()) != allowed.end())
        return;

    std::wstring message = L"ReferenceElement with UL " + Utils::dotted(metaElement->universalLabel()) +
                           L" cannot reference set with key '" + Utils::dotted(target->key()) +
                           L"'. Must reference one of: ";
    for (auto const& key : allowed)
        message += L"[" + Utils::dotted(key) + L"]";
    QUORVEL_THROW(MetadataSetReferenceNotAllowed, message);
}

std::unique_ptr<Types::Reference> getReferenceOfMetadataSet(MetaAttribute const* attribute, MetadataSet const* target)
{
    if (!attribute)
        QUORVEL_THROW(InvalidMetaAttribute, NO_ATTRIBUTE);
    auto const* const list = partOf<MetaCollectionElement>(&attribute->metaElement());
    // Serves the items of collections: for a property that is no collection the type is Unknown,
    // and makeReference throws.
    return makeReference(list ? list->dataSubType() : Types::Identifiers::Unknown, target);
}

namespace Detail {

void SingleElement::load(KLV::Value& value)
{
    // readValue needs the definition to know the type, so a property that the set's class does not
    // declare cannot be loaded.
    if (!declaration(*this))
        QUORVEL_THROW(InvalidMetaAttribute, NO_ATTRIBUTE);
    replace(readValue(*metaElement(), value));
}

std::uint64_t SingleElement::totalLength() const { return empty() ? 0 : value()->serializedSize(); }

void SingleElement::copyValue(SingleElement const& other)
{
    if (other.empty())
        return;
    // value_ is assigned first, so tellOwner finds an old and a new value and reports an update,
    // not an addition.
    value_ = other.value()->clone();
    tellOwner(value_.get()); // as a change from the value to itself
}

// With force a required property may be cleared, but a value of the wrong type is refused all the
// same. Without a definition any type passes.
void SingleElement::verify(Types::SimpleDataType const* value, bool force) const
{
    if (!value) {
        MetaAttribute const* const declared = declaration(*this);
        if (!force && declared && declared->requiredStatus() == MetaMetadata::AttributeRequiredStatus::REQUIRED)
            refuse(metaElement(), L" is required according to Schema");
    } else if (metaElement() && typeOf(*value) != metaElement()->dataType()) {
        refuse(metaElement(), std::wstring(L": Setting value with an invalid type. Value Type of new value: ") +
                                  identifierToString(typeOf(*value)) + L" Value type of element " +
                                  identifierToString(metaElement()->dataType()));
    }
}

void SingleElement::tellUpdated(MetadataSetOwner& owner, Types::BaseType const& newValue)
{
    owner.updatedElement(
        metadataSet(), metaElement(), *this, *value(), static_cast<Types::SimpleDataType const&>(newValue));
}

void ListElement::load(KLV::Value& value)
{
    if (!declaration(*this))
        QUORVEL_THROW(InvalidMetaAttribute, "Null Meta Attribute");
    replace(readValue(*metaElement(), value));
}

std::uint64_t ListElement::totalLength() const { return empty() ? 0 : value()->serializedSize(); }

// Goes through replace, so a list copied into a new element is reported to the owner as an
// addition, unlike in SingleElement::copyValue.
void ListElement::copyValue(ListElement const& other)
{
    if (!other.empty())
        replace(other.value()->clone());
}

void ListElement::tellUpdated(MetadataSetOwner& owner, Types::BaseType const& newValue)
{
    owner.updatedElement(
        metadataSet(), metaElement(), *this, *value(), static_cast<Types::Collection const&>(newValue));
}

Types::SimpleDataType const& ListElement::at(unsigned int index) const
{
    if (index >= size())
        QUORVEL_THROW(IndexOutOfBounds, "Trying to access a element beyond the end of data");
    return value()->at(index);
}

// Null skips the checks and clears the element, whatever the smallest size is. Without a
// definition, the list type alone is checked.
void ListElement::set(std::unique_ptr<Types::Collection> value)
{
    if (value && typeOf(*value) != listType())
        refuse(metaElement(), L": Collection can not be changed to another type!");
    if (auto const* const list = partOf<MetaCollectionElement>(metaElement()); list && value) {
        checkSmallest(*list, value->size());
        checkLargest(*list, value->size());
        // The first item stands for the whole list; a list without items has no sub type to
        // compare.
        if (value->size() > 0 && typeOf(value->at(0)) != list->dataSubType())
            refuse(list, L": Setting collection with an invalid Sub Type.");
    }
    replace(std::move(value));
}

void ListElement::remove(unsigned int index)
{
    if (index >= size())
        QUORVEL_THROW(IndexOutOfBounds, "Index out of bounds");
    // The size is at least 1 here, so the subtraction cannot wrap. With a smallest size of 2,
    // removing from a list of 2 would leave 1 and is refused.
    if (auto const* const list = partOf<MetaCollectionElement>(metaElement()))
        checkSmallest(*list, size() - std::uint64_t{1});
    removeUnchecked(index);
}

// Checks neither the size limits nor the index, so the caller must make sure that the element has
// a list and that the index lies within it.
void ListElement::removeUnchecked(unsigned int index)
{
    auto& items = static_cast<Types::Collection&>(*value_);
    // The owner is told while the item is still in the list; the null in place of an item marks a
    // removal.
    if (MetadataSetOwner* const owner = metadataSet().owner())
        owner->updatedElementCollection(metadataSet(), metaElement(), *this, items, index, nullptr);
    items.remove(index);
}

void ListElement::checkItem(Types::SimpleDataType const* item) const
{
    if (!item)
        refuse(metaElement(), L": There is no element to add to this collection.");
    if (auto const* const list = partOf<MetaCollectionElement>(metaElement())) {
        if (typeOf(*item) != list->dataSubType())
            refuse(list, L": Setting value with an invalid Sub Type in a collection.");
        // Added in 64 bits, so that 4294967295 items and one more make 4294967296 and do not wrap
        // to 0. The smallest size is not checked here, as a list that needs 2 items must pass
        // through 1.
        checkLargest(*list, size() + std::uint64_t{1});
    } else if (empty()) {
        // Without a definition, items can join an existing list but not start one.
        QUORVEL_THROW(InvalidMetaAttribute, "Null Meta Attribute");
    }
}

// The checks come first, then the owner is told, then the list changes, so a refused item is
// neither reported nor stored. An index equal to the size appends.
void ListElement::insert(unsigned int index, std::unique_ptr<Types::SimpleDataType> item)
{
    checkItem(item.get());
    auto first = empty() ? makeList(listType(), item->serializedSize()) : nullptr;
    auto& items = first ? *first : static_cast<Types::Collection&>(*value_);
    checkInsertion(items, index, item.get());
    if (MetadataSetOwner* const owner = metadataSet().owner())
        owner->updatedElementCollection(metadataSet(), metaElement(), *this, items, index, item.get());
    // Moving the pointer leaves the list itself where it is, so items still refers to it.
    if (first)
        value_ = std::move(first);
    insertItem(items, index, std::move(item));
}

} // namespace Detail

void SimpleElement::set(std::unique_ptr<Types::SimpleDataType> value, bool force)
{
    verify(value.get(), force);
    replace(std::move(value));
}

void ReferenceElement::set(MetadataSet const* target)
{
    MetaAttribute const* const declared = declaration(*this);
    if (!declared)
        QUORVEL_THROW(InvalidMetaAttribute, NO_ATTRIBUTE);
    if (!target)
        return replace(nullptr);
    checkIfSetCanBeReferenced(metaElement(), target);
    replace(makeReference(metaElement()->dataType(), target));
}

void ReferenceElement::set(std::unique_ptr<Types::SimpleDataType> reference)
{
    verify(reference.get(), false);
    // Matters where there is no definition, since verify then accepts any type.
    if (reference && !dynamic_cast<Types::Reference const*>(reference.get()))
        refuse(metaElement(), L": The value is no reference.");
    replace(std::move(reference));
}

void CollectionReferenceElement::insertReference(unsigned int index, MetadataSet const* target)
{
    checkIfSetCanBeReferenced(metaElement(), target);
    insert(index, getReferenceOfMetadataSet(declaration(*this), target));
}

// Checks the kind of reference but not which set it points to. A null reference is passed on to
// insert, where checkItem refuses it.
void CollectionReferenceElement::insertUnverified(unsigned int index, std::unique_ptr<Types::Reference> reference)
{
    auto const* const list = partOf<MetaCollectionElement>(metaElement());
    if (list && reference && typeOf(*reference) != list->dataSubType()) {
        QUORVEL_THROW(InvalidChange, std::wstring(L"Trying to set a ") + identifierToString(typeOf(*reference)) +
                                         L" on a " + identifierToString(listType()) + L"ReferenceElement expecting a " +
                                         identifierToString(list->dataSubType()));
    }
    insert(index, std::move(reference));
}

// The owner gets to know the element with its value, which must then be of its final class. So this is no business of
// the base classes.
#define X(Kind)                                                                                                        \
    Kind::Kind(std::unique_ptr<Value> value, Attribute attribute, MetadataSet& set)                                    \
        : Common(std::move(attribute), set)                                                                            \
    {                                                                                                                  \
        replace(std::move(value));                                                                                     \
    }                                                                                                                  \
    Kind::Kind(Kind const& other, MetadataSet& set) : Common(other.metaAttribute(), set) { copyValue(other); }         \
    Kind::~Kind() { release(); }
// Each destructor calls release itself, while the object still has its final class; a base
// destructor would hand the owner an element whose derived part is already gone. A constructor
// given a null value reports nothing, as tellOwner then finds neither an old nor a new value.
QUORVEL_ELEMENTS(X)
#undef X

} // namespace Quorvel::Metadata
