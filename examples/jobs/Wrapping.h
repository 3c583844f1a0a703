#pragma once

// Writes the essence of analyzers into MXF files. Nearly all jobs that make files do it with these functions.

#include "parts/Analyzers.h"
#include "parts/Common.h"
#include "parts/FileWriter.h"

#include <functional>

namespace Jobs {

/// The first two are OP1a. Only the first can have several tracks. The analyzers must be set to clip wrapping for the
/// layouts that have it.
enum class Layout { FRAME_WRAPPED, CLIP_WRAPPED, OP_ATOM, FRAME_WRAPPED_OP_ATOM };

struct WrapOptions {
    FileOptions file = {};
    Layout layout = Layout::FRAME_WRAPPED;
    /// Sound without pictures is cut at this rate, which is also that of its timecode.
    Rate rate = 25;
    /// With true the edit units of clip-wrapped PCM are single samples, as is usual in OP-Atom files. The rate stays
    /// that of the timecode.
    bool countsSamples = false;
    /// Essence without a timecode of its own starts here. When this is undefined, it starts when its sound was
    /// recorded, as a broadcast WAVE tells, or else at 10:00:00:00.
    Quorvel::Utils::TimeCode start = {};
    /// With true the source package keeps the timecodes of all recordings where the essence has several. A timecode
    /// that stands still then throws. See Mux.h.
    bool keepsTimecodeJumps = false;
    /// Sets what the analyzers cannot know, such as colours, in the package that describes the essence. Its `owner()`
    /// is the header metadata, in which further sets can be made, such as those of a reel.
    std::function<void(Quorvel::Metadata::Structural::SourcePackage& source)> describe = nullptr;
    /// The number of bytes in a clip, which only sinks that cannot seek need to know in advance.
    std::uint64_t clipLength = 0;
    // These are for frame wrapping: the KLV alignment grid, whether elements are filled up to the largest size, and how
    // long a partition is, where 0 stands for a single one.
    unsigned int kagSize = 1;
    bool padsElements = false;
    Seconds secondsPerPartition = 10;
};

/// Writes an MXF file with a track for each analyzer. It lasts as long as its pictures, or else as the longest of its
/// tracks. PCM and data that end earlier are followed by silence or empty elements. The notes count the analyzers from
/// 1: the first is track 1.
///
/// Throws when pictures are lost, also behind a place where their analyzer stops. It knows that place only for
/// analyzers made by `analyzerOf` or `watch`.
Notes wrap(std::vector<Analyzer> const& analyzers, wchar_t const* output, Dictionary const& dictionary,
    WrapOptions const& options = {});

/// Does the same with a sink, such as an upload. When that cannot seek, the header stays open: the durations stand only
/// in the footer, and clip wrapping needs a `clipLength`. When this throws, the sink has a part of the file.
Notes wrap(std::vector<Analyzer> const& analyzers, Quorvel::DataIO::DataSink& sink, Dictionary const& dictionary,
    WrapOptions const& options = {});

struct AtomFile {
    Analyzer analyzer;
    std::wstring output;
    Layout layout = Layout::OP_ATOM;
};

/// Writes an OP-Atom file for each track of a clip, and ties them together. Only PCM that is shorter than the
/// pictures is filled up. The layout in the options does not count.
Notes wrapSeparately(std::vector<AtomFile> const& atoms, Dictionary const& dictionary, WrapOptions const& options = {});

/// Writes into a sink as well, but takes the rate as it is given, and ends with the shortest input. Returns the header
/// metadata.
HeaderMetadata wrapInto(std::vector<Analyzer> const& analyzers, Quorvel::DataIO::DataSink& sink,
    Dictionary const& dictionary, WrapOptions const& options);

/// Returns the same time of day at another rate. At 29.97 and 59.94 frames per second it drops frames.
Quorvel::Utils::TimeCode atRate(Quorvel::Utils::TimeCode time, Rate const& rate);

/// Changes the start timecode of a package. A start of another frame rate becomes the same time of day at that of the
/// package. Sound that counts samples has no timecode there.
void startAt(Quorvel::Metadata::Structural::SourcePackage const& source, Quorvel::Utils::TimeCode const& start);

} // namespace Jobs
