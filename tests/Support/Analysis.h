#pragma once

#include <Quorvel/DataIO/SliceSource.h>
#include <Quorvel/GenericContainer/EssenceAnalyzer.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/FileDescriptor.h>
#include <Quorvel/Metadata/Structural/SourcePackage.h>

#include <cstddef>
#include <functional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace Quorvel::Tests {

/// Returns header metadata of the standard dictionary that has a preface and an empty content storage.
Templates::SharedPtr<Metadata::PartitionMetadata> newHeaderMetadata();

/// Returns a source that delivers the bytes in pieces of that size, each on a block of its own.
Templates::SharedPtr<DataIO::SliceSource> inPieces(std::string_view bytes, std::size_t pieceSize = 65536);

/// What an analyzer gives when it is driven as a container drives it: `preload`, `setMetadata`, `nextEditUnit` until
/// `done`, and `finalize`. When `preload` fails there are no units and no descriptor. Exceptions pass.
struct Analysis {
    static constexpr unsigned int TRACK_NUMBER = 0x15010500;
    static constexpr unsigned int TRACK_ID = 2;

    explicit Analysis(GenericContainer::EssenceAnalyzer& analyzer);

    /// Returns the descriptor of the package, and throws when it has none of that class.
    template <typename Descriptor = Metadata::Structural::FileDescriptor>
    Descriptor& descriptor() const
    {
        if (auto* const found = dynamic_cast<Descriptor*>(package->descriptor()))
            return *found;
        throw std::logic_error("The package has no descriptor of this class.");
    }
    /// Returns the first track of the package, and throws when it has none.
    Metadata::Structural::TimelineTrack& track() const;
    /// Returns the Duration of that track's sequence.
    long long duration() const;

    std::vector<std::uint64_t> unitSizes() const;
    std::vector<int> indexFlags() const;
    /// Returns the bytes of all units, one behind the other.
    std::string essence() const;

    Templates::SharedPtr<Metadata::PartitionMetadata> metadata;
    Metadata::Structural::SourcePackage* package;
    bool preloaded;
    std::vector<GenericContainer::EditUnit> units;
};

/// Lets the options, which may be empty, set the analyzer up, and then drives it.
template <typename Analyzer>
Analysis analyseWith(Analyzer& analyzer, std::function<void(Analyzer&)> const& options)
{
    if (options)
        options(analyzer);
    return Analysis(analyzer);
}

} // namespace Quorvel::Tests
