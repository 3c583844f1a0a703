/*
 * Reads, holds and writes partition packs, and builds and recognises their keys. Each key that
 * enters a pack passes through checked(), which throws for a wrong prefix, kind or status. The
 * reading constructor and serialize() must name the fields in the same order, for that order is
 * the layout of the value: 80 fixed bytes, then the batch of essence containers. The setter for
 * that batch replaces null by an empty one, so the writing methods use it without a test.
 */
#include <Quorvel/Packs/PartitionPack.h>

#include <Quorvel/KLV/Classification.h>
#include <Quorvel/KLV/Packet.h>
#include <Quorvel/KLV/PacketBuffer.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Types/Collection.h>

#include <utility>

namespace Quorvel::Packs {

namespace {

constexpr std::uint64_t LABEL_SIZE = 16;
// Two 16-bit versions, three 32-bit and six 64-bit numbers make 4 + 12 + 48 = 64 bytes, and the
// label of the operational pattern adds 16.
constexpr std::uint64_t FIXED_SIZE = 80; // the fields before the essence containers
constexpr std::uint8_t NO_LABEL[LABEL_SIZE] = {};

// Returns its argument, so that constructors can check the key in their initializer lists before
// any other member is set.
KLV::Key const& checked(KLV::Key const& key)
{
    // isPartitionPack() tests this prefix too. Testing it here first tells a foreign key from a
    // partition key with a bad kind.
    if (!KLV::Classification::matches(key.rawBuffer(), FIXED_PARTITION_PACK_KEY))
        QUORVEL_THROW(InvalidKey, "The key is not a PartitionPack key");
    if (!isPartitionPack(key))
        QUORVEL_THROW(InvalidPartitionKind, "The key defines an invalid partition kind");
    bool const isGenericStream = key[PartitionPack::KIND_BYTE] == PartitionPack::BODY_PARTITION &&
                                 key[PartitionPack::STATUS_BYTE] == PartitionPack::GENERIC_STREAM_PARTITION;
    // A status outside this range passes only as a generic stream, and only in a body partition.
    if ((key[PartitionPack::STATUS_BYTE] < PartitionPack::OPEN_INCOMPLETE ||
            key[PartitionPack::STATUS_BYTE] > PartitionPack::CLOSED_COMPLETE) &&
        !isGenericStream)
        QUORVEL_THROW(InvalidPartitionStatus, "The key defines an invalid partition status");
    return key;
}

/// Reads a big-endian number and moves `next` behind it.
template <std::integral Number>
void readNumber(std::uint8_t const*& next, Number& number)
{
    // The type of the member decides how many bytes are consumed, so changing the type of a field
    // shifts all fields after it.
    number = ByteCoders::loadBigEndian<Number>(next);
    next += sizeof number;
}

} // namespace

PartitionPack::PartitionPack(KLV::Key const& key, std::uint32_t kagSize, std::uint64_t thisPartition,
    std::uint64_t bodyOffset, Types::UniversalLabel const& operationalPattern,
    std::unique_ptr<Types::Batch> essenceContainers)
    : key_(checked(key)),
      kagSize_(kagSize),
      thisPartition_(thisPartition),
      bodyOffset_(bodyOffset),
      operationalPattern_(operationalPattern)
{
    // The parameter hides the setter of the same name, hence this->.
    this->essenceContainers(std::move(essenceContainers));
}

PartitionPack::PartitionPack(KLV::Packet& packet)
    : key_(checked(packet.key())),
      berLength_(packet.berLength()),
      operationalPattern_(NO_LABEL)
{
    std::uint8_t bytes[FIXED_SIZE];
    // Takes the fixed part in one read, which leaves the value at the start of the batch that is
    // read last.
    packet.value().readValue(bytes, FIXED_SIZE);
    std::uint8_t const* next = bytes;
    readNumber(next, majorVersion_);
    readNumber(next, minorVersion_);
    readNumber(next, kagSize_);
    readNumber(next, thisPartition_);
    readNumber(next, previousPartition_);
    readNumber(next, footerPartition_);
    readNumber(next, headerByteCount_);
    readNumber(next, indexByteCount_);
    readNumber(next, indexSID_);
    readNumber(next, bodyOffset_);
    readNumber(next, bodySID_);
    // The numbers have moved `next` by 64, so the last 16 of the 80 bytes are the label.
    operationalPattern_ = Types::UniversalLabel(next);
    essenceContainers(std::make_unique<Types::Batch>(packet.value(), Types::Identifiers::UL));
}

void PartitionPack::key(KLV::Key const& key) { key_ = checked(key); }

// Takes ownership of the labels. Null stands for no essence containers.
void PartitionPack::essenceContainers(std::unique_ptr<Types::Batch> labels)
{
    if (!labels)
        labels = std::make_unique<Types::Batch>(LABEL_SIZE);
    essenceContainers_ = Templates::SharedPtr<Types::Batch const>(labels.release());
}

std::uint64_t PartitionPack::serializedSize() const
{
    // With a length field of one byte and an empty batch of 8 bytes this is 16 + 1 + 80 + 8 = 105,
    // the MIN_PARTITION_SIZE of the Random Index Pack.
    return std::uint64_t{key_.size()} + berLength_ + FIXED_SIZE + essenceContainers_->serializedSize();
}

void PartitionPack::serialize(DataIO::DataSink& sink) const
{
    // The length of the value is stated before the fields are written, so a new field must be
    // counted in FIXED_SIZE too.
    KLV::PacketBuffer buffer(key_, berLength_, FIXED_SIZE + essenceContainers_->serializedSize());
    buffer.writeNumber(majorVersion_);
    buffer.writeNumber(minorVersion_);
    buffer.writeNumber(kagSize_);
    buffer.writeNumber(thisPartition_);
    buffer.writeNumber(previousPartition_);
    buffer.writeNumber(footerPartition_);
    buffer.writeNumber(headerByteCount_);
    buffer.writeNumber(indexByteCount_);
    buffer.writeNumber(indexSID_);
    buffer.writeNumber(bodyOffset_);
    buffer.writeNumber(bodySID_);
    operationalPattern_.serialize(buffer);
    essenceContainers_->serialize(buffer);
    buffer.writeTo(sink);
}

KLV::Key buildPartitionPackKey(PartitionPack::PartitionKind kind, PartitionPack::PartitionStatus status)
{
    // Bytes that neither the prefix nor the kind and status fill stay 0. The values are not
    // checked here, but when a pack takes the key.
    std::uint8_t bytes[16] = {};
    std::copy(std::begin(FIXED_PARTITION_PACK_KEY), std::end(FIXED_PARTITION_PACK_KEY), bytes);
    bytes[PartitionPack::KIND_BYTE] = static_cast<std::uint8_t>(kind);
    bytes[PartitionPack::STATUS_BYTE] = static_cast<std::uint8_t>(status);
    return KLV::Key(bytes);
}

KLV::Key buildPartitionPackKey(PartitionPack::PartitionKind kind, bool open, bool complete)
{
    if (complete)
        return buildPartitionPackKey(kind, open ? PartitionPack::OPEN_COMPLETE : PartitionPack::CLOSED_COMPLETE);
    return buildPartitionPackKey(kind, open ? PartitionPack::OPEN_INCOMPLETE : PartitionPack::CLOSED_INCOMPLETE);
}

// Ignores the status: a key with an unknown one is recognised here, yet a pack cannot be made from
// it.
bool isPartitionPack(KLV::Key const& key)
{
    return KLV::Classification::matches(key.rawBuffer(), FIXED_PARTITION_PACK_KEY) &&
           key[PartitionPack::KIND_BYTE] >= PartitionPack::HEADER_PARTITION &&
           key[PartitionPack::KIND_BYTE] <= PartitionPack::FOOTER_PARTITION;
}

} // namespace Quorvel::Packs
