#include "TrackNumbers.h"

#include <Quorvel/KLV/Constant.h>
#include <Quorvel/MXFIO/EssenceUtils.h>

namespace Quorvel::MXFIO {

// The lowest bits of the two bytes that name the registering organisation may differ, as in isSameElement.
bool isElement(KLV::Key const& key)
{
    return (key[8] & 0xFC) == 0x0C && (key[9] & 0xF8) == 0x00 && key[10] == 0x03 && key[11] == 0x01;
}

bool isEssenceElement(KLV::Key const& key)
{
    std::uint8_t const itemType = itemTypeOf(key2TrackNumber(key));
    return isElement(key) && itemType != ItemType::CP_SYSTEM && itemType != ItemType::GC_SYSTEM;
}

bool isSameElement(KLV::Key const& key, KLV::Key const& other)
{
    constexpr KLV::Bytes MASK("ff.ff.ff.ff.ff.ff.ff.ff.fc.f8.ff.ff.ff.00.ff.ff");
    std::uint8_t differences = 0;
    for (int i = 0; i < key.size(); ++i)
        differences |= (key[i] ^ other[i]) & MASK.values[i];
    return differences == 0;
}

} // namespace Quorvel::MXFIO
