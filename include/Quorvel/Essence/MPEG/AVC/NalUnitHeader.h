#pragma once

#include <Quorvel/DataIO/Chain.h>
#include <Quorvel/Essence/MPEG/AVC/SyntaxElements.h>

namespace Quorvel::Essence::MPEG::AVC {

/// These are the values of nal_unit_type (Table 7-1) that the library tells apart.
enum NalUnitType : std::uint8_t {
    NAL_SLICE = 1,
    NAL_SLICE_DATA_PARTITION_A = 2,
    NAL_IDR_SLICE = 5,
    NAL_SEI = 6,
    NAL_SEQUENCE_PARAMETER_SET = 7,
    NAL_PICTURE_PARAMETER_SET = 8,
    NAL_ACCESS_UNIT_DELIMITER = 9,
    NAL_RESERVED_17 = 17,
    NAL_RESERVED_18 = 18,
    NAL_SLICE_EXTENSION = 20,
    NAL_DEPTH_SLICE_EXTENSION = 21,
};

/// The first byte of a NAL unit (clause 7.3.1). The chain holds that byte; header extensions stay in the reader.
struct NalUnitHeader : DataIO::Chain {
    struct Data {
        U8<1> forbidden_zero_bit;
        U8<2> nal_ref_idc;
        U8<5> nal_unit_type;
    };

    void load(DataIO::BitSliceReader& reader);

    Data data;
};

} // namespace Quorvel::Essence::MPEG::AVC
