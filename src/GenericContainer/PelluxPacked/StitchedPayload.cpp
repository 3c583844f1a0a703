#include "StitchedPayload.h"

#include <Quorvel/GenericContainer/PelluxPacked/Boxes.h>
#include <Quorvel/Templates/Enforcement.h>

namespace Quorvel::GenericContainer::PelluxPacked::PelluxStitchedExtension {

namespace {

/// The box has this size, whatever its header says.
constexpr std::uint64_t STITCHING_BOX_SIZE = 31;
constexpr int COLUMNS_OFFSET = 9;
constexpr int ROWS_OFFSET = 10;
constexpr int INNER_COMPRESSION_OFFSET = 15;

/// Returns the size of the 'tile' box at that offset, or 0 when no whole one lies there.
std::uint32_t tileBoxSizeAt(DataIO::Slice const& payload, std::uint64_t offset)
{
    if (offset + BOX_HEADER_SIZE > payload.size())
        return 0;
    BoxHeader const box(payload.data() + offset);
    return box.type == TILE && box.size >= BOX_HEADER_SIZE && box.size <= payload.size() - offset ? box.size : 0;
}

} // namespace

StitchingBox parseStitchingBox(DataIO::Slice const& payload)
{
    std::uint8_t const* const bytes = payload.data();
    QUORVEL_ENFORCE(InvalidFormat, payload.size() >= STITCHING_BOX_SIZE && BoxHeader(bytes).type == STCH,
        "boxType == BoxType::STCH", "Failed to parse the stitching box from the source.");
    return {bytes[COLUMNS_OFFSET], bytes[ROWS_OFFSET], Types::UniversalLabel(bytes + INNER_COMPRESSION_OFFSET)};
}

std::vector<std::unique_ptr<DataIO::Slice>> splitIntoTiles(DataIO::Slice const& payload, StitchingBox const& grid)
{
    std::vector<std::unique_ptr<DataIO::Slice>> tiles;
    unsigned int const count = grid.columns * grid.rows;
    for (std::uint64_t offset = STITCHING_BOX_SIZE; tiles.size() < count;) {
        std::uint32_t const size = tileBoxSizeAt(payload, offset);
        QUORVEL_ENFORCE(InvalidFormat, size != 0, "boxType == BoxType::TILE",
            L"Failed to parse the tile box from the source. Could not resolve the expected number of tiles: " +
                std::to_wstring(count) + L" (" + std::to_wstring(grid.columns) + L"x" + std::to_wstring(grid.rows) +
                L"). Found " + std::to_wstring(tiles.size()) + L".");
        tiles.push_back(std::make_unique<DataIO::Slice>(
            payload.block(), payload.offset() + offset + BOX_HEADER_SIZE, size - BOX_HEADER_SIZE));
        offset += size;
    }
    return tiles;
}

} // namespace Quorvel::GenericContainer::PelluxPacked::PelluxStitchedExtension
