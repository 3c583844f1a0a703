#pragma once

#include <Quorvel/IndexTables/IndexTableSegment.h>
#include <Quorvel/KLV/Reader.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Packs/PartitionPack.h>
#include <Quorvel/Packs/PrimerPack.h>
#include <Quorvel/Packs/RandomIndexPack.h>

#include <memory>

namespace Quorvel::MXFIO {

/// This reads an MXF stream that cannot seek, such as a pipe, packet by packet. A host derives from it and overrides
/// the handlers that it needs; the others drop what they are given.
///
/// A handler that keeps a packet must read or discard its value before the next call of `next`.
class SequentialReader {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// Borrows the source, and reads nothing yet. This source may return fewer bytes than it is asked for, as a pipe
    /// does, but 0 only at the end of its data.
    SequentialReader(DataIO::DataSource& source, Templates::SharedPtr<MetaMetadata::Dictionary> dictionary);
    virtual ~SequentialReader() = default;

    /// Reads one packet, or a partition pack with its header metadata, and calls its handler. Throws KeyNotFound when
    /// no key starts within `maximumToSkip` bytes. Give 0: with more it passes over missing data in silence.
    ///
    /// Returns false at the end of the stream, wherever that comes. The stream has come whole when `maximumToSkip` was
    /// 0, nothing was thrown and `handleRIP` was called. Only the loss of whole packets does not show so.
    ///
    /// When the source or a handler fails, part of the stream is lost, and every later call throws InvalidState. After
    /// an exception of the library that only finds fault with the data, the next call goes on.
    bool next(std::uint64_t maximumToSkip);

    /// The metadata is null for a partition that has none.
    virtual void handlePartition(
        std::unique_ptr<Packs::PartitionPack> pack, std::unique_ptr<Metadata::PartitionMetadata> metadata);
    virtual void handleIndexTableSegment(std::unique_ptr<IndexTables::IndexTableSegment> segment);
    virtual void handleEssence(std::unique_ptr<KLV::Packet> packet);
    virtual void handleRIP(std::unique_ptr<Packs::RandomIndexPack> rip);
    virtual void handleFillItem(std::unique_ptr<KLV::Packet> packet);
    /// Gets the packets of generic streams too.
    virtual void handleUnknown(std::unique_ptr<KLV::Packet> packet);
    /// An override returns true for the packets that the header metadata is to keep although they are no local sets
    /// with 2-byte tags and lengths.
    virtual bool preserveUnknowMetadataKLV(KLV::Key const& key);

    /// These are the steps of `next`. Each expects its packet at the position of the source.
    void loadPartition();
    void loadIndexTableSegment();
    void loadRIP();
    /// `primerLength` receives the number of bytes that the whole packet takes.
    std::unique_ptr<Packs::PrimerPack> loadPrimer(std::uint64_t& primerLength);
    /// Reads the `headerBytes` bytes of header metadata that follow the primer pack.
    std::unique_ptr<Metadata::PartitionMetadata> loadMetadata(
        std::uint64_t headerBytes, std::unique_ptr<Packs::PrimerPack> primer);
    /// Passes over the next packet if it is a fill item.
    void skipFillItem();

private:
    bool readNext(std::uint64_t maximumToSkip);
    bool endsHere() const;
    void dispatch(KLV::Key const& key);
    template <typename Step>
    auto readKey(Step&& step);
    KLV::Key peekKey(std::uint64_t maximumToSkip);
    std::unique_ptr<KLV::Packet> readPacket(std::uint64_t maximumToSkip);

    KLV::Reader klvReader_;
    Templates::SharedPtr<MetaMetadata::Dictionary> dictionary_;
    std::uint64_t maximumToSkip_ = 0;
    std::uint64_t packetEnd_ = 0; // The packet that was read last claims to end at this position.
    bool hasEnded_ = false;       // inside a key or a length, or in front of them
    Templates::SharedPtr<bool> inputFailed_{new bool(false)}; // The packets have a share, as a handler may keep one.
};

} // namespace Quorvel::MXFIO
