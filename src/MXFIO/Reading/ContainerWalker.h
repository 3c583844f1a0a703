#pragma once

#include <Quorvel/MXFIO/Reader.h>

#include <optional>
#include <vector>

namespace Quorvel::MXFIO {

class Seeker;
class SystemItemKLVPacketListener;

/// This walks through the packets of one essence container, from partition to partition, and counts content packages.
/// It reads only keys and lengths. The element readers of the container share it, and each keeps a place of its own.
class ContainerWalker {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// This is a place between two packets.
    struct Place {
        /// This is null after a failed move.
        Partition* partition = nullptr;
        /// The next packet starts at this position of the source.
        std::uint64_t position = 0;
        long long contentPackage = 0;
        /// The element at this position of the content package is expected next.
        std::uint32_t elementIndex = 0;
        /// An index has led here, so a packet must start here. A wrong one leads into the middle of a packet, from
        /// where the next key would be that of another content package.
        bool isFromIndex = false;
    };

    ContainerWalker(Reader& reader, Seeker& seeker, std::uint32_t bodySID);

    Reader& reader() const { return reader_; }
    Place const& place() const { return place_; }
    /// Returns the content package to which the last packet belongs.
    long long lastContentPackage() const { return lastContentPackage_; }

    /// The moves return false when there is no such place.
    bool rewind();
    /// Goes to an offset of the container, at which this element of this content package starts. The offset 0 leads to
    /// the first content package, also when it is an estimate for a later one.
    bool goTo(std::uint64_t offset, long long contentPackage, std::uint32_t elementIndex, bool customWrapped);
    void goToBodyOf(Partition& partition);
    /// Tells that an index has led to the place.
    void markFromIndex() { place_.isFromIndex = true; }
    /// Looks whether a packet starts where an index has led, or may still arrive there.
    bool isAtPacket() const;
    /// Looks whether the element that is expected at a place starts there, or may still arrive. A packet that is no
    /// element will do too. Tracks that have been sent to the same place cost one look.
    bool hasExpectedElementAt(Place const& place);
    /// Goes back to where the reader of an element left off. That is saved when the walk has passed the place since,
    /// and has met no packet of the element; so tracks that are read in turn pass each packet once.
    void resume(Place const& place, std::uint32_t element);

    /// Returns the next packet, and leaves the source at its value. There is none at the end of the data. The packet
    /// comes again until `pass` goes on behind it.
    std::optional<KLV::PacketHeader> peek(std::uint64_t maxSkip);
    void pass(KLV::PacketHeader const& header);
    /// Does both.
    std::optional<KLV::PacketHeader> next(std::uint64_t maxSkip);
    /// Returns the next packet of an element. The system items before it go to the listener.
    std::optional<KLV::PacketHeader> nextOf(KLV::Key const& elementKey, std::uint64_t maxSkip);

    /// Tells whether a value has a byte at this offset, which in a file that is cut short is less than it claims.
    bool hasData(KLV::PacketHeader const& header, std::uint64_t offset) const;
    /// Returns a packet for the whole value, or for `length` bytes of it from `offset` on.
    std::unique_ptr<KLV::Packet> open(KLV::PacketHeader const& header) const { return open(header, 0, header.length); }
    std::unique_ptr<KLV::Packet> open(
        KLV::PacketHeader const& header, std::uint64_t offset, std::uint64_t length) const;

    /// From now on the packet at that place has the length given here, whatever the file says.
    void correctLength(KLV::PacketHeader const& header) { correctedPacket_ = header; }

    SystemItemKLVPacketListener* listener() const { return listener_; }
    void listener(SystemItemKLVPacketListener* listener) { listener_ = listener; }
    /// Tells whether a packet that nobody reads goes to the listener.
    bool isForListener(KLV::Key const& key) const;

private:
    template <typename Condition>
    bool hasPacketAt(Place const& place, Condition condition) const;
    bool leadsTo(std::uint32_t element, KLV::Key const& key) const;
    void jumpTo(Place const& place);
    std::optional<KLV::PacketHeader> nextInPartition(std::uint64_t maxSkip);
    bool enterNextPartition();
    void countElement(KLV::PacketHeader const& header, std::uint32_t element);

    Reader& reader_;
    Seeker& seeker_;
    std::uint32_t bodySID_;
    DataIO::StreamingDataSource* growing_; // This is the reader's source if it grows, or null.
    SystemItemKLVPacketListener* listener_ = nullptr;
    std::optional<KLV::PacketHeader> correctedPacket_;

    Place place_;
    Place lastSeen_; // The element that is expected at this place starts there.
    long long lastContentPackage_ = 0;
    // The walk has met every packet from `runStart_` on. For each element, its last packet there ends at this position.
    std::uint64_t runStart_ = 0;
    std::vector<std::uint64_t> lastPacketEnds_;
};

} // namespace Quorvel::MXFIO
