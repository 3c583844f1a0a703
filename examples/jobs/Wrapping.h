#pragma once

// The road from analyzers to a closed MXF file, which all jobs that write essence take.

#include "Common.h"

#include <Quorvel/DataIO/RandomAccess.h>
#include <Quorvel/GenericContainer/Source.h>
#include <Quorvel/OPBuilders/GenericOPBuilder.h>

#include <functional>
#include <memory>

namespace Jobs {

inline constexpr Quorvel::OPBuilders::WrappingContext FORMAT_VERSION(1, 3);

/// The first two are OP1a. The last two are clip-wrapped, and their analyzer must be set to that.
enum class Layout { FRAME_WRAPPED, CLIP_WRAPPED, OP_ATOM };

struct WrapOptions {
    FileOptions file = {};
    Layout layout = Layout::FRAME_WRAPPED;
    /// Sound without pictures is cut at this rate, which is also that of its timecode.
    Rate rate = 25;
    /// With true the edit units of PCM are single samples, as is usual in OP-Atom files. The rate stays that of the
    /// timecode.
    bool countsSamples = false;
    /// Essence without a timecode of its own starts here. When this is undefined, it starts at 10:00:00:00.
    Quorvel::Utils::TimeCode start = {};
    /// With true the source package keeps the timecodes of all recordings where the essence has several. See Mux.h.
    bool keepsTimecodeJumps = false;
    /// Sets what the analyzers cannot know, such as colours, in the package that describes the essence.
    std::function<void(Quorvel::Metadata::Structural::SourcePackage& source)> describe = nullptr;
};

/// Writes an MXF file with a track for each analyzer. It lasts as long as its pictures, or else as the longest of its
/// tracks. Sound and data that end earlier are followed by silence or empty elements.
///
/// Throws when pictures are lost, also behind a place where their analyzer stops. It knows that place only for
/// analyzers made by `analyzerOf` or `watch`.
Notes wrap(std::vector<Analyzer> const& analyzers, wchar_t const* output, Dictionary const& dictionary,
    WrapOptions const& options = {});

/// Does the same with any sink, but takes the rate as it is given, and ends with the shortest input. Returns the header
/// metadata.
HeaderMetadata wrapInto(std::vector<Analyzer> const& analyzers, Quorvel::DataIO::RandomAccessDataSink& sink,
    Dictionary const& dictionary, WrapOptions const& options);

/// Lets `wrap` know what an analyzer of your own reads. The stream must have nothing but essence.
Analyzer watch(Analyzer const& analyzer, Bytes const& stream);

/// Makes the header metadata of a new file.
std::unique_ptr<Quorvel::OPBuilders::GenericOPBuilder> newFile(
    Dictionary const& dictionary, Application const& application = {});

/// Writes a whole file and closes it. `update` is that of the builder which has made the header metadata.
void writeContainer(HeaderMetadata const& metadata, std::function<void()> const& update,
    std::unique_ptr<Quorvel::GenericContainer::Source> container, Seconds const& secondsPerPartition,
    Quorvel::DataIO::RandomAccessDataSink& sink, FileOptions const& options);
void writeContainer(HeaderMetadata const& metadata, std::function<void()> const& update,
    std::unique_ptr<Quorvel::GenericContainer::Source> container, Seconds const& secondsPerPartition,
    wchar_t const* output, FileOptions const& options);

/// Does the same with a GenericOPBuilder or an OPAtomBuilder.
template <typename Builder>
void writeFile(Builder& builder, std::unique_ptr<Quorvel::GenericContainer::Source> container,
    Seconds const& secondsPerPartition, wchar_t const* output, FileOptions const& options = {})
{
    writeContainer(
        builder.metadata(), [&] { builder.update(); }, std::move(container), secondsPerPartition, output, options);
}

} // namespace Jobs
