#pragma once

#include "Common.h"

#include <Quorvel/DataIO/DataSource.h>
#include <Quorvel/KLV/Packet.h>

#include <exception>

namespace Jobs {

/// These sentences tell what is wrong with a file or a stream. There are none when it is whole.
using Faults = std::vector<std::string>;

/// This is said of what was cut off, and of what is still being written.
inline constexpr char END_IS_MISSING[] = "The end is missing.";

/// Hands on an MXF stream, and finds out on the way whether it comes whole. Those who read it may pass over places
/// where packets are missing or come twice.
///
/// After a failure of the source every later call throws the same, since nobody knows where the source stands then.
class CheckedStream final : public Quorvel::DataIO::DataSource {
public:
    explicit CheckedStream(Quorvel::DataIO::DataSource& source) : source_(source) {}

    std::uint64_t absoluteOffset() const override { return source_.absoluteOffset(); }
    bool endOfStream() const override { return source_.endOfStream(); }
    std::uint64_t read(std::uint8_t* buffer, std::uint64_t size) override;
    std::uint64_t skip(std::uint64_t size) override;

    /// Passes over the rest of the stream, and tells what is wrong with all of it. Damage to the indexes counts only on
    /// demand, since those who read everything do not need them.
    Faults faults(bool withIndexes = true);

private:
    template <typename Operation>
    std::uint64_t watch(Operation operation);
    void check(std::uint8_t const* bytes, std::uint64_t count);
    void findStart();
    void readPacket();
    void checkPacket(Quorvel::KLV::Packet& packet, std::uint64_t start);
    void checkPartition(Quorvel::KLV::Packet& packet, std::uint64_t start);
    bool hasWholeContent(std::uint64_t end) const;
    void giveUp();

    Quorvel::DataIO::DataSource& source_;
    std::exception_ptr failure_;
    Faults faults_;
    Faults indexFaults_;

    std::uint64_t position_ = 0;       // Positions count from where the source stood.
    std::vector<std::uint8_t> packet_; // The packet so far, until all has come that is looked at.
    std::uint64_t needed_ = 1;         // So many of its bytes are looked at.
    std::uint64_t toPass_ = 0;         // So many follow them.

    std::vector<std::uint64_t> partitions_; // They start here.
    std::uint64_t contentStart_ = 0; // The first packet behind the last partition pack starts here, if it has come.
    std::uint64_t contentSize_ = 0;  // The header metadata and the index there have so many bytes.
    bool hasFooter_ = false;
    bool isFooterPromised_ = false; // by a partition pack that tells its place
    bool hasRandomIndex_ = false;
    bool hasGivenUp_ = false;
};

} // namespace Jobs
