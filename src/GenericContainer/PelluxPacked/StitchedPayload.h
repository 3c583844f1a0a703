#pragma once

#include <Quorvel/DataIO/Slice.h>
#include <Quorvel/Types/UniversalLabel.h>

#include <memory>
#include <vector>

/// The data of a stitched plane is one 'stch' box, followed by a 'tile' box for each tile.
namespace Quorvel::GenericContainer::PelluxPacked::PelluxStitchedExtension {

struct StitchingBox {
    unsigned int columns;
    unsigned int rows;
    /// This is the picture essence coding of the tiles.
    Types::UniversalLabel innerCompressionId;
};

/// Throws InvalidFormat when the payload does not begin with a whole 'stch' box.
StitchingBox parseStitchingBox(DataIO::Slice const& payload);

/// Returns a view of the coded data of each tile of the grid. The payload's own 'stch' box is passed over unread.
/// Throws InvalidFormat when it has fewer whole 'tile' boxes.
std::vector<std::unique_ptr<DataIO::Slice>> splitIntoTiles(DataIO::Slice const& payload, StitchingBox const& grid);

} // namespace Quorvel::GenericContainer::PelluxPacked::PelluxStitchedExtension
