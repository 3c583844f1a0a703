/*
 * Classifies universal labels and compares them byte by byte. The classification functions hand
 * the raw bytes to the shared KLV rules, so labels and keys are judged alike. The comparisons
 * offer equality under a mask and the length of the common prefix.
 */
#include <Quorvel/Types/UniversalLabel.h>

#include <Quorvel/KLV/Classification.h>
#include <Quorvel/KLV/Key.h>

#include <algorithm>

namespace Quorvel::Types {

using namespace KLV;

UniversalLabel::UniversalLabel(Key const& key) : IdentifierValue(key.rawBuffer()) {}

bool isMetadataSet(UniversalLabel const& label) { return Classification::isMetadataSet(label.rawBuffer()); }

bool isStructuralMetadataSet(UniversalLabel const& label)
{
    return Classification::isStructuralMetadataSet(label.rawBuffer());
}

bool isDescriptiveMetadataSet(UniversalLabel const& label)
{
    return Classification::isDescriptiveMetadataSet(label.rawBuffer());
}

bool isIndexTableKlvSegment(UniversalLabel const& label)
{
    return Classification::isIndexTableKlvSegment(label.rawBuffer());
}

bool isFillItem(UniversalLabel const& label) { return Classification::isFillItem(label.rawBuffer()); }
bool isFixedPack(UniversalLabel const& label) { return Classification::isFixedPack(label.rawBuffer()); }
bool isEssence(UniversalLabel const& label) { return Classification::isEssence(label.rawBuffer()); }
bool isMXFDefaultLocalSet(UniversalLabel const& label) { return Classification::isLocalSet(label.rawBuffer()); }

bool isElement(UniversalLabel const& label) { return Classification::matches(label.rawBuffer(), elementKeyPattern); }
// The ninth byte tells private and experimental elements apart, but it counts only after the
// element pattern has matched.
bool isPrivateElement(UniversalLabel const& label) { return isElement(label) && label[8] == 0x0E; }
bool isExperimentalElement(UniversalLabel const& label) { return isElement(label) && label[8] == 0x0F; }

// Bits that are 0 in the mask are ignored. With mask byte 0xF0, 0x12 and 0x15 are equal: their
// difference 0x07 has no bit under the mask.
bool compareMasked(UniversalLabel const& label, UniversalLabel const& other, UniversalLabel const& mask)
{
    for (int i = 0; i < label.size(); ++i) {
        if (((label[i] ^ other[i]) & mask[i]) != 0)
            return false;
    }
    return true;
}

// An n above the label size asks for full equality, and n = 0 is true for any two labels.
bool compareN(UniversalLabel const& label, UniversalLabel const& other, std::uint8_t n)
{
    return compare(label, other) >= std::min<int>(n, label.size());
}

// Returns the number of equal leading bytes, not an ordering: 0 means that the first bytes differ,
// and the label size means that the labels are equal.
std::uint8_t compare(UniversalLabel const& label, UniversalLabel const& other)
{
    auto const* const bytes = label.rawBuffer();
    auto const* const end = bytes + label.size();
    return static_cast<std::uint8_t>(std::mismatch(bytes, end, other.rawBuffer()).first - bytes);
}

} // namespace Quorvel::Types
