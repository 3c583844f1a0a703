#include <Quorvel/Metadata/MetadataSet.h>

#include <Quorvel/DataIO/BorrowedDataSource.h>
#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/KLV/Packet.h>
#include <Quorvel/KLV/ReadRest.h>
#include <Quorvel/Metadata/DMS1/DMS1MetadataULs.h>
#include <Quorvel/Metadata/ElementAccess.h>
#include <Quorvel/Metadata/LoadItem.h>
#include <Quorvel/Metadata/MetadataULs.h>
#include <Quorvel/Metadata/PartitionDictionary.h>
#include <Quorvel/Metadata/ReadValue.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Types/OpaqueValues.h>

#include <algorithm>
#include <array>

namespace Quorvel::Metadata {

namespace {

using MetaMetadata::MetaElement;
using MetaMetadata::UnknownAttribute;

/// One for each local tag. Only damaged sets have more: zeros, for one, are items of 4 bytes, and each would become an
/// element.
constexpr int MAX_ITEMS = 0x10000;

/// Takes local sets with 2-byte tags apart. Those of the usual size are read at once.
class ItemReader {
public:
    ItemReader(KLV::Value& set, std::uint8_t lengthSize) : set_(set), lengthSize_(lengthSize) {}

    bool atEnd() const { return rest_.empty() && set_.endOfStream(); }

    /// The bytes of the item stay until the next one is asked for.
    Item next()
    {
        std::size_t const headerSize = std::size_t{2} + lengthSize_;
        fetch(headerSize);
        require(2, "Invalid data size in Value");
        require(headerSize, "Invalid data size in Value to create an element in the metadataSet.");
        std::uint64_t length = 0;
        for (std::uint8_t const byte : rest_.subspan(2, lengthSize_))
            length = length << 8 | byte;

        fetch(headerSize + length);
        auto const bytes = rest_.subspan(headerSize);
        Item const item{
            Types::LocalTag(rest_.data()), length, bytes.first(std::min<std::uint64_t>(length, bytes.size()))};
        rest_ = bytes.subspan(item.bytes.size());
        return item;
    }

private:
    /// Sees to it that `rest_` has so many bytes, or all that are left.
    void fetch(std::uint64_t size)
    {
        if (size <= rest_.size())
            return;
        bytes_.erase(bytes_.begin(), bytes_.end() - static_cast<std::ptrdiff_t>(rest_.size()));
        size = std::max<std::uint64_t>(size - rest_.size(), 64 * 1024);
        KLV::readMore(set_, std::min(size, set_.remaining()), bytes_);
        rest_ = bytes_;
    }

    void require(std::size_t size, char const* message) const
    {
        if (rest_.size() < size)
            throw Exceptions::InvalidLength(rest_.data(), rest_.size(), message, __FILE__, __LINE__);
    }

    KLV::Value& set_;
    std::uint8_t lengthSize_;
    std::vector<std::uint8_t> bytes_;
    std::span<std::uint8_t const> rest_; // of these bytes
};

/// Where an item belongs.
struct Place {
    Element* element = nullptr; // of the set's class
    MetaElement const* metaElement = nullptr;
    UnknownAttribute::Reason reason{}; // when the property is not known
    std::optional<Types::UniversalLabel> cutOffProperty{};
};

/// In files of version 1.0 the primer pack gives this tag another label than the dictionary.
bool isOldPackagesTag(Types::LocalTag const& tag) { return tag[0] == 0x19 && tag[1] == 0x01; }

Place findPlace(MetadataSet const& set, Types::LocalTag const& tag, PartitionDictionary const& dictionary, bool strict)
{
    auto const [label, reason] = dictionary.resolve(tag, strict);
    if (label) {
        if (Element* const element = set.findOrNull(*label))
            return {element, element->metaElement()};
        return {nullptr, dictionary.dictionary()->findMetaElement(*label), UnknownAttribute::NoMetaElement};
    }
    if (reason == UnknownAttribute::PrimerRedefinesStaticTag && isOldPackagesTag(tag))
        if (Element* const packages = set.findOrNull(MetadataULs::packages()))
            return {packages, packages->metaElement()};
    if (strict && reason != UnknownAttribute::NullLocalTag)
        if (Place const place = findPlace(set, tag, dictionary, false); place.metaElement)
            return place;
    return {nullptr, nullptr, reason};
}

/// Null when the item does not hold a value of the property's type.
std::unique_ptr<Types::BaseType> readItem(MetaElement const& metaElement, Item const& item)
{
    DataIO::BorrowedDataSource source(item.bytes);
    KLV::Value value(source, item.length, nullptr);
    try {
        return readValue(metaElement, value);
    } catch (Exceptions::InvalidLength const&) {
        return nullptr;
    } catch (Exceptions::InvalidValue const&) {
        return nullptr;
    } catch (Exceptions::NoFactory const&) {
        QUORVEL_THROW(Assertion, "Exceptions::NoFactory while creating base type instance in "
                                 "MetadataSet::Impl::createElementValue");
    }
}

/// Some files hold this one, an extended UMID, as a basic UMID: the rest of it is zero.
bool isShortExtendedClipID(Place const& place, Item const& item)
{
    return item.length == 32 && item.bytes.size() == 32 && place.element &&
           place.metaElement->universalLabel() == DMS1::DMS1MetadataULs::extendedClipID();
}

std::unique_ptr<Types::BaseType> readItem(Place const& place, Item const& item)
{
    if (!isShortExtendedClipID(place, item))
        return readItem(*place.metaElement, item);
    std::array<std::uint8_t, 64> extended{};
    std::copy(item.bytes.begin(), item.bytes.end(), extended.begin());
    return readItem(*place.metaElement, {item.tag, extended.size(), extended});
}

Place placeOfDamagedItem(MetaElement const& metaElement, Item const& item)
{
    Place place{.reason = UnknownAttribute::InvalidValueLength};
    if (item.bytes.size() < item.length)
        place.cutOffProperty = metaElement.universalLabel();
    return place;
}

Element::Attribute makeAttribute(Place const& place, Types::LocalTag const& tag)
{
    if (place.metaElement)
        return Element::Attribute(new MetaMetadata::MisplacedAttribute(*place.metaElement));
    return Element::Attribute(new UnknownAttribute(tag, place.reason, place.cutOffProperty));
}

} // namespace

void loadItem(MetadataSet& set, Item const& item, PartitionDictionary const& dictionary, bool strict)
{
    Place place = findPlace(set, item.tag, dictionary, strict);
    auto value = place.metaElement ? readItem(place, item) : nullptr;
    if (!value) {
        if (place.metaElement)
            place = placeOfDamagedItem(*place.metaElement, item);
        value = std::make_unique<Types::Unknown>(item.bytes.data(), item.bytes.size());
    }
    if (!place.element)
        place.element = set.createInvalidElement(makeAttribute(place, item.tag));
    ElementAccess::replace(*place.element, std::move(value));
}

void MetadataSet::load(KLV::Packet& packet, PartitionDictionary const& dictionary, bool strict)
{
    berLength_ = packet.berLength();
    std::uint8_t const lengthSize = packet.key().lengthFieldLength();
    if (packet.key().localTagFieldLength() != 2 || lengthSize == 0)
        QUORVEL_THROW(InvalidMetadataSet, "Invalid Metadata Set local field length or length field length");

    ItemReader items(packet.value(), lengthSize);
    for (int count = 0; !items.atEnd(); ++count) {
        if (count == MAX_ITEMS)
            QUORVEL_THROW(InvalidMetadataSet, "The Metadata Set has more items than there are local tags");
        loadItem(*this, items.next(), dictionary, strict);
    }
}

} // namespace Quorvel::Metadata
