/*
 * Reads an MXF stream from front to back, one packet or partition per call of next, and hands each
 * to a virtual handler chosen by its key. A partition goes to its handler together with its header
 * metadata, which is read first. Packets share the one source, so a packet passes over the rest of
 * its value when it is destroyed, and must be gone before the next key is read. The flag
 * inputFailed_, the mark hasEnded_ and the offset packetEnd_ let next tell the end of the stream
 * from a damaged packet.
 */
#include <Quorvel/MXFIO/SequentialReader.h>

#include <Quorvel/DataIO/GuardInput.h>
#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/Templates/Enforcement.h>

#include <utility>

namespace Quorvel::MXFIO {

namespace {

// loadMetadata asks this about a key that it has only peeked at, so the packet that ends the
// metadata is still unread and the next call of next can dispatch it.
bool endsHeaderMetadata(KLV::Key const& key)
{
    return KLV::isIndexTableKlvSegment(key) || KLV::isEssence(key) || Packs::isPartitionPack(key);
}

/// This is a packet of a stream. When the source fails to pass over what the host has left of it, nobody knows where
/// the stream then stands. A destructor cannot throw that, so it tells the reader.
class StreamPacket final : public KLV::Packet {
public:
    // The flag is shared with the reader, so the packet can report a failure even from a handler
    // that has kept it.
    StreamPacket(KLV::PacketHeader const& header, DataIO::DataSource& source, Templates::SharedPtr<bool> inputFailed)
        : Packet(header.key, header.berLength, header.length, source, header.keyOffset),
          inputFailed_(std::move(inputFailed))
    {
    }
    ~StreamPacket() override
    {
        try {
            value().discard();
        } catch (...) {
            *inputFailed_ = true;
        }
    }

private:
    Templates::SharedPtr<bool> inputFailed_;
};

} // namespace

SequentialReader::SequentialReader(
    DataIO::DataSource& source, Templates::SharedPtr<MetaMetadata::Dictionary> dictionary)
    : klvReader_(source),
      dictionary_(std::move(dictionary))
{
}

bool SequentialReader::next(std::uint64_t maximumToSkip)
{
    return DataIO::guardInput(*inputFailed_, [&] { return readNext(maximumToSkip); });
}

bool SequentialReader::readNext(std::uint64_t maximumToSkip)
{
    if (klvReader_.source().endOfStream())
        return false;
    // The load functions are reached through dispatch without a parameter, so the limit is kept
    // for them here.
    maximumToSkip_ = maximumToSkip;
    try {
        dispatch(peekKey(maximumToSkip));
        return true;
    } catch (Exceptions::NotEnoughData const&) {
        // A shortage of data ends the reading quietly only if the stream itself is over. If the
        // packet was merely shorter than its contents claim, the exception goes on to the caller.
        if (endsHere())
            return false;
        throw; // A handler has found that its packet is too short.
    } catch (Exceptions::InvalidLength const&) {
        if (endsHere())
            return false;
        throw;
    }
}

bool SequentialReader::endsHere() const
{
    // This check comes first, because a failed discard may also leave the source before
    // packetEnd_, and that would pass for an ordinary end of the stream.
    DataIO::refuseFailedInput(*inputFailed_);
    // The last packet has been dropped by now, so the source stands at its end unless the stream ends inside it.
    return hasEnded_ || klvReader_.source().absoluteOffset() < packetEnd_;
}

void SequentialReader::dispatch(KLV::Key const& key)
{
    if (Packs::isPartitionPack(key))
        loadPartition();
    else if (KLV::isIndexTableKlvSegment(key))
        loadIndexTableSegment();
    else if (KLV::isEssence(key))
        handleEssence(readPacket(maximumToSkip_));
    else if (Packs::isRandomIndexPack(key))
        loadRIP();
    else if (KLV::isFillItem(key))
        handleFillItem(readPacket(maximumToSkip_));
    else
        handleUnknown(readPacket(maximumToSkip_));
}

template <typename Step>
auto SequentialReader::readKey(Step&& step)
{
    // After a failed discard the position in the stream is unknown, so no key may be looked for
    // there.
    DataIO::refuseFailedInput(*inputFailed_);
    try {
        return step();
    } catch (Exceptions::NotEnoughData const&) {
        // Only a shortage while looking for a key or header gets this mark. One that a handler
        // meets inside a value does not come through here.
        hasEnded_ = true;
        throw;
    }
}

KLV::Key SequentialReader::peekKey(std::uint64_t maximumToSkip)
{
    std::uint64_t skipped = 0;
    return readKey([&] { return klvReader_.peekNextKey(skipped, maximumToSkip); });
}

std::unique_ptr<KLV::Packet> SequentialReader::readPacket(std::uint64_t maximumToSkip)
{
    std::uint64_t skipped = 0;
    KLV::PacketHeader const header = readKey([&] { return klvReader_.nextHeader(skipped, maximumToSkip); });
    // This is noted before a handler sees the packet, for endsHere to compare later. If the packet
    // should end at 1000 and the source stands at 900 once it is dropped, the stream has ended
    // inside it.
    packetEnd_ = header.endOffset();
    return std::make_unique<StreamPacket>(header, klvReader_.source(), inputFailed_);
}

void SequentialReader::loadPartition()
{
    // The temporary packet is destroyed at the end of this statement, which moves the source
    // behind the pack. The primer could not be found if the packet lived longer.
    auto pack = std::make_unique<Packs::PartitionPack>(*readPacket(maximumToSkip_));
    std::unique_ptr<Metadata::PartitionMetadata> metadata;
    // A partition without header metadata reaches its handler with a null metadata pointer.
    if (pack->headerByteCount() != 0) {
        std::uint64_t primerLength = 0;
        std::unique_ptr<Packs::PrimerPack> primer = loadPrimer(primerLength);
        // The primer counts as header metadata, so 1000 header bytes with a primer of 200 leave
        // 800 for the sets. A primer longer than the whole count leaves 0, and no set is read.
        metadata =
            loadMetadata(Templates::saturatingDifference(pack->headerByteCount(), primerLength), std::move(primer));
    }
    handlePartition(std::move(pack), std::move(metadata));
}

void SequentialReader::loadIndexTableSegment()
{
    auto segment = std::make_unique<IndexTables::IndexTableSegment>(*readPacket(maximumToSkip_), nullptr);
    handleIndexTableSegment(std::move(segment));
}

void SequentialReader::loadRIP()
{
    auto rip = std::make_unique<Packs::RandomIndexPack>(*readPacket(maximumToSkip_));
    handleRIP(std::move(rip));
}

void SequentialReader::skipFillItem()
{
    // With 0 nothing may be skipped to find the key. The packet returned is dropped at once, and
    // that passes over its value.
    if (KLV::isFillItem(peekKey(0)))
        readPacket(0);
}

std::unique_ptr<Packs::PrimerPack> SequentialReader::loadPrimer(std::uint64_t& primerLength)
{
    skipFillItem();
    std::unique_ptr<KLV::Packet> const packet = readPacket(0);
    primerLength = packet->klvLength();
    QUORVEL_ENFORCE(InvalidFormat, packet->key() == Packs::PrimerPack::key(), "packet -> key () == PrimerPack::key ()",
        "This partition does not have a primer at the beginning of the metadata.");
    return std::make_unique<Packs::PrimerPack>(*packet);
}

std::unique_ptr<Metadata::PartitionMetadata> SequentialReader::loadMetadata(
    std::uint64_t headerBytes, std::unique_ptr<Packs::PrimerPack> primer)
{
    auto metadata = std::make_unique<Metadata::PartitionMetadata>(
        std::make_unique<Metadata::PartitionDictionary>(dictionary_, std::move(primer)));
    // The count is tested before the key, so nothing is peeked at behind the last set, where the
    // stream may already end.
    while (headerBytes > 0 && !endsHeaderMetadata(peekKey(maximumToSkip_))) {
        std::unique_ptr<KLV::Packet> const packet = readPacket(maximumToSkip_);
        if (packet->klvLength() > headerBytes)
            break;
        // The check above keeps this unsigned count from wrapping: 100 less 150 would become huge,
        // and the loop would run on into the body. A packet that is not loaded uses up its bytes
        // as well.
        headerBytes -= packet->klvLength();
        if (KLV::isMXFDefaultLocalSet(packet->key()) || preserveUnknowMetadataKLV(packet->key()))
            metadata->load(*packet);
    }
    return metadata;
}

// The default handlers just drop what they get. For a packet this runs its destructor, so the
// stream moves on to the next key even if a derived class handles nothing.
void SequentialReader::handlePartition(
    std::unique_ptr<Packs::PartitionPack>, std::unique_ptr<Metadata::PartitionMetadata>)
{
}

void SequentialReader::handleIndexTableSegment(std::unique_ptr<IndexTables::IndexTableSegment>) {}
void SequentialReader::handleEssence(std::unique_ptr<KLV::Packet>) {}
void SequentialReader::handleRIP(std::unique_ptr<Packs::RandomIndexPack>) {}
void SequentialReader::handleFillItem(std::unique_ptr<KLV::Packet>) {}
void SequentialReader::handleUnknown(std::unique_ptr<KLV::Packet>) {}
bool SequentialReader::preserveUnknowMetadataKLV(KLV::Key const&) { return false; }

} // namespace Quorvel::MXFIO
