/*
 * Turns complete sections of program tables into PIDs and stream descriptions. The table_id picks
 * the parser: one collects the PIDs on which the caller then looks for program maps, the other
 * makes a stream of each entry in such a map. Both cut off the CRC and work on the bytes in front
 * of it. Lengths are checked before the caller's containers change, so a table that throws leaves
 * them as they were.
 */
#include "ProgramTables.h"

#include "PSISection.h"

#include <Quorvel/DataIO/MemoryBitReader.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Utils/BitField.h>

#include <vector>

namespace Quorvel::GenericContainer::MPEG::MPEGTS {

using DataIO::MemoryBitReader;
using Utils::readBits;

namespace {

using Bytes = std::span<std::uint8_t const>;
using Stream = Demultiplexer::ElementaryStreamData;

constexpr std::uint8_t PAT_TABLE_ID = 0x00;
constexpr std::uint8_t PMT_TABLE_ID = 0x02;
constexpr std::uint8_t PRIVATE_DATA_STREAM_TYPE = 0x06;
constexpr std::uint8_t REGISTRATION_DESCRIPTOR = 0x05;
constexpr std::uint16_t NETWORK_PROGRAM_NUMBER = 0;

// Program map tables end with a CRC of this size too, and use the same constant.
constexpr std::size_t PAT_CRC_SIZE = 4;
constexpr std::size_t PAT_FIXED_SIZE = 5;
constexpr std::size_t PAT_ENTRY_SIZE = 4;
// This is the 5 bytes up to last_section_number, as in the other table, then 2 with PCR_PID and 2
// with program_info_length.
constexpr std::size_t PMT_FIXED_SIZE = 9;
constexpr std::size_t PMT_ENTRY_SIZE = 5;
constexpr std::size_t DESCRIPTOR_HEADER_SIZE = 2;
constexpr std::size_t FORMAT_IDENTIFIER_SIZE = 4;

constexpr char const* ENDS_AT_CRC = "offset == sectionLength - PAT_CRC_SIZE";
constexpr char const* INVALID_PMT_LENGTH = "MPEG-2 PMT table has invalid section length";
constexpr char const* INVALID_ES_INFO = "es_info_length in the MPEG-2 PMT has an invalid length.";

std::size_t bytesLeft(MemoryBitReader const& bits) { return bits.bitsLeft() / 8; }

void skipVersionAndSectionNumbers(MemoryBitReader& bits)
{
    bits.skipBits(2 + 5 + 1); // reserved, version_number, current_next_indicator
    bits.skipBits(8 + 8);     // section_number, last_section_number
}

std::uint16_t readPID(MemoryBitReader& bits)
{
    bits.skipBits(3); // reserved
    return readBits<std::uint16_t>(bits, 13);
}

std::size_t readInfoLength(MemoryBitReader& bits)
{
    bits.skipBits(4); // reserved
    return readBits(bits, 12);
}

void readPATSection(Bytes body, std::set<std::uint16_t>& pmtPIDs)
{
    // A body of less than 5 bytes is passed over without an error, while one of 5 to 8 bytes
    // throws below.
    if (body.size() < PAT_FIXED_SIZE)
        return;
    constexpr std::size_t EMPTY_SIZE = PAT_FIXED_SIZE + PAT_CRC_SIZE;
    // A body of 17 bytes has 9 fixed ones and two entries of 4. As the rest must divide by 4, the
    // loop below ends exactly at the CRC and cannot fail after its first insertion.
    QUORVEL_ENFORCE(InvalidFormat, body.size() >= EMPTY_SIZE && (body.size() - EMPTY_SIZE) % PAT_ENTRY_SIZE == 0,
        ENDS_AT_CRC, "MPEG-2 PAT table has invalid section length");
    MemoryBitReader bits(body.first(body.size() - PAT_CRC_SIZE));
    bits.skipBits(16); // transport_stream_id
    skipVersionAndSectionNumbers(bits);
    while (bits.bitsLeft() > 0) {
        unsigned int const program_number = readBits(bits, 16);
        std::uint16_t const program_map_PID = readPID(bits);
        // The entry for program 0 gives the PID of the network information, not of a program map.
        if (program_number != NETWORK_PROGRAM_NUMBER)
            pmtPIDs.insert(program_map_PID);
    }
}

/// Returns the format_identifier of the last registration descriptor in the next `size` bytes, or 0.
std::uint32_t readDescriptors(MemoryBitReader bits, std::size_t size)
{
    std::uint32_t format_identifier = 0;
    // The reader is a copy, so the 1 or 2 bytes that may be left at the end need no skipping here.
    while (size > DESCRIPTOR_HEADER_SIZE) {
        unsigned int const descriptor_tag = readBits(bits, 8);
        std::size_t const descriptor_length = readBits(bits, 8);
        size -= DESCRIPTOR_HEADER_SIZE;
        QUORVEL_ENFORCE(
            InvalidFormat, descriptor_length <= size, "descriptor_length <= es_info_length", INVALID_ES_INFO);
        if (descriptor_tag == REGISTRATION_DESCRIPTOR && descriptor_length >= FORMAT_IDENTIFIER_SIZE) {
            // A second copy reads the identifier, so that the skip below still counts from the
            // start of the descriptor's data.
            MemoryBitReader descriptor = bits;
            format_identifier = readBits<std::uint32_t>(descriptor, 32);
        }
        bits.skipBits(8 * descriptor_length);
        size -= descriptor_length;
    }
    return format_identifier;
}

Stream readPMTEntry(MemoryBitReader& bits, std::uint16_t program_number)
{
    constexpr char const* FITS = "es_info_length + sizeof (Program_MAP_Entries) <= remainingSectionLength";
    QUORVEL_ENFORCE(InvalidFormat, bytesLeft(bits) >= PMT_ENTRY_SIZE, FITS, INVALID_ES_INFO);
    Stream stream;
    stream.programNumber = program_number;
    stream.streamType = readBits<std::uint8_t>(bits, 8);
    stream.elementaryPID = readPID(bits);
    std::size_t const ES_info_length = readInfoLength(bits);
    QUORVEL_ENFORCE(InvalidFormat, ES_info_length <= bytesLeft(bits), FITS, INVALID_ES_INFO);
    if (stream.streamType == PRIVATE_DATA_STREAM_TYPE)
        stream.formatIdentifier = readDescriptors(bits, ES_info_length);
    // This passes the descriptors whether or not they were read, since the reader here has not
    // moved over them.
    bits.skipBits(8 * ES_info_length);
    return stream;
}

std::vector<Stream> readPMTSection(Bytes body)
{
    QUORVEL_ENFORCE(InvalidFormat, body.size() >= PMT_FIXED_SIZE + PAT_CRC_SIZE, ENDS_AT_CRC, INVALID_PMT_LENGTH);
    body = body.first(body.size() - PAT_CRC_SIZE);
    MemoryBitReader bits(body);
    auto const program_number = readBits<std::uint16_t>(bits, 16);
    skipVersionAndSectionNumbers(bits);
    readPID(bits); // PCR_PID
    std::size_t const program_info_length = readInfoLength(bits);
    QUORVEL_ENFORCE(InvalidFormat, program_info_length < body.size(),
        "program_info_length < sectionLength - PAT_CRC_SIZE", "MPEG-2 PMT has invalid program info length.");
    // The check before compares with the whole body, this one with what is behind the fixed part.
    // With 20 bytes in front of the CRC, a length of 20 fails there, and one of 15 only here,
    // because 11 bytes are left.
    QUORVEL_ENFORCE(InvalidFormat, program_info_length <= bytesLeft(bits), ENDS_AT_CRC, INVALID_PMT_LENGTH);
    bits.skipBits(8 * program_info_length);

    // The streams are gathered here first, so that an invalid later entry throws before any
    // reaches the caller's map.
    std::vector<Stream> streams;
    while (bits.bitsLeft() > 0)
        streams.push_back(readPMTEntry(bits, program_number));
    return streams;
}

} // namespace

void readPSISection(
    PSISection const& section, std::set<std::uint16_t>& pmtPIDs, Demultiplexer::ElementaryStreams& streams)
{
    // A section that is too long has no table_id, matches neither value and so never gets to
    // body().
    if (section.tableId() == PAT_TABLE_ID) {
        readPATSection(section.body(), pmtPIDs);
    } else if (section.tableId() == PMT_TABLE_ID) {
        // A PID that comes again replaces the earlier stream.
        for (Stream const& stream : readPMTSection(section.body()))
            streams[stream.elementaryPID] = stream;
    }
}

} // namespace Quorvel::GenericContainer::MPEG::MPEGTS
