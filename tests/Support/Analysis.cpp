/*
 * Runs an essence analyzer without a container around it and keeps what it gives. The constructor
 * makes fresh header metadata with a source package, lets the analyzer describe itself there and
 * collects its edit units. The other methods only read that result, so they can be called in any
 * order and repeatedly.
 */
#include "Analysis.h"

#include "Slices.h"
#include "StandardDictionary.h"

#include <Quorvel/Metadata/Structural/ContentStorage.h>
#include <Quorvel/Metadata/Structural/Preface.h>
#include <Quorvel/Metadata/Structural/Sequence.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Metadata/Structural/TimelineTrack.h>
#include <Quorvel/Packs/PrimerPack.h>

namespace Quorvel::Tests {

using namespace Metadata;
using namespace Metadata::Structural;

Templates::SharedPtr<PartitionMetadata> newHeaderMetadata()
{
    Templates::SharedPtr<PartitionMetadata> metadata(new PartitionMetadata(
        std::make_unique<PartitionDictionary>(standardDictionary(), std::make_unique<Packs::PrimerPack>())));
    auto& preface = dynamic_cast<Preface&>(*metadata->createMetadataSet(StructuralMetadataKeys::preface()));
    // The two sets are created separately, and the preface knows the content storage only through
    // this link.
    preface.contentStorage(
        dynamic_cast<ContentStorage*>(metadata->createMetadataSet(StructuralMetadataKeys::contentStorage())));
    return metadata;
}

// Bytes "aabbccdd" in pieces of 3 become aab, bcc and dd, and empty input gives no piece at all.
// The piece size must be above 0, or the loop would not advance.
Templates::SharedPtr<DataIO::SliceSource> inPieces(std::string_view bytes, std::size_t pieceSize)
{
    PieceSource::Pieces all;
    for (std::size_t start = 0; start < bytes.size(); start += pieceSize)
        all.emplace_back(bytes.substr(start, pieceSize));
    return pieces(std::move(all));
}

Analysis::Analysis(GenericContainer::EssenceAnalyzer& analyzer)
    : metadata(newHeaderMetadata()),
      package(dynamic_cast<SourcePackage*>(metadata->createMetadataSet(StructuralMetadataKeys::sourcePackage()))),
      preloaded(analyzer.preload())
{
    if (!preloaded)
        return;
    analyzer.setMetadata(*metadata, package, TRACK_NUMBER, TRACK_ID);
    // Either done or a false nextEditUnit ends the loop, and finalize follows in both cases. A
    // unit that came with false is not kept.
    while (!analyzer.done()) {
        GenericContainer::EditUnit unit;
        if (!analyzer.nextEditUnit(unit))
            break;
        units.push_back(std::move(unit));
    }
    analyzer.finalize();
}

// The cast is to a reference, so a track of another class raises std::bad_cast.
TimelineTrack& Analysis::track() const { return dynamic_cast<TimelineTrack&>(*package->track(0U)); }

long long Analysis::duration() const { return track().sequence()->duration()->value(); }

// The entries follow the order of the units, as those of indexFlags do, and add up to the length
// of essence.
std::vector<std::uint64_t> Analysis::unitSizes() const
{
    std::vector<std::uint64_t> sizes;
    for (auto const& unit : units)
        sizes.push_back(unit.data.size());
    return sizes;
}

std::vector<int> Analysis::indexFlags() const
{
    std::vector<int> flags;
    for (auto const& unit : units)
        flags.push_back(unit.index.flags);
    return flags;
}

std::string Analysis::essence() const
{
    std::string bytes;
    for (auto const& unit : units)
        bytes += bytesOf(unit.data);
    return bytes;
}

} // namespace Quorvel::Tests
