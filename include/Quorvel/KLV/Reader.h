#pragma once

#include <Quorvel/KLV/Packet.h>
#include <Quorvel/KLV/PacketHeader.h>

#include <memory>
#include <optional>

namespace Quorvel::KLV {

/// Reader reads the packets of a source one after another. Where no key starts it passes over bytes until one does, as
/// many as the caller allows.
///
/// Each packet belongs to the caller and stands on the source. The next one is read from wherever the source then
/// stands: behind the packet, once that is destroyed.
class Reader {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// PEEK_KIND tells which keys a search stops at: any, or any but those that are labels or of an unknown category.
    enum PEEK_KIND : std::uint32_t { PEEK_ANY = 0, PEEK_KEY = 1 };

    /// Borrows the source.
    explicit Reader(DataIO::DataSource& source);
    virtual ~Reader() = default;

    /// Returns the next packet, with its value unread. `skipped` receives the number of bytes before its key. Throws
    /// KeyNotFound when no key starts within `maxSkip` bytes, NotEnoughData when the source ends before the value, and
    /// InvalidFormat for an impossible length field.
    std::unique_ptr<Packet> nextKLV(std::uint64_t& skipped, std::uint64_t maxSkip);
    /// Reads only the key and length, and fails like `nextKLV`. The source then stands at the value, where either of
    /// the next two functions may take over.
    PacketHeader nextHeader(std::uint64_t& skipped, std::uint64_t maxSkip);
    std::unique_ptr<Packet> openValue(PacketHeader const& header);
    void skipValue(PacketHeader const& header);

    /// Returns the key of the next packet. The source then stands behind it, and `nextKLV` goes on from there.
    Key peekNextKey(std::uint64_t& skipped, std::uint64_t maxSkip) { return peekNextKey(skipped, PEEK_KEY, maxSkip); }
    Key peekNextKey(std::uint64_t& skipped, PEEK_KIND kind, std::uint64_t maxSkip);

    DataIO::DataSource& source() const { return *source_; }

    /// Is asked about the first bytes of what the search does not take for a key. Returning true makes it one.
    virtual bool isValidStartKey(std::uint8_t const* bytes, std::uint64_t count);

private:
    Key findKey(std::uint64_t& skipped, PEEK_KIND kind, std::uint64_t maxSkip);
    void readExactly(std::uint8_t* buffer, std::uint64_t size);

    DataIO::DataSource* source_;
    DataIO::StreamingDataSource* growing_; // the source as one that grows, or null
    std::optional<Key> peeked_;
    std::uint64_t peekedEnd_ = 0; // where the source stood after the peeked key, which counts only there
};

} // namespace Quorvel::KLV
