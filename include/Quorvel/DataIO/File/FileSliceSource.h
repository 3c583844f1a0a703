#pragma once

#include <Quorvel/DataIO/Block.h>
#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/DataIO/SliceSource.h>

namespace Quorvel::DataIO::File {

/// FileSliceSource reads a file into blocks, a new one for each slice.
class FileSliceSource : public SliceSource {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// Slices have `minimum` to `maximum` bytes, except the last; 0 stands for 64 KiB and 2 MiB. Opening fails as for
    /// FileDataSource.
    FileSliceSource(wchar_t const* path, std::uint64_t minimum, std::uint64_t maximum);
    FileSliceSource(
        wchar_t const* path, Templates::SharedPtr<BlockFactory> factory, std::uint64_t minimum, std::uint64_t maximum);

    std::unique_ptr<Slice> read(std::uint64_t size) override;
    std::uint64_t absoluteOffset() const override { return file_.absoluteOffset(); }
    bool endOfStream() const override { return file_.endOfStream(); }
    std::uint64_t skip(std::uint64_t size) override { return file_.skip(size); }
    virtual std::uint64_t remaining() const { return file_.remaining(); }

private:
    FileDataSource file_;
    Templates::SharedPtr<BlockFactory> factory_;
    std::uint64_t minimum_;
    std::uint64_t maximum_;
};

} // namespace Quorvel::DataIO::File
