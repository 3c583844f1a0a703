/*
 * Models the optional tail of a sequence parameter set that describes display, timing and
 * buffering. VUIParameters is the root: its flags tell which optional parts the stream carries,
 * and those parts hang from shared pointers, so test a pointer before following it. The HRD part
 * matters beyond this structure, because its length fields set the bit widths of delays in picture
 * timing messages.
 */
#pragma once

#include <Quorvel/Essence/MPEG/AVC/SyntaxElements.h>
#include <Quorvel/Templates/SharedPtr.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <vector>

namespace Quorvel::Essence::MPEG::AVC {

struct HRDParameters_SchedSelIdx_Data {
    void load(DataIO::BitSliceReader& reader);

    // The rate in bits per second is (bit_rate_value_minus1 + 1) * 2^(6 + bit_rate_scale): 15624
    // with scale 0 gives 15625 * 64 = 1000000.
    UE32 bit_rate_value_minus1;
    UE32 cpb_size_value_minus1;
    Flag cbr_flag;
};

/// The parameters of a hypothetical reference decoder (clause E.1.2).
struct HRDParameters {
    QUORVEL_CLASS_ALLOCATION;
    void load(DataIO::BitSliceReader& reader);

    UE8 cpb_cnt_minus1;
    U8<4> bit_rate_scale;
    U8<4> cpb_size_scale;
    // Has cpb_cnt_minus1 + 1 entries, so a count field of 0 still means one.
    std::vector<HRDParameters_SchedSelIdx_Data> schedSelIdxData;
    U8<5> initial_cpb_removal_delay_length_minus1;
    // One less than the width of cpb_removal_delay in bits: 23 means 24 bits.
    U8<5> cpb_removal_delay_length_minus1;
    U8<5> dpb_output_delay_length_minus1;
    // Unlike the lengths above, this is the width itself, and 0 means that time_offset is absent.
    U8<5> time_offset_length;
};

struct VUIParameters_AspectRatioInfo_Data {
    QUORVEL_CLASS_ALLOCATION;
    /// This aspect_ratio_idc says that sar_width and sar_height follow.
    static constexpr std::uint8_t EXTENDED_SAR = 255;

    void load(DataIO::BitSliceReader& reader);

    U8<8> aspect_ratio_idc;
    U16 sar_width;
    U16 sar_height;
};

struct VUIParameters_VideoSignalType_Data {
    QUORVEL_CLASS_ALLOCATION;
    void load(DataIO::BitSliceReader& reader);

    U8<3> video_format;
    Flag video_full_range_flag;
    Flag colour_description_present_flag;
    // Without a colour description this stays 0, whereas the standard infers 2 (unspecified), so
    // test colour_description_present_flag first.
    U8<8> colour_primaries;
    U8<8> transfer_characteristics;
    U8<8> matrix_coefficients;
};

struct VUIParameters_BitstreamRestriction_Data {
    QUORVEL_CLASS_ALLOCATION;
    void load(DataIO::BitSliceReader& reader);

    Flag motion_vectors_over_pic_boundaries_flag;
    UE8 max_bytes_per_pic_denom;
    UE8 max_bits_per_mb_denom;
    UE8 log2_max_mv_length_horizontal;
    UE8 log2_max_mv_length_vertical;
    UE32 max_num_reorder_frames;
    UE32 max_dec_frame_buffering;
};

/// The video usability information at the end of a sequence parameter set (clause E.1.1).
struct VUIParameters {
    QUORVEL_CLASS_ALLOCATION;
    void load(DataIO::BitSliceReader& reader);

    Flag aspect_ratio_info_present_flag;
    Templates::SharedPtr<VUIParameters_AspectRatioInfo_Data> aspectRatioInfoData;
    Flag overscan_info_present_flag;
    Flag overscan_appropriate_flag;
    Flag video_signal_type_present_flag;
    Templates::SharedPtr<VUIParameters_VideoSignalType_Data> videoSignalTypeData;
    Flag chroma_loc_info_present_flag;
    UE8 chroma_sample_loc_type_top_field;
    UE8 chroma_sample_loc_type_bottom_field;
    Flag timing_info_present_flag;
    U32 num_units_in_tick;
    // A frame lasts two ticks: 60000 with num_units_in_tick 1001 gives 30000/1001 frames per
    // second.
    U32 time_scale;
    Flag fixed_frame_rate_flag;
    Flag nal_hrd_parameters_present_flag;
    Templates::SharedPtr<HRDParameters> nalHrdParameters;
    Flag vcl_hrd_parameters_present_flag;
    Templates::SharedPtr<HRDParameters> vclHrdParameters;
    // Present in the stream only if at least one of the two HRD flags is set.
    Flag low_delay_hrd_flag;
    Flag pic_struct_present_flag;
    Flag bitstream_restriction_flag;
    Templates::SharedPtr<VUIParameters_BitstreamRestriction_Data> bitstreamRestrictionData;
};

} // namespace Quorvel::Essence::MPEG::AVC
