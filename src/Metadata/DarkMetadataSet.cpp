/*
 * Holds a metadata set as its key, its length size and its raw value, so that a set whose content
 * is not interpreted can be written out again. Reading copies the value from the stream into a
 * slice, and writing puts the same parts into a packet.
 */
#include <Quorvel/Metadata/DarkMetadataSet.h>

#include <Quorvel/DataIO/Memory/MemoryBlockFactory.h>
#include <Quorvel/KLV/Packet.h>
#include <Quorvel/KLV/PacketBuffer.h>
#include <Quorvel/KLV/ReadRest.h>
#include <Quorvel/KLV/Sizes.h>

#include <algorithm>

namespace Quorvel::Metadata {

namespace {

std::unique_ptr<DataIO::Slice> readSlice(KLV::Value& value)
{
    std::uint64_t const size = value.remaining();
    std::vector<std::uint8_t> arrived;
    // With 10 bytes remaining and 4 available, the bytes are gathered first and the block is
    // allocated afterwards.
    if (value.available() < size) // a block of the size that the file claims may be far too large
        arrived = KLV::readRest(value);
    auto const block = DataIO::Memory::MemoryBlockFactory::instance()->create(size);
    if (arrived.empty())
        value.readValue(block.block()->buffer(), size);
    else
        std::copy(arrived.begin(), arrived.end(), block.block()->buffer());
    return std::make_unique<DataIO::Slice>(block.block());
}

} // namespace

DarkMetadataSet::DarkMetadataSet(KLV::Packet& packet)
    : DarkMetadataSet(packet.key(), packet.berLength(), packet.value())
{
}

DarkMetadataSet::DarkMetadataSet(KLV::Key const& key, std::uint8_t berLength, KLV::Value& value)
    : key_(key),
      berLength_(berLength),
      value_(readSlice(value))
{
}

void DarkMetadataSet::value(std::unique_ptr<DataIO::Slice> value)
{
    // Null becomes an empty slice, because serializedSize and serialize dereference value_
    // directly.
    value_ = value ? std::move(value) : std::make_unique<DataIO::Slice>();
}

std::uint64_t DarkMetadataSet::serializedSize() const
{
    // Has to use the same length size as serialize, or the two would disagree.
    return key_.size() + KLV::sufficientBERLength(berLength_, value_->size()) + value_->size();
}

void DarkMetadataSet::serialize(DataIO::DataSink& sink) const
{
    KLV::PacketBuffer packet(key_, KLV::sufficientBERLength(berLength_, value_->size()), value_->size());
    packet.write(value_->data(), value_->size());
    packet.writeTo(sink);
}

} // namespace Quorvel::Metadata
