#pragma once

#include <Quorvel/DataIO/RandomAccess.h>
#include <Quorvel/GenericContainer/EssenceAnalyzer.h>
#include <Quorvel/Metadata/PartitionMetadata.h>

#include <vector>

namespace Wrap {

using Analyzer = Quorvel::Templates::SharedPtr<Quorvel::GenericContainer::EssenceAnalyzer>;
using Rate = Quorvel::Templates::Rational<int>;

// Input files are best read in pieces that stay in the processor's cache. The sink then writes in multiples
// of the size of its buffer.
inline constexpr int READ_SIZE = 256 * 1024;
inline constexpr int SINK_BUFFER_SIZE = 128 * 1024;

/// The first two are OP1a. The last two are clip-wrapped, and their analyzer must be set to that.
enum class Layout { FRAME_WRAPPED, CLIP_WRAPPED, OP_ATOM };

struct Options {
    Rate editRate = 25;
    Layout layout = Layout::FRAME_WRAPPED;

    bool clipWrapped() const { return layout != Layout::FRAME_WRAPPED; }
};

/// Writes a whole MXF file with the essence of the analyzers, closes it, and returns its header metadata. The material
/// package plays the tracks in the order of the analyzers. The library's exceptions pass.
Quorvel::Templates::SharedPtr<Quorvel::Metadata::PartitionMetadata> wrap(
    Quorvel::Templates::SharedPtr<Quorvel::MetaMetadata::Dictionary> const& dictionary,
    std::vector<Analyzer> const& analyzers, Quorvel::DataIO::RandomAccessDataSink& sink, Options const& options);

} // namespace Wrap
