/*
 * Holds the elements of one set and writes them out. With a class from the dictionary, elements_
 * has one place for each property, in the order of the class, and elementAt fills a place when it
 * is first asked for; elements from createInvalidElement are kept apart in invalidElements_. A
 * lookup goes from the label to the position in the class and on to elementAt. For writing,
 * contentSize and serialize both walk through forEachWrittenValue, so that the length in front
 * agrees with what follows.
 */
#include <Quorvel/Metadata/MetadataSet.h>

#include <Quorvel/KLV/PacketBuffer.h>
#include <Quorvel/KLV/Sizes.h>
#include <Quorvel/MetaMetadata/MetaMetadataSet.h>
#include <Quorvel/Metadata/Accessors.h>
#include <Quorvel/Metadata/ElementAccess.h>
#include <Quorvel/Metadata/ElementFactory.h>
#include <Quorvel/Metadata/ForEachValue.h>
#include <Quorvel/Metadata/MetadataSetOwner.h>
#include <Quorvel/Metadata/MetadataULs.h>
#include <Quorvel/Metadata/PartitionDictionary.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataULs.h>
#include <Quorvel/Metadata/Visitors.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Utils/Dotted.h>

#include <algorithm>

namespace Quorvel::Metadata {

namespace {

/// The property's value, which may stand among the invalid elements when the set has no class.
template <typename T>
T const* valueOf(MetadataSet const& set, Types::UniversalLabel const& label)
{
    // A valid element with a value decides alone: if the value is of another type than T, the
    // result is null and the invalid elements are not asked.
    if (Element const* const element = set.findOrNull(label); element && !element->empty())
        return dynamic_cast<T const*>(element->value());
    auto const found = std::find_if(set.invalidBegin(), set.invalidEnd(), [&](auto const& element) {
        return element->metaElement() && element->metaElement()->universalLabel() == label;
    });
    return found == set.invalidEnd() ? nullptr : dynamic_cast<T const*>((*found)->value());
}

/// Tells whether the element is a cut-off item that would replace a good value when the set is read again.
bool isSuperseded(Element const& element)
{
    if (element.metaElement())
        return false;
    auto const* const unknown = dynamic_cast<MetaMetadata::UnknownAttribute const*>(element.metaAttribute().get());
    if (!unknown || !unknown->cutOffProperty())
        return false;
    Element const* const valid = element.metadataSet().findOrNull(*unknown->cutOffProperty());
    return valid && !valid->empty();
}

template <typename Function>
void forEachWrittenValue(MetadataSet const& set, bool withInvalid, Function const& function)
{
    forEachValue(set, withInvalid, [&](Element const& element) {
        if (!isSuperseded(element))
            function(element);
    });
}

} // namespace

MetadataSet::MetadataSet(
    KLV::Key const& key, MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner)
    : key_(key),
      metaMetadataSet_(metaMetadataSet),
      owner_(owner),
      elements_(metaMetadataSet ? metaMetadataSet->metaAttributeCount() : 0)
{
    // elements_ is laid out by this class, so a key that belongs to another one is refused.
    if (metaMetadataSet && !(key == metaMetadataSet->key()))
        QUORVEL_THROW(InvalidMetadataSet, "MetadataSet Key and MetaMetadataSet do not agree");
}

MetadataSet::~MetadataSet()
{
    // All elements are still there while the owner hears that they lose their values.
    forEachValue(*this, true, ElementAccess::release);
}

Types::UUID const* MetadataSet::instanceUID() const { return valueOf<Types::UUID>(*this, MetadataULs::instanceUID()); }

// Needs a class and an index below the number of its properties. The element is created on demand,
// so even a const lookup can change elements_.
Element* MetadataSet::elementAt(std::size_t index) const
{
    auto& element = elements_[index];
    if (!element) {
        auto const& attribute = metaMetadataSet_->metaAttributesBegin()[static_cast<std::ptrdiff_t>(index)].second;
        element = ElementFactory::create(attribute, const_cast<MetadataSet&>(*this));
    }
    return element.get();
}

MetadataSet::ElementIterator::value_type MetadataSet::ElementIterator::operator*() const
{
    Element* const element = set_->elementAt(index_);
    return {element->metaElement()->universalLabel(), element};
}

// A property of the class gives an element even when it has no value, so callers check empty().
// Null means that the class lacks the property or that the set has no class.
Element* MetadataSet::findOrNull(Types::UniversalLabel const& label) const
{
    if (!metaMetadataSet_)
        return nullptr;
    auto const found = metaMetadataSet_->find(label);
    if (found == metaMetadataSet_->metaAttributesEnd())
        return nullptr;
    return elementAt(static_cast<std::size_t>(found - metaMetadataSet_->metaAttributesBegin()));
}

Element* MetadataSet::find(Types::UniversalLabel const& label)
{
    Element* const element = findOrNull(label);
    if (!element)
        QUORVEL_THROW(NotFound, L"No element with this Universal Label was found: " + Utils::dotted(label));
    return element;
}

Element const* MetadataSet::find(Types::UniversalLabel const& label) const
{
    return const_cast<MetadataSet*>(this)->find(label);
}

Types::UniversalLabel const* MetadataSet::objectClass() const
{
    return valueOf<Types::UniversalLabel>(*this, Structural::StructuralMetadataULs::objectClass());
}

void MetadataSet::objectClass(Types::UniversalLabel const* label)
{
    setValue(*this, Structural::StructuralMetadataULs::objectClass(), label);
}

Element* MetadataSet::createInvalidElement(Element::Attribute attribute)
{
    // The tag of an unknown property is reserved in the partition's dictionary before the element
    // is made; a set without an owner has no dictionary for that.
    auto const* const unknown = dynamic_cast<MetaMetadata::UnknownAttribute const*>(attribute.get());
    if (unknown && owner_)
        owner_->partitionDictionary()->reserve(unknown->localTag());
    return invalidElements_.emplace_back(ElementFactory::create(std::move(attribute), *this)).get();
}

// The element is destroyed on return, so the caller's pointer must not be used afterwards.
void MetadataSet::removedInvalidElement(Element const* element)
{
    auto const found = std::find_if(invalidElements_.begin(), invalidElements_.end(),
        [=](auto const& candidate) { return candidate.get() == element; });
    if (found == invalidElements_.end())
        QUORVEL_THROW(NotFound, "Element not found in Invalid Element list!");
    auto const removed = std::move(*found); // its end is reported when it is no longer part of the set
    invalidElements_.erase(found);
}

std::uint64_t MetadataSet::contentSize(bool withInvalid) const
{
    // This much stands in front of each value. With a length field of 2 bytes it is 4, so values
    // of 16 and 8 bytes give 4 + 16 + 4 + 8 = 32.
    std::uint64_t const headerSize = std::uint64_t{2} + key_.lengthFieldLength();
    std::uint64_t size = 0;
    forEachWrittenValue(
        *this, withInvalid, [&](Element const& element) { size += headerSize + element.totalLength(); });
    return size;
}

std::uint64_t MetadataSet::serializedSize(bool withInvalid) const
{
    std::uint64_t const size = contentSize(withInvalid);
    // A key of 16 bytes, a length of 4 and a content of 32 give 52. serialize chooses its length
    // field by the same call, and the two have to stay alike.
    return key_.size() + KLV::sufficientBERLength(berLength_, size) + size;
}

void MetadataSet::serialize(DataIO::DataSink& sink, PartitionDictionary const& dictionary, bool withInvalid) const
{
    std::uint64_t const size = contentSize(withInvalid);
    KLV::PacketBuffer packet(key_, KLV::sufficientBERLength(berLength_, size), size);
    forEachWrittenValue(*this, withInvalid,
        [&](Element const& element) { element.serialize(packet, dictionary, key_.lengthFieldLength()); });
    // The sink gets the packet once it is complete, so an element that throws while being
    // serialized leaves the sink untouched.
    packet.writeTo(sink);
}

void MetadataSet::berLength(std::uint8_t size)
{
    berLength_ = size;
    // The size of the packet may change here though no element has changed, so the owner is told
    // separately.
    if (owner_)
        owner_->changedSerialization();
}

void MetadataSet::accept(Visitors::MetadataSetVisitor& visitor) const { visitor.visit(*this); }

void MetadataSet::accept(Visitors::NonConstMetadataSetVisitor& visitor) { visitor.visit(*this); }

} // namespace Quorvel::Metadata
