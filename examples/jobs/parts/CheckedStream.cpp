/*
 * Follows an MXF stream packet by packet while others read it, and collects sentences about what
 * is missing or damaged. Bytes that are read go through a small state machine: it searches for the
 * first partition pack, then gathers the header of a packet, gathers the value too if the packet
 * is a partition pack, an index or the random index pack, and passes over the rest. Positions and
 * sizes from the partition packs are compared with what really came. The verdict on the end is
 * possible only once the stream has been used up, so asking for the faults consumes it.
 */
#include "CheckedStream.h"

#include <Quorvel/ByteCoders/BERCoder.h>
#include <Quorvel/DataIO/Memory/BytesDataSource.h>
#include <Quorvel/IndexTables/IndexTableSegment.h>
#include <Quorvel/KLV/Reader.h>
#include <Quorvel/Packs/PartitionPack.h>
#include <Quorvel/Packs/RandomIndexPack.h>
#include <Quorvel/Templates/Saturating.h>

#include <algorithm>
#include <limits>
#include <span>

namespace Jobs {

using namespace Quorvel;

namespace {

constexpr std::uint64_t KEY_SIZE = 16;
constexpr char NO_HEADER[] = "There is no header partition.";
constexpr std::uint64_t ALL = std::numeric_limits<std::uint64_t>::max();

bool isLookedAt(KLV::PacketHeader const& header)
{
    // Packets up to this size are gathered in memory as a whole.
    constexpr std::uint64_t LARGEST = 16 * 1024 * 1024; // A damaged length may claim anything.
    bool const isOfKind = Packs::isPartitionPack(header.key) || Packs::isRandomIndexPack(header.key) ||
                          KLV::isIndexTableKlvSegment(header.key);
    return isOfKind && header.length <= LARGEST;
}

std::string sentence(char const* fault, std::uint64_t position)
{
    return std::string(fault) + " byte " + std::to_string(position) + ".";
}

/// Tells whether the random index pack has just these partitions.
bool lists(Packs::RandomIndexPack const& randomIndex, std::vector<std::uint64_t> const& partitions)
{
    auto const& offsets = randomIndex.offsetIndexedMap();
    // The map counts from the header partition, while `partitions` counts from where the source
    // stood. With a run-in of 100 bytes, partitions at 100 and 5100 match the entries 0 and 5000.
    // A different number of entries is a mismatch too.
    return std::equal(offsets.begin(), offsets.end(), partitions.begin(), partitions.end(),
        [&](auto const& entry, std::uint64_t start) { return entry.first == start - partitions.front(); });
}

/// Tells whether an index can be read and goes forwards. Clips may have edit units without bytes, as with compressed
/// sound whose frames outlast them.
bool isWholeIndex(KLV::Packet& packet)
{
    try {
        IndexTables::IndexTableSegment const index(packet, nullptr);
        // Equal offsets pass, and only a step backwards is damage. An index without entries is
        // whole.
        for (std::uint32_t i = 1; i < index.indexEntryCount(); ++i)
            if (index.indexEntry(i).streamOffset() < index.indexEntry(i - 1).streamOffset())
                return false;
        return true;
    } catch (Exceptions::BaseException const&) {
        // Damage to an index must not end the check of the stream, so it becomes a result here and
        // not an exception.
        return false;
    }
}

} // namespace

template <typename Operation>
std::uint64_t CheckedStream::watch(Operation operation)
{
    if (failure_)
        std::rethrow_exception(failure_);
    try {
        return operation();
    } catch (...) {
        failure_ = std::current_exception();
        throw;
    }
}

std::uint64_t CheckedStream::read(std::uint8_t* buffer, std::uint64_t size)
{
    std::uint64_t const count = watch([&] { return source_.read(buffer, size); });
    // The source may deliver less than was asked for, and only the delivered bytes count.
    check(buffer, count);
    return count;
}

std::uint64_t CheckedStream::skip(std::uint64_t size)
{
    std::uint64_t skipped = 0;
    // The first `count` just lets the loop start. Later a count of 0 means that the source has
    // ended, and the sum tells the caller how far it came.
    for (std::uint64_t count = 1; skipped < size && count > 0; skipped += count) {
        std::uint64_t const left = size - skipped;
        if (toPass_ > 0) {
            count = watch([&] { return source_.skip(std::min(left, toPass_)); });
            toPass_ -= count;
            position_ += count;
        } else {
            // These bytes have to be looked at, so they are read even though the caller does not
            // want them. Reading stops at `needed_`, so that the source can skip what follows.
            std::uint8_t buffer[4096];
            count = read(buffer, std::min({left, needed_ - packet_.size(), std::uint64_t{sizeof buffer}}));
        }
    }
    return skipped;
}

void CheckedStream::check(std::uint8_t const* bytes, std::uint64_t count)
{
    while (count > 0) {
        // `needed_` is larger than the gathered size whenever `toPass_` is 0, or this loop would
        // never end. So the two handlers below must raise `needed_`, clear `packet_` or give up.
        std::uint64_t const taken = std::min(count, toPass_ > 0 ? toPass_ : needed_ - packet_.size());
        // The handlers work out where a packet starts from `position_`, which therefore has to
        // include these bytes before they are called.
        position_ += taken;
        if (toPass_ > 0) {
            toPass_ -= taken;
        } else {
            packet_.insert(packet_.end(), bytes, bytes + taken);
            if (packet_.size() == needed_)
                partitions_.empty() ? findStart() : readPacket();
        }
        bytes += taken;
        count -= taken;
    }
}

/// Passes over the run-in, which may have any bytes but the key of a partition pack.
void CheckedStream::findStart()
{
    constexpr std::span KEY(Packs::FIXED_PARTITION_PACK_KEY);
    // This runs after each byte, so comparing the last bytes is enough. Behind a run-in of 100
    // bytes the key is found once `packet_` has 100 bytes and the key, and 100 becomes the first
    // partition.
    if (packet_.size() >= KEY.size() && std::equal(KEY.begin(), KEY.end(), packet_.end() - KEY.size())) {
        partitions_.push_back(position_ - KEY.size());
        packet_.assign(KEY.begin(), KEY.end());
        needed_ = KEY_SIZE + 1;
    } else if (++needed_ > MAXIMUM_TO_SKIP + KEY.size()) {
        faults_.push_back(NO_HEADER);
        giveUp();
    }
}

// Runs up to three times for a packet, whenever `needed_` bytes have come: with the key and the
// first byte of the length, with the whole header, and with the value if that is looked at.
void CheckedStream::readPacket()
{
    // Behind the random index pack `needed_` is 1, so a single stray byte leads here.
    if (hasRandomIndex_) {
        faults_.push_back(sentence("Something follows the random index pack at", position_ - packet_.size()));
        return giveUp();
    }
    // The first byte of a BER length tells how many follow. With 0x83 there are three more, so the
    // header has 16 + 4 = 20 bytes.
    std::uint64_t const headerSize = KEY_SIZE + ByteCoders::decodeBERSize(packet_[KEY_SIZE]);
    if (packet_.size() < headerSize) {
        needed_ = headerSize;
        return;
    }
    std::uint64_t const start = position_ - packet_.size();
    try {
        DataIO::Memory::BytesDataSource bytes{std::span<std::uint8_t const>(packet_)};
        KLV::Reader reader(bytes);
        std::uint64_t skipped = 0;
        KLV::PacketHeader const header = reader.nextHeader(skipped, 0);
        if (isLookedAt(header) && packet_.size() < header.klvLength()) {
            needed_ = header.klvLength();
            return;
        }
        checkPacket(*reader.openValue(header), start);
        // Nothing is left of a packet that was gathered whole. Of any other its value is left: a
        // header of 20 bytes and a value of 1000 give 1020 - 20.
        toPass_ = header.klvLength() - packet_.size();
    } catch (Exceptions::BaseException const&) {
        faults_.push_back(sentence("Something is missing or damaged before", start));
        giveUp();
    }
    packet_.clear();
    needed_ = hasRandomIndex_ ? 1 : KEY_SIZE + 1; // Nothing should follow.
}

void CheckedStream::checkPacket(KLV::Packet& packet, std::uint64_t start)
{
    if (Packs::isPartitionPack(packet.key()))
        return checkPartition(packet, start);
    // Zero means that nothing has come yet, which is unambiguous since a partition pack always
    // comes before. Fill right behind that pack does not count, so it cannot make up for missing
    // content.
    if (contentStart_ == 0 && !KLV::isFillItem(packet.key()))
        contentStart_ = start;
    if (KLV::isIndexTableKlvSegment(packet.key()) && !isWholeIndex(packet))
        indexFaults_.push_back(sentence("The index is damaged at", start));
    if (!Packs::isRandomIndexPack(packet.key()))
        return;
    hasRandomIndex_ = true;
    if (!hasWholeContent(start) || (isFooterPromised_ && !hasFooter_))
        faults_.push_back(sentence("Something is missing before", start));
    if (!lists(Packs::RandomIndexPack(packet), partitions_))
        indexFaults_.push_back(sentence("The random index pack is damaged at", start));
}

void CheckedStream::checkPartition(KLV::Packet& packet, std::uint64_t start)
{
    Packs::PartitionPack const pack(packet);
    // A pack tells its distance from the header partition. Behind a run-in of 100 bytes, one that
    // says 5000 has to start at 5100.
    if (partitions_.front() + pack.thisPartition() != start)
        faults_.push_back(sentence("Something is missing or comes twice before", start));
    // `findStart` has listed the header partition already.
    if (partitions_.front() != start)
        partitions_.push_back(start);
    // Only the last partition counts, so a footer that another partition follows is none. The
    // promise below stays once it is made.
    hasFooter_ = pack.partitionKind() == Packs::PartitionPack::FOOTER_PARTITION;
    isFooterPromised_ = isFooterPromised_ || pack.footerPartition() > 0;
    contentStart_ = 0;
    // Damaged counts could overflow to a small sum, which would then seem to have come.
    contentSize_ = Templates::saturatingSum(pack.headerByteCount(), pack.indexByteCount());
}

/// Tells whether the header metadata and the index of the last partition have come up to their end.
bool CheckedStream::hasWholeContent(std::uint64_t end) const
{
    return contentSize_ == 0 || (contentStart_ > 0 && contentSize_ <= end - contentStart_);
}

/// Nobody knows where the next packet starts.
void CheckedStream::giveUp()
{
    hasGivenUp_ = true;
    // Bytes are still handed on, but no longer looked at.
    toPass_ = ALL;
}

Faults CheckedStream::faults(bool withIndexes)
{
    // The rest has to pass through the checks first. A failure of the source throws from here.
    skip(ALL);
    // The sentences about the end go into a copy, so a second call does not repeat them.
    Faults faults = faults_;
    // The standard lets writers leave out the random index pack.
    bool const isWithinPacket = toPass_ > 0 || !packet_.empty();
    bool const hasEnd = hasRandomIndex_ || (hasFooter_ && hasWholeContent(position_));
    // The stream may end within the run-in before `findStart` gives up. After giving up there is a
    // fault already, and the end was not looked at.
    if (!hasGivenUp_ && partitions_.empty())
        faults.push_back(NO_HEADER);
    else if (!hasGivenUp_ && (isWithinPacket || !hasEnd))
        faults.push_back(END_IS_MISSING);
    if (withIndexes)
        faults.insert(faults.end(), indexFaults_.begin(), indexFaults_.end());
    return faults;
}

} // namespace Jobs
