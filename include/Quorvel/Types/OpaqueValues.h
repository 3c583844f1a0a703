#pragma once

#include <Quorvel/Types/ByteString.h>

namespace Quorvel::Types {

namespace Detail {

/// OpaqueBytes holds bytes that the library does not interpret.
class OpaqueBytes : public ByteString {
public:
    explicit OpaqueBytes(KLV::Value& value) : ByteString(value) {}
    OpaqueBytes(std::uint8_t const* bytes, std::uint64_t size) : ByteString(bytes, size) {}

    /// Returns the first byte; null for an empty value.
    std::uint8_t const* value() const { return rawBuffer(); }
};

} // namespace Detail

/// DataStream is a property that is a stream of bytes.
class DataStream final : public Detail::Concrete<DataStream, Detail::OpaqueBytes> {
public:
    using Concrete::Concrete;
};

/// DataValue is a property that is an opaque data value.
class DataValue final : public Detail::Concrete<DataValue, Detail::OpaqueBytes> {
public:
    using Concrete::Concrete;
};

/// Unknown is a property that the dictionary does not describe, kept so that it can be written back.
class Unknown final : public Detail::Concrete<Unknown, Detail::OpaqueBytes> {
public:
    using Concrete::Concrete;
};

} // namespace Quorvel::Types
