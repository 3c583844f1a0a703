#include "TransportPackets.h"

#include "Slices.h"

#include <Quorvel/ByteCoders/Endian.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <iterator>
#include <string_view>
#include <utility>

namespace Jobs {

using namespace Quorvel;
using ByteCoders::loadBigEndian;
using DataIO::Slice;

namespace {

constexpr std::size_t HEADER_SIZE = 4;
constexpr std::uint8_t SYNC_BYTE = 0x47;
constexpr int PID_COUNT = 0x2000, PAT_PID = 0, NULL_PID = 0x1FFF;
/// When the table of one program has come so often, those that are still missing were not recorded.
constexpr int ENOUGH_TABLES = 5;

int pidAt(std::uint8_t const* bytes) { return loadBigEndian<std::uint16_t>(bytes) & 0x1FFF; }

/// Returns the CRC of ISO/IEC 13818-1. That of a whole section, with the one at its end, is 0.
std::uint32_t crcOf(std::uint8_t const* bytes, std::size_t size)
{
    constexpr std::uint32_t POLYNOMIAL = 0x04C11DB7;
    std::uint32_t crc = 0xFFFFFFFF;
    for (std::size_t i = 0; i < size; ++i) {
        crc ^= std::uint32_t{bytes[i]} << 24;
        for (int bit = 0; bit < 8; ++bit)
            crc = crc << 1 ^ (crc >> 31 ? POLYNOMIAL : 0);
    }
    return crc;
}

/// Takes the clock and the payload out of the bytes of a packet.
void readBody(TransportPacket& packet, std::unique_ptr<Slice> bytes)
{
    constexpr std::size_t CLOCK_SIZE = 6;
    std::uint8_t const* const field = bytes->data() + HEADER_SIZE;
    bool const hasField = bytes->data()[3] & 0x20, hasPayload = bytes->data()[3] & 0x10;
    std::size_t const adaptation_field_length = hasField ? field[0] : 0;
    bool const PCR_flag = adaptation_field_length > CLOCK_SIZE && (field[1] & 0x10);
    if (PCR_flag)
        packet.clock = std::uint64_t{loadBigEndian<std::uint32_t>(field + 2)} << 1 | field[6] >> 7;
    bytes->removePrefix(std::min<std::uint64_t>(bytes->size(), HEADER_SIZE + hasField + adaptation_field_length));
    if (hasPayload && bytes->size() > 0)
        packet.payload = std::move(bytes);
}

} // namespace

TransportPackets::TransportPackets(Bytes const& source) : input_(source), lastPackets_(PID_COUNT) {}

std::optional<TransportPacket> TransportPackets::next()
{
    if (!putBack_.empty()) {
        std::optional<TransportPacket> packet = std::move(putBack_.front());
        putBack_.pop_front();
        return packet;
    }
    while (auto bytes = nextBytes()) {
        std::uint8_t const* const header = bytes->data();
        bool const transport_error_indicator = header[1] & 0x80;
        TransportPacket packet{.pid = pidAt(header + 1), .startsUnit = (header[1] & 0x40) != 0};
        int const continuity_counter = header[3] & 0x0F;
        if (transport_error_indicator || packet.pid == NULL_PID)
            continue;
        readBody(packet, std::move(bytes));
        if (packet.payload)
            compareWithLast(packet, continuity_counter);
        if (packet.payload || packet.clock)
            return packet;
    }
    return std::nullopt;
}

void TransportPackets::putBack(std::deque<TransportPacket>& packets)
{
    putBack_.insert(putBack_.begin(), std::move_iterator(packets.begin()), std::move_iterator(packets.end()));
    packets.clear();
}

std::unique_ptr<Slice> TransportPackets::nextBytes()
{
    for (;;) {
        input_.skip(std::exchange(bytesBetween_, 0));
        if (!input_.hasData(SIZE))
            return nullptr;
        auto bytes = input_.readAligned(SIZE);
        if (distance_ > 0 && bytes->data()[0] == SYNC_BYTE) {
            bytesBetween_ = distance_ - SIZE;
            return bytes;
        }
        input_.unget(std::move(bytes));
        findPacket();
    }
}

/// Moves to the next packet that two others follow at one of the distances, as far as the input reaches. Sets the
/// distance to 0 when there is none near.
void TransportPackets::findPacket()
{
    constexpr std::array<std::size_t, 3> DISTANCES = {SIZE, SIZE + 4, SIZE + 16};
    auto const bytes = peek(input_, 3 * DISTANCES.back());
    auto const mayBePacket = [&](std::size_t at) { // Each has payload or an adaptation field.
        return at + HEADER_SIZE > bytes->size() ||
               (bytes->data()[at] == SYNC_BYTE && (bytes->data()[at + 3] & 0x30) != 0);
    };
    for (std::size_t at = 0; at < DISTANCES.back(); ++at) {
        for (std::size_t const distance : DISTANCES) {
            if (mayBePacket(at) && mayBePacket(at + distance) && mayBePacket(at + 2 * distance)) {
                distance_ = distance;
                input_.skip(at);
                return;
            }
        }
    }
    distance_ = 0;
    input_.skip(DISTANCES.back());
}

void TransportPackets::compareWithLast(TransportPacket& packet, int continuity_counter)
{
    Slice const& payload = *packet.payload;
    LastPacket& last = lastPackets_[packet.pid];
    packet.isRepeated = continuity_counter == last.continuity_counter && payload.size() == last.payload->size() &&
                        std::memcmp(payload.data(), last.payload->data(), payload.size()) == 0;
    packet.isBehindLoss = last.continuity_counter < 0 ||
                          (!packet.isRepeated && continuity_counter != ((last.continuity_counter + 1) & 0x0F));
    last = {continuity_counter, std::make_unique<Slice>(payload)};
}

bool ProgramTables::read(TransportPacket const& packet)
{
    bool const isTable = packet.pid == PAT_PID || std::any_of(tablePIDs_.begin(), tablePIDs_.end(),
                                                      [&](auto const& each) { return each.second == packet.pid; });
    if (!isTable || !packet.payload)
        return false;
    std::string_view payload(reinterpret_cast<char const*>(packet.payload->data()), packet.payload->size());
    std::string& section = sections_[packet.pid];
    if (packet.isBehindLoss)
        section.clear();
    if (packet.startsUnit) {
        // The section before may end in front of the one that starts here.
        std::size_t const pointer_field = static_cast<std::uint8_t>(payload[0]);
        section += payload.substr(1, pointer_field);
        readSections(packet.pid, section);
        section.clear();
        payload.remove_prefix(std::min(1 + pointer_field, payload.size()));
    } else if (section.empty() || packet.isRepeated) {
        return true;
    }
    section += payload;
    readSections(packet.pid, section);
    return true;
}

bool ProgramTables::areWhole() const
{
    return !programs_.empty() && (programs_.size() == tablePIDs_.size() ||
                                     std::any_of(programs_.begin(), programs_.end(),
                                         [](auto const& each) { return each.second.tableCount >= ENOUGH_TABLES; }));
}

int ProgramTables::clockPID(int program) const
{
    auto const found = programs_.find(program);
    return found == programs_.end() ? -1 : found->second.clockPID;
}

std::map<int, ProgramTables::Stream> ProgramTables::streams() const
{
    std::map<int, Stream> streams;
    for (auto const& [number, program] : programs_)
        for (auto const& [pid, type] : program.streamTypes)
            streams.try_emplace(pid, Stream{number, type});
    return streams;
}

/// Reads the sections that have come as a whole, and removes them. Others than those of the table may share its PID.
/// One with a wrong CRC is damaged, unless it comes again: some encoders never write a right one.
void ProgramTables::readSections(int pid, std::string& bytes)
{
    constexpr std::size_t LENGTH_END = 3, CRC_SIZE = 4, SMALLEST = 12;
    int const table_id = pid == PAT_PID ? 0 : 2;
    while (bytes.size() >= SMALLEST) {
        auto const* const section = reinterpret_cast<std::uint8_t const*>(bytes.data());
        std::size_t const size = LENGTH_END + (loadBigEndian<std::uint16_t>(section + 1) & 0x0FFF);
        if (bytes.size() < size)
            return;
        bool const current_next_indicator = section[5] & 1;
        if (section[0] == table_id && current_next_indicator && size >= SMALLEST) {
            std::size_t const end = size - CRC_SIZE;
            std::string& last = lastSections_[{pid, loadBigEndian<std::uint16_t>(section + 3)}];
            bool const comesAgain = bytes.compare(0, end, last) == 0;
            last = bytes.substr(0, end);
            if (comesAgain || crcOf(section, size) == 0)
                pid == PAT_PID ? readPrograms(section, end) : readStreams(section, end);
        }
        bytes.erase(0, size);
    }
}

/// Reads a program association table.
void ProgramTables::readPrograms(std::uint8_t const* section, std::size_t end)
{
    constexpr std::size_t TABLE_HEADER_SIZE = 8, ENTRY_SIZE = 4;
    std::map<int, int> tablePIDs;
    for (std::size_t at = TABLE_HEADER_SIZE; at + ENTRY_SIZE <= end; at += ENTRY_SIZE)
        if (int const program_number = loadBigEndian<std::uint16_t>(section + at)) // 0 is no program.
            tablePIDs[program_number] = pidAt(section + at + 2);
    if (tablePIDs != tablePIDs_)
        programs_.clear();
    tablePIDs_ = std::move(tablePIDs);
}

/// Reads a program map table.
void ProgramTables::readStreams(std::uint8_t const* section, std::size_t end)
{
    constexpr std::size_t TABLE_HEADER_SIZE = 12, ENTRY_SIZE = 5;
    int const program_number = loadBigEndian<std::uint16_t>(section + 3);
    if (!tablePIDs_.contains(program_number) || end < TABLE_HEADER_SIZE)
        return;
    auto const lengthAt = [=](std::size_t at) { return loadBigEndian<std::uint16_t>(section + at) & 0x0FFF; };
    Program& program = programs_[program_number];
    ++program.tableCount;
    program.clockPID = pidAt(section + 8);
    program.streamTypes.clear();
    for (std::size_t at = TABLE_HEADER_SIZE + lengthAt(10); at + ENTRY_SIZE <= end; at += ENTRY_SIZE + lengthAt(at + 3))
        program.streamTypes[pidAt(section + at + 1)] = section[at];
}

} // namespace Jobs
