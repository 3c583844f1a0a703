#include "MetadataBytes.h"

#include <Quorvel/DataIO/Memory/MemoryDataSink.h>
#include <Quorvel/DataIO/Memory/MemoryDataSource.h>
#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/KLV/Reader.h>
#include <Quorvel/Metadata/PartitionDictionary.h>
#include <Quorvel/Packs/PartitionPack.h>
#include <Quorvel/Packs/PrimerPack.h>
#include <Quorvel/Utils/Padding.h>

#include <algorithm>
#include <memory>
#include <stdexcept>

namespace Jobs {

using namespace Quorvel;

namespace {

/// Adds a set to the metadata, or returns false when it cannot be read as a whole.
bool load(Metadata::PartitionMetadata& metadata, KLV::Packet& packet)
{
    if (packet.key().localTagFieldLength() != 2 || packet.key().lengthFieldLength() == 0)
        return false;
    try {
        Metadata::MetadataSet const& set = *metadata.load(packet);
        if (set.serializedSize(/*withInvalid*/ true) == packet.klvLength())
            return true;
        if (!set.instanceUID())
            throw std::runtime_error("The header metadata are damaged.");
        metadata.removeMetadataSet(*set.instanceUID());
    } catch (Exceptions::InvalidLength const&) {
    } catch (Exceptions::InvalidMetadataSet const&) {
    }
    return false;
}

/// Returns the next packet, or null when none follows. Adds the bytes that are no SMPTE packet, apart from zeros.
std::unique_ptr<KLV::Packet> nextPacket(
    KLV::Reader& packets, std::vector<std::uint8_t> const& bytes, std::uint64_t& foreignBytes)
{
    std::uint64_t const start = packets.source().absoluteOffset();
    std::uint64_t end = bytes.size(), skipped = 0;
    std::unique_ptr<KLV::Packet> packet;
    try {
        packet = packets.nextKLV(skipped, bytes.size());
        end = packet->keyAbsoluteOffset();
    } catch (Exceptions::KeyNotFound const&) {
    } catch (Exceptions::NotEnoughData const&) {
    }
    if (std::any_of(&bytes[0] + start, &bytes[0] + end, [](std::uint8_t byte) { return byte != 0; }))
        foreignBytes += end - start;
    return packet;
}

} // namespace

PartitionContents readContents(std::vector<std::uint8_t> const& bytes, Dictionary const& dictionary)
{
    DataIO::Memory::MemoryDataSource source(bytes.data(), bytes.size());
    KLV::Reader packets(source);
    PartitionContents contents;
    auto packet = nextPacket(packets, bytes, contents.foreignBytes);
    if (!packet || !Packs::isPrimerPack(packet->key()))
        throw std::runtime_error("The header metadata have no primer pack.");
    contents.metadata = HeaderMetadata(new Metadata::PartitionMetadata(
        std::make_unique<Metadata::PartitionDictionary>(dictionary, std::make_unique<Packs::PrimerPack>(*packet))));
    for (packet.reset(); (packet = nextPacket(packets, bytes, contents.foreignBytes)); packet.reset()) {
        KLV::Key const& key = packet->key();
        std::uint64_t const start = packet->keyAbsoluteOffset(), size = packet->klvLength();
        if (size > bytes.size() - start || KLV::isEssence(key) || KLV::isIndexTableKlvSegment(key) ||
            Packs::isPartitionPack(key))
            throw std::runtime_error("The partition does not tell rightly where its header metadata end.");
        if (!KLV::isFillItem(key) && !load(*contents.metadata, *packet))
            contents.untouched.insert(contents.untouched.end(), &bytes[start], &bytes[0] + start + size);
    }
    return contents;
}

std::vector<std::uint8_t> serialize(PartitionContents const& contents, std::uint64_t room)
{
    // The primer pack gets the properties that the sets have. By itself `serialize` would add all that they may have,
    // for which other programs leave no room.
    Metadata::PartitionMetadata& metadata = *contents.metadata;
    Metadata::PartitionDictionary& tags = *metadata.partitionDictionary();
    for (auto const& [key, set] : metadata)
        for (auto const& [label, element] : *set)
            if (!element->empty())
                tags.findOrGenerate(label);

    constexpr std::uint64_t SMALLEST_FILL = 20;
    DataIO::Memory::MemoryDataSink sink(room);
    tags.primer()->serialize(sink);
    metadata.serialize(sink, /*withDark*/ true, Metadata::PartitionMetadata::ForwardReferencesDepthFirst,
        /*withPrimer*/ false);
    sink.write(contents.untouched.data(), contents.untouched.size());
    if (sink.serializedSize() + SMALLEST_FILL > room)
        throw std::length_error("The file has too little room for this change.");
    Utils::writeFillKLV(sink, room - sink.serializedSize(), 4);
    return {sink.rawBuffer(), sink.rawBuffer() + sink.serializedSize()};
}

} // namespace Jobs
