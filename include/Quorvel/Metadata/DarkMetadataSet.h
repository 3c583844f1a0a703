#pragma once

#include <Quorvel/DataIO/Slice.h>
#include <Quorvel/KLV/Key.h>

#include <cstdint>
#include <memory>

namespace Quorvel::DataIO {
class DataSink;
}

namespace Quorvel::KLV {

class Packet;
class Value;

} // namespace Quorvel::KLV

namespace Quorvel::Metadata {

/// DarkMetadataSet is a packet of the header metadata that the library cannot take apart. It is written back byte for
/// byte.
class DarkMetadataSet {
public:
    QUORVEL_CLASS_ALLOCATION;

    // Both read what is left of the value, and throw InvalidLength when the source has less.
    explicit DarkMetadataSet(KLV::Packet& packet);
    DarkMetadataSet(KLV::Key const& key, std::uint8_t berLength, KLV::Value& value);

    KLV::Key const& key() const { return key_; }
    /// Returns how many bytes the length field takes, or more where it needs them.
    std::uint8_t berLength() const { return berLength_; }
    /// Returns the value of the packet, never null.
    DataIO::Slice const* value() const { return value_.get(); }
    /// Replaces the value; null leaves it empty.
    void value(std::unique_ptr<DataIO::Slice> value);

    void serialize(DataIO::DataSink& sink) const;
    std::uint64_t serializedSize() const;

private:
    KLV::Key key_;
    std::uint8_t berLength_;
    std::unique_ptr<DataIO::Slice> value_;
};

} // namespace Quorvel::Metadata
