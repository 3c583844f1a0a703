#pragma once

#include <Quorvel/DataIO/Chain.h>
#include <Quorvel/Essence/MPEG/AVC/VUIParameters.h>

#include <array>
#include <vector>

namespace Quorvel::Essence::MPEG::AVC {

/// These are the values of profile_idc that the library tells apart.
enum ProfileIdc : std::uint8_t {
    PROFILE_BASELINE = 66,
    PROFILE_MAIN = 77,
    PROFILE_EXTENDED = 88,
    PROFILE_HIGH = 100,
    PROFILE_HIGH_10 = 110,
    PROFILE_HIGH_4_2_2 = 122,
    PROFILE_HIGH_4_4_4 = 144,
};

/// A scaling list (clause 7.3.2.1.1.1). The entries of a list that is not present are 0.
struct SeqScalingList {
    virtual ~SeqScalingList() = default;

    Flag seq_scaling_list_present_flag;
    bool useDefaultScalingMatrixFlag = false;
};

struct SeqScalingList_4x4 : SeqScalingList {
    void load(DataIO::BitSliceReader& reader);

    std::array<std::uint8_t, 16> scalingList{};
};

struct SeqScalingList_8x8 : SeqScalingList {
    void load(DataIO::BitSliceReader& reader);

    std::array<std::uint8_t, 64> scalingList{};
};

struct SeqScalingMatrix {
    QUORVEL_CLASS_ALLOCATION;
    void load(DataIO::BitSliceReader& reader, std::uint8_t chroma_format_idc);

    std::vector<SeqScalingList_4x4> list4x4;
    std::vector<SeqScalingList_8x8> list8x8;
};

/// The elements of a sequence parameter set that only the High profiles and their relatives have.
struct HighProfileOnlyData {
    QUORVEL_CLASS_ALLOCATION;
    enum ChromaFormat : std::uint8_t {
        ChromaFormat_Monochrome,
        ChromaFormat_4_2_0,
        ChromaFormat_4_2_2,
        ChromaFormat_4_4_4,
    };

    void load(DataIO::BitSliceReader& reader);

    UE8 chroma_format_idc;
    Flag separate_colour_plane_flag;
    UE8 bit_depth_luma_minus8;
    UE8 bit_depth_chroma_minus8;
    Flag qpprime_y_zero_transform_bypass_flag;
    Flag seq_scaling_matrix_present_flag;
    Templates::SharedPtr<SeqScalingMatrix> seqScalingMatrix;
};

struct SequenceParameterSet_PicOrderCntType_0_Data {
    QUORVEL_CLASS_ALLOCATION;
    void load(DataIO::BitSliceReader& reader);

    UE8 log2_max_pic_order_cnt_lsb_minus4;
};

struct SequenceParameterSet_PicOrderCntType_1_Data {
    QUORVEL_CLASS_ALLOCATION;
    void load(DataIO::BitSliceReader& reader);

    Flag delta_pic_order_always_zero_flag;
    SE32 offset_for_non_ref_pic;
    SE32 offset_for_top_to_bottom_field;
    UE8 num_ref_frames_in_pic_order_cnt_cycle;
    std::vector<SE32> offset_for_ref_frame;
};

/// A sequence parameter set (clause 7.3.2.1.1). Its values are kept as they were read, without a check of their ranges.
/// The chain holds the bytes from which it was loaded; the trailing bits stay in the reader.
struct SequenceParameterSet : DataIO::Chain {
    void load(DataIO::BitSliceReader& reader);

    /// Returns chroma_format_idc, which is 4:2:0 where the profile has no such element.
    std::uint8_t chromaFormat() const;
    /// Returns the standard's ChromaArrayType.
    std::uint8_t chromaArrayType() const;

    U8<8> profile_idc;
    Flag constraint_set0_flag;
    Flag constraint_set1_flag;
    Flag constraint_set2_flag;
    Flag constraint_set3_flag;
    Flag constraint_set4_flag;
    Flag constraint_set5_flag;
    U8<2> reserved_zero_2bits;
    U8<8> level_idc;
    UE8 seq_parameter_set_id;
    Templates::SharedPtr<HighProfileOnlyData> highProfileOnlyData;
    UE8 log2_max_frame_num_minus4;
    UE8 pic_order_cnt_type;
    Templates::SharedPtr<SequenceParameterSet_PicOrderCntType_0_Data> picOrderCntType0Data;
    Templates::SharedPtr<SequenceParameterSet_PicOrderCntType_1_Data> picOrderCntType1Data;
    UE16 max_num_ref_frames;
    Flag gaps_in_frame_num_value_allowed_flag;
    UE16 pic_width_in_mbs_minus1;
    UE16 pic_height_in_map_units_minus1;
    Flag frame_mbs_only_flag;
    Flag mb_adaptive_frame_field_flag;
    Flag direct_8x8_inference_flag;
    Flag frame_cropping_flag;
    UE32 frame_crop_left_offset;
    UE32 frame_crop_right_offset;
    UE32 frame_crop_top_offset;
    UE32 frame_crop_bottom_offset;
    Flag vui_parameters_present_flag;
    Templates::SharedPtr<VUIParameters> vuiParameters;
};

} // namespace Quorvel::Essence::MPEG::AVC
