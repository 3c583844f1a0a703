#pragma once

// Writes a new file, from its header metadata and its essence container.

#include "Common.h"

#include <Quorvel/GenericContainer/Source.h>
#include <Quorvel/OPBuilders/GenericOPBuilder.h>

#include <functional>
#include <memory>

namespace Jobs {

/// All files have this version of the file format. A creator of your own needs it too.
inline constexpr Quorvel::OPBuilders::WrappingContext FORMAT_VERSION(1, 3);

/// Makes the header metadata of a new file.
std::unique_ptr<Quorvel::OPBuilders::GenericOPBuilder> newFile(
    Dictionary const& dictionary, Application const& application = {});

/// A file that has its header metadata, and whose essence is still to be written.
struct UnwrittenFile {
    HeaderMetadata metadata;
    std::function<void()> update; // This is that of the builder which has made the header metadata.
    std::unique_ptr<Quorvel::GenericContainer::Source> container;
    Seconds secondsPerPartition;
    /// Each partition has the index of the essence before it. A clip is never cut, so its index stands in the footer.
    bool hasIndexInBody = true;
};

/// Writes a new file in two steps, since the OP-Atom files of a clip are closed when the essence of all has been
/// written.
class FileWriter {
public:
    /// The sink and the options must outlive the writer.
    FileWriter(UnwrittenFile file, Quorvel::DataIO::DataSink& sink, FileOptions const& options);
    ~FileWriter();

    void writeEssence();
    /// Writes the footer, the lengths of clips, and each partition once more.
    void close();

private:
    HeaderMetadata const metadata_;
    std::function<void()> const update_;
    Quorvel::DataIO::DataSink& sink_;
    FileOptions const& options_;
    std::unique_ptr<Quorvel::MXFIO::Creator> const creator_;
};

/// Writes a whole file and closes it, but for the header of a sink that cannot seek. `update` is that of the builder
/// which has made the header metadata.
void writeContainer(HeaderMetadata const& metadata, std::function<void()> const& update,
    std::unique_ptr<Quorvel::GenericContainer::Source> container, Seconds const& secondsPerPartition,
    Quorvel::DataIO::DataSink& sink, FileOptions const& options);

} // namespace Jobs
