#pragma once

#include <Quorvel/KLV/Key.h>
#include <Quorvel/Metadata/Element.h>
#include <Quorvel/Types/UUID.h>
#include <Quorvel/Types/UniversalLabel.h>

#include <cstddef>
#include <cstdint>
#include <iterator>
#include <map>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

namespace Quorvel::KLV {
class Packet;
}

namespace Quorvel::MetaMetadata {
class MetaMetadataSet;
}

namespace Quorvel::Metadata {

class MetadataSet;
class MetadataSetOwner;
class PartitionDictionary;

namespace Structural {
class ApplicationPlugInObject;
}

namespace Visitors {

class MetadataSetVisitor;
class NonConstMetadataSetVisitor;

} // namespace Visitors

/// StoredSets holds the sets of one partition by their keys. Sets with equal keys stand in the order in which they
/// came.
using StoredSets = std::multimap<KLV::Key, std::unique_ptr<MetadataSet>>;

/// MetadataSet is one set of header metadata: a package, a track, a descriptor. It owns an element for each property
/// that its class declares, and apart from these the "invalid" elements: properties that a file has put into the set
/// although its class does not declare them.
class MetadataSet {
public:
    QUORVEL_CLASS_ALLOCATION;

    class ElementIterator;
    using InvalidElements = std::vector<std::unique_ptr<Element>>;

    /// Makes a set with empty elements that the owner does not know yet. The class may be null; InvalidMetadataSet is
    /// thrown when it has another key. The class and the owner must outlive the set.
    MetadataSet(KLV::Key const& key, MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);
    MetadataSet(MetadataSet const&) = delete;
    MetadataSet& operator=(MetadataSet const&) = delete;
    virtual ~MetadataSet();

    KLV::Key const& key() const { return key_; }
    /// Returns the definition of the set's class, or null when the dictionary does not know it.
    MetaMetadata::MetaMetadataSet const* metaMetadataSet() const { return metaMetadataSet_; }
    MetadataSetOwner* owner() const { return owner_; }
    /// Returns the InstanceUID, by which other sets refer to this one, or null when it has none.
    Types::UUID const* instanceUID() const;

    std::uint32_t size() const { return static_cast<std::uint32_t>(elements_.size()); }
    /// Returns the pairs of label and valid element, in the order of the labels.
    ElementIterator begin() const;
    ElementIterator end() const;
    /// Returns the valid element with that label. Throws NotFound when the class does not declare it. This is the way
    /// to properties without a setter: the labels stand in mxf-elements.xsd beside the dictionary, and the element is
    /// of one of the kinds of Elements.h, mostly a `SimpleElement`, whose `set` takes a value of the property's type.
    Element* find(Types::UniversalLabel const& label);
    Element const* find(Types::UniversalLabel const& label) const;
    /// Returns the valid element with that label, or null when the class does not declare it.
    Element* findOrNull(Types::UniversalLabel const& label) const;

    std::uint32_t invalidSize() const { return static_cast<std::uint32_t>(invalidElements_.size()); }
    InvalidElements::const_iterator invalidBegin() const { return invalidElements_.begin(); }
    InvalidElements::const_iterator invalidEnd() const { return invalidElements_.end(); }
    /// Adds an empty invalid element of the kind that fits the attribute.
    Element* createInvalidElement(Element::Attribute attribute);
    /// Removes and deletes the element. Throws NotFound when it is none of the invalid ones.
    void removedInvalidElement(Element const* element);

    /// Returns the dynamic class of the object; null when it is not given.
    Types::UniversalLabel const* objectClass() const;
    void objectClass(Types::UniversalLabel const* label);

    std::uint32_t applicationPlugInObjectCount() const;
    /// Returns null when the set that the reference names is missing. Throws IndexOutOfBounds from the count on.
    Structural::ApplicationPlugInObject* applicationPlugInObject(unsigned int index) const;
    void appendApplicationPlugInObject(Structural::ApplicationPlugInObject* object);
    void removeApplicationPlugInObject(unsigned int index);

    /// Reads the properties of a local set into the elements; those without a place become invalid elements. With
    /// `strict`, the primer pack and the dictionary should agree on the local tags, but what they disagree on is not
    /// lost either. Throws InvalidMetadataSet for a packet that is no such set and InvalidLength for one that ends
    /// within an item; what came before stays.
    virtual void load(KLV::Packet& packet, PartitionDictionary const& dictionary, bool strict);
    /// Writes the set at once, or nothing when that fails. With `withInvalid` it writes the invalid elements too, so
    /// that what the dictionary does not know is kept. Its labels must have got local tags before.
    virtual void serialize(DataIO::DataSink& sink, PartitionDictionary const& dictionary, bool withInvalid) const;
    virtual std::uint64_t serializedSize(bool withInvalid) const;
    /// Returns how many bytes the length field takes when the set is written, or more where it needs them.
    std::uint8_t berLength() const { return berLength_; }
    void berLength(std::uint8_t size);

    virtual void accept(Visitors::MetadataSetVisitor& visitor) const;
    virtual void accept(Visitors::NonConstMetadataSetVisitor& visitor);

    /// Adds a copy with an identity of its own to the target, or to the set's own owner when it is null. A deep copy
    /// has copies of all the sets that the set owns, and throws InvalidFormat when one of them is owned twice; a
    /// shallow one has no references. Nothing refers to the copy yet. That of a track has the same TrackID, so in
    /// another package the host gives it a free one.
    MetadataSet* clone(bool deep, MetadataSetOwner* target) const;

    // These append the valid elements that are required but empty (open), best effort but not known (incomplete), and
    // those of which the dictionary alone cannot tell (possibly so).
    void openElements(std::vector<Element*>& elements) const;
    void incompleteElements(std::vector<Element*>& elements) const;
    void possiblyOpenElements(std::vector<Element*>& elements) const;
    void possiblyIncompleteElements(std::vector<Element*>& elements) const;
    void possiblyForbiddenElements(std::vector<Element*>& elements) const;
    void getSemanticsValidationElements(std::vector<Element*>& elements) const;

private:
    friend class PartitionMetadata;
    friend struct ElementAccess;

    Element* elementAt(std::size_t index) const;
    std::uint64_t contentSize(bool withInvalid) const;

    KLV::Key key_;
    std::uint8_t berLength_ = 4;
    MetaMetadata::MetaMetadataSet const* metaMetadataSet_;
    MetadataSetOwner* owner_;
    // The elements stand in the order of the class's attributes. Each is made when somebody asks for it: most
    // properties have no value, and there may be very many sets.
    mutable std::vector<std::unique_ptr<Element>> elements_;
    InvalidElements invalidElements_;
    std::optional<StoredSets::iterator> position_; // in the store, once the set is there
};

class MetadataSet::ElementIterator {
public:
    using iterator_category = std::input_iterator_tag;
    using value_type = std::pair<Types::UniversalLabel const&, Element*>;
    using reference = value_type;
    using difference_type = std::ptrdiff_t;
    struct pointer {
        value_type entry;
        value_type const* operator->() const { return &entry; }
    };

    ElementIterator(MetadataSet const& set, std::size_t index) : set_(&set), index_(index) {}

    value_type operator*() const;
    pointer operator->() const { return {**this}; }
    ElementIterator& operator++()
    {
        ++index_;
        return *this;
    }
    ElementIterator operator++(int) { return {*set_, index_++}; }
    friend bool operator==(ElementIterator const&, ElementIterator const&) = default;

private:
    MetadataSet const* set_;
    std::size_t index_;
};

inline MetadataSet::ElementIterator MetadataSet::begin() const { return {*this, 0}; }
inline MetadataSet::ElementIterator MetadataSet::end() const { return {*this, elements_.size()}; }

} // namespace Quorvel::Metadata
