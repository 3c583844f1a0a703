#include "Wrapping.h"

#include "MemoryFile.h"
#include "StandardDictionary.h"

#include <Quorvel/DataIO/File/FileDataSink.h>
#include <Quorvel/DataIO/File/FileSliceSource.h>

namespace Quorvel::Tests {

namespace {

class NullSink : public DataIO::RandomAccessDataSink {
public:
    void write(std::uint8_t const*, std::uint64_t size) override { position_ += size; }
    std::uint64_t absoluteOffset() const override { return position_; }
    std::uint64_t seek(std::uint64_t position) override { return position_ = position; }

private:
    std::uint64_t position_ = 0;
};

} // namespace

Templates::SharedPtr<DataIO::SliceSource> fileSlices(std::wstring const& path)
{
    return share(new DataIO::File::FileSliceSource(path.c_str(), Wrap::READ_SIZE, Wrap::READ_SIZE));
}

Templates::SharedPtr<Metadata::PartitionMetadata> wrapIntoFile(
    Analyzers const& analyzers, std::wstring const& path, Wrap::Options const& options)
{
    DataIO::File::FileDataSink sink(path.c_str(), false, Wrap::SINK_BUFFER_SIZE);
    return Wrap::wrap(standardDictionary(), analyzers, sink, options);
}

std::string wrapIntoMemory(Analyzers const& analyzers, Wrap::Options const& options)
{
    MemoryFile file;
    Wrap::wrap(standardDictionary(), analyzers, file, options);
    return std::move(file.bytes);
}

void wrapAndDiscard(Analyzers const& analyzers, Wrap::Options const& options)
{
    NullSink sink;
    Wrap::wrap(standardDictionary(), analyzers, sink, options);
}

} // namespace Quorvel::Tests
