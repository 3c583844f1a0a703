#pragma once

#include <Quorvel/Essence/MPEG/AVC/NalUnitHeader.h>
#include <Quorvel/Essence/MPEG/AVC/PictureParameterSet.h>
#include <Quorvel/Essence/MPEG/AVC/SequenceParameterSet.h>

#include <array>
#include <map>
#include <vector>

namespace Quorvel::Essence::MPEG::AVC {

/// These maps hold parameter sets under their identifiers.
using SPSMap = std::map<std::uint8_t, Templates::SharedPtr<SequenceParameterSet>>;
using PPSMap = std::map<std::uint8_t, Templates::SharedPtr<PictureParameterSet>>;

/// The kind of a slice (Table 7-6). The values 5 to 9 of slice_type mean the same as 0 to 4; higher ones are unknown.
enum class SliceKind { P, B, I, SP, SI, UNKNOWN };

struct IDRPicIdData {
    QUORVEL_CLASS_ALLOCATION;
    void load(DataIO::BitSliceReader& reader);

    UE16 idr_pic_id;
    /// These two locate the first bit of idr_pic_id in the stream. Bit 0 is the most significant one of its byte.
    std::uint64_t byteOffset = 0;
    std::uint64_t bitOffset = 0;
};

struct SliceHeader_PicOrderCntType_0_Data {
    QUORVEL_CLASS_ALLOCATION;
    void load(DataIO::BitSliceReader& reader, SequenceParameterSet_PicOrderCntType_0_Data const& sequenceData,
        PictureParameterSet const& pps, bool fieldPicture);

    U16 pic_order_cnt_lsb;
    SE32 delta_pic_order_cnt_bottom;
};

struct SliceHeader_PicOrderCntType_1_Data {
    QUORVEL_CLASS_ALLOCATION;
    void load(DataIO::BitSliceReader& reader, PictureParameterSet const& pps, bool fieldPicture);

    std::array<SE32, 2> delta_pic_order_cnt;
};

/// The weights of one reference picture. The chroma arrays hold Cb and then Cr.
struct PredWeight {
    void load(DataIO::BitSliceReader& reader, SequenceParameterSet const& sps);

    Flag luma_weight_flag;
    SE8 luma_weight;
    SE8 luma_offset;
    Flag chroma_weight_flag;
    std::array<SE8, 2> chroma_weight;
    std::array<SE8, 2> chroma_offset;
};

/// The prediction weight table (clause 7.3.3.2).
struct PredWeightTable {
    QUORVEL_CLASS_ALLOCATION;
    void load(DataIO::BitSliceReader& reader, SequenceParameterSet const& sps,
        std::uint8_t num_ref_idx_l0_active_minus1, std::uint8_t num_ref_idx_l1_active_minus1, std::uint8_t slice_type);

    UE8 luma_log2_weight_denom;
    UE8 chroma_log2_weight_denom;
    std::vector<PredWeight> l0;
    std::vector<PredWeight> l1;
};

/// The decoded reference picture marking (clause 7.3.3.3). The list of operations is not kept: each element holds the
/// value of the last operation that had it.
struct DecRefPicMarking {
    QUORVEL_CLASS_ALLOCATION;
    void load(DataIO::BitSliceReader& reader, bool idrPicture);

    Flag no_output_of_prior_pics_flag;
    Flag long_term_reference_flag;
    Flag adaptive_ref_pic_marking_mode_flag;
    UE8 memory_management_control_operation;
    UE8 difference_of_pic_nums_minus1;
    UE8 long_term_pic_num;
    UE8 long_term_frame_idx;
    UE8 max_long_term_frame_idx_plus1;
};

/// A slice header (clause 7.3.3). A copy shares the optional parts with its original.
struct SliceHeader {
    struct RefPicListElement {
        void load(DataIO::BitSliceReader& reader);

        UE8 modification_of_pic_nums_idc;
        UE8 abs_diff_pic_num_minus1;
        UE8 long_term_pic_num;
    };

    struct RefPicListMVCElement : RefPicListElement {
        void load(DataIO::BitSliceReader& reader);

        UE8 abs_diff_view_idx_minus1;
    };

    /// The modification of the reference picture lists (clause 7.3.3.1). Each list keeps the element that ends it.
    template <typename Element>
    struct RefPicListModificationAbstract {
        void load(DataIO::BitSliceReader& reader, std::uint8_t slice_type);

        Flag ref_pic_list_modification_flag_l0;
        std::vector<Element> l0;
        Flag ref_pic_list_modification_flag_l1;
        std::vector<Element> l1;
    };

    /// Loads the header with the parameter sets that it names. Throws InvalidFormat when the maps lack one of them.
    void load(DataIO::BitSliceReader& reader, NalUnitHeader const& nal, SPSMap const& spsMap, PPSMap const& ppsMap);
    /// Loads the header with the given parameter sets, whichever it names.
    void load(DataIO::BitSliceReader& reader, NalUnitHeader const& nal, SequenceParameterSet const& sps,
        PictureParameterSet const& pps);

    SliceKind kind() const;
    /// Says whether this is an I or SI slice.
    bool isIntra() const { return kind() == SliceKind::I || kind() == SliceKind::SI; }
    /// Says whether this is a P or SP slice.
    bool isPredictive() const { return kind() == SliceKind::P || kind() == SliceKind::SP; }
    bool isBiPredictive() const { return kind() == SliceKind::B; }

    UE32 first_mb_in_slice;
    UE8 slice_type;
    UE8 pic_parameter_set_id;
    U8<2> colour_plane_id;
    U32 frame_num;
    Flag field_pic_flag;
    Flag bottom_field_flag;
    Templates::SharedPtr<IDRPicIdData> idrPicIdData;
    Templates::SharedPtr<SliceHeader_PicOrderCntType_0_Data> picOrderCntType0Data;
    Templates::SharedPtr<SliceHeader_PicOrderCntType_1_Data> picOrderCntType1Data;
    UE8 redundant_pic_cnt;
    Flag direct_spatial_mv_pred_flag;
    Flag num_ref_idx_active_override_flag;
    UE8 num_ref_idx_l0_active_minus1;
    UE8 num_ref_idx_l1_active_minus1;
    RefPicListModificationAbstract<RefPicListMVCElement> refPicListMVCModification;
    RefPicListModificationAbstract<RefPicListElement> refPicListModification;
    Templates::SharedPtr<PredWeightTable> predWeightTable;
    Templates::SharedPtr<DecRefPicMarking> decRefPicMarking;
    UE8 cabac_init_idc;
    SE8 slice_qp_delta;
    Flag sp_for_switch_flag;
    SE8 slice_qs_delta;
    UE8 disable_deblocking_filter_idc;
    SE8 slice_alpha_c0_offset_div2;
    SE8 slice_beta_offset_div2;
    U64 slice_group_change_cycle;

private:
    void loadOpening(DataIO::BitSliceReader& reader);
    void loadRest(DataIO::BitSliceReader& reader, NalUnitHeader::Data const& nal, SequenceParameterSet const& sps,
        PictureParameterSet const& pps);
    void loadPictureIdentity(DataIO::BitSliceReader& reader, NalUnitHeader::Data const& nal,
        SequenceParameterSet const& sps, PictureParameterSet const& pps);
    void loadReferences(DataIO::BitSliceReader& reader, NalUnitHeader::Data const& nal, SequenceParameterSet const& sps,
        PictureParameterSet const& pps);
    void loadCodingParameters(
        DataIO::BitSliceReader& reader, SequenceParameterSet const& sps, PictureParameterSet const& pps);
};

} // namespace Quorvel::Essence::MPEG::AVC
