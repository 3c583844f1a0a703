#pragma once

// The packets and the tables of a transport stream, as ISO/IEC 13818-1 has them.

#include "PacketStreams.h"

#include <Quorvel/DataIO/Slice.h>
#include <Quorvel/DataIO/SliceReader.h>

#include <cstddef>
#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace Jobs {

struct TransportPacket {
    int pid = 0;
    bool startsUnit = false;
    /// Is true where packets of the PID were lost, and for the first one.
    bool isBehindLoss = false;
    /// Is true when the packet before it was the same. Packets may be sent twice.
    bool isRepeated = false;
    std::optional<TimeStamp> clock = std::nullopt; // the program_clock_reference_base
    std::unique_ptr<Quorvel::DataIO::Slice> payload = nullptr;
};

/// Reads the packets, which may have an arrival time of 4 bytes in front of each, or 16 parity bytes behind it. The
/// library's demultiplexer would follow no later tables, and throw where a packet is damaged.
class TransportPackets {
public:
    explicit TransportPackets(Bytes const& source);

    /// Returns the next one that is whole and has payload or a clock, or nothing at the end.
    std::optional<TransportPacket> next();
    bool hasNext() { return !putBack_.empty() || input_.hasData(SIZE); }
    /// Takes packets that are read next, and leaves none in the queue.
    void putBack(std::deque<TransportPacket>& packets);

private:
    static constexpr std::size_t SIZE = 188;

    struct LastPacket {
        int continuity_counter = -1;
        std::unique_ptr<Quorvel::DataIO::Slice> payload = nullptr;
    };

    std::unique_ptr<Quorvel::DataIO::Slice> nextBytes();
    void findPacket();
    void compareWithLast(TransportPacket& packet, int continuity_counter);

    Quorvel::DataIO::SliceReader input_;
    std::deque<TransportPacket> putBack_;
    std::vector<LastPacket> lastPackets_; // by PID
    std::size_t distance_ = 0;            // from one packet to the next, or 0 while it is unknown
    std::size_t bytesBetween_ = 0;
};

/// What the tables say of the programs.
class ProgramTables {
public:
    struct Stream {
        int program;
        int type;
    };

    /// Returns false when the packet belongs to no table.
    bool read(TransportPacket const& packet);
    /// Tells whether the tables of all programs have come that were recorded.
    bool areWhole() const;
    /// Returns the PID whose packets have the clock of the program, or -1.
    int clockPID(int program) const;
    /// Returns the streams of all programs by their PIDs. One that several have counts to the first.
    std::map<int, Stream> streams() const;

private:
    struct Program {
        int tableCount = 0; // So often its table has come.
        int clockPID = -1;
        std::map<int, int> streamTypes = {};
    };

    void readSections(int pid, std::string& bytes);
    void readPrograms(std::uint8_t const* section, std::size_t end);
    void readStreams(std::uint8_t const* section, std::size_t end);

    std::map<int, int> tablePIDs_;                            // by program
    std::map<int, Program> programs_;                         // whose tables have come
    std::map<int, std::string> sections_;                     // as far as they have come, by PID
    std::map<std::pair<int, int>, std::string> lastSections_; // without their CRC, by PID and program
};

} // namespace Jobs
