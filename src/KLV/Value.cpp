/*
 * Confines reads to the bytes of one item of known length within a source, also when items are
 * nested. Reads go straight to the underlying source and are cut at limit_, the nearest end among
 * the item and those around it. While that source can still grow, readUpTo and skip wait for bytes
 * instead of stopping at a shortage. The destructor skips what was left unread, as far as limit_
 * allows, so that reading can go on behind the item.
 */
#include <Quorvel/KLV/Value.h>

#include <Quorvel/DataIO/StreamingDataSource.h>
#include <Quorvel/DataIO/WaitForBytes.h>
#include <Quorvel/Exceptions/InvalidLength.h>

#include <algorithm>
#include <limits>
#include <typeinfo>
#include <utility>

namespace Quorvel::KLV {

namespace {

constexpr std::uint64_t FAR = std::numeric_limits<std::uint64_t>::max();

std::uint64_t endOf(DataIO::DataSource const& source, std::uint64_t length)
{
    std::uint64_t const start = source.absoluteOffset();
    // The sum saturates: from start 100, a length of FAR - 50 would wrap to 49, so the end becomes
    // FAR.
    return length > FAR - start ? FAR : start + length;
}

Value const* asValue(DataIO::DataSource const& source)
{
    return typeid(source) == typeid(Value) ? static_cast<Value const*>(&source) : nullptr;
}

} // namespace

Value::Value(DataIO::DataSource& source, std::uint64_t length)
    : Value(source, length, asValue(source) ? nullptr : dynamic_cast<DataIO::StreamingDataSource*>(&source))
{
    if (Value const* const enclosing = asValue(source)) {
        // Reads bypass the enclosing value but still obey it: an item that claims to end at 200
        // inside one limited to 150 keeps end_ at 200 and gets a limit_ of 150.
        source_ = enclosing->source_;
        growing_ = enclosing->growing_;
        limit_ = std::min(end_, enclosing->limit_);
    }
}

Value::Value(DataIO::DataSource& source, std::uint64_t length, DataIO::StreamingDataSource* growing)
    : source_(&source),
      growing_(growing),
      length_(length),
      end_(endOf(source, length)),
      limit_(end_)
{
}

Value::~Value()
{
    try {
        skip(remaining());
    } catch (...) { // the next read of the source meets the fault again
    }
}

std::uint64_t Value::remaining() const
{
    std::uint64_t const position = absoluteOffset();
    return position < end_ ? end_ - position : 0;
}

std::uint64_t Value::readable() const
{
    std::uint64_t const position = absoluteOffset();
    return position < limit_ ? limit_ - position : 0;
}

std::uint64_t Value::read(std::uint8_t* buffer, std::uint64_t size)
{
    return source_->read(buffer, std::min(size, readable()));
}

std::uint64_t Value::skip(std::uint64_t size)
{
    size = std::min(size, readable());
    std::uint64_t skipped = 0;
    while (skipped < size) {
        std::uint64_t const count = source_->skip(size - skipped);
        skipped += count;
        if (count > 0)
            continue;
        if (!growing_ || source_->endOfStream())
            break;
        DataIO::waitForBytes();
    }
    return skipped;
}

void Value::discard()
{
    throwFailure();
    skip(remaining());
}

void Value::readValue(std::uint8_t* buffer, std::uint64_t size)
{
    std::uint64_t const got = readUpTo(buffer, size);
    throwFailure();
    if (got < size)
        throw Exceptions::InvalidLength(buffer, got, "Invalid data size in Value", __FILE__, __LINE__);
}

std::uint64_t Value::readUpTo(std::uint8_t* buffer, std::uint64_t size)
{
    throwFailure();
    std::uint64_t const start = absoluteOffset();
    std::uint64_t got = 0;
    try {
        while (got < size) {
            // This is asked first, so that what came before the end is then read.
            bool const mayGrow = growing_ && !growing_->complete();
            std::uint64_t const count = read(buffer + got, size - got);
            got += count;
            if (count > 0)
                continue;
            if (!mayGrow || readable() == 0)
                break;
            DataIO::waitForBytes();
        }
    } catch (...) {
        failure_ = std::current_exception();
        // A gap means that the source has moved past bytes that were not handed out. throwFailure
        // then keeps the failure and throws it at each call; without a gap it throws once and
        // clears it, so that reading can be tried again.
        hasGap_ = absoluteOffset() != start + got;
        // Bytes read before the failure are returned first, and the next call throws it.
        if (got == 0)
            throwFailure();
    }
    return got;
}

void Value::throwFailure()
{
    if (failure_)
        std::rethrow_exception(hasGap_ ? failure_ : std::exchange(failure_, nullptr));
}

std::uint64_t Value::available() const
{
    if (growing_) // may already count what is still to come
        return 0;
    auto const* const bounded = dynamic_cast<DataIO::BoundedDataSource const*>(source_);
    return bounded ? std::min(readable(), bounded->remaining()) : 0;
}

} // namespace Quorvel::KLV
