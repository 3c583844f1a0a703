#pragma once

#include <Quorvel/GenericContainer/PelluxPacked/PlaneType.h>

#include <cstdint>
#include <functional>

namespace Quorvel::DataIO {
class Chain;
class Slice;
class SliceReader;
} // namespace Quorvel::DataIO

/// The boxes of a packed frame. The readers append all that they read to the frame's chain. They throw InvalidFormat
/// for a box that is not as it should be, and NotEnoughData for one that is cut short.
namespace Quorvel::GenericContainer::PelluxPacked {

enum BoxType : std::uint32_t {
    PACK = fourCC("pack"),
    ICMP = fourCC("icmp"),
    SINF = fourCC("sinf"),
    SDAT = fourCC("sdat"),
    STCH = fourCC("stch"),
    TILE = fourCC("tile"),
    ADHR = fourCC("ADHR"),
};

inline constexpr std::uint32_t BOX_HEADER_SIZE = 8;
/// The size and the type in a box header each have so many bytes.
inline constexpr std::uint32_t BOX_FIELD_SIZE = 4;
inline constexpr std::uint32_t SINF_MIN_BOX_SIZE = 20;

struct BoxHeader {
    /// Decodes BOX_HEADER_SIZE bytes.
    explicit BoxHeader(std::uint8_t const* bytes);

    /// The size includes the header.
    std::uint32_t size;
    std::uint32_t type;
};

BoxHeader readBoxHeader(DataIO::SliceReader& reader, DataIO::Chain& frame);

/// Reads what follows the header of a 'sinf' box, whose fields are given.
PlaneInfo readSinfBody(DataIO::SliceReader* reader, std::uint32_t boxSize, std::uint32_t boxType, DataIO::Chain& frame);

using PlaneDataReceiver = std::function<void(DataIO::Slice const&)>;

/// Reads a whole 'sdat' box. A receiver, if one is set, is shown the data in one piece, which may take a copy.
void readSdat(DataIO::SliceReader* reader, DataIO::Chain& frame, PlaneDataReceiver const& receiver);

} // namespace Quorvel::GenericContainer::PelluxPacked
