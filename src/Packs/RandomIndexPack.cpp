#include <Quorvel/Packs/RandomIndexPack.h>

#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/KLV/PackBuffer.h>
#include <Quorvel/KLV/Packet.h>

#include <algorithm>

namespace Quorvel::Packs {

namespace {

constexpr std::uint64_t ENTRY_SIZE = 12;
constexpr std::uint64_t LENGTH_SIZE = 4; // of the pack's own length at its end

} // namespace

RandomIndexPack::RandomIndexPack(KLV::Packet& packet) : berLength_(packet.berLength())
{
    if (!std::equal(RIP_KEY, RIP_KEY + 14, packet.key().rawBuffer()))
        QUORVEL_THROW(InvalidKey, "Trying to create a RIP from a KLV with a invalid RIP Key.");

    KLV::Value& value = packet.value();
    std::uint8_t bytes[ENTRY_SIZE];
    while (value.remaining() > LENGTH_SIZE) {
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
    KLV::PackBuffer buffer(key(), berLength_, valueLength());
    for (auto const& [byteOffset, bodySID] : sids_) {
        buffer.writeNumber(bodySID);
        buffer.writeNumber(byteOffset);
    }
    buffer.writeNumber(static_cast<std::uint32_t>(serializedSize()));
    buffer.writeTo(sink);
}

bool isRandomIndexPack(KLV::Key const& key) { return key == RandomIndexPack::key(); }

} // namespace Quorvel::Packs
