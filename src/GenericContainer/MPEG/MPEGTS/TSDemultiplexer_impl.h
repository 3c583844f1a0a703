#pragma once

#include "PSISection.h"
#include "PacketSynchronizer.h"

#include <Quorvel/GenericContainer/MPEG/MPEGTS/Demultiplexer.h>
#include <Quorvel/GenericContainer/MPEG/StreamDemultiplexer.h>
#include <Quorvel/GenericContainer/MPEG/TS_Header.h>

#include <cstdint>
#include <map>
#include <optional>

namespace Quorvel::GenericContainer::MPEG::MPEGTS {

/// Reads the packets and the program tables of a transport stream for Demultiplexer. Its items are the PIDs.
class TSDemultiplexer_impl : public StreamDemultiplexer {
public:
    TSDemultiplexer_impl(Templates::SharedPtr<DataIO::SliceSource> input, std::uint64_t maximumToSkip);

    Templates::SharedPtr<DataIO::SliceSource> enableWithListener(
        std::uint16_t pid, TSListener* listener, Templates::SharedPtr<Demultiplexer_impl> self);
    /// Adds the streams of each program as soon as its table has been read.
    void findStreams(std::uint64_t psiBudget, Demultiplexer::ElementaryStreams& streams);

private:
    struct Packet {
        TS_Header header{};
        /// This is the position of the byte behind the header.
        std::uint64_t position = 0;
        std::unique_ptr<DataIO::Slice> adaptationField;
        DataIO::Chain payload;
    };

    /// The state of the search for the program tables, during which the payload of all PIDs is cached.
    struct TableSearch {
        std::uint64_t budget = 0;
        std::uint64_t spent = 0;
        /// Any PID may turn out to carry a program map table, so each has its first section gathered.
        std::map<unsigned int, PSISection> sections;

        bool isExhausted() const { return spent > budget; }
    };

    std::optional<std::uint64_t> readPacket(unsigned int item) override;
    Packet loadPacket();
    static void loadAdaptationField(Packet& packet);
    void deliver(Packet& packet, ItemOutput& output);
    void insertInItemCache(Packet& packet);

    void readTables(Demultiplexer::ElementaryStreams& streams);
    bool findSection(std::uint16_t pid);
    [[noreturn]] void throwMissingTable();

    PacketSynchronizer synchronizer_;
    std::map<unsigned int, TSListener*> listeners_; // An entry counts only while its PID has an output.
    std::optional<TableSearch> tableSearch_;
};

} // namespace Quorvel::GenericContainer::MPEG::MPEGTS
