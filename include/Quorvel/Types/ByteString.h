#pragma once

#include <Quorvel/Types/Concrete.h>

#include <cstdint>
#include <vector>

namespace Quorvel::Types::Detail {

/// ByteString is a value of any number of bytes.
class ByteString : public SimpleDataType {
public:
    std::uint8_t const* rawBuffer() const final { return bytes_.empty() ? nullptr : bytes_.data(); }
    std::uint64_t serializedSize() const final { return bytes_.size(); }

protected:
    ByteString() = default;
    /// Takes all that is left of the value. Throws InvalidLength when it claims 4 GiB or more, or ends too soon.
    explicit ByteString(KLV::Value& value);
    ByteString(std::uint8_t const* bytes, std::uint64_t size) : bytes_(bytes, bytes + size) {}

    bool equals(ByteString const& other) const { return bytes_ == other.bytes_; }
    bool less(ByteString const& other) const { return bytes_ < other.bytes_; }

    std::vector<std::uint8_t> bytes_;
};

} // namespace Quorvel::Types::Detail
