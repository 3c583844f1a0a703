#include <Quorvel/Packs/RandomIndexPack.h>

#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/KLV/Packet.h>
#include <Quorvel/KLV/PacketBuffer.h>
#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>

namespace Quorvel::Packs {

namespace {

constexpr std::uint64_t ENTRY_SIZE = 12;
constexpr std::uint64_t LENGTH_SIZE = 4; // of the pack's own length at its end

/// So many entries take a few MiB. More are only believed when the file has room for the partitions before the pack;
/// fewer are not put to that test, so that a pack can be read without its file.
constexpr std::uint64_t MAX_UNPROVEN_ENTRIES = 64 * 1024;
constexpr std::uint64_t MIN_PARTITION_SIZE = 105; // a partition pack without essence containers

} // namespace

RandomIndexPack::RandomIndexPack(KLV::Packet& packet) : berLength_(packet.berLength())
{
    if (!std::equal(RIP_KEY, RIP_KEY + 14, packet.key().rawBuffer()))
        QUORVEL_THROW(InvalidKey, "Trying to create a RIP from a KLV with a invalid RIP Key.");

    KLV::Value& value = packet.value();
    std::uint64_t const maxEntries = std::max(MAX_UNPROVEN_ENTRIES, packet.keyAbsoluteOffset() / MIN_PARTITION_SIZE);
    std::uint8_t bytes[ENTRY_SIZE];
    while (value.remaining() > LENGTH_SIZE) {
        if (sids_.size() == maxEntries)
            QUORVEL_THROW(InvalidLength, "There is no room for so many partitions before the Random Index Pack");
        value.readValue(bytes, ENTRY_SIZE);
        add(ByteCoders::loadBigEndian<std::uint32_t>(bytes), ByteCoders::loadBigEndian<std::uint64_t>(bytes + 4));
    }
    if (value.remaining() < LENGTH_SIZE)
        QUORVEL_THROW(InvalidLength, "Not enough data to read Pack");
    value.readValue(bytes, LENGTH_SIZE);
}

void RandomIndexPack::add(std::uint32_t bodySID, std::uint64_t byteOffset)
{
    if (sids_.try_emplace(byteOffset, bodySID).second)
        offsets_.emplace(bodySID, byteOffset);
}

std::vector<std::uint64_t> RandomIndexPack::find(std::uint32_t const& bodySID) const
{
    std::vector<std::uint64_t> found;
    for (auto [entry, end] = offsets_.equal_range(bodySID); entry != end; ++entry)
        found.push_back(entry->second);
    if (found.empty())
        QUORVEL_THROW(NotFound, L"BodySid not found: " + std::to_wstring(bodySID));
    std::sort(found.begin(), found.end());
    return found;
}

std::uint64_t RandomIndexPack::valueLength() const { return ENTRY_SIZE * sids_.size() + LENGTH_SIZE; }

std::uint64_t RandomIndexPack::serializedSize() const { return sizeof RIP_KEY + berLength_ + valueLength(); }

void RandomIndexPack::serialize(DataIO::DataSink& sink) const
{
    KLV::PacketBuffer buffer(key(), berLength_, valueLength());
    for (auto const& [byteOffset, bodySID] : sids_) {
        buffer.writeNumber(bodySID);
        buffer.writeNumber(byteOffset);
    }
    buffer.writeNumber(static_cast<std::uint32_t>(serializedSize()));
    buffer.writeTo(sink);
}

bool isRandomIndexPack(KLV::Key const& key) { return key == RandomIndexPack::key(); }

} // namespace Quorvel::Packs
