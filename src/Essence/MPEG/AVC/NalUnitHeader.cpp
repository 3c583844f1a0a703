/*
 * Reads the three fields of a NAL unit header into data in bitstream order, under a scoped cache
 * guard.
 */
#include <Quorvel/Essence/MPEG/AVC/NalUnitHeader.h>

#include <Quorvel/Utils/ScopedCacheReader.h>

namespace Quorvel::Essence::MPEG::AVC {

void NalUnitHeader::load(DataIO::BitSliceReader& reader)
{
    Utils::ScopedCacheReader const rawBytes(*this, reader);
    data.forbidden_zero_bit.load(reader);
    data.nal_ref_idc.load(reader);
    data.nal_unit_type.load(reader);
}

} // namespace Quorvel::Essence::MPEG::AVC
