/*
 * Reads one element from an enclosing value: the tag, a two-byte big-endian length, then a value
 * of that length.
 */
#include <Quorvel/KLV/LocalElement.h>

#include <Quorvel/ByteCoders/Endian.h>

namespace Quorvel::KLV {

namespace {

std::uint16_t readLength(Value& enclosing)
{
    std::uint8_t bytes[2];
    enclosing.readValue(bytes, sizeof bytes);
    return ByteCoders::loadBigEndian<std::uint16_t>(bytes);
}

} // namespace

// Each initializer reads on from where the one before stopped, so the class must declare tag_,
// length_ and value_ in this order.
LocalElement::LocalElement(Value& enclosing)
    : tag_(enclosing),
      length_(readLength(enclosing)),
      value_(enclosing, length_)
{
}

} // namespace Quorvel::KLV
