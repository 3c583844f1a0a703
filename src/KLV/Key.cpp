/*
 * Builds keys from text or from a value, reads from a key how a local set codes its tags and
 * lengths, and sorts keys into kinds by their bytes. Text goes through KEY_TEXT, and most of the
 * sorting through Classification. The file also holds the one fill item key of the process, whose
 * version byte can be changed at run time.
 */
#include <Quorvel/KLV/Key.h>

#include <Quorvel/KLV/Classification.h>
#include <Quorvel/KLV/IdentifierText.h>
#include <Quorvel/KLV/Value.h>

namespace Quorvel::KLV {

namespace {

constexpr std::uint8_t FILL_ITEM[] = {
    0x06, 0x0E, 0x2B, 0x34, 0x01, 0x01, 0x01, 0x01, 0x03, 0x01, 0x02, 0x10, 0x01, 0x00, 0x00, 0x00};
// Not const, because fillItemKey(version) writes to it.
constinit Key fillKey(FILL_ITEM);

} // namespace

// Points into fillKey itself, so a later change of the version shows here too.
constinit std::uint8_t const* const FILL_ITEM_PACK_KEY = fillKey.rawBuffer();

Key::Key(wchar_t const* text, Types::StringRepresentationEncodingType form)
{
    KEY_TEXT.fromString(text, form, id_.bytes.data());
}

Key::Key(Value& value) { value.readValue(id_.bytes.data(), id_.bytes.size()); }

std::wstring Key::toString(Types::StringRepresentationEncodingType form) const
{
    return KEY_TEXT.toString(rawBuffer(), form);
}

// Bits 3 and 4 of byte 5 choose the length: 0x53 >> 3 & 3 is 2, which gives 2 bytes.
std::uint8_t Key::localTagFieldLength() const
{
    constexpr std::uint8_t LENGTHS[] = {1, 1, 2, 4};
    return isLocalSet(*this) ? LENGTHS[(*this)[5] >> 3 & 3] : 0;
}

// Bits 5 and 6 choose here: 0x53 gives 2 bytes, 0x13 gives 0. So 0 can come from a local set as
// well as from another key.
std::uint8_t Key::lengthFieldLength() const
{
    constexpr std::uint8_t LENGTHS[] = {0, 1, 2, 4};
    return isLocalSet(*this) ? LENGTHS[(*this)[5] >> 5 & 3] : 0;
}

bool isLocalSet(Key const& key) { return Classification::isLocalSet(key.rawBuffer()); }
bool isMXFDefaultLocalSet(Key const& key) { return Classification::isGroup(key.rawBuffer()) && key[5] == 0x53; }
bool isFixedPack(Key const& key) { return Classification::isFixedPack(key.rawBuffer()); }
bool isStructuralMetadataSet(Key const& key) { return Classification::isStructuralMetadataSet(key.rawBuffer()); }
bool isDescriptiveMetadataSet(Key const& key) { return Classification::isDescriptiveMetadataSet(key.rawBuffer()); }
bool isMetadataSet(Key const& key) { return Classification::isMetadataSet(key.rawBuffer()); }
bool isPrivateSet(Key const& key) { return isLocalSet(key) && key[8] == 0x0E; }
bool isIndexTableKlvSegment(Key const& key) { return Classification::isIndexTableKlvSegment(key.rawBuffer()); }
bool isFillItem(Key const& key) { return Classification::isFillItem(key.rawBuffer()); }
bool isEssence(Key const& key) { return Classification::isEssence(key.rawBuffer()); }

Key const& fillItemKey() { return fillKey; }

// Affects everyone who holds the reference or FILL_ITEM_PACK_KEY. The write takes no lock, so no
// other thread may be reading the key meanwhile.
void fillItemKey(std::uint8_t version) { fillKey[7] = version; }

} // namespace Quorvel::KLV
