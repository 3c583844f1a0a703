#pragma once

#include <Quorvel/Metadata/Element.h>
#include <Quorvel/Metadata/Visitors.h>
#include <Quorvel/Types/Collection.h>
#include <Quorvel/Types/Reference.h>

#include <type_traits>

namespace Quorvel::Metadata {

// Values that the dictionary does not allow for the property are refused with InvalidChange, sets that it may not refer
// to with MetadataSetReferenceNotAllowed. The element then stays as it was. "Unverified" references are taken without a
// look at the set, which need not exist yet.

/// This namespace holds what the kinds of elements are made of. Hosts need nothing of it.
namespace Detail {

/// SingleElement is what the kinds with one value have in common.
class SingleElement : public Element {
public:
    Types::SimpleDataType const* value() const { return static_cast<Types::SimpleDataType const*>(Element::value()); }
    void load(KLV::Value& value) final;
    std::uint64_t totalLength() const final;

protected:
    using Element::Element;

    void copyValue(SingleElement const& other);
    void verify(Types::SimpleDataType const* value, bool force) const;

private:
    void tellUpdated(MetadataSetOwner& owner, Types::BaseType const& newValue) final;
};

/// ListElement is what the kinds with many items have in common.
class ListElement : public Element {
public:
    Types::Collection const* value() const { return static_cast<Types::Collection const*>(Element::value()); }
    void load(KLV::Value& value) final;
    std::uint64_t totalLength() const final;

    std::uint32_t size() const { return value() ? value()->size() : 0; }
    /// Throws IndexOutOfBounds when there is no such item.
    Types::SimpleDataType const& at(unsigned int index) const;
    /// Replaces all items; null leaves the element empty. Of the new items, only the first is checked for its type.
    void set(std::unique_ptr<Types::Collection> value);
    /// Throws IndexOutOfBounds when there is no such item.
    void remove(unsigned int index);

protected:
    using Element::Element;

    void copyValue(ListElement const& other);
    void insert(unsigned int index, std::unique_ptr<Types::SimpleDataType> item);
    /// Returns Array or Batch.
    virtual Types::Identifiers::Identifier listType() const = 0;

private:
    friend struct Metadata::ElementAccess;

    void tellUpdated(MetadataSetOwner& owner, Types::BaseType const& newValue) final;
    void checkItem(Types::SimpleDataType const* item) const;
    void removeUnchecked(unsigned int index);
};

/// Concrete gives a kind what depends on the class itself.
template <typename Self, typename Base, typename V>
class Concrete : public Base {
public:
    using Value = V;

    /// Returns the value, or null when the element is empty.
    Value const* value() const { return static_cast<Value const*>(Element::value()); }
    void accept(Visitors::ElementVisitor& visitor) const final { visitor.visit(static_cast<Self const&>(*this)); }
    void accept(Visitors::NonConstElementVisitor& visitor) final { visitor.visit(static_cast<Self&>(*this)); }
    std::unique_ptr<Element> clone(MetadataSet& set) const final
    {
        return std::make_unique<Self>(static_cast<Self const&>(*this), set);
    }

protected:
    using Common = Concrete; // the direct base of the kind
    using Base::Base;
};

template <typename Self, typename Base, typename V>
class ConcreteList : public Concrete<Self, Base, V> {
protected:
    using Common = ConcreteList;
    using Concrete<Self, Base, V>::Concrete;

private:
    Types::Identifiers::Identifier listType() const final
    {
        return std::is_same_v<V, Types::Array> ? Types::Identifiers::Array : Types::Identifiers::Batch;
    }
};

} // namespace Detail

/// SimpleElement holds one value that is no reference.
class SimpleElement final : public Detail::Concrete<SimpleElement, Detail::SingleElement, Types::SimpleDataType> {
public:
    SimpleElement(std::unique_ptr<Types::SimpleDataType> value, Attribute attribute, MetadataSet& set);
    SimpleElement(SimpleElement const& other, MetadataSet& set);
    ~SimpleElement() override;

    /// Replaces the value. Null leaves the element empty, which a required property allows only with `force`.
    void set(std::unique_ptr<Types::SimpleDataType> value, bool force = false);
};

/// ReferenceElement refers to one set.
class ReferenceElement final : public Detail::Concrete<ReferenceElement, Detail::SingleElement, Types::Reference> {
public:
    ReferenceElement(std::unique_ptr<Types::Reference> value, Attribute attribute, MetadataSet& set);
    ReferenceElement(ReferenceElement const& other, MetadataSet& set);
    ~ReferenceElement() override;

    /// Refers to the set. Null leaves the element empty, even when the property is required. Throws
    /// InvalidMetaAttribute for a property that the set's class does not declare.
    void set(MetadataSet const* target);
    void set(std::unique_ptr<Types::SimpleDataType> reference);
    void setUnverifiedReference(std::unique_ptr<Types::Reference> reference) { set(std::move(reference)); }
};

/// CollectionElement holds many values that are no references.
class CollectionElement : public Detail::ListElement {
public:
    void append(std::unique_ptr<Types::SimpleDataType> item) { insert(size(), std::move(item)); }

protected:
    using ListElement::ListElement;
};

/// CollectionReferenceElement refers to many sets.
class CollectionReferenceElement : public Detail::ListElement {
public:
    /// Throws InvalidMetaAttribute for a property that the set's class does not declare.
    void append(MetadataSet const* target) { insertReference(size(), target); }
    void appendUnverifiedReference(std::unique_ptr<Types::Reference> reference)
    {
        insertUnverified(size(), std::move(reference));
    }

protected:
    using ListElement::ListElement;

    void insertReference(unsigned int index, MetadataSet const* target);
    void insertUnverified(unsigned int index, std::unique_ptr<Types::Reference> reference);
};

class ArrayElement final : public Detail::ConcreteList<ArrayElement, CollectionElement, Types::Array> {
public:
    ArrayElement(std::unique_ptr<Types::Array> value, Attribute attribute, MetadataSet& set);
    ArrayElement(ArrayElement const& other, MetadataSet& set);
    ~ArrayElement() override;

    /// Inserts the item before that of the index, or at the end.
    void insertAt(unsigned int index, std::unique_ptr<Types::SimpleDataType> item) { insert(index, std::move(item)); }
};

class BatchElement final : public Detail::ConcreteList<BatchElement, CollectionElement, Types::Batch> {
public:
    BatchElement(std::unique_ptr<Types::Batch> value, Attribute attribute, MetadataSet& set);
    BatchElement(BatchElement const& other, MetadataSet& set);
    ~BatchElement() override;
};

class ArrayReferenceElement final
    : public Detail::ConcreteList<ArrayReferenceElement, CollectionReferenceElement, Types::Array> {
public:
    ArrayReferenceElement(std::unique_ptr<Types::Array> value, Attribute attribute, MetadataSet& set);
    ArrayReferenceElement(ArrayReferenceElement const& other, MetadataSet& set);
    ~ArrayReferenceElement() override;

    /// Inserts a reference before that of the index, or at the end.
    void insertAt(unsigned int index, MetadataSet const* target) { insertReference(index, target); }
    void insertUnverifiedReferenceAt(unsigned int index, std::unique_ptr<Types::Reference> reference)
    {
        insertUnverified(index, std::move(reference));
    }
};

class BatchReferenceElement final
    : public Detail::ConcreteList<BatchReferenceElement, CollectionReferenceElement, Types::Batch> {
public:
    BatchReferenceElement(std::unique_ptr<Types::Batch> value, Attribute attribute, MetadataSet& set);
    BatchReferenceElement(BatchReferenceElement const& other, MetadataSet& set);
    ~BatchReferenceElement() override;
};

/// Returns a reference to the set, strong or weak as the items of the property are.
std::unique_ptr<Types::Reference> getReferenceOfMetadataSet(
    MetaMetadata::MetaAttribute const* attribute, MetadataSet const* target);

} // namespace Quorvel::Metadata
