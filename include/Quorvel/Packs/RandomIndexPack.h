#pragma once

#include <Quorvel/KLV/Key.h>

#include <map>
#include <vector>

namespace Quorvel::DataIO {
class DataSink;
}

namespace Quorvel::KLV {
class Packet;
}

namespace Quorvel::Packs {

inline constexpr std::uint8_t RIP_KEY[] = {
    0x06, 0x0E, 0x2B, 0x34, 0x02, 0x05, 0x01, 0x01, 0x0D, 0x01, 0x02, 0x01, 0x01, 0x11, 0x01, 0x00};

/// RandomIndexPack is the last packet of a file: where each partition starts, and which essence it holds (SMPTE ST
/// 377-1). It ends with its own length, so that it can be found from the end of the file.
class RandomIndexPack {
public:
    QUORVEL_CLASS_ALLOCATION;

    using OffsetIndexedMap = std::map<std::uint64_t, std::uint32_t>;
    using SidIndexedMap = std::multimap<std::uint32_t, std::uint64_t>;

    RandomIndexPack() = default;
    /// Throws InvalidLength for a pack that is cut short, and for one of more than 65,536 partitions that have no room
    /// before it.
    explicit RandomIndexPack(KLV::Packet& packet);

    /// Does nothing when there is an entry with this offset.
    void add(std::uint32_t bodySID, std::uint64_t byteOffset);
    /// Returns the offsets of the partitions with this BodySID, ascending. Throws NotFound when there are none.
    std::vector<std::uint64_t> find(std::uint32_t const& bodySID) const;
    std::uint32_t size() const { return static_cast<std::uint32_t>(sids_.size()); }

    /// Returns the BodySID of each offset.
    OffsetIndexedMap const& offsetIndexedMap() const { return sids_; }
    OffsetIndexedMap::const_iterator offsetIndexedBegin() const { return sids_.begin(); }
    OffsetIndexedMap::const_iterator offsetIndexedEnd() const { return sids_.end(); }
    /// Returns the offsets of each BodySID, in the order in which they were added.
    SidIndexedMap const& sidIndexedMap() const { return offsets_; }
    SidIndexedMap::const_iterator sidIndexedBegin() const { return offsets_.begin(); }
    SidIndexedMap::const_iterator sidIndexedEnd() const { return offsets_.end(); }

    static constexpr KLV::Key key() { return KLV::Key(RIP_KEY); }
    /// Returns how many bytes the length field takes when the pack is written.
    std::uint8_t berLength() const { return berLength_; }
    void berLength(std::uint8_t size) { berLength_ = size; }
    std::uint64_t valueLength() const;
    std::uint64_t serializedSize() const;
    /// Writes the whole pack at once. Throws InvalidFormat when its length does not fit the length field.
    void serialize(DataIO::DataSink& sink) const;

private:
    std::uint8_t berLength_ = 4;
    OffsetIndexedMap sids_;
    SidIndexedMap offsets_;
};

bool isRandomIndexPack(KLV::Key const& key);

} // namespace Quorvel::Packs
