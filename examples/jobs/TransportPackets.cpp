/*
 * Cuts a byte stream into transport packets and gathers the program tables from them. `next` gets
 * raw packets from `nextBytes`, which searches with `findPacket` when no sync byte is where it
 * should be. Then `readBody` takes out clock and payload, and `isRepeated` compares the payload
 * with the last one of the same PID. `ProgramTables::read` needs the packets in their order,
 * because a program's own table is recognised only after the association table has named its PID.
 */
#include "TransportPackets.h"

#include "Slices.h"

#include <Quorvel/ByteCoders/Endian.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <string_view>
#include <utility>

namespace Jobs {

using namespace Quorvel;
using ByteCoders::loadBigEndian;
using DataIO::Slice;

namespace {

constexpr std::size_t PACKET_SIZE = 188, HEADER_SIZE = 4;
constexpr std::uint8_t SYNC_BYTE = 0x47;
constexpr int PID_COUNT = 0x2000, PAT_PID = 0, NULL_PID = 0x1FFF;

int pidAt(std::uint8_t const* bytes) { return loadBigEndian<std::uint16_t>(bytes) & 0x1FFF; }

/// Takes the clock and the payload out of the bytes of a packet.
void readBody(TransportPacket& packet, std::unique_ptr<Slice> bytes)
{
    constexpr std::size_t CLOCK_SIZE = 6;
    std::uint8_t const* const field = bytes->data() + HEADER_SIZE;
    bool const hasField = bytes->data()[3] & 0x20, hasPayload = bytes->data()[3] & 0x10;
    std::size_t const adaptation_field_length = hasField ? field[0] : 0;
    // The length counts the flags and the 6 bytes of the clock, so a field with a clock has at
    // least 7.
    bool const PCR_flag = adaptation_field_length > CLOCK_SIZE && (field[1] & 0x10);
    // The clock has 33 bits, the lowest of which is on top of byte 6: 0x00000001 and 0x80 give 3.
    if (PCR_flag)
        packet.clock = std::uint64_t{loadBigEndian<std::uint32_t>(field + 2)} << 1 | field[6] >> 7;
    // `hasField` adds the length byte itself. A length of 183 leaves no payload, and the limit
    // keeps a damaged one, such as 200, inside the packet.
    bytes->removePrefix(std::min(PACKET_SIZE, HEADER_SIZE + hasField + adaptation_field_length));
    if (hasPayload && bytes->size() > 0)
        packet.payload = std::move(bytes);
}

} // namespace

// A PID has 13 bits, so it is always a valid index here.
TransportPackets::TransportPackets(Bytes const& source) : input_(source), lastPackets_(PID_COUNT) {}

std::optional<TransportPacket> TransportPackets::next()
{
    while (auto bytes = nextBytes()) {
        std::uint8_t const* const header = bytes->data();
        bool const transport_error_indicator = header[1] & 0x80;
        TransportPacket packet{.pid = pidAt(header + 1), .startsUnit = (header[1] & 0x40) != 0};
        // This has to be read before `readBody` takes the bytes, which may free what `header`
        // points to.
        int const continuity_counter = header[3] & 0x0F;
        if (transport_error_indicator || packet.pid == NULL_PID)
            continue;
        readBody(packet, std::move(bytes));
        // The counter does not advance in packets without payload, so these skip the comparison
        // and are returned only for their clock.
        if (packet.payload ? !isRepeated(packet, continuity_counter) : packet.clock.has_value())
            return packet;
    }
    return std::nullopt;
}

std::unique_ptr<Slice> TransportPackets::nextBytes()
{
    for (;;) {
        // The gap is skipped only now, so the last packet needs no bytes behind it.
        input_.skip(std::exchange(bytesBetween_, 0));
        if (!input_.hasData(PACKET_SIZE))
            return nullptr;
        auto bytes = input_.readAligned(PACKET_SIZE);
        // The distance is 0 at first, which forces a search before any packet is returned.
        if (distance_ > 0 && bytes->data()[0] == SYNC_BYTE) {
            bytesBetween_ = distance_ - PACKET_SIZE;
            return bytes;
        }
        // The next packet may begin among these bytes, so the search has to see them again.
        input_.unget(std::move(bytes));
        findPacket();
    }
}

/// Moves to the next packet that two others follow at one of the distances, as far as the input reaches. Sets the
/// distance to 0 when there is none near.
void TransportPackets::findPacket()
{
    constexpr std::array<std::size_t, 3> DISTANCES = {PACKET_SIZE, PACKET_SIZE + 4, PACKET_SIZE + 16};
    auto const bytes = peek(input_, 3 * DISTANCES.back());
    auto const mayBePacket = [&](std::size_t at) { // Each has payload or an adaptation field.
        // Places behind the bytes at hand count as packets, or else the last two of the input
        // would not be found.
        return at + HEADER_SIZE > bytes->size() ||
               (bytes->data()[at] == SYNC_BYTE && (bytes->data()[at + 3] & 0x30) != 0);
    };
    std::size_t at = 0;
    // With 4 bytes in front of each packet this stops at 4 with a distance of 192. If nothing
    // fits, `at` ends at 204, and `nextBytes` searches again behind that.
    for (distance_ = 0; at < DISTANCES.back(); ++at) {
        auto const distance = std::find_if(DISTANCES.begin(), DISTANCES.end(),
            [&](std::size_t each) { return mayBePacket(at) && mayBePacket(at + each) && mayBePacket(at + 2 * each); });
        if (distance != DISTANCES.end()) {
            distance_ = *distance;
            break;
        }
    }
    input_.skip(at);
}

/// Tells whether a packet was sent twice, and notes in it whether some were lost in front of it.
bool TransportPackets::isRepeated(TransportPacket& packet, int continuity_counter)
{
    Slice const& payload = *packet.payload;
    LastPacket& last = lastPackets_[packet.pid];
    // The counter is -1 before the first packet and equals none that was read, so the null payload
    // is not touched.
    if (continuity_counter == last.continuity_counter && payload.size() == last.payload->size() &&
        std::memcmp(payload.data(), last.payload->data(), payload.size()) == 0)
        return true;
    // The counter wraps, so 0 is expected after 15. The same counter with another payload also
    // counts as a loss.
    packet.isBehindLoss = last.continuity_counter < 0 || continuity_counter != ((last.continuity_counter + 1) & 0x0F);
    last = {continuity_counter, std::make_unique<Slice>(payload)};
    return false;
}

bool ProgramTables::read(TransportPacket const& packet)
{
    bool const isTable =
        packet.pid == PAT_PID || std::any_of(programs_.begin(), programs_.end(),
                                     [&](auto const& each) { return each.second.tablePID == packet.pid; });
    if (!isTable || !packet.payload)
        return false;
    std::string_view payload(reinterpret_cast<char const*>(packet.payload->data()), packet.payload->size());
    std::string& section = sections_[packet.pid];
    if (packet.isBehindLoss)
        section.clear();
    bool hasEnded = false;
    if (packet.startsUnit) {
        // The section before may end in front of the one that starts here.
        std::size_t const pointer_field = static_cast<std::uint8_t>(payload[0]);
        // With a pointer of 5, bytes 1 to 5 end the old section and the new one starts at byte 6.
        // `readBody` sets no empty payload, so byte 0 exists.
        section += payload.substr(1, pointer_field);
        hasEnded = readSection(packet.pid, section);
        section.clear();
        payload.remove_prefix(std::min(1 + pointer_field, payload.size()));
    } else if (section.empty()) {
        return false;
    }
    section += payload;
    // `readSection` stands first because `||` would skip it if the older section had ended here.
    return readSection(packet.pid, section) || hasEnded;
}

bool ProgramTables::areWhole() const
{
    // `all_of` is true for an empty map, so the lack of programs needs its own test.
    return !programs_.empty() &&
           std::all_of(programs_.begin(), programs_.end(), [](auto const& each) { return each.second.clockPID >= 0; });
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
            streams[pid] = {number, type};
    return streams;
}

/// Returns false while the section has not come as a whole.
bool ProgramTables::readSection(int pid, std::string& section)
{
    constexpr std::size_t LENGTH_END = 3, CRC_SIZE = 4, SMALLEST = 12;
    auto const* const bytes = reinterpret_cast<std::uint8_t const*>(section.data());
    // Fewer than 12 bytes give a size that cannot be reached yet, so the length is not read too
    // early. A length field of 0xB00D makes 3 + 13 = 16 bytes.
    std::size_t const size =
        section.size() < SMALLEST ? SMALLEST : LENGTH_END + (loadBigEndian<std::uint16_t>(bytes + 1) & 0x0FFF);
    if (section.size() < size)
        return false;
    bool const current_next_indicator = bytes[5] & 1;
    // A table that is not yet in force, or is too short, is dropped but still counts as ended. The
    // size test also keeps the subtraction from wrapping.
    if (current_next_indicator && size >= SMALLEST)
        pid == PAT_PID ? readPrograms(bytes, size - CRC_SIZE) : readStreams(bytes, size - CRC_SIZE);
    section.clear();
    return true;
}

/// Reads a program association table.
void ProgramTables::readPrograms(std::uint8_t const* section, std::size_t end)
{
    constexpr std::size_t TABLE_HEADER_SIZE = 8, ENTRY_SIZE = 4;
    std::map<int, Program> programs;
    for (std::size_t at = TABLE_HEADER_SIZE; at + ENTRY_SIZE <= end; at += ENTRY_SIZE) {
        int const program_number = loadBigEndian<std::uint16_t>(section + at);
        if (program_number == 0)
            continue; // This is the network information table.
        // A known program keeps its clock and streams until its own table comes again. Those that
        // the new table does not list vanish with the old map.
        Program& program = programs[program_number] = programs_[program_number];
        program.tablePID = pidAt(section + at + 2);
    }
    programs_ = std::move(programs);
}

/// Reads a program map table.
void ProgramTables::readStreams(std::uint8_t const* section, std::size_t end)
{
    constexpr std::size_t TABLE_HEADER_SIZE = 12, ENTRY_SIZE = 5;
    auto const program = programs_.find(loadBigEndian<std::uint16_t>(section + 3));
    if (program == programs_.end() || end < TABLE_HEADER_SIZE)
        return;
    auto const lengthAt = [=](std::size_t at) { return loadBigEndian<std::uint16_t>(section + at) & 0x0FFF; };
    program->second.clockPID = pidAt(section + 8);
    // Streams that the new table no longer lists must not stay.
    program->second.streamTypes.clear();
    // Descriptors of varying length stand before the first entry and behind each one. With 6 bytes
    // of them in front, the first entry is at 18; if it has 4 of its own, the next is at 27.
    for (std::size_t at = TABLE_HEADER_SIZE + lengthAt(10); at + ENTRY_SIZE <= end; at += ENTRY_SIZE + lengthAt(at + 3))
        program->second.streamTypes[pidAt(section + at + 1)] = section[at];
}

} // namespace Jobs
