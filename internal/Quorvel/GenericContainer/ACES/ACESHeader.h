#pragma once

#include <cstdint>
#include <memory>

namespace Quorvel::DataIO {
class Slice;
class SliceReader;
} // namespace Quorvel::DataIO

namespace Quorvel::GenericContainer::ACES {

class ACESImageInformation;

/// The first four bytes of every OpenEXR file, read as a little-endian number.
inline constexpr std::uint32_t MAGIC_NUMBER = 20'000'630;

/// The value of every attribute has fewer bytes than this.
inline constexpr int ACES_MAXIMUM_HEADER_SIZE = 1 << 20;

/// Reads the header that begins with the magic number on which the reader stands, adds its version and attributes to
/// `information`, and returns its bytes. Throws InvalidFormat for a header that SMPTE ST 2065-4 does not allow, and
/// NotEnoughData when the stream ends inside it.
std::unique_ptr<DataIO::Slice> readFrameHeader(DataIO::SliceReader& reader, ACESImageInformation& information);

} // namespace Quorvel::GenericContainer::ACES
