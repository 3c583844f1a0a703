/*
 * Reads the areas of one partition in file order: header metadata, index segments, then body. The
 * declared byte counts give the first two boundaries, but the start of the body may prove wrong,
 * so bodyOffset_ is corrected while the index area is walked. Methods that need the body first
 * settle that offset. The methods share the position of the reader's source, and the KLV reader
 * remembers a key that was peeked, so the order of peeking, moving and reading matters. Much of
 * the state changes in const methods.
 */
#include <Quorvel/MXFIO/Partition.h>

#include "FileLayout.h"

#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/IndexTables/IndexTableSegment.h>
#include <Quorvel/KLV/Classification.h>
#include <Quorvel/MXFIO/Reader2.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Packs/PrimerPack.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Utils/Hexadecimal.h>
#include <Quorvel/Utils/SourcePositionScopeGuard.h>

#include <utility>

namespace Quorvel::MXFIO {

namespace {

using Templates::saturatingSum;
using Utils::hexadecimal;

bool isSegmentKey(KLV::Key const& key)
{
    return key == IndexTables::INDEXTABLESEGMENT_KEY || key == IndexTables::INDEXTABLESEGMENTV10_KEY;
}

} // namespace

// The initial bodyOffset_ is computed from pack_ and metadataOffset_, so both members must be
// declared before it.
Partition::Partition(Reader& reader, std::unique_ptr<Packs::PartitionPack> pack, std::uint64_t partitionAbsoluteOffset,
    std::uint64_t metadataAbsoluteOffset, std::uint64_t maximumToSkip, Flags flags)
    : reader_(reader),
      pack_(std::move(pack)),
      partitionOffset_(partitionAbsoluteOffset),
      metadataOffset_(metadataAbsoluteOffset),
      maximumToSkip_(maximumToSkip),
      flags_(flags),
      bodyOffset_(formalBodyAbsoluteOffset())
{
}

Partition::~Partition() = default;

std::uint64_t Partition::indexTableAbsoluteOffset() const
{
    // The byte count comes from the file. A sum too large for 64 bits stays at the maximum instead
    // of wrapping round to a small offset.
    return saturatingSum(metadataOffset_, pack_->headerByteCount());
}

std::uint64_t Partition::formalBodyAbsoluteOffset() const
{
    return saturatingSum(indexTableAbsoluteOffset(), pack_->indexByteCount());
}

Templates::SharedPtr<Metadata::PartitionMetadata> Partition::metadata() const
{
    // A partition that declares no header bytes yields null, not an empty metadata object.
    if (metadata_ || pack_->headerByteCount() == 0)
        return metadata_;
    try {
        // The member is assigned after the loading has succeeded, so a call that throws leaves it
        // empty and the next call starts over.
        return metadata_ = loadMetadata();
    } catch (Exceptions::NotEnoughData const&) {
        QUORVEL_THROW(InvalidFormat, "Expected Primer Pack");
    }
}

Templates::SharedPtr<Metadata::PartitionMetadata> Partition::loadMetadata() const
{
    moveSource(reader_, metadataOffset_);
    std::unique_ptr<Packs::PrimerPack> primer = loadPrimer();
    // The listener is told before the primer moves into the dictionary, while this method still
    // owns it.
    if (listener_)
        listener_->createdPrimer(*primer);

    Templates::SharedPtr<Metadata::PartitionMetadata> metadata(new Metadata::PartitionMetadata(
        std::make_unique<Metadata::PartitionDictionary>(reader_.dictionary(), std::move(primer))));
    if (listener_)
        listener_->createdPartitionMetadata(metadata.get());

    std::uint64_t skipped = 0;
    // With metadata at 512 and a header byte count of 4096, packets are read until the source
    // reaches 4608.
    while (reader_.source().absoluteOffset() < indexTableAbsoluteOffset()) {
        std::unique_ptr<KLV::Packet> const packet = reader_.klvReader().nextKLV(skipped, maximumToSkip_);
        loadSet(*packet, *metadata);
        packet->value().discard(); // Unlike the destructor, this throws when the source fails.
    }
    return metadata;
}

std::unique_ptr<Packs::PrimerPack> Partition::loadPrimer() const
{
    std::uint64_t skipped = 0;
    std::unique_ptr<KLV::Packet> const packet = reader_.klvReader().nextKLV(skipped, maximumToSkip_);
    if (packet->key() != Packs::PrimerPack::key())
        QUORVEL_THROW(InvalidFormat, L"This partition (0x" + hexadecimal(partitionOffset_) +
                                         L") does not have a primer pack at the beginning of the metadata.");
    return std::make_unique<Packs::PrimerPack>(*packet);
}

void Partition::loadSet(KLV::Packet& packet, Metadata::PartitionMetadata& metadata) const
{
    if (!KLV::Classification::isGroup(packet.key().rawBuffer())) {
        if (listener_)
            listener_->nonMetadataKLVFound(packet);
        return;
    }
    // One damaged set is no reason to give up the others.
    try {
        metadata.load(packet);
    } catch (Exceptions::InvalidLength const&) {
    } catch (Exceptions::InvalidMetadataSet const&) {
    }
}

void Partition::rewind() const
{
    ended_ = false;
    moveSource(reader_, indexTableAbsoluteOffset());
}

std::unique_ptr<KLV::Packet> Partition::nextIndexTableSegmentsKLV(Flags flags) const
{
    std::uint64_t const position = reader_.source().absoluteOffset();
    // A source outside the index area starts at its beginning, and one inside goes on from where
    // it stands. A position equal to bodyOffset_ still counts as inside, so a call after the end
    // returns null again and does not repeat the segments.
    if (position < indexTableAbsoluteOffset() || position > bodyOffset_)
        rewind();
    std::optional<KLV::PacketHeader> const header = nextIndexHeader(flags);
    return header ? reader_.klvReader().openValue(*header) : nullptr;
}

std::optional<KLV::PacketHeader> Partition::nextIndexHeader(Flags flags) const
{
    std::optional<KLV::Key> key;
    while ((key = peekIndexKey()) && (isSegmentKey(*key) || KLV::isFillItem(*key))) {
        std::uint64_t skipped = 0;
        KLV::PacketHeader const header = reader_.klvReader().nextHeader(skipped, maximumToSkip_);
        // If the body was to start at 1000 and this packet ends at 1100, the body start moves to
        // 1100, or the call throws when that is not tolerated.
        if (header.endOffset() > bodyOffset_)
            correctBodyOffset(header.endOffset(), flags);
        if (isSegmentKey(header.key))
            return header;
        reader_.klvReader().skipValue(header);
    }
    endIndexArea(key, flags);
    return std::nullopt;
}

// There is no key when the data end at the start of the body, as they do behind the index of most footers.
std::optional<KLV::Key> Partition::peekIndexKey() const
{
    // The source may stand right behind a key that was peeked for something else, where the data end.
    if (reader_.source().absoluteOffset() < indexTableAbsoluteOffset())
        QUORVEL_THROW(NotEnoughData, "Not enough data");
    // This must be noted before the peek, which moves the source behind the key.
    bool const isAtBody = reader_.source().absoluteOffset() >= bodyOffset_;
    try {
        std::uint64_t skipped = 0;
        return reader_.klvReader().peekNextKey(skipped, maximumToSkip_);
    } catch (Exceptions::NotEnoughData const&) {
        // Data that end before the body start mean an index cut short, which the caller has to
        // hear about.
        if (!isAtBody)
            throw;
        return std::nullopt;
    }
}

void Partition::endIndexArea(std::optional<KLV::Key> const& nextKey, Flags flags) const
{
    if (nextKey) {
        // The source stands behind the peeked key. With a key of 16 bytes and a position of 916,
        // the key began at 900, so a body start of 1000 is moved back to 900.
        std::uint64_t const keyOffset = reader_.source().absoluteOffset() - nextKey->size();
        if (keyOffset < bodyOffset_)
            correctBodyOffset(keyOffset, flags);
    }
    bodyOffsetValidated_ = true;
    // With no key or a new partition pack next, there is no body to read.
    ended_ = !nextKey || Packs::isPartitionPack(*nextKey);
    moveSource(reader_, bodyOffset_);
}

void Partition::correctBodyOffset(std::uint64_t offset, Flags flags) const
{
    if (!(flags & TOLERATE_WRONG_INDEX_BYTE_COUNT))
        QUORVEL_THROW(InvalidFormat, "Area for index table segments (and fill items around them) is specified wrongly");
    bodyOffset_ = offset;
    if (listener_)
        listener_->wrongIbcTolerated();
}

void Partition::validateBodyAbsoluteOffset(Flags flags) const
{
    if (bodyOffsetValidated_)
        return;
    rewind();
    while (std::optional<KLV::PacketHeader> const header = nextIndexHeader(flags))
        reader_.klvReader().skipValue(*header);
}

std::uint64_t Partition::settledBodyAbsoluteOffset() const
{
    // Without the tolerance flag, the declared offset is used as it stands and no walk is made.
    if (bodyOffsetValidated_ || !(flags_ & TOLERATE_WRONG_INDEX_BYTE_COUNT))
        return bodyOffset_;
    // The walk moves the source, but nextBodyHeader() compares the caller's position with the
    // result, so the position has to be put back.
    Utils::SourcePositionScopeGuard const guard(reader_.source());
    // Where the index is cut short or damaged, the body is taken to start where the walk has put it so far.
    try {
        // Running out of data leaves the offset unvalidated, so a later call walks again when more
        // may have arrived. A missing key settles it for good.
        validateBodyAbsoluteOffset();
    } catch (Exceptions::NotEnoughData const&) {
    } catch (Exceptions::KeyNotFound const&) {
        bodyOffsetValidated_ = true;
    }
    return bodyOffset_;
}

void Partition::gotoBodyRelativePosition(std::uint64_t position) const
{
    // This check also keeps the unsigned subtraction below from wrapping round.
    if (position < pack_->bodyOffset())
        QUORVEL_THROW(InvalidPosition, L"Trying to seek to 0x" + hexadecimal(position) + L" but partition (0x" +
                                           hexadecimal(pack_->thisPartition()) + L") body starts at " +
                                           hexadecimal(pack_->bodyOffset()));
    // If the body of this partition begins at stream offset 5000, position 5300 lies 300 bytes
    // behind the settled body start.
    moveSource(reader_, saturatingSum(settledBodyAbsoluteOffset(), position - pack_->bodyOffset()));
    // The flag is cleared last because settling the offset may have set it.
    ended_ = false;
}

std::unique_ptr<KLV::Packet> Partition::nextBodyKLV(std::uint64_t maximumToSkip) const
{
    std::optional<KLV::PacketHeader> const header = nextBodyHeader(maximumToSkip);
    return header ? reader_.klvReader().openValue(*header) : nullptr;
}

std::optional<KLV::PacketHeader> Partition::nextBodyHeader(std::uint64_t maximumToSkip) const
{
    if (pack_->bodySID() == 0)
        return std::nullopt;
    KLV::Reader& klvReader = reader_.klvReader();
    std::uint64_t const bodyOffset = settledBodyAbsoluteOffset();
    // A source already in the body stays where it is, so repeated calls move from packet to
    // packet.
    bool const isInBody = reader_.source().absoluteOffset() >= bodyOffset || moveSource(reader_, bodyOffset);
    ended_ = !isInBody || klvReader.source().endOfStream();
    if (ended_)
        return std::nullopt;

    std::uint64_t skipped = 0;
    KLV::Key const key = klvReader.peekNextKey(skipped, maximumToSkip);
    if (!Packs::isPartitionPack(key))
        return klvReader.nextHeader(skipped, maximumToSkip);
    endBodyAt(reader_.source().absoluteOffset() - key.size());
    return std::nullopt;
}

void Partition::endBodyAt(std::uint64_t nextPartitionOffset) const
{
    ended_ = true;
    // The smallest end seen is kept, so a later call cannot extend the partition.
    endOffset_ = std::min(nextPartitionOffset, endOffset_.value_or(nextPartitionOffset));
    // A Reader2 gets to know the next partition here. It takes offsets that do not count the
    // run-in.
    if (auto* const reader2 = dynamic_cast<Reader2*>(&reader_))
        reader2->partitionAtOffset(nextPartitionOffset - reader_.runInLength());
    // The source is left on the key of the next pack, not behind it where the peek had put it.
    reader_.source().seek(nextPartitionOffset);
}

} // namespace Quorvel::MXFIO
