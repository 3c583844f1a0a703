#pragma once

#include <Quorvel/DataIO/Chain.h>
#include <Quorvel/DataIO/SliceSource.h>

#include <cstdint>
#include <deque>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace Quorvel::Tests {

/// A slice on a new block that holds these bytes.
std::unique_ptr<DataIO::Slice> makeSlice(std::string_view bytes);

std::string bytesOf(DataIO::Slice const& slice);
std::string bytesOf(DataIO::Chain const& chain);

/// A stream that comes in the given pieces, each on a block of its own; nothing stands for a null slice.
class PieceSource : public DataIO::SliceSource {
public:
    using Pieces = std::deque<std::optional<std::string>>;

    /// When `endless`, empty slices follow the last piece for ever.
    explicit PieceSource(Pieces pieces, bool endless = false) : pieces_(std::move(pieces)), endless_(endless) {}

    std::unique_ptr<DataIO::Slice> read(std::uint64_t size) override;
    std::uint64_t absoluteOffset() const override { return position_; }
    bool endOfStream() const override { return pieces_.empty() && !endless_; }
    std::uint64_t skip(std::uint64_t size) override;

private:
    Pieces pieces_;
    bool endless_;
    std::uint64_t position_ = 0;
};

/// Such a stream as readers take it.
Templates::SharedPtr<DataIO::SliceSource> pieces(PieceSource::Pieces pieces, bool endless = false);

/// Returns a stream of these pieces that ends with NotEnoughData, as one from a connection may.
Templates::SharedPtr<DataIO::SliceSource> piecesOfConnection(PieceSource::Pieces pieces);

/// Returns the source with one read, counted from 1, that throws IOError. The next one goes on at the same place, as
/// that of a file does.
Templates::SharedPtr<DataIO::SliceSource> failingOnce(Templates::SharedPtr<DataIO::SliceSource> source, int read);

/// Returns the slices that a source gives up to its end, when it is asked for `wish` bytes each time.
std::vector<std::string> slicesOf(DataIO::SliceSource& source, std::uint64_t wish = 100'000);

/// Returns the bytes of those slices.
std::string drained(DataIO::SliceSource& source, std::uint64_t wish = 100'000);

/// Returns what a SliceReader gets when it asks the source for everything at once.
std::string readToEnd(Templates::SharedPtr<DataIO::SliceSource> const& source);

} // namespace Quorvel::Tests
