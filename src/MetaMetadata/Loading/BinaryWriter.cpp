/*
 * Writes a Dictionary in the form that BinaryLoader reads: the version, then the packets of
 * elements, sets and local tags. The length of a packet stands before its content, so each is
 * collected in a MemoryDataSink and then written by writeLong; nested lists work the same way.
 * ElementWriter uses the visitor to choose the layout for the kind of element. The order matters,
 * both of the packets and of some items inside them, because the loader resolves references as it
 * reads.
 */
#include <Quorvel/MetaMetadata/Loading/BinaryWriter.h>

#include <Quorvel/ByteCoders/BERCoder.h>
#include <Quorvel/DataIO/File/FileDataSink.h>
#include <Quorvel/DataIO/File/FlushOrThrow.h>
#include <Quorvel/DataIO/Memory/MemoryDataSink.h>
#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/MetaMetadata/Dictionary.h>
#include <Quorvel/MetaMetadata/Loading/KeysRegistry.h>
#include <Quorvel/MetaMetadata/MetaElements.h>
#include <Quorvel/MetaMetadata/Visitors.h>
#include <Quorvel/Templates/SafeCast.h>
#include <Quorvel/Types/Strings.h>

#include <utility>

namespace Quorvel::MetaMetadata::Loading {

namespace {

using DataIO::Memory::MemoryDataSink;

// Takes 64 bits so that safeCast sees the whole number: 65536 fails with InvalidLength instead of
// turning into 0. This limits every item written by writeItem to 65535 bytes.
void write16(std::uint64_t number, DataIO::DataSink& sink)
{
    Types::UInt16(Templates::safeCast<std::uint16_t, Exceptions::InvalidLength>(number)).serialize(sink);
}

void write32(std::uint32_t number, DataIO::DataSink& sink) { Types::UInt32(number).serialize(sink); }

/// Writes an item with a 16-bit length. The bytes are a value, or what a sink has collected.
template <typename Bytes>
void writeItem(Types::LocalTag const& tag, Bytes const& bytes, DataIO::DataSink& sink)
{
    tag.serialize(sink);
    write16(bytes.serializedSize(), sink);
    sink.write(bytes.rawBuffer(), bytes.serializedSize());
}

/// Writes an item or a packet with a BER length.
void writeLong(Types::SimpleDataType const& tagOrKey, MemoryDataSink const& bytes, DataIO::DataSink& sink)
{
    std::uint8_t length[ByteCoders::MAX_BER_SIZE];
    // The length field itself varies in size, so its size is worked out first and only that many
    // bytes of the buffer are written.
    std::uint8_t const size = ByteCoders::calculateBERSize(bytes.serializedSize());
    ByteCoders::codeBER(bytes.serializedSize(), size, length);
    tagOrKey.serialize(sink);
    sink.write(length, size);
    sink.write(bytes.rawBuffer(), bytes.serializedSize());
}

void writeProperties(PropertyMap const& properties, DataIO::DataSink& sink)
{
    // Each value must directly follow its name, as the loader throws if anything stands between
    // them.
    for (auto property = properties.propertiesBegin(); property != properties.propertiesEnd(); ++property) {
        writeItem(RegistryLocalTags::propertyName(), Types::UTF16String(property->first.c_str()), sink);
        writeItem(RegistryLocalTags::propertyValue(), Types::UTF16String(property->second.c_str()), sink);
    }
}

/// Writes the packet of each element that it visits.
class ElementWriter final : public Visitors::NullMetaElementVisitor {
public:
    explicit ElementWriter(DataIO::DataSink& sink) : sink_(sink) {}

    using NullMetaElementVisitor::visit;

    void visit(MetaSimpleElement const& element) override
    {
        MemoryDataSink packet;
        writeElement(element, packet);
        // Must be the last item, because the loader reads the entries up to the end of the packet.
        writeEnumeration(element, element.dataType(), packet);
        writeLong(RegistryULs::metaSimpleElement(), packet, sink_);
    }

    void visit(MetaCollection const& element) override
    {
        MemoryDataSink packet;
        writeCollection(element, packet);
        writeEnumeration(element, element.dataSubType(), packet);
        writeLong(RegistryULs::metaCollection(), packet, sink_);
    }

    void visit(MetaReferenceElement const& element) override
    {
        MemoryDataSink packet;
        writeElement(element, packet);
        writeAllowedSets(element, packet);
        writeLong(RegistryULs::metaReferenceElement(), packet, sink_);
    }

    void visit(MetaReferenceCollection const& element) override
    {
        MemoryDataSink packet;
        writeCollection(element, packet);
        writeAllowedSets(element, packet);
        writeLong(RegistryULs::metaReferenceCollection(), packet, sink_);
    }

private:
    static void writeElement(MetaElement const& element, MemoryDataSink& packet);
    static void writeCollection(MetaCollectionElement const& element, MemoryDataSink& packet);
    static void writeEnumeration(
        MetaValueHolder const& holder, Types::Identifiers::Identifier type, MemoryDataSink& packet);
    static void writeAllowedSets(MetaReferenceHolder const& holder, MemoryDataSink& packet);

    DataIO::DataSink& sink_;
};

// Writes what all four kinds share. It has to run before writeEnumeration, since the loader checks
// the entries of a simple element against the data type written here.
void ElementWriter::writeElement(MetaElement const& element, MemoryDataSink& packet)
{
    writeProperties(element, packet);
    writeItem(RegistryLocalTags::ul(), element.universalLabel(), packet);
    writeItem(RegistryLocalTags::dataType(), Types::UInt32(element.dataType()), packet);
}

void ElementWriter::writeCollection(MetaCollectionElement const& element, MemoryDataSink& packet)
{
    writeElement(element, packet);
    auto const limits = element.collectionSizeLimits();
    writeItem(RegistryLocalTags::collectionSizeLimitsMax(), Types::UInt32(limits.largest), packet);
    writeItem(RegistryLocalTags::collectionSizeLimitsMin(), Types::UInt32(limits.smallest), packet);
    // The loader checks the entries of a collection against this sub type, so it must be in the
    // packet before the enumeration.
    writeItem(RegistryLocalTags::dataSubType(), Types::UInt32(element.dataSubType()), packet);
}

void ElementWriter::writeEnumeration(
    MetaValueHolder const& holder, Types::Identifiers::Identifier type, MemoryDataSink& packet)
{
    MemoryDataSink entries;
    for (Types::BaseType const* const value : holder.enumeration()) {
        MemoryDataSink bytes;
        value->serialize(bytes);
        // An entry has its type and length in front: a value of 4 bytes takes 2 + 2 + 4 = 8 bytes.
        write16(type, entries);
        write16(bytes.serializedSize(), entries);
        entries.write(bytes.rawBuffer(), bytes.serializedSize());
    }
    // An empty enumeration gets no item at all, and the loader then leaves its list empty.
    if (entries.serializedSize() > 0)
        writeLong(RegistryLocalTags::valueEnumeration(), entries, packet);
}

void ElementWriter::writeAllowedSets(MetaReferenceHolder const& holder, MemoryDataSink& packet)
{
    auto const& keys = holder.allowedMetadataSets();
    // Also needed for front() below, which must not be called on an empty list.
    if (keys.empty())
        return;
    MemoryDataSink list;
    write32(static_cast<std::uint32_t>(keys.size()), list);
    // One size stands for all keys, and the loader accepts only 16. Two keys make a list of 4 + 4
    // + 2 * 16 = 40 bytes.
    write32(keys.front().size(), list);
    for (KLV::Key const& key : keys)
        list.write(key.rawBuffer(), key.size());
    // The 16-bit length leaves room for 4095 keys of 16 bytes, 65528 bytes in all; with one more,
    // writeItem throws.
    writeItem(RegistryLocalTags::allowedMetadataSetReference(), list, packet);
}

void writeAttribute(MetaAttribute const& attribute, DataIO::DataSink& sink)
{
    MemoryDataSink packet;
    writeProperties(attribute, packet);
    writeItem(RegistryLocalTags::requiredStatus(), Types::UInt32(attribute.requiredStatus()), packet);
    // Must precede the distinguished value, whose type the loader finds through this label.
    writeItem(RegistryLocalTags::metaElementUL(), attribute.metaElement().universalLabel(), packet);
    if (Types::BaseType const* const value = attribute.getDistinguishedValue()) {
        MemoryDataSink bytes;
        value->serialize(bytes);
        writeLong(RegistryLocalTags::distinguishedValue(), bytes, packet);
    }
    if (Types::LocalTag const* const tag = attribute.staticLocalTag()) {
        // Written by hand because writeItem would put the real size, 2, as the length. The loader
        // skips this length without looking at it.
        RegistryLocalTags::staticLocalTagValue().serialize(packet);
        write16(4, packet); // not its length, but what all files have
        tag->serialize(packet);
    }
    writeLong(RegistryULs::metaAttributeSet(), packet, sink);
}

void writeSet(MetaMetadataSet const& set, DataIO::DataSink& sink)
{
    MemoryDataSink packet;
    writeProperties(set, packet);
    writeItem(RegistryLocalTags::ul(), Types::UniversalLabel(set.key()), packet);
    // The attributes come last, as the loader reads them up to the end of the packet. A set
    // without attributes gets no such item.
    if (set.metaAttributeCount() > 0) {
        MemoryDataSink attributes;
        for (auto entry = set.metaAttributesBegin(); entry != set.metaAttributesEnd(); ++entry)
            writeAttribute(*entry->second, attributes);
        writeLong(RegistryLocalTags::metaAttribute(), attributes, packet);
    }
    writeLong(RegistryULs::metaMetadataSet(), packet, sink);
}

void writeLocalTags(Dictionary const& dictionary, DataIO::DataSink& sink)
{
    MemoryDataSink packet;
    // One direction is enough, since Dictionary::add fills both maps again on loading.
    for (auto entry = dictionary.localTag2ULBegin(); entry != dictionary.localTag2ULEnd(); ++entry) {
        entry->first.serialize(packet);
        entry->second.serialize(packet);
    }
    if (packet.serializedSize() > 0)
        writeLong(RegistryULs::localTagToULMap(), packet, sink);
}

} // namespace

void BinaryWriter::write(wchar_t const* path, Dictionary const& dictionary)
{
    DataIO::File::FileDataSink sink(path, false, -1);
    MAJOR_VERSION.serialize(sink);
    MINOR_VERSION.serialize(sink);
    ElementWriter elementWriter(sink);
    // as_const selects the const accept, because ElementWriter overrides the visits that take
    // const elements.
    for (auto entry = dictionary.metaElementBegin(); entry != dictionary.metaElementEnd(); ++entry)
        std::as_const(*entry->second).accept(elementWriter);
    // Sets follow the elements because the loader looks up the element of each attribute at once
    // and throws if it is not there yet.
    for (auto entry = dictionary.metaMetadataSetBegin(); entry != dictionary.metaMetadataSetEnd(); ++entry)
        writeSet(entry->second, sink);
    writeLocalTags(dictionary, sink);
    // Must stay after the last write, so that it covers everything handed to the sink.
    flushOrThrow(sink);
}

} // namespace Quorvel::MetaMetadata::Loading
