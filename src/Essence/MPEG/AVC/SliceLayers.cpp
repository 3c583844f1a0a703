/*
 * Reads the leading elements of slice NAL units, with a cache guard around each load. Whole slices
 * and partition A begin with a slice header, and their two overloads differ in whether the
 * parameter sets are looked up in maps or given directly. The remaining partition layer has no
 * slice header of its own.
 */
#include <Quorvel/Essence/MPEG/AVC/SliceLayers.h>

#include <Quorvel/Utils/ScopedCacheReader.h>

namespace Quorvel::Essence::MPEG::AVC {

void SliceLayerWithoutPartitioning::load(
    DataIO::BitSliceReader& reader, NalUnitHeader const& nal, SPSMap const& spsMap, PPSMap const& ppsMap)
{
    Utils::ScopedCacheReader const rawBytes(*this, reader);
    sliceHeader.load(reader, nal, spsMap, ppsMap);
}

void SliceLayerWithoutPartitioning::load(DataIO::BitSliceReader& reader, NalUnitHeader const& nal,
    SequenceParameterSet const& sps, PictureParameterSet const& pps)
{
    Utils::ScopedCacheReader const rawBytes(*this, reader);
    sliceHeader.load(reader, nal, sps, pps);
}

void SliceDataPartitionALayer::load(
    DataIO::BitSliceReader& reader, NalUnitHeader const& nal, SPSMap const& spsMap, PPSMap const& ppsMap)
{
    Utils::ScopedCacheReader const rawBytes(*this, reader);
    sliceHeader.load(reader, nal, spsMap, ppsMap);
    // The id follows the header directly, so it can be read only after the header has been parsed
    // to its exact end.
    slice_id.load(reader);
}

void SliceDataPartitionALayer::load(DataIO::BitSliceReader& reader, NalUnitHeader const& nal,
    SequenceParameterSet const& sps, PictureParameterSet const& pps)
{
    Utils::ScopedCacheReader const rawBytes(*this, reader);
    sliceHeader.load(reader, nal, sps, pps);
    slice_id.load(reader);
}

// With no header here to name a picture parameter set, the caller must pass the one that the
// matching partition A uses. A wrong one could misjudge whether redundant_pic_cnt is present.
void ResidualDataPartitionLayer::load(DataIO::BitSliceReader& reader, PictureParameterSet const& pps)
{
    Utils::ScopedCacheReader const rawBytes(*this, reader);
    slice_id.load(reader);
    if (pps.redundant_pic_cnt_present_flag)
        redundant_pic_cnt.load(reader);
}

} // namespace Quorvel::Essence::MPEG::AVC
