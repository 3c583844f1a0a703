#pragma once

#include <Quorvel/KLV/Key.h>
#include <Quorvel/Templates/SharedPtr.h>
#include <Quorvel/Types/UniversalLabel.h>

#include <memory>

namespace Quorvel::DataIO {
class DataSink;
}

namespace Quorvel::KLV {
class Packet;
}

namespace Quorvel::Types {
class Batch;
}

namespace Quorvel::Packs {

/// PartitionPack is the pack that opens every partition of a file and tells where the partition stands and what it
/// holds (SMPTE ST 377-1). Its kind and status are part of its key, which is always a valid one.
class PartitionPack {
public:
    QUORVEL_CLASS_ALLOCATION;

    enum PartitionKind : std::uint32_t { HEADER_PARTITION = 2, BODY_PARTITION = 3, FOOTER_PARTITION = 4 };
    enum PartitionStatus : std::uint32_t {
        OPEN_INCOMPLETE = 1,
        CLOSED_INCOMPLETE = 2,
        OPEN_COMPLETE = 3,
        CLOSED_COMPLETE = 4,
        GENERIC_STREAM_PARTITION = 0x11, ///< of body partitions only
    };

    /// These are the indexes of the bytes of the key that hold the kind and the status.
    static constexpr int KIND_BYTE = 13;
    static constexpr int STATUS_BYTE = 14;

    /// Makes a pack of version 1.2, with zeros in the fields that are not given. Without a batch there are no essence
    /// containers.
    PartitionPack(KLV::Key const& key, std::uint32_t kagSize, std::uint64_t thisPartition, std::uint64_t bodyOffset,
        Types::UniversalLabel const& operationalPattern, std::unique_ptr<Types::Batch> essenceContainers);
    explicit PartitionPack(KLV::Packet& packet);
    PartitionPack(PartitionPack const&) = default;
    PartitionPack& operator=(PartitionPack const&) = default;

    KLV::Key const& key() const { return key_; }
    /// Throws InvalidKey, InvalidPartitionKind or InvalidPartitionStatus for any but a valid partition pack key.
    void key(KLV::Key const& key);
    PartitionKind partitionKind() const { return static_cast<PartitionKind>(key_[KIND_BYTE]); }
    bool isOpen() const { return key_[STATUS_BYTE] == OPEN_INCOMPLETE || key_[STATUS_BYTE] == OPEN_COMPLETE; }
    bool isComplete() const { return key_[STATUS_BYTE] != OPEN_INCOMPLETE && key_[STATUS_BYTE] != CLOSED_INCOMPLETE; }
    bool isGenericStreamsPartition() const { return key_[STATUS_BYTE] == GENERIC_STREAM_PARTITION; }

    /// Returns how many bytes the length field takes when the pack is written.
    std::uint8_t berLength() const { return berLength_; }
    void berLength(std::uint8_t size) { berLength_ = size; }

    std::uint16_t majorVersion() const { return majorVersion_; }
    void majorVersion(std::uint16_t version) { majorVersion_ = version; }
    std::uint16_t minorVersion() const { return minorVersion_; }
    void minorVersion(std::uint16_t version) { minorVersion_ = version; }
    std::uint32_t kagSize() const { return kagSize_; }
    void kagSize(std::uint32_t size) { kagSize_ = size; }
    std::uint64_t thisPartition() const { return thisPartition_; }
    void thisPartition(std::uint64_t offset) { thisPartition_ = offset; }
    std::uint64_t previousPartition() const { return previousPartition_; }
    void previousPartition(std::uint64_t offset) { previousPartition_ = offset; }
    std::uint64_t footerPartition() const { return footerPartition_; }
    void footerPartition(std::uint64_t offset) { footerPartition_ = offset; }
    std::uint64_t headerByteCount() const { return headerByteCount_; }
    void headerByteCount(std::uint64_t count) { headerByteCount_ = count; }
    std::uint64_t indexByteCount() const { return indexByteCount_; }
    void indexByteCount(std::uint64_t count) { indexByteCount_ = count; }
    std::uint32_t indexSID() const { return indexSID_; }
    void indexSID(std::uint32_t sid) { indexSID_ = sid; }
    std::uint64_t bodyOffset() const { return bodyOffset_; }
    void bodyOffset(std::uint64_t offset) { bodyOffset_ = offset; }
    std::uint32_t bodySID() const { return bodySID_; }
    void bodySID(std::uint32_t sid) { bodySID_ = sid; }
    Types::UniversalLabel const& operationalPattern() const { return operationalPattern_; }
    void operationalPattern(Types::UniversalLabel const& label) { operationalPattern_ = label; }
    Types::Batch const& essenceContainers() const { return *essenceContainers_; }
    void essenceContainers(std::unique_ptr<Types::Batch> labels);

    std::uint64_t serializedSize() const;
    /// Writes the whole pack at once. Throws InvalidFormat when its length does not fit the length field.
    void serialize(DataIO::DataSink& sink) const;

private:
    KLV::Key key_;
    std::uint8_t berLength_ = 4;
    std::uint16_t majorVersion_ = 1;
    std::uint16_t minorVersion_ = 2;
    std::uint32_t kagSize_ = 0;
    std::uint64_t thisPartition_ = 0;
    std::uint64_t previousPartition_ = 0;
    std::uint64_t footerPartition_ = 0;
    std::uint64_t headerByteCount_ = 0;
    std::uint64_t indexByteCount_ = 0;
    std::uint32_t indexSID_ = 0;
    std::uint64_t bodyOffset_ = 0;
    std::uint32_t bodySID_ = 0;
    Types::UniversalLabel operationalPattern_;
    Templates::SharedPtr<Types::Batch const> essenceContainers_; // never null; shared by copies, as it never changes
};

/// FIXED_PARTITION_PACK_KEY holds the first bytes of the key of every partition pack; its kind, its status and a zero
/// byte follow.
inline constexpr std::uint8_t FIXED_PARTITION_PACK_KEY[] = {
    0x06, 0x0E, 0x2B, 0x34, 0x02, 0x05, 0x01, 0x01, 0x0D, 0x01, 0x02, 0x01, 0x01};

KLV::Key buildPartitionPackKey(PartitionPack::PartitionKind kind, PartitionPack::PartitionStatus status);
KLV::Key buildPartitionPackKey(PartitionPack::PartitionKind kind, bool open, bool complete);
/// Tells whether the key is that of a header, body or footer partition pack, whatever its status.
bool isPartitionPack(KLV::Key const& key);

} // namespace Quorvel::Packs
