#include "TrackNumbers.h"

#include <Quorvel/KLV/Constant.h>

namespace Quorvel::MXFIO {

bool isSameElement(KLV::Key const& key, KLV::Key const& other)
{
    constexpr KLV::Bytes MASK("ff.ff.ff.ff.ff.ff.ff.ff.fc.f8.ff.ff.ff.00.ff.ff");
    std::uint8_t differences = 0;
    for (int i = 0; i < key.size(); ++i)
        differences |= (key[i] ^ other[i]) & MASK.values[i];
    return differences == 0;
}

} // namespace Quorvel::MXFIO
