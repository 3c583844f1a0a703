#pragma once

#include <Quorvel/Essence/JPEG2000/JPEG2000Types.h>

#include <memory>

namespace Quorvel::DataIO {
class SyncWordFinder;
}

namespace Quorvel::Essence::JPEG2000 {

/// Tells whether the marker with this code may come in this state, and if so moves the state on. Throws Assertion for
/// a state that does not exist.
bool checkMarker(JPEG2k_STATE& state, unsigned char code);

/// Reads a codestream as far as its lengths lead, fills the structures, and appends every byte consumed to `header`.
/// It stops in the state FIRST_TILE_PART_DATA, either before the EOC marker or behind the SOD marker of a tile-part
/// without a length. It also stops when no marker comes within 4096 bytes. The slice that it returns is empty.
///
/// `finder` must search `reader` for the sync word 0xFF under the mask 0xFF. `error` is set by a marker that is out of
/// order, which stays unread, by a SIZ segment of the wrong length, and by bytes between a segment or a tile-part that
/// has a length and the next marker. The main header may hold any marker but SOC, and only SOT or EOC may follow a
/// tile-part that has a length.
///
/// A segment that is too short for its kind throws InvalidFormat, and one that the end of the stream cuts throws
/// NotEnoughData. `previousSiz` and `previousCrg` receive the values that were read; a difference from their old values
/// is not reported, whatever `compare` says.
std::unique_ptr<DataIO::Slice> readHeader(StartOfTilePart& sot, ImageTileSize& siz, CodingStyleDefault& cod,
    QuantisationDefault& qcd, ComponentRegistration& crg, JPEG2k_STATE& state, bool& error,
    DataIO::SyncWordFinder& finder, DataIO::Chain& header, DataIO::SliceReader* reader, MarkersFlags& flags,
    ImageTileSize& previousSiz, ComponentRegistration& previousCrg, bool compare);

} // namespace Quorvel::Essence::JPEG2000
