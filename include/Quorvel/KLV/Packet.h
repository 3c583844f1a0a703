#pragma once

#include <Quorvel/KLV/Key.h>
#include <Quorvel/KLV/Value.h>
#include <Quorvel/Templates/SharedPtr.h>

namespace Quorvel::KLV {

/// Packet is one KLV packet, read as far as its value. Destroying it leaves the source at the packet that follows.
class Packet {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// The source stands at the first byte of the value; the caller keeps it alive.
    Packet(Key const& key, std::uint8_t berLength, std::uint64_t length, DataIO::DataSource& source,
        std::uint64_t keyAbsoluteOffset);
    /// This form is for a caller that already knows whether the source grows. `growing` is null when it does not.
    Packet(Key const& key, std::uint8_t berLength, std::uint64_t length, DataIO::DataSource& source,
        std::uint64_t keyAbsoluteOffset, DataIO::StreamingDataSource* growing);
    /// This form keeps a share of the source.
    Packet(Key const& key, std::uint8_t berLength, std::uint64_t length,
        Templates::SharedPtr<DataIO::DataSource> source, std::uint64_t keyAbsoluteOffset);
    virtual ~Packet() = default;

    Key const& key() const { return key_; }
    void key(Key const& key) { key_ = key; }
    Value const& value() const { return value_; }
    Value& value() { return value_; }

    std::uint64_t length() const { return value_.totalLength(); }
    /// Returns how many bytes the length field takes.
    std::uint8_t berLength() const { return berLength_; }
    /// Returns how many bytes the whole packet takes.
    std::uint64_t klvLength() const;
    std::uint64_t keyAbsoluteOffset() const { return keyAbsoluteOffset_; }

private:
    Key key_;
    std::uint8_t berLength_;
    std::uint64_t keyAbsoluteOffset_;
    Templates::SharedPtr<DataIO::DataSource> ownedDataSource_;
    Value value_; // after its source, so that it goes first
};

} // namespace Quorvel::KLV
