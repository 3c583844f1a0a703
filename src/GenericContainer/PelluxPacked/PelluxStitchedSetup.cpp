#include "PelluxStitchedSetup.h"

#include <Quorvel/Essence/MPEG/SystemStartCode.h>
#include <Quorvel/GenericContainer/MPEG/AVC/AVCEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/PelluxPacked/Labels.h>
#include <Quorvel/GenericContainer/PelluxPacked/StitchedDescriptor.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/SourcePackage.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/OPBuilders/GenericOPBuilder.h>
#include <Quorvel/Utils/Dotted.h>
#include <Quorvel/Version.h>

#include <utility>

namespace Quorvel::GenericContainer::PelluxPacked::PelluxStitchedExtension {

using namespace Metadata::Structural;

namespace {

/// This is the High 4:2:2 Intra profile of AVC, the only coding that tiles may name.
constexpr KLV::ValueLabel<"0a.04.01.02.02.01.32.30.01"> SUPPORTED_COMPRESSION;

/// Returns new header metadata with the dictionary of the real one.
Templates::SharedPtr<Metadata::PartitionMetadata> mockOf(Metadata::PartitionMetadata const& metadata)
{
    Types::UUID const noProduct(KLV::Bytes<16>().values);
    return OPBuilders::GenericOPBuilder(metadata.partitionDictionary()->dictionary(), L"Orsolan Technology, Inc.",
        L"Quorvel Mock", Version::versionString(), noProduct, nullptr, nullptr, false, false, {})
        .metadata();
}

} // namespace

PelluxStitchedSetup::PelluxStitchedSetup(Setup const& setup, Types::UniversalLabel const& essenceContainer,
    Templates::Rational<int> const& editRate, FrameReader readFrame)
    : PictureCollector(setup, essenceContainer, editRate),
      readFrame_(std::move(readFrame)),
      mockMetadata_(mockOf(setup.metadata))
{
}

PelluxStitchedSetup::~PelluxStitchedSetup() = default;

void PelluxStitchedSetup::addFrame(DataIO::Slice const& payload)
{
    if (!grid_) {
        StitchingBox const grid = parseStitchingBox(payload);
        QUORVEL_ENFORCE(InvalidFormat, grid.innerCompressionId == SUPPORTED_COMPRESSION(),
            "supportedCompressionsH264.count (innerCompressionId)",
            L"Unsupported inner compression in PelluxStitched stream: " + Utils::dotted(grid.innerCompressionId) +
                L".");
        grid_ = grid;
    }
    auto codedTiles = splitIntoTiles(payload, *grid_);
    while (tiles_.size() < codedTiles.size())
        tiles_.emplace_back().source.reset(new StitchedTileBufferSliceSource(readFrame_));
    for (std::size_t i = 0; i < tiles_.size(); ++i) {
        if (tiles_[i].source)
            tiles_[i].source->write(std::move(codedTiles[i]));
    }
}

void PelluxStitchedSetup::analyzeTiles()
{
    if (std::exchange(isAnalyzing_, true))
        return;
    try {
        for (std::size_t i = 0; i < tiles_.size(); ++i) {
            if (!tiles_[i].analyzer)
                startAnalyzer(i);
        }
        for (Tile& tile : tiles_)
            advance(tile);
    } catch (...) {
        isAnalyzing_ = false;
        throw;
    }
    isAnalyzing_ = false;
}

void PelluxStitchedSetup::startAnalyzer(std::size_t tileIndex)
{
    Tile& tile = tiles_[tileIndex];
    tile.package =
        dynamic_cast<SourcePackage*>(mockMetadata_->createMetadataSet(StructuralMetadataKeys::sourcePackage()));
    auto analyzer =
        std::make_unique<MPEG::AVC::AVCEssenceAnalyzer>(tile.source, Essence::MPEG::FIRST_VIDEO_STREAM, false);
    analyzer->setMetadata(*mockMetadata_, tile.package, 0, 0);
    QUORVEL_ENFORCE(InvalidFormat, analyzer->preload(), "m_tileAnalyzers [tileIdx] -> preload ()",
        L"Could not parse inner bitstream in tile " + std::to_wstring(tileIndex) + L" of PelluxStitched stream.");
    tile.analyzer = std::move(analyzer);
}

void PelluxStitchedSetup::advance(Tile& tile)
{
    if (EditUnit dropped; !tile.analyzer->nextEditUnit(dropped))
        return tile.source.reset();

    auto const* const own = dynamic_cast<CDCIEssenceDescriptor const*>(tile.package->descriptor());
    if (!own || !own->storedWidth() || !own->storedHeight())
        QUORVEL_THROW(InvalidFormat, "A tile of the PelluxStitched stream has no CDCI descriptor with a stored size.");
    if (!tileDescriptor_)
        tileDescriptor_ = own;
    std::wstring const differences = comparePictureDescriptors(*own, *tileDescriptor_);
    QUORVEL_ENFORCE(InvalidFormat, differences.empty(), "identical",
        L"Picture descriptor inconsistency between tiles: " + differences + L".");
}

void PelluxStitchedSetup::resolveGenericPictureDescriptor()
{
    if (!countPicture())
        return;
    auto& stitched = createDescriptorFor(CDCIValues());
    stitched.pictureEssenceCoding(&PICTURE_ESSENCE_CODING_STITCHED_AVCI);
    describeGrid(stitched, *tileDescriptor_, grid_->columns, grid_->rows);
}

} // namespace Quorvel::GenericContainer::PelluxPacked::PelluxStitchedExtension
