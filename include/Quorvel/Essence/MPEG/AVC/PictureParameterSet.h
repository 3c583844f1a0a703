#pragma once

#include <Quorvel/DataIO/Chain.h>
#include <Quorvel/Essence/MPEG/AVC/SyntaxElements.h>
#include <Quorvel/Templates/SharedPtr.h>

#include <vector>

namespace Quorvel::Essence::MPEG::AVC {

struct SliceGroup_Interleaved_Data {
    QUORVEL_CLASS_ALLOCATION;
    void load(DataIO::BitSliceReader& reader, std::uint8_t num_slice_groups_minus1);

    std::vector<UE32> run_length_minus1;
};

struct SliceGroup_ForegroundAndLeftover_Data {
    QUORVEL_CLASS_ALLOCATION;
    struct SliceGroup_ForegroundAndLeftover_Group_Data {
        void load(DataIO::BitSliceReader& reader);

        UE16 top_left;
        UE16 bottom_right;
    };

    void load(DataIO::BitSliceReader& reader, std::uint8_t num_slice_groups_minus1);

    /// The last slice group is the leftover and has no entry.
    std::vector<SliceGroup_ForegroundAndLeftover_Group_Data> groups;
};

struct SliceGroup_Changing_Data {
    QUORVEL_CLASS_ALLOCATION;
    void load(DataIO::BitSliceReader& reader);

    Flag slice_group_change_direction_flag;
    UE16 slice_group_change_rate_minus1;
};

struct SliceGroup_ExplicitAssignment_Data {
    QUORVEL_CLASS_ALLOCATION;
    void load(DataIO::BitSliceReader& reader, std::uint8_t num_slice_groups_minus1);

    UE16 pic_size_in_map_units_minus1;
    std::vector<U8<8>> slice_group_id;
};

/// The map of slice groups. slice_group_map_type decides which one of the parts exists; a dispersed map has none.
struct SliceGroup_Data {
    QUORVEL_CLASS_ALLOCATION;
    void load(DataIO::BitSliceReader& reader, std::uint8_t num_slice_groups_minus1);

    UE8 slice_group_map_type;
    Templates::SharedPtr<SliceGroup_Interleaved_Data> interleavedData;
    Templates::SharedPtr<SliceGroup_ForegroundAndLeftover_Data> foregroundAndLeftoverData;
    Templates::SharedPtr<SliceGroup_Changing_Data> changingData;
    Templates::SharedPtr<SliceGroup_ExplicitAssignment_Data> explicitAssignmentData;
};

/// A picture parameter set (clause 7.3.2.2) as far as slice headers depend on it. The chain holds the bytes from which
/// it was loaded; transform_8x8_mode_flag and what follows stay in the reader.
struct PictureParameterSet : DataIO::Chain {
    void load(DataIO::BitSliceReader& reader);

    UE8 pic_parameter_set_id;
    UE8 seq_parameter_set_id;
    Flag entropy_coding_mode_flag;
    Flag bottom_field_pic_order_in_frame_present_flag;
    UE8 num_slice_groups_minus1;
    Templates::SharedPtr<SliceGroup_Data> sliceGroupData;
    UE8 num_ref_idx_l0_default_active_minus1;
    UE8 num_ref_idx_l1_default_active_minus1;
    Flag weighted_pred_flag;
    U8<2> weighted_bipred_idc;
    SE8 pic_init_qp_minus26;
    SE8 pic_init_qs_minus26;
    SE8 chroma_qp_index_offset;
    Flag deblocking_filter_control_present_flag;
    Flag constrained_intra_pred_flag;
    Flag redundant_pic_cnt_present_flag;
};

} // namespace Quorvel::Essence::MPEG::AVC
