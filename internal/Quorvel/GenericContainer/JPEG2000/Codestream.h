#pragma once

#include <Quorvel/Essence/JPEG2000/JPEG2000Types.h>

#include <cstdint>

namespace Quorvel::GenericContainer::JPEG2000 {

/// The sync word of a marker, for a SyncWordFinder with the mask MARKER_MASK.
constexpr std::uint32_t syncWordOf(Essence::JPEG2000::MarkerCode code) { return 0xFFu | std::uint32_t{code} << 8; }
inline constexpr std::uint32_t MARKER_MASK = 0xFFFF;

/// The marker segments of one codestream that the descriptors are made of. One that the codestream lacks has the
/// marker 0.
struct Info {
    Essence::JPEG2000::StartOfTilePart sot;
    Essence::JPEG2000::ImageTileSize siz;
    Essence::JPEG2000::CodingStyleDefault cod;
    Essence::JPEG2000::QuantisationDefault qcd;
    Essence::JPEG2000::ComponentRegistration crg;
};

/// Appends to `bytes` the codestream on whose SOC marker the reader stands, and fills a new `info`. Only the data of a
/// tile-part without a length are looked at. Returns false for a damaged codestream. Throws NotEnoughData when the
/// stream ends before the EOC marker, and otherwise as Essence::JPEG2000::readHeader does.
bool readCodestream(DataIO::SliceReader& reader, Info& info, DataIO::Chain& bytes);

} // namespace Quorvel::GenericContainer::JPEG2000
