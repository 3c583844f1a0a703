#pragma once

#include <Quorvel/KLV/Key.h>
#include <Quorvel/Types/LocalTag.h>
#include <Quorvel/Types/UniversalLabel.h>

#include <array>
#include <deque>
#include <map>
#include <utility>

namespace Quorvel::DataIO {
class DataSink;
}

namespace Quorvel::KLV {
class Packet;
}

namespace Quorvel::Packs {

inline constexpr std::uint8_t PRIMER_PACK_KEY[] = {
    0x06, 0x0E, 0x2B, 0x34, 0x02, 0x05, 0x01, 0x01, 0x0D, 0x01, 0x02, 0x01, 0x01, 0x05, 0x01, 0x00};

/// PrimerPack is the pack that opens the header metadata of a partition and tells which label each local tag stands for
/// (SMPTE ST 377-1). An entry with a tag or a label that is already taken is kept aside as a duplicate and not written.
class PrimerPack {
public:
    QUORVEL_CLASS_ALLOCATION;

    using Entry = std::pair<Types::LocalTag, Types::UniversalLabel>;

    PrimerPack() = default;
    explicit PrimerPack(KLV::Packet& packet);

    /// The first label of a tag stays, and so does the first tag of a label. A new tag with a label that has one
    /// already can be found by the tag, and is a duplicate too.
    void add(Types::LocalTag const& tag, Types::UniversalLabel const& label);
    /// Removes a label and its tag, and returns false when the label is unknown. Another tag of the same label stays.
    bool remove(Types::UniversalLabel const& label);
    /// Both return null when there is no such entry. The pointer is valid until the entry is removed.
    Types::UniversalLabel const* find(Types::LocalTag const& tag) const;
    Types::LocalTag const* find(Types::UniversalLabel const& label) const;

    /// These give the entries in the order of their tags.
    std::uint32_t count() const { return static_cast<std::uint32_t>(labels_.size()); }
    std::map<Types::LocalTag, Types::UniversalLabel> const& entries() const { return labels_; }
    /// Walks to the entry; to see all of them, go through `entries()`.
    Entry at(std::uint32_t i) const;
    /// These give the duplicates in the order in which they came.
    std::uint32_t countDuplicates() const { return static_cast<std::uint32_t>(duplicates_.size()); }
    Entry atDuplicates(std::uint32_t i) const;

    static constexpr KLV::Key key() { return KLV::Key(PRIMER_PACK_KEY); }
    /// Returns how many bytes the length field takes when the pack is written, or more where it needs them.
    std::uint8_t berLength() const { return berLength_; }
    void berLength(std::uint8_t size) { berLength_ = size; }
    std::uint64_t serializedSize() const;
    /// Writes the whole pack at once.
    void serialize(DataIO::DataSink& sink) const;

private:
    using Item = std::array<std::uint8_t, 18>; // an entry as it stands in the file

    static Entry entryOf(Item const& item);
    std::uint64_t valueLength() const;

    std::uint8_t berLength_ = 4;
    std::map<Types::LocalTag, Types::UniversalLabel> labels_;
    std::map<Types::UniversalLabel, Types::LocalTag> tags_;
    std::deque<Item> duplicates_; // the one part that a broken file can make long
};

bool isPrimerPack(KLV::Key const& key);

} // namespace Quorvel::Packs
