#pragma once

#include <Quorvel/ByteCoders/Endian.h>

#include <cstdint>

namespace Quorvel::DataIO {
class SliceReader;
}

namespace Quorvel::Essence::MPEG {

/// The first six bytes of a PES packet (ISO/IEC 13818-1), as they stand in the stream.
struct header_PACKET {
    std::uint8_t packet_start_code_prefix[3];
    std::uint8_t stream_id;
    std::uint8_t PES_packet_length[2];

    /// Returns the number of bytes that follow. Video in a transport stream may give 0 for a packet of any length.
    std::uint16_t packetLength() const { return ByteCoders::loadBigEndian<std::uint16_t>(PES_packet_length); }
};

/// Reads the PES header of MPEG-2, or the packet header of MPEG-1, that follows `packet`, and returns its size in
/// bytes. The reader then stands on the payload. `pts` gets the presentation time stamp, in periods of 90 kHz, only if
/// the header has one.
///
/// Throws InvalidFormat for a header that is longer than its packet or too short for its time stamps, and NotEnoughData
/// at the end of the input. Without a packet the header may have any length.
std::uint32_t readHeader(DataIO::SliceReader& reader, header_PACKET const* packet, std::uint64_t& pts);

} // namespace Quorvel::Essence::MPEG
