#pragma once

#include "StitchedPayload.h"
#include "StitchedTileBufferSliceSource.h"
#include <Quorvel/GenericContainer/EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/PictureCollector.h>

#include <optional>
#include <vector>

namespace Quorvel::GenericContainer::PelluxPacked::PelluxStitchedExtension {

/// The collector of a stitched stream. It runs an AVC analyzer over each tile, lets those describe their tiles in
/// header metadata that is never written, and makes the descriptor of the whole picture from that.
class PelluxStitchedSetup : public PictureCollector {
public:
    using FrameReader = StitchedTileBufferSliceSource::FrameReader;

    /// `readFrame` is called when a tile needs more bytes, and must give the next frame to `addFrame`.
    PelluxStitchedSetup(Setup const& setup, Types::UniversalLabel const& essenceContainer,
        Templates::Rational<int> const& editRate, FrameReader readFrame);
    ~PelluxStitchedSetup() override;

    /// Appends the tiles of a stitched plane to their streams. The first plane sets the grid. Throws InvalidFormat for
    /// damaged boxes and for tiles of another codec.
    void addFrame(DataIO::Slice const& payload);
    /// Advances each tile by one edit unit, unless it is a tile's own reading that has led here. Throws InvalidFormat
    /// for tiles that cannot be parsed or that differ.
    void analyzeTiles();

    /// Returns the descriptor that all tiles agree on, or null while no tile has one.
    Metadata::Structural::CDCIEssenceDescriptor const* descriptor() const { return tileDescriptor_; }
    /// Counts a frame. For the first one it makes the track and the descriptor, for which `descriptor()` must be known.
    void resolveGenericPictureDescriptor();

private:
    struct Tile {
        /// The source is null once the analyzer has ended, so that no bytes pile up for it.
        Templates::SharedPtr<StitchedTileBufferSliceSource> source;
        std::unique_ptr<EssenceAnalyzer> analyzer{};
        Metadata::Structural::SourcePackage* package = nullptr;
    };

    void startAnalyzer(std::size_t tileIndex);
    void advance(Tile& tile);

    FrameReader readFrame_;
    std::optional<StitchingBox> grid_;
    Templates::SharedPtr<Metadata::PartitionMetadata> mockMetadata_; // This has a package for each tile.
    std::vector<Tile> tiles_;
    Metadata::Structural::CDCIEssenceDescriptor const* tileDescriptor_ = nullptr;
    bool isAnalyzing_ = false;
};

} // namespace Quorvel::GenericContainer::PelluxPacked::PelluxStitchedExtension
