/*
 * Holds the value of one property of a set, tells the set's owner about changes and writes the
 * value behind its tag and length. A change made with replace is reported before the old value
 * goes, and tellUpdated handles the case where one value follows another.
 */
#include <Quorvel/Metadata/Element.h>

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/DataSink.h>
#include <Quorvel/MetaMetadata/MetaElement.h>
#include <Quorvel/Metadata/MetadataSet.h>
#include <Quorvel/Metadata/MetadataSetOwner.h>
#include <Quorvel/Metadata/PartitionDictionary.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Templates/SafeCast.h>

namespace Quorvel::Metadata {

namespace {

/// The tag and the length that stand before a value in a local set.
class ItemHeader {
public:
    explicit ItemHeader(Types::LocalTag const& tag) : bytes_{tag[0], tag[1]} {}

    template <typename T>
    void length(std::uint64_t length)
    {
        // A length too large for T, such as 300 for a single byte, raises InvalidElementLength
        // instead of being cut off.
        auto const narrow = Templates::safeCast<T, Exceptions::InvalidElementLength>(length);
        ByteCoders::storeBigEndian(narrow, bytes_ + size_);
        size_ += sizeof narrow;
    }
    void writeTo(DataIO::DataSink& sink) const { sink.write(bytes_, size_); }

private:
    // Room for the two tag bytes and the largest length of four; size_ starts after the tag.
    std::uint8_t bytes_[6];
    std::uint8_t size_ = 2;
};

/// An unknown property keeps the tag that it was read with.
Types::LocalTag localTag(Element const& element, PartitionDictionary const& dictionary)
{
    // The dictionary must already have a tag for the property, because the result of find is
    // dereferenced directly.
    if (element.metaElement())
        return *dictionary.find(element.metaElement()->universalLabel());
    static constexpr std::uint8_t NO_TAG[] = {0x00, 0x00};
    auto const* const unknown = dynamic_cast<MetaMetadata::UnknownAttribute const*>(element.metaAttribute().get());
    return unknown ? unknown->localTag() : Types::LocalTag(NO_TAG);
}

} // namespace

// metaElement_ is derived from attribute_ and not from the parameter, which has been moved from by
// then; attribute_ must therefore be declared first.
Element::Element(Attribute attribute, MetadataSet& set)
    : attribute_(std::move(attribute)),
      metaElement_(MetaMetadata::Helpers::abstractMetaAttributeToMetaElement(attribute_)),
      set_(set)
{
}

// Must run while value_ still holds the old value: old and new make an update, new alone an
// addition, old alone a removal, and neither is not reported.
void Element::tellOwner(Types::BaseType const* newValue)
{
    MetadataSetOwner* const owner = set_.owner();
    if (!owner)
        return;
    if (value_ && newValue)
        tellUpdated(*owner, *newValue);
    else if (newValue)
        owner->addedElement(set_, metaElement_, *this, *newValue);
    else if (value_)
        owner->removedElement(set_, metaElement_, *this, *value_);
}

void Element::replace(std::unique_ptr<Types::BaseType> value)
{
    tellOwner(value.get());
    value_ = std::move(value);
}

void Element::release() noexcept
{
    if (value_ && set_.owner())
        set_.owner()->destroyedElement(set_, metaElement_, *this, *value_);
    value_.reset();
}

void Element::serializeValue(DataIO::DataSink& sink) const
{
    if (value_)
        value_->serialize(sink);
}

void Element::serialize(DataIO::DataSink& sink, PartitionDictionary const& dictionary, int lengthSize) const
{
    // An empty element writes nothing, not even a tag with length 0.
    if (empty())
        return;
    ItemHeader header(localTag(*this, dictionary));
    switch (lengthSize) {
    case 1:
        header.length<std::uint8_t>(totalLength());
        break;
    case 2:
        header.length<std::uint16_t>(totalLength());
        break;
    case 4:
        header.length<std::uint32_t>(totalLength());
        break;
    default:
        QUORVEL_THROW(Assertion, "Lenght of local elements differs from 1, 2, 4.");
    }
    header.writeTo(sink);
    serializeValue(sink);
}

} // namespace Quorvel::Metadata
