#include <Support/Slices.h>

#include <Quorvel/DataIO/Memory/MemoryBlockFactory.h>

#include <algorithm>

namespace Quorvel::Tests {

std::unique_ptr<DataIO::Slice> makeSlice(std::string_view bytes)
{
    auto const holder = DataIO::Memory::MemoryBlockFactory::instance()->create(bytes.size());
    std::copy(bytes.begin(), bytes.end(), holder.block()->buffer());
    return std::make_unique<DataIO::Slice>(holder.block());
}

std::string bytesOf(DataIO::Slice const& slice) { return {slice.data(), slice.data() + slice.size()}; }

std::string bytesOf(DataIO::Chain const& chain)
{
    std::string bytes;
    for (DataIO::Slice const* slice : chain)
        bytes += bytesOf(*slice);
    return bytes;
}

std::unique_ptr<DataIO::Slice> PieceSource::read(std::uint64_t)
{
    if (pieces_.empty())
        return std::make_unique<DataIO::Slice>();
    auto const piece = std::move(pieces_.front());
    pieces_.pop_front();
    if (!piece)
        return nullptr;
    position_ += piece->size();
    return makeSlice(*piece);
}

std::uint64_t PieceSource::skip(std::uint64_t size)
{
    std::uint64_t const start = position_;
    for (; position_ - start < size && !pieces_.empty(); pieces_.pop_front()) {
        auto const piece = pieces_.front().value_or("");
        std::uint64_t const left = size - (position_ - start);
        position_ += std::min<std::uint64_t>(left, piece.size());
        if (left < piece.size()) {
            pieces_.front() = piece.substr(left);
            break;
        }
    }
    return position_ - start;
}

Templates::SharedPtr<DataIO::SliceSource> pieces(PieceSource::Pieces pieces, bool endless)
{
    return Templates::SharedPtr<DataIO::SliceSource>(new PieceSource(std::move(pieces), endless));
}

} // namespace Quorvel::Tests
