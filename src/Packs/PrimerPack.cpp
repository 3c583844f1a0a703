/*
 * Translates between two-byte local tags and 16-byte labels, and reads and writes the table of
 * them. labels_ leads from tag to label and tags_ back, while duplicates_ keeps entries that clash
 * with an earlier one. Entries from a packet go through add() like those of a caller. Counting by
 * valueLength() and writing by serialize() both rest on labels_ alone.
 */
#include <Quorvel/Packs/PrimerPack.h>

#include <Quorvel/KLV/Packet.h>
#include <Quorvel/KLV/PacketBuffer.h>
#include <Quorvel/KLV/Sizes.h>
#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>
#include <iterator>

namespace Quorvel::Packs {

namespace {

constexpr std::uint64_t HEADER_SIZE = 8; // the number of items and their size

void checkIndex(std::uint32_t i, std::uint32_t count)
{
    if (i >= count)
        QUORVEL_THROW(IndexOutOfBounds, "Trying to access an element beyond the end of the data");
}

} // namespace

PrimerPack::PrimerPack(KLV::Packet& packet) : berLength_(packet.berLength())
{
    if (!isPrimerPack(packet.key()))
        QUORVEL_THROW(InvalidKey, "Trying to create a Primer from a KLV with a invalid primerPack Key.");

    std::uint8_t header[HEADER_SIZE];
    packet.value().readValue(header, HEADER_SIZE);
    for (auto count = ByteCoders::loadBigEndian<std::uint32_t>(header); count > 0; --count) {
        Item item;
        packet.value().readValue(item.data(), item.size());
        // The reference keeps the temporary entry alive until the end of the loop body.
        auto const& [tag, label] = entryOf(item);
        add(tag, label);
    }
}

void PrimerPack::add(Types::LocalTag const& tag, Types::UniversalLabel const& label)
{
    // The first entry wins in each map. After A for X, the entry B for X still enters labels_,
    // while tags_ keeps A, and the entry is noted as a duplicate. A second label for A fails at
    // once and never reaches tags_.
    if (labels_.try_emplace(tag, label).second && tags_.try_emplace(label, tag).second)
        return;
    Item& duplicate = duplicates_.emplace_back();
    // The inner copy returns the position behind the tag, where the label goes. This is the layout
    // that entryOf() takes apart.
    std::copy_n(label.rawBuffer(), label.size(), std::copy_n(tag.rawBuffer(), tag.size(), duplicate.begin()));
}

bool PrimerPack::remove(Types::UniversalLabel const& label)
{
    auto const found = tags_.find(label);
    if (found == tags_.end())
        return false;
    // The tag is read through `found`, so the entry in tags_ must go last.
    labels_.erase(found->second);
    tags_.erase(found);
    return true;
}

// The result points into the map and must not be used after the entry is removed.
Types::UniversalLabel const* PrimerPack::find(Types::LocalTag const& tag) const
{
    auto const found = labels_.find(tag);
    return found != labels_.end() ? &found->second : nullptr;
}

Types::LocalTag const* PrimerPack::find(Types::UniversalLabel const& label) const
{
    auto const found = tags_.find(label);
    return found != tags_.end() ? &found->second : nullptr;
}

PrimerPack::Entry PrimerPack::at(std::uint32_t i) const
{
    checkIndex(i, count());
    return *std::next(labels_.begin(), i);
}

PrimerPack::Entry PrimerPack::atDuplicates(std::uint32_t i) const
{
    checkIndex(i, countDuplicates());
    return entryOf(duplicates_[i]);
}

PrimerPack::Entry PrimerPack::entryOf(Item const& item)
{
    return {Types::LocalTag(item.data()), Types::UniversalLabel(item.data() + 2)};
}

// Each item takes 2 + 16 = 18 bytes, so three entries give 8 + 54 = 62.
std::uint64_t PrimerPack::valueLength() const { return HEADER_SIZE + sizeof(Item) * labels_.size(); }

std::uint64_t PrimerPack::serializedSize() const
{
    // Added entries can outgrow the length field that was read: six make 116 bytes, which one BER
    // byte can state, but seven make 134, which it cannot. serialize() must use the same
    // calculation.
    return sizeof PRIMER_PACK_KEY + KLV::sufficientBERLength(berLength_, valueLength()) + valueLength();
}

void PrimerPack::serialize(DataIO::DataSink& sink) const
{
    KLV::PacketBuffer buffer(key(), KLV::sufficientBERLength(berLength_, valueLength()), valueLength());
    buffer.writeNumber(count());
    buffer.writeNumber(std::uint32_t{sizeof(Item)});
    for (auto const& [tag, label] : labels_) {
        tag.serialize(buffer);
        label.serialize(buffer);
    }
    buffer.writeTo(sink);
}

bool isPrimerPack(KLV::Key const& key) { return key == PrimerPack::key(); }

} // namespace Quorvel::Packs
