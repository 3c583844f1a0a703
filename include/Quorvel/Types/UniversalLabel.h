#pragma once

#include <Quorvel/Types/IdentifierValue.h>

namespace Quorvel::KLV {
class Key;
}

namespace Quorvel::Types {

/// UniversalLabel is a 16-byte SMPTE label. It has every text form but the plain and the RFC 4122 one.
class UniversalLabel final : public Detail::IdentifierValue<UniversalLabel, 16> {
public:
    using IdentifierValue::IdentifierValue;
    explicit UniversalLabel(KLV::Key const& key);
    constexpr ~UniversalLabel() override {} // g++ 12 makes no constants of a class with an implicit one
};

// These functions test a label as those of the same names test a key.
bool isMetadataSet(UniversalLabel const& label);
bool isStructuralMetadataSet(UniversalLabel const& label);
bool isDescriptiveMetadataSet(UniversalLabel const& label);
bool isIndexTableKlvSegment(UniversalLabel const& label);
bool isFillItem(UniversalLabel const& label);
bool isFixedPack(UniversalLabel const& label);
bool isEssence(UniversalLabel const& label);
/// Tells whether the label is that of any local set, unlike the test on keys.
bool isMXFDefaultLocalSet(UniversalLabel const& label);

/// Tells whether the label names a property.
bool isElement(UniversalLabel const& label);
/// Tells whether the label names a property that an organisation has registered for itself.
bool isPrivateElement(UniversalLabel const& label);
bool isExperimentalElement(UniversalLabel const& label);

/// Returns true when the labels agree in every bit that is set in the mask.
bool compareMasked(UniversalLabel const& label, UniversalLabel const& other, UniversalLabel const& mask);
/// Returns true when the first n bytes are equal.
bool compareN(UniversalLabel const& label, UniversalLabel const& other, std::uint8_t n);
/// Returns the number of equal bytes at the start.
std::uint8_t compare(UniversalLabel const& label, UniversalLabel const& other);

} // namespace Quorvel::Types
