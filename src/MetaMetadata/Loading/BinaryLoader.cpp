/*
 * Reads a binary dictionary, a version followed by KLV packets, into a Dictionary. After the
 * version check, loadPacket chooses by the last byte of each key whether an element, a set or a
 * list of local tags is loaded. Elements, sets and attributes all go through takeItems, which
 * pairs up the property texts and gives each other item to a callback that reads on from the same
 * Bytes. Attributes look up their meta element in the dictionary, so the packet of an element must
 * come before the sets that use it.
 */
#include <Quorvel/MetaMetadata/Loading/BinaryLoader.h>

#include <Quorvel/ByteCoders/BERCoder.h>
#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/ByteCoders/TextCoder.h>
#include <Quorvel/DataIO/BorrowedDataSource.h>
#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/KLV/ReadRest.h>
#include <Quorvel/KLV/Reader.h>
#include <Quorvel/MetaMetadata/Dictionary.h>
#include <Quorvel/MetaMetadata/Loading/KeysRegistry.h>
#include <Quorvel/MetaMetadata/MetaElements.h>
#include <Quorvel/MetaMetadata/Visitors.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Types/Factories/BaseTypeFactory.h>
#include <Quorvel/Utils/Dotted.h>

#include <cwchar>
#include <optional>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

namespace Quorvel::MetaMetadata::Loading {

namespace {

using Types::Identifiers::Identifier;
using MetaAttributes = std::vector<Templates::SharedPtr<MetaAttribute>>;

// The values come from the same list as the keys in RegistryULs, so the last byte of a key can be
// turned into a kind directly.
enum class PacketKind : std::uint8_t {
#define X(Packet, Byte) Packet = Byte,
    QUORVEL_DICTIONARY_PACKETS(X)
#undef X
};

enum class Item : std::uint16_t {
#define X(Item, Byte) Item = Byte,
    QUORVEL_DICTIONARY_ITEMS(X)
#undef X
};

constexpr bool isText(Item item) { return item == Item::propertyName || item == Item::propertyValue; }
// This check and isOfAttribute test a range of numbers, so a new item whose number falls inside a
// range is accepted there without any change here.
constexpr bool isOfElement(Item item) { return item >= Item::ul && item <= Item::valueEnumeration; }
constexpr bool isOfSet(Item item) { return item == Item::ul || item == Item::metaAttribute; }
constexpr bool isOfAttribute(Item item) { return item >= Item::metaElementUL && item <= Item::staticLocalTagValue; }

template <typename T>
T const& required(std::optional<T> const& item, char const* message)
{
    if (!item)
        QUORVEL_THROW(InvalidStructure, message);
    return *item;
}

/// What is left to read of a packet or of a part of one.
class Bytes {
public:
    // Keeps only a view, so the buffer must outlive this object and the pointers and parts taken
    // from it.
    explicit Bytes(std::span<std::uint8_t const> bytes) : left_(bytes) {}

    bool empty() const { return left_.empty(); }

    std::uint8_t const* take(std::size_t size)
    {
        // Must come before subspan, which is undefined for an offset past the end. With 3 bytes
        // left, take(4) throws and leaves them untaken.
        if (size > left_.size())
            QUORVEL_THROW(InvalidLength, "Invalid data size in Value");
        std::uint8_t const* const taken = left_.data();
        left_ = left_.subspan(size);
        return taken;
    }
    /// Takes a part whose length stands in the file.
    std::span<std::uint8_t const> takePart(std::uint64_t length)
    {
        // Checked here as well as in take, so that a wrong length in the file is reported as
        // InvalidStructure and not as InvalidLength. A length of zero gives an empty part.
        if (length > left_.size())
            QUORVEL_THROW(InvalidStructure, "An item is longer than what it stands in");
        return {take(length), length};
    }

    std::uint16_t take16() { return ByteCoders::loadBigEndian<std::uint16_t>(take(2)); }
    std::uint32_t take32() { return ByteCoders::loadBigEndian<std::uint32_t>(take(4)); }
    std::uint64_t takeBERLength();
    std::wstring takeText();

    /// Takes the length and the value of an item whose values all have the same size. The length means nothing: every
    /// file has a wrong one for local tags.
    std::uint8_t const* takeFixed(std::size_t size)
    {
        take(2);
        return take(size);
    }
    std::uint32_t takeFixed32() { return ByteCoders::loadBigEndian<std::uint32_t>(takeFixed(4)); }

private:
    std::span<std::uint8_t const> left_;
};

std::uint64_t Bytes::takeBERLength()
{
    // With nothing left the size counts as 1, so the check against what is left throws and front()
    // is not called on an empty span.
    std::uint8_t const size = empty() ? 1 : ByteCoders::decodeBERSize(left_.front());
    if (size > ByteCoders::MAX_BER_SIZE)
        QUORVEL_THROW(NotEnoughData, "BER lenght is more than allowed");
    if (size > left_.size())
        QUORVEL_THROW(NotEnoughData, "Not enough data");
    std::uint64_t length = 0;
    ByteCoders::decodeBER(take(size), size, length);
    return length;
}

std::wstring Bytes::takeText()
{
    // The length counts bytes, not characters: 8 stands for four UTF-16 units.
    auto const units = takePart(take16());
    if (units.size() % 2 != 0)
        QUORVEL_THROW(InvalidLength, "UTF-16 data must have a even number of bytes.");
    std::wstring text(units.size() / 2, L'\0');
    ByteCoders::decodeBigEndian(units.data(), units.size(), text.data());
    // Cuts the text at the first null, so a stored terminator does not become part of it. The
    // units a, b, 0 give a text of length 2, which compares equal to a plain "ab".
    text.resize(std::wcslen(text.c_str()));
    return text;
}

template <typename... Type>
auto makeValue(std::span<std::uint8_t const> bytes, Type... type)
{
    // Callers pass one identifier for a single value, or the data type and the sub type for a
    // whole collection.
    DataIO::BorrowedDataSource source(bytes);
    KLV::Value value(source, bytes.size(), nullptr);
    return Types::Factories::BaseTypeFactory::instance().create(value, type...);
}

/// Takes all items of a packet. Returns the texts, which come in pairs of name and value, and leaves the others, those
/// for which `isKnown` is true, to `takeItem`.
template <typename TakeItem>
PropertyMap::Properties takeItems(
    Bytes& packet, bool (*isKnown)(Item), char const* unknownItem, TakeItem const& takeItem)
{
    PropertyMap::Properties properties;
    std::optional<std::wstring> name; // of the value that must come next
    while (!packet.empty()) {
        // Any 16-bit number can become an Item here, so it is checked before use. An unknown item
        // cannot be skipped, because some items have a 16-bit length and others a BER length.
        Item const item{packet.take16()};
        if (!isText(item) && !isKnown(item))
            QUORVEL_THROW(InvalidStructure, unknownItem);
        // After a name only its value may follow, so both a second name and any other item throw
        // here.
        if (name && item != Item::propertyValue)
            QUORVEL_THROW(InvalidStructure, "Found another Property Name without Property Value");

        if (item == Item::propertyName) {
            name = packet.takeText();
        } else if (item == Item::propertyValue) {
            required(name, "Found a Property Value without Property Name");
            // If a name occurs twice, the later value wins.
            properties.insert_or_assign(std::move(*name), packet.takeText());
            // Moving the string out leaves the optional set, so without this the next name would
            // be refused.
            name.reset();
        } else {
            // The callback must take the length and the value of the item from the same packet, or
            // the loop would read them as the next tag.
            takeItem(item);
        }
    }
    if (name)
        QUORVEL_THROW(InvalidStructure, "Found a Property Name without Property Value");
    return properties;
}

/// What the packet of a meta element holds. Some of it means nothing to some kinds.
class ElementPacket {
public:
    ElementPacket(PacketKind kind, Bytes packet) : kind_(kind)
    {
        properties_ = PropertyMap(
            takeItems(packet, isOfElement, "Invalid Local Tag", [&](Item item) { takeItem(item, packet); }));
    }

    // Moves the properties and the enumeration out of this object, so it may be called only once.
    std::unique_ptr<MetaElement> makeElement()
    {
        std::unique_ptr<MetaElement> element = makeBareElement();
        // Assigns only the PropertyMap part; what the constructor of the element has set stays.
        static_cast<PropertyMap&>(*element) = std::move(properties_);
        return element;
    }

private:
    void takeItem(Item item, Bytes& packet);
    void takeAllowedSets(Bytes& packet);
    void takeEnumeration(Bytes& packet);

    Identifier dataType() const { return required(dataType_, "MetaElement without data type"); }
    // Checked only when it is asked for: a simple element loads without a sub type, while a
    // collection without one throws.
    Identifier dataSubType() const { return required(dataSubType_, "MetaElement without data sub type"); }
    std::unique_ptr<MetaElement> makeBareElement();

    PacketKind kind_;
    std::optional<Types::UniversalLabel> label_;
    std::optional<Identifier> dataType_;
    std::optional<Identifier> dataSubType_;
    MetaCollectionElement::CollectionSizeLimits limits_;
    std::vector<KLV::Key> allowedSets_;
    std::vector<std::unique_ptr<Types::BaseType>> enumeration_;
    PropertyMap properties_;
};

void ElementPacket::takeItem(Item item, Bytes& packet)
{
    switch (item) {
    case Item::ul:
        label_ = Types::UniversalLabel(packet.takeFixed(16));
        break;
    case Item::dataType:
        dataType_ = Identifier{packet.takeFixed32()};
        break;
    case Item::dataSubType:
        dataSubType_ = Identifier{packet.takeFixed32()};
        break;
    case Item::collectionSizeLimitsMax:
        limits_.largest = packet.takeFixed32();
        break;
    case Item::collectionSizeLimitsMin:
        limits_.smallest = packet.takeFixed32();
        break;
    case Item::allowedMetadataSetReference:
        takeAllowedSets(packet);
        break;
    // Whatever isOfElement lets through without a case above is read as an enumeration, so a new
    // item of elements needs a case of its own.
    default:
        takeEnumeration(packet);
    }
}

void ElementPacket::takeAllowedSets(Bytes& packet)
{
    std::uint16_t const length = packet.take16();
    std::uint32_t const count = packet.take32();
    std::uint32_t const size = packet.take32();
    // The length covers the two 32-bit numbers and the keys: three keys give 8 + 3 * 16 = 56. The
    // product is computed in 64 bits, since a count of 0x10000000 would wrap to 0 in 32 bits and
    // match a length of 8.
    if (size != 16 || 8 + std::uint64_t{count} * size != length)
        QUORVEL_THROW(InvalidStructure, "Allowed Metadata Sets References are invalid");
    for (std::uint32_t i = 0; i < count; ++i)
        allowedSets_.emplace_back(packet.take(size));
}

void ElementPacket::takeEnumeration(Bytes& packet)
{
    packet.takeBERLength(); // the values go on to the end of the packet
    bool const isCollection = kind_ == PacketKind::metaCollection || kind_ == PacketKind::metaReferenceCollection;
    // Entries of a collection carry its sub type, those of other kinds the data type. That item
    // must therefore stand before the enumeration in the packet, or required throws.
    Identifier const type = isCollection ? dataSubType() : dataType();
    while (!packet.empty()) {
        if (packet.take16() != type)
            QUORVEL_THROW(InvalidStructure, "The enumeration identifier differs from element identifier");
        // An entry is a 16-bit type, a 16-bit length and the value, so a value of 4 bytes takes 8
        // bytes in all.
        enumeration_.push_back(makeValue(packet.takePart(packet.take16()), type));
    }
}

std::unique_ptr<MetaElement> ElementPacket::makeBareElement()
{
    auto const& label = required(label_, "MetaSimpleElement without set UniversalLabel");
    switch (kind_) {
    case PacketKind::metaCollection:
        return std::make_unique<MetaCollection>(label, limits_, std::move(enumeration_), dataType(), dataSubType());
    case PacketKind::metaReferenceCollection:
        return std::make_unique<MetaReferenceCollection>(label, limits_, allowedSets_, dataType(), dataSubType());
    case PacketKind::metaReferenceElement:
        return std::make_unique<MetaReferenceElement>(label, allowedSets_, dataType());
    // loadPacket lets only four kinds come here, so what remains is metaSimpleElement.
    default:
        return std::make_unique<MetaSimpleElement>(label, std::move(enumeration_), dataType());
    }
}

// Throws both when the packet has not given a label yet and when the dictionary has no element
// under it.
MetaElement const& findElement(std::optional<Types::UniversalLabel> const& label, Dictionary const& dictionary)
{
    MetaElement const* const element =
        dictionary.findMetaElement(required(label, "MetaMetadataSet without set UniversalLabel"));
    if (!element)
        QUORVEL_THROW(InvalidStructure, "The current MetaAttribute doesn't have any metaElement");
    return *element;
}

std::unique_ptr<Types::BaseType> makeValueOf(MetaElement const& element, std::span<std::uint8_t const> bytes)
{
    // The visitor tells whether the element is a collection, as only then is there a sub type to
    // pass to the factory.
    Visitors::GetMetaElementVisitor<MetaCollectionElement> collection;
    element.accept(collection);
    if (collection.get())
        return makeValue(bytes, element.dataType(), collection.get()->dataSubType());
    return makeValue(bytes, element.dataType());
}

/// Every class repeats the attributes of its base classes. Equal ones share their texts, which would otherwise take
/// most of the dictionary's memory. The key is the packet of the attribute.
using AttributeTexts = std::unordered_map<std::string, PropertyMap>;

Templates::SharedPtr<MetaAttribute> makeAttribute(
    std::span<std::uint8_t const> bytes, Dictionary const& dictionary, AttributeTexts& texts)
{
    Bytes packet(bytes);
    std::optional<Types::UniversalLabel> label;
    std::optional<AttributeRequiredStatus::Status> status;
    std::unique_ptr<Types::BaseType> distinguishedValue;
    std::optional<Types::LocalTag> tag;
    // The type of a distinguished value comes from the meta element, so the label must already
    // have been taken when that item is reached. BinaryWriter writes the two in this order.
    auto properties = takeItems(packet, isOfAttribute, "Invalid localTag in MetaAttribute", [&](Item item) {
        if (item == Item::metaElementUL)
            label = Types::UniversalLabel(packet.takeFixed(16));
        else if (item == Item::requiredStatus)
            status = AttributeRequiredStatus::Status{packet.takeFixed32()};
        else if (item == Item::distinguishedValue)
            distinguishedValue = makeValueOf(findElement(label, dictionary), packet.takePart(packet.takeBERLength()));
        else
            tag = Types::LocalTag(packet.takeFixed(2));
    });

    MetaElement const& element = findElement(label, dictionary);
    if (tag)
        properties[L"LocalTag"] = Utils::dotted(*tag);
    // The properties set here replace texts of the same name from the packet, so they agree with
    // the fields. A missing status throws in required, and one without a text, such as 7, in
    // statusToString; neither gets as far as the constructor.
    properties[L"MetadataElementRequiredStatus"] =
        AttributeRequiredStatus::instance().statusToString(required(status, "MetaAttribute without required status"));
    properties[L"UniversalLabel"] = Utils::dotted(element.universalLabel());

    Templates::SharedPtr<MetaAttribute> attribute(
        new MetaAttribute(element, *status, std::move(distinguishedValue), tag ? &*tag : nullptr));
    // The derived properties also depend on nothing but these bytes, so equal packets have equal
    // properties and the bytes can serve as the key.
    std::string key(reinterpret_cast<char const*>(bytes.data()), bytes.size());
    // If the key is already there, try_emplace keeps the first map and the attribute is assigned
    // from that one.
    static_cast<PropertyMap&>(*attribute) = texts.try_emplace(std::move(key), std::move(properties)).first->second;
    return attribute;
}

MetaAttributes takeAttributes(Bytes& packet, Dictionary const& dictionary, AttributeTexts& texts)
{
    MetaAttributes attributes;
    std::uint64_t left = packet.takeBERLength();
    // Attributes are read up to the end of the packet, so this item must be the last one of its
    // set.
    while (!packet.empty()) {
        if (Types::UniversalLabel(packet.take(16)) != RegistryULs::metaAttributeSet())
            QUORVEL_THROW(InvalidULDesignator, "Invalid MetaAttribute Key");
        std::uint64_t const length = packet.takeBERLength();
        // Compared before the subtraction, because left is unsigned and would wrap: with 60 left,
        // a length of 61 throws.
        if (length > left)
            QUORVEL_THROW(InvalidStructure, "Invalid MetaAttribute");
        left -= length;
        attributes.push_back(makeAttribute(packet.takePart(length), dictionary, texts));
    }
    return attributes;
}

void loadElement(PacketKind kind, KLV::Value& value, Dictionary& dictionary)
{
    std::vector<std::uint8_t> const bytes = KLV::readRest(value);
    auto element = ElementPacket(kind, Bytes(bytes)).makeElement();
    // Fetched before the move, after which element is null.
    Types::UniversalLabel const& label = element->universalLabel();
    dictionary.add(label, std::move(element));
}

void loadSet(KLV::Value& value, Dictionary& dictionary, AttributeTexts& texts)
{
    std::vector<std::uint8_t> const bytes = KLV::readRest(value);
    Bytes packet(bytes);
    std::optional<KLV::Key> key;
    MetaAttributes attributes;
    // The set can be built only with its key, so the items are collected first and put together
    // afterwards.
    auto properties = takeItems(packet, isOfSet, "Invalid Local Tag", [&](Item item) {
        if (item == Item::ul)
            key = KLV::Key(packet.takeFixed(16));
        else
            attributes = takeAttributes(packet, dictionary, texts);
    });

    MetaMetadataSet set(required(key, "MetaMetadataSet without set UniversalLabel"));
    static_cast<PropertyMap&>(set) = PropertyMap(std::move(properties));
    for (auto& attribute : attributes)
        set.addMetaAttribute(std::move(attribute));
    dictionary.add(*key, set);
}

void loadLocalTags(KLV::Value& value, Dictionary& dictionary)
{
    while (!value.endOfStream()) {
        // The tag is read in a statement of its own because it precedes the label in the file, and
        // the order in which the arguments of one call are evaluated is not fixed.
        Types::LocalTag const tag(value);
        dictionary.add(tag, Types::UniversalLabel(value));
    }
}

void loadPacket(KLV::Packet& packet, Dictionary& dictionary, AttributeTexts& texts)
{
    Types::UniversalLabel const key(packet.key());
    // The registry's keys differ only in the last byte, which gives the kind. A key that differs
    // earlier becomes 0, so its last byte cannot select a loader by chance.
    PacketKind const kind{compareN(key, RegistryULs::metaCollection(), 15) ? key[15] : std::uint8_t{0}};
    switch (kind) {
    case PacketKind::metaCollection:
    case PacketKind::metaReferenceCollection:
    case PacketKind::metaReferenceElement:
    case PacketKind::metaSimpleElement:
        loadElement(kind, packet.value(), dictionary);
        break;
    case PacketKind::metaMetadataSet:
        loadSet(packet.value(), dictionary, texts);
        break;
    case PacketKind::localTagToULMap:
        loadLocalTags(packet.value(), dictionary);
        break;
    default:
        QUORVEL_THROW(InvalidULDesignator, "UnKnown Set");
    }
}

} // namespace

void BinaryLoader::load(DataIO::DataSource& source, Dictionary& dictionary)
{
    // Two big-endian numbers, major before minor: 00 02 00 01 is version 2.1.
    std::uint8_t version[4];
    KLV::Value(source, sizeof version).readValue(version, sizeof version);
    if (ByteCoders::loadBigEndian<std::uint16_t>(version) != MAJOR_VERSION.value()) // any minor version will do
        QUORVEL_THROW(InvalidFormat, "Invalid dictionary version number");

    KLV::Reader reader(source);
    // Shared by all packets of this load, so that equal attributes of different sets find each
    // other's texts.
    AttributeTexts texts;
    // Packets go straight into the dictionary, so after an exception it still holds those loaded
    // before the bad one.
    while (!source.endOfStream()) {
        std::uint64_t skipped = 0;
        loadPacket(*reader.nextKLV(skipped, 0), dictionary, texts);
    }
}

void BinaryLoader::load(wchar_t const* path, Dictionary& dictionary)
{
    DataIO::File::FileDataSource source(path, -1);
    load(source, dictionary);
}

} // namespace Quorvel::MetaMetadata::Loading
