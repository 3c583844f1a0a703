#pragma once

#include "../../examples/jobs/Wrapping.h"

#include <Quorvel/DataIO/SliceSource.h>

#include <string>
#include <vector>

/// Wraps analyzers into a closed MXF file with the code that hosts copy, for tests, benchmarks and fuzzing:
///
///     wrapIntoFile({share(new SomeAnalyzer(fileSlices(input)))}, output, {.rate = {30000, 1001}});
///
/// For a clip-wrapped layout the caller sets the analyzer to clip wrapping. The library's exceptions pass.
namespace Quorvel::Tests {

using Analyzers = std::vector<Jobs::Analyzer>;
using Jobs::Layout;

template <typename T>
Templates::SharedPtr<T> share(T* object)
{
    return Templates::SharedPtr<T>(object);
}

/// Opens a file as an analyzer's input, in the pieces that are quickest to wrap.
Templates::SharedPtr<DataIO::SliceSource> fileSlices(std::wstring const& path);

/// Returns the final header metadata.
Templates::SharedPtr<Metadata::PartitionMetadata> wrapIntoFile(
    Analyzers const& analyzers, std::wstring const& path, Jobs::WrapOptions const& options = {});
/// Returns the bytes of the file.
std::string wrapIntoMemory(Analyzers const& analyzers, Jobs::WrapOptions const& options = {});
/// Keeps no bytes, so that an input which grows when it is wrapped takes no memory. Fuzz targets use this.
void wrapAndDiscard(Analyzers const& analyzers, Jobs::WrapOptions const& options = {});

} // namespace Quorvel::Tests
