/*
 * Lets several packets read one random access source, each from its own position. A cursor moves
 * the source only when it is about to use it, and then advances by the bytes that it really got.
 */
#include "WindowPacket.h"

#include <limits>

namespace Quorvel::MXFIO {

bool SourceCursor::moveSourceHere() const
{
    if (source_.absoluteOffset() == position_)
        return true;
    source_.seek(position_);
    // A source that grows may have more by now.
    if (std::uint64_t const reached = source_.absoluteOffset(); reached < position_)
        source_.skip(position_ - reached);
    return source_.absoluteOffset() == position_;
}

bool SourceCursor::endOfStream() const
{
    moveSourceHere();
    return source_.endOfStream();
}

std::uint64_t SourceCursor::read(std::uint8_t* buffer, std::uint64_t size)
{
    // An empty read leaves the source alone, and one whose position cannot be reached returns 0.
    std::uint64_t const count = size > 0 && moveSourceHere() ? source_.read(buffer, size) : 0;
    position_ += count;
    return count;
}

std::uint64_t SourceCursor::skip(std::uint64_t size)
{
    std::uint64_t const count = size > 0 && moveSourceHere() ? source_.skip(size) : 0;
    position_ += count;
    return count;
}

std::uint64_t SourceCursor::remaining() const
{
    // If the source stands at 100 with 50 bytes left, a cursor at 120 has 30. Behind the end it
    // has 0.
    return Templates::saturatingDifference(source_.absoluteOffset() + source_.remaining(), position_);
}

void SourceCursor::discard() { position_ = std::numeric_limits<std::uint64_t>::max(); }

} // namespace Quorvel::MXFIO
