/*
 * Turns strings into slices and streams, and streams back into strings, so that a test decides
 * where a stream is cut and how it ends or fails. PieceSource is the base: it hands out its queue
 * from the front and counts the bytes in position_. One wrapper replaces its end with an
 * exception, and another makes a single read of any source fail. The functions at the end read a
 * source until it reports its end.
 */
#include <Support/Slices.h>

#include <Quorvel/DataIO/NewSlice.h>
#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/Templates/Enforcement.h>

#include <limits>
#include <stdexcept>
#include <utility>

namespace Quorvel::Tests {

std::unique_ptr<DataIO::Slice> makeSlice(std::string_view bytes)
{
    return DataIO::newSlice({reinterpret_cast<std::uint8_t const*>(bytes.data()), bytes.size()});
}

std::string bytesOf(DataIO::Slice const& slice) { return {slice.data(), slice.data() + slice.size()}; }

std::string bytesOf(DataIO::Chain const& chain)
{
    std::string bytes;
    for (DataIO::Slice const* slice : chain)
        bytes += bytesOf(*slice);
    return bytes;
}

// The size asked for is ignored: a piece comes whole, however long it is. After the last piece
// each read gives an empty slice.
std::unique_ptr<DataIO::Slice> PieceSource::read(std::uint64_t)
{
    if (pieces_.empty())
        return std::make_unique<DataIO::Slice>();
    auto const piece = std::move(pieces_.front());
    pieces_.pop_front();
    // A null piece is used up like others but leaves the position as it is.
    if (!piece)
        return nullptr;
    position_ += piece->size();
    return makeSlice(*piece);
}

// Drops whole pieces and cuts the one in which the skip ends. With "abc" and "defg", a skip of 5
// drops the first, leaves "fg" of the second and returns 5. The result is smaller than the size
// when the pieces run out, even if the source is endless.
std::uint64_t PieceSource::skip(std::uint64_t size)
{
    std::uint64_t const start = position_;
    for (; position_ - start < size && !pieces_.empty(); pieces_.pop_front()) {
        // A null piece counts as empty here, so it is dropped on the way.
        auto const piece = pieces_.front().value_or("");
        std::uint64_t const left = size - (position_ - start);
        position_ += std::min<std::uint64_t>(left, piece.size());
        if (left < piece.size()) {
            pieces_.front() = piece.substr(left);
            // Leaving the loop here passes over its pop_front, which would drop the rest just
            // stored.
            break;
        }
    }
    return position_ - start;
}

Templates::SharedPtr<DataIO::SliceSource> pieces(PieceSource::Pieces pieces, bool endless)
{
    return Templates::SharedPtr<DataIO::SliceSource>(new PieceSource(std::move(pieces), endless));
}

Templates::SharedPtr<DataIO::SliceSource> piecesOfConnection(PieceSource::Pieces pieces)
{
    struct Connection : PieceSource {
        using PieceSource::PieceSource;

        std::unique_ptr<DataIO::Slice> read(std::uint64_t size) override
        {
            auto slice = PieceSource::read(size);
            if (slice->size() == 0)
                QUORVEL_THROW(NotEnoughData, "The connection was closed.");
            return slice;
        }
    };
    // The source must be endless: otherwise it would report its end after the last piece, and a
    // reader would have no cause for the read that throws.
    return Templates::SharedPtr<DataIO::SliceSource>(new Connection(std::move(pieces), /*endless=*/true));
}

Templates::SharedPtr<DataIO::SliceSource> failingOnce(Templates::SharedPtr<DataIO::SliceSource> source, int read)
{
    class Failing : public DataIO::SliceSource {
    public:
        Failing(Templates::SharedPtr<DataIO::SliceSource> source, int read) : source_(std::move(source)), left_(read) {}

        std::unique_ptr<DataIO::Slice> read(std::uint64_t size) override
        {
            // The throw comes before the source is touched, so no bytes are lost. With 2, the
            // first read passes and the second throws; the count then goes below 0 and later reads
            // pass.
            if (--left_ == 0)
                QUORVEL_THROW(IOError, "The medium cannot be read.");
            return source_->read(size);
        }
        std::uint64_t absoluteOffset() const override { return source_->absoluteOffset(); }
        bool endOfStream() const override { return source_->endOfStream(); }
        std::uint64_t skip(std::uint64_t size) override { return source_->skip(size); }

    private:
        Templates::SharedPtr<DataIO::SliceSource> source_;
        int left_;
    };
    return Templates::SharedPtr<DataIO::SliceSource>(new Failing(std::move(source), read));
}

std::vector<std::string> slicesOf(DataIO::SliceSource& source, std::uint64_t wish)
{
    std::vector<std::string> slices;
    // Null and empty slices are left out of the result. Ten of them are borne in all, not in a
    // row, and the eleventh throws, so that an endless source cannot hang a test.
    for (int emptyReads = 0; !source.endOfStream();) {
        if (auto const slice = source.read(wish); slice && slice->size() > 0)
            slices.push_back(bytesOf(*slice));
        else if (++emptyReads > 10)
            throw std::logic_error("The source gives nothing and does not end.");
    }
    return slices;
}

std::string drained(DataIO::SliceSource& source, std::uint64_t wish)
{
    std::string bytes;
    for (std::string const& slice : slicesOf(source, wish))
        bytes += slice;
    return bytes;
}

std::string readToEnd(Templates::SharedPtr<DataIO::SliceSource> const& source)
{
    DataIO::Chain all;
    DataIO::SliceReader(source).read(std::numeric_limits<std::uint64_t>::max(), all);
    return bytesOf(all);
}

} // namespace Quorvel::Tests
