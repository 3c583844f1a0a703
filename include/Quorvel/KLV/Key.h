#pragma once

#include <Quorvel/KLV/FixedLengthIdentificationType.h>
#include <Quorvel/Utils/ClassAllocation.h>

namespace Quorvel::KLV {

class Value;

/// Key is the 16-byte key of a KLV packet.
class Key {
public:
    QUORVEL_CLASS_ALLOCATION;

    constexpr explicit Key(std::uint8_t const* bytes) : id_(bytes) {}
    /// Reads a key from text. A key has the dotted, the OID (preferred), the SMPTE URN and the URN body form. The OID
    /// form hides byte 4, which is always read as 02.
    Key(wchar_t const* text, Types::StringRepresentationEncodingType form);
    /// Reads the next 16 bytes of the value.
    explicit Key(Value& value);

    constexpr std::uint8_t const* rawBuffer() const { return id_.bytes.data(); }
    constexpr std::uint16_t size() const { return 16; }
    constexpr std::uint16_t serializedSize() const { return 16; }
    constexpr std::uint8_t operator[](int i) const { return id_.bytes[static_cast<std::size_t>(i)]; }
    constexpr std::uint8_t& operator[](int i) { return id_.bytes[static_cast<std::size_t>(i)]; }
    std::wstring toString(Types::StringRepresentationEncodingType form) const;

    /// Returns how many bytes the tags of the items of this local set take; 0 when the key names no local set.
    std::uint8_t localTagFieldLength() const;
    /// Returns how many bytes the lengths of its items take; 0 for BER lengths, and when the key names no local set.
    std::uint8_t lengthFieldLength() const;

    friend constexpr bool operator==(Key const&, Key const&) = default;
    friend constexpr bool operator<(Key const& left, Key const& right) { return left.id_ < right.id_; }

private:
    FixedLengthIdentificationType<16> id_;
};

bool isLocalSet(Key const& key);
/// Tells whether the key is that of a local set with 2-byte tags and 2-byte lengths.
bool isMXFDefaultLocalSet(Key const& key);
bool isFixedPack(Key const& key);
bool isStructuralMetadataSet(Key const& key);
bool isDescriptiveMetadataSet(Key const& key);
/// Tells whether the key is that of a structural or a descriptive metadata set.
bool isMetadataSet(Key const& key);
/// Tells whether the key is that of a local set that an organisation has registered for itself.
bool isPrivateSet(Key const& key);
bool isIndexTableKlvSegment(Key const& key);
bool isFillItem(Key const& key);
/// Tells whether the key is that of an essence element or a system item of a generic container.
bool isEssence(Key const& key);

/// Returns the key that every fill item is written with.
Key const& fillItemKey();
/// Sets its version byte, for the whole process and without a lock.
void fillItemKey(std::uint8_t version);

} // namespace Quorvel::KLV
