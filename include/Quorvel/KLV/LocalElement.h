#pragma once

#include <Quorvel/KLV/Value.h>
#include <Quorvel/Types/LocalTag.h>

namespace Quorvel::KLV {

/// LocalElement is one item of a local set with 2-byte tags and 2-byte lengths, read as far as its value. Destroying it
/// leaves the enclosing value at the next item.
class LocalElement {
public:
    QUORVEL_CLASS_ALLOCATION;

    explicit LocalElement(Value& enclosing);

    Types::LocalTag const& tag() const { return tag_; }
    std::uint16_t length() const { return length_; }
    Value& value() { return value_; }

private:
    Types::LocalTag tag_;
    std::uint16_t length_;
    Value value_;
};

} // namespace Quorvel::KLV
