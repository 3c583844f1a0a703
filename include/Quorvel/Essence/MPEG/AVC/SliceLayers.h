#pragma once

#include <Quorvel/Essence/MPEG/AVC/SliceHeader.h>

namespace Quorvel::Essence::MPEG::AVC {

// Each of these structures loads what precedes the slice data in its NAL unit, and its chain holds those bytes.

/// The beginning of a NAL unit of type 1 or 5.
struct SliceLayerWithoutPartitioning : DataIO::Chain {
    void load(DataIO::BitSliceReader& reader, NalUnitHeader const& nal, SPSMap const& spsMap, PPSMap const& ppsMap);
    void load(DataIO::BitSliceReader& reader, NalUnitHeader const& nal, SequenceParameterSet const& sps,
        PictureParameterSet const& pps);

    SliceHeader sliceHeader;
};

/// The beginning of a NAL unit of type 2.
struct SliceDataPartitionALayer : DataIO::Chain {
    void load(DataIO::BitSliceReader& reader, NalUnitHeader const& nal, SPSMap const& spsMap, PPSMap const& ppsMap);
    void load(DataIO::BitSliceReader& reader, NalUnitHeader const& nal, SequenceParameterSet const& sps,
        PictureParameterSet const& pps);

    SliceHeader sliceHeader;
    UE32 slice_id;
};

/// The beginning that the partitions B and C have in common.
struct ResidualDataPartitionLayer : DataIO::Chain {
    void load(DataIO::BitSliceReader& reader, PictureParameterSet const& pps);

    UE32 slice_id;
    UE32 redundant_pic_cnt;
};

/// The beginning of a NAL unit of type 3.
struct SliceDataPartitionBLayer : ResidualDataPartitionLayer {};

/// The beginning of a NAL unit of type 4.
struct SliceDataPartitionCLayer : ResidualDataPartitionLayer {};

} // namespace Quorvel::Essence::MPEG::AVC
