#pragma once

// The packets and the tables of a transport stream, as ISO/IEC 13818-1 has them.

#include "PacketStreams.h"

#include <Quorvel/DataIO/Slice.h>
#include <Quorvel/DataIO/SliceReader.h>

#include <cstddef>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace Jobs {

struct TransportPacket {
    int pid = 0;
    bool startsUnit = false;
    /// Is true where packets of the PID were lost, and for the first one.
    bool isBehindLoss = false;
    std::optional<TimeStamp> clock = std::nullopt; // the program_clock_reference_base
    std::unique_ptr<Quorvel::DataIO::Slice> payload = nullptr;
};

/// Reads the packets, which may have an arrival time of 4 bytes in front of each, or 16 parity bytes behind it.
class TransportPackets {
public:
    explicit TransportPackets(Bytes const& source);

    /// Returns the next one that is whole and has payload or a clock, or nothing at the end.
    std::optional<TransportPacket> next();

private:
    struct LastPacket {
        int continuity_counter = -1;
        std::unique_ptr<Quorvel::DataIO::Slice> payload = nullptr;
    };

    std::unique_ptr<Quorvel::DataIO::Slice> nextBytes();
    void findPacket();
    bool isRepeated(TransportPacket& packet, int continuity_counter);

    Quorvel::DataIO::SliceReader input_;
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

    /// Returns true if a table ends in the packet.
    bool read(TransportPacket const& packet);
    /// Tells whether the tables of all programs have come.
    bool areWhole() const;
    bool hasProgram(int number) const { return programs_.contains(number); }
    /// Returns the PID whose packets have the clock of the program, or -1.
    int clockPID(int program) const;
    /// Returns the streams of all programs by their PIDs.
    std::map<int, Stream> streams() const;
    /// Is called before packets are read that do not follow those before.
    void startAnew() { sections_.clear(); }

private:
    struct Program {
        int tablePID = -1;
        int clockPID = -1; // is -1 until the table has come
        std::map<int, int> streamTypes = {};
    };

    bool readSection(int pid, std::string& section);
    void readPrograms(std::uint8_t const* section, std::size_t end);
    void readStreams(std::uint8_t const* section, std::size_t end);

    std::map<int, Program> programs_;
    std::map<int, std::string> sections_; // as far as they have come, by PID
};

} // namespace Jobs
