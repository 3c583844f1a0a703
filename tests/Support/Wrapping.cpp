/*
 * Runs the wrapping job with the standard dictionary into one of three targets: a file, memory or
 * a sink that drops the bytes.
 */
#include "Wrapping.h"

#include "MemoryFile.h"
#include "StandardDictionary.h"

#include <stdexcept>

namespace Quorvel::Tests {

namespace {

// Keeps the position though it drops the bytes, so that the writer sees the offsets and seeks of a
// real file.
class NullSink : public DataIO::RandomAccessDataSink {
public:
    void write(std::uint8_t const*, std::uint64_t size) override { position_ += size; }
    std::uint64_t absoluteOffset() const override { return position_; }
    std::uint64_t seek(std::uint64_t position) override { return position_ = position; }

private:
    std::uint64_t position_ = 0;
};

} // namespace

Templates::SharedPtr<DataIO::SliceSource> fileSlices(std::wstring const& path) { return Jobs::openFile(path.c_str()); }

Templates::SharedPtr<Metadata::PartitionMetadata> wrapIntoFile(
    Analyzers const& analyzers, std::wstring const& path, Jobs::WrapOptions const& options)
{
    Jobs::OutputFile file(path);
    auto const metadata = wrapInto(analyzers, file.sink(), standardDictionary(), options);
    // This is reached only when the wrapping succeeded, as an exception leaves before it.
    file.finish();
    return metadata;
}

std::string wrapIntoMemory(Analyzers const& analyzers, Jobs::WrapOptions const& options)
{
    MemoryFile file;
    wrapInto(analyzers, file, standardDictionary(), options);
    // A member is not moved implicitly on return, so without the move the whole file would be
    // copied.
    return std::move(file.bytes);
}

void wrapAndDiscard(Analyzers const& analyzers, Jobs::WrapOptions const& options)
{
    NullSink sink;
    Jobs::WrapOptions known = options;
    known.file.mayBeIncomplete = true; // Damaged essence may have no descriptor.
    try {
        // Exceptions that do not derive from std::runtime_error still reach the caller.
        wrapInto(analyzers, sink, standardDictionary(), known);
    } catch (std::runtime_error const&) {
        // The jobs refuse essence with this, and the library with exceptions of its own.
    }
}

} // namespace Quorvel::Tests
