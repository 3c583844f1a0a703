/*
 * Joins adjoining slices by growing the first, without copying, and compares slices by buffer,
 * offset and size. Equal bytes in different buffers therefore make unequal slices.
 */
#include <Quorvel/DataIO/Slice.h>

#include <tuple>

namespace Quorvel::DataIO {

bool Slice::merge(Slice const& other) noexcept
{
    if (!other.continues(*this))
        return false;
    size_ += other.size_;
    return true;
}

std::strong_ordering operator<=>(Slice const& left, Slice const& right) noexcept
{
    return std::tuple(left.buffer_, left.offset_, left.size_) <=> std::tuple(right.buffer_, right.offset_, right.size_);
}

bool operator==(Slice const& left, Slice const& right) noexcept { return (left <=> right) == 0; }

} // namespace Quorvel::DataIO
