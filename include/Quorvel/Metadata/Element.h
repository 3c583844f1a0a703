#pragma once

#include <Quorvel/MetaMetadata/MetaAttributes.h>
#include <Quorvel/Templates/SharedPtr.h>
#include <Quorvel/Types/BaseType.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <cstdint>
#include <memory>

namespace Quorvel::DataIO {
class DataSink;
}

namespace Quorvel::KLV {
class Value;
}

namespace Quorvel::Metadata {

class MetadataSet;
class MetadataSetOwner;
class PartitionDictionary;
struct ElementAccess;

namespace Visitors {

class ElementVisitor;
class NonConstElementVisitor;

} // namespace Visitors

/// Element is one property of a metadata set, with its value or without. The element owns the value. Elements.h has the
/// six kinds.
///
/// The owner of the set hears of every change before it takes place, and can prevent it with an exception.
class Element {
public:
    QUORVEL_CLASS_ALLOCATION;

    using Attribute = Templates::SharedPtr<MetaMetadata::AbstractMetaAttribute const>;

    Element(Element const&) = delete;
    Element& operator=(Element const&) = delete;
    virtual ~Element() = default;

    Attribute const& metaAttribute() const { return attribute_; }
    /// Returns the definition of the property, or null when the dictionary does not know it.
    MetaMetadata::MetaElement const* metaElement() const { return metaElement_; }
    MetadataSet& metadataSet() const { return set_; }

    /// Tells whether the element has no value. A collection without items counts as a value.
    bool empty() const { return !value_; }
    /// Returns the value, or null when the element is empty. The pointer is valid until the value is replaced.
    Types::BaseType const* value() const { return value_.get(); }

    /// Takes a new value from an item of a local set. Only for properties that the set's class declares, otherwise
    /// throws InvalidMetaAttribute.
    virtual void load(KLV::Value& value) = 0;
    /// Returns the number of bytes of the value.
    virtual std::uint64_t totalLength() const = 0;
    void serializeValue(DataIO::DataSink& sink) const;
    /// Writes the element as an item of a local set whose lengths take `lengthSize` bytes, or nothing when it is empty.
    void serialize(DataIO::DataSink& sink, PartitionDictionary const& dictionary, int lengthSize) const;

    virtual void accept(Visitors::ElementVisitor& visitor) const = 0;
    virtual void accept(Visitors::NonConstElementVisitor& visitor) = 0;
    /// Returns a copy that belongs to another set, without being one of its elements.
    virtual std::unique_ptr<Element> clone(MetadataSet& set) const = 0;

protected:
    Element(Attribute attribute, MetadataSet& set);

    /// Tells the owner that the value is replaced by another or by none.
    void tellOwner(Types::BaseType const* newValue);
    /// Tells the owner and replaces the value.
    void replace(std::unique_ptr<Types::BaseType> value);
    /// Gives up the value of an element that is about to go, which nobody can prevent.
    void release() noexcept;

    std::unique_ptr<Types::BaseType> value_;

private:
    friend struct ElementAccess;

    virtual void tellUpdated(MetadataSetOwner& owner, Types::BaseType const& newValue) = 0;

    Attribute attribute_;
    MetaMetadata::MetaElement const* metaElement_;
    MetadataSet& set_;
};

} // namespace Quorvel::Metadata
