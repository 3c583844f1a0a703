#pragma once

#include <Quorvel/KLV/Packet.h>
#include <Quorvel/KLV/PacketHeader.h>
#include <Quorvel/MXFIO/AbstractPartition.h>
#include <Quorvel/MXFIO/PartitionListener.h>
#include <Quorvel/Packs/PartitionPack.h>

#include <memory>
#include <optional>

namespace Quorvel::MXFIO {

class Reader;

/// This is one partition of a file that is being read. Its reader owns it.
///
/// A partition consists of its pack, header metadata, index table segments and a body of essence. All partitions of a
/// reader share the position of its source, which const functions move too. The two walks go on from that position, so
/// a caller reads or destroys each packet before it asks for the next.
///
/// Absolute offsets are positions in the source, so they include the run-in.
class Partition : public AbstractPartition {
public:
    QUORVEL_CLASS_ALLOCATION;

    using Flags = std::uint32_t;
    static constexpr Flags DEFAULT_FLAGS = 0;
    /// With this flag the index table segments end where they really do, whatever IndexByteCount says.
    static constexpr Flags TOLERATE_WRONG_INDEX_BYTE_COUNT = 1;

    /// Reads nothing. At most `maximumToSkip` bytes are passed over before a key of the metadata or of the index.
    Partition(Reader& reader, std::unique_ptr<Packs::PartitionPack> pack, std::uint64_t partitionAbsoluteOffset,
        std::uint64_t metadataAbsoluteOffset, std::uint64_t maximumToSkip, Flags flags);
    ~Partition() override;

    Packs::PartitionPack const& partitionPack() const override { return *pack_; }
    /// Loads the header metadata at the first call. Damaged sets are left out; `Metadata::PartitionMetadata::load`
    /// throws for each. Throws InvalidFormat when the primer pack is missing or the data end before the metadata do.
    Templates::SharedPtr<Metadata::PartitionMetadata> metadata() const override;
    void setPartitionListener(Templates::SharedPtr<PartitionListener> listener) { listener_ = std::move(listener); }

    std::uint64_t partitionAbsoluteOffset() const { return partitionOffset_; }
    /// Returns where the primer pack stands, if there are header metadata.
    std::uint64_t metadataAbsoluteOffset() const { return metadataOffset_; }
    /// Returns where the header metadata end, with the fill behind them.
    std::uint64_t indexTableAbsoluteOffset() const;
    /// Returns where the body starts according to the partition pack.
    std::uint64_t formalBodyAbsoluteOffset() const;
    /// Returns where the body starts, with the corrections that walks through the index have made so far.
    std::uint64_t bodyAbsoluteOffset() const { return bodyOffset_; }
    /// Returns where the body starts. When a wrong IndexByteCount is tolerated, this walks through the index first.
    std::uint64_t settledBodyAbsoluteOffset() const;
    /// Tells whether a walk has found the end of the index table segments.
    bool bodyAbsoluteOffsetValidated() const { return bodyOffsetValidated_; }
    /// Walks through all index table segments, unless that has been done.
    void validateBodyAbsoluteOffset() const { validateBodyAbsoluteOffset(flags_); }
    void validateBodyAbsoluteOffset(Flags flags) const;

    /// Moves the source to the first index table segment.
    void rewind() const;
    /// Returns the next index table segment, or null behind the last. Throws InvalidFormat for a wrong IndexByteCount
    /// that the flags do not tolerate.
    std::unique_ptr<KLV::Packet> nextIndexTableSegmentsKLV() const { return nextIndexTableSegmentsKLV(flags_); }
    std::unique_ptr<KLV::Packet> nextIndexTableSegmentsKLV(Flags flags) const;

    /// Moves the source to an offset in the essence container or generic stream, from which `nextBodyKLV` goes on. The
    /// partition begins with BodyOffset; an earlier one throws InvalidPosition.
    void gotoBodyRelativePosition(std::uint64_t position) const;
    /// Returns the next packet of the body, or null behind the last.
    std::unique_ptr<KLV::Packet> nextBodyKLV(std::uint64_t maximumToSkip) const;
    /// Does the same but reads only the key and length, and leaves the source at the value.
    std::optional<KLV::PacketHeader> nextBodyHeader(std::uint64_t maximumToSkip) const;
    bool partitionEnded() const override { return ended_; }
    /// Returns where the next partition pack stands, once a walk has met it.
    std::optional<std::uint64_t> endAbsoluteOffset() const { return endOffset_; }

private:
    friend class Reader;

    Templates::SharedPtr<Metadata::PartitionMetadata> loadMetadata() const;
    std::unique_ptr<Packs::PrimerPack> loadPrimer() const;
    void loadSet(KLV::Packet& packet, Metadata::PartitionMetadata& metadata) const;

    std::optional<KLV::PacketHeader> nextIndexHeader(Flags flags) const;
    std::optional<KLV::Key> peekIndexKey() const;
    void endIndexArea(std::optional<KLV::Key> const& nextKey, Flags flags) const;
    void correctBodyOffset(std::uint64_t offset, Flags flags) const;
    void endBodyAt(std::uint64_t nextPartitionOffset) const;

    Reader& reader_;
    std::unique_ptr<Packs::PartitionPack> pack_;
    std::uint64_t partitionOffset_;
    std::uint64_t metadataOffset_;
    std::uint64_t maximumToSkip_;
    Flags flags_;
    Templates::SharedPtr<PartitionListener> listener_;

    mutable Templates::SharedPtr<Metadata::PartitionMetadata> metadata_;
    mutable std::uint64_t bodyOffset_;
    mutable bool bodyOffsetValidated_ = false;
    mutable bool ended_ = false;
    mutable std::optional<std::uint64_t> endOffset_;
    std::uint64_t searchedUpTo_ = 0; // The reader has found no partition pack before the packet that starts here.
};

} // namespace Quorvel::MXFIO
