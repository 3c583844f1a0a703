/*
 * Parses a slice header, which cannot be understood without the parameter sets it refers to. The
 * opening elements come first because they hold pic_parameter_set_id; one load uses it to find the
 * picture parameter set and through that the sequence parameter set, while the other is given
 * both. The rest is then read in three steps that follow the bitstream: picture identity,
 * references and coding parameters. Elements read early, such as slice_type and field_pic_flag,
 * decide which later ones are present, so the order of the steps must not change.
 */
#include <Quorvel/Essence/MPEG/AVC/SliceHeader.h>

#include "LoadPart.h"
#include <Quorvel/Templates/Enforcement.h>

#include <string>

namespace Quorvel::Essence::MPEG::AVC {

namespace {

// Slice types 5 to 9 repeat the kinds of 0 to 4, which is why kind takes the remainder.
constexpr unsigned int SLICE_KINDS = 5;

/// Returns the width of frame_num or pic_order_cnt_lsb from the element `name` of the sequence parameter set.
unsigned int counterBits(std::uint8_t log2_max_minus4, wchar_t const* name)
{
    // The coded value is four less than the width, so 0 to 12 gives 4 to 16 bits. A larger value
    // is refused before it becomes a read width.
    constexpr unsigned int LARGEST = 12;
    if (log2_max_minus4 > LARGEST)
        QUORVEL_THROW(InvalidFormat, (std::wstring(name) + L" must not exceed 12.").c_str());
    return log2_max_minus4 + 4u;
}

/// Returns the index of the last active reference picture of a list, for which the weight table has an entry.
std::uint8_t lastReferenceIndex(bool overridden, std::uint8_t ofSlice, std::uint8_t ofPictureParameterSet)
{
    constexpr std::uint8_t LARGEST_DEFAULT = 15;
    if (overridden)
        return ofSlice;
    return ofPictureParameterSet > LARGEST_DEFAULT ? 1 : ofPictureParameterSet;
}

/// Returns Ceil(Log2(PicSizeInMapUnits / SliceGroupChangeRate + 1)), which is at most 33.
unsigned int changeCycleBits(SequenceParameterSet const& sps, SliceGroup_Changing_Data const& changing)
{
    // The first factor is widened so that the product is formed in 64 bits.
    std::uint64_t const picSizeInMapUnits =
        std::uint64_t{sps.pic_width_in_mbs_minus1 + 1u} * (sps.pic_height_in_map_units_minus1 + 1u);
    std::uint64_t const changeRate = changing.slice_group_change_rate_minus1 + 1u;
    unsigned int bits = 0;
    // This finds the smallest width without floating point, by multiplying the formula through
    // with changeRate. For 99 map units and a rate of 10 the target is 109: 10 << 3 is 80, too
    // small, and 10 << 4 is 160, so the result is 4.
    while (changeRate << bits < picSizeInMapUnits + changeRate)
        ++bits;
    return bits;
}

} // namespace

void SliceHeader::load(
    DataIO::BitSliceReader& reader, NalUnitHeader const& nal, SPSMap const& spsMap, PPSMap const& ppsMap)
{
    loadOpening(reader);
    auto const pps = ppsMap.find(pic_parameter_set_id);
    QUORVEL_ENFORCE(InvalidFormat, pps != ppsMap.end(), "ppsIt != ppsMap.end ()",
        "Did not receive PictureParameterSet referred by pic_parameter_set_id.");
    // The picture parameter set names its sequence parameter set, so this lookup must follow the
    // check above.
    auto const sps = spsMap.find(pps->second->seq_parameter_set_id);
    QUORVEL_ENFORCE(InvalidFormat, sps != spsMap.end(), "spsIt != spsMap.end ()",
        "Did not receive SequenceParameterSet referred by seq_parameter_set_id.");
    loadRest(reader, nal.data, *sps->second, *pps->second);
}

void SliceHeader::load(DataIO::BitSliceReader& reader, NalUnitHeader const& nal, SequenceParameterSet const& sps,
    PictureParameterSet const& pps)
{
    loadOpening(reader);
    loadRest(reader, nal.data, sps, pps);
}

SliceKind SliceHeader::kind() const
{
    // A slice_type of 7 gives kind 2, the same as 2 does. Values of 10 and above are unknown.
    return slice_type < 2 * SLICE_KINDS ? static_cast<SliceKind>(slice_type % SLICE_KINDS) : SliceKind::UNKNOWN;
}

/// Loads the elements that can be read without the parameter sets.
void SliceHeader::loadOpening(DataIO::BitSliceReader& reader)
{
    first_mb_in_slice.load(reader);
    slice_type.load(reader);
    pic_parameter_set_id.load(reader);
}

void SliceHeader::loadRest(DataIO::BitSliceReader& reader, NalUnitHeader::Data const& nal,
    SequenceParameterSet const& sps, PictureParameterSet const& pps)
{
    loadPictureIdentity(reader, nal, sps, pps);
    loadReferences(reader, nal, sps, pps);
    loadCodingParameters(reader, sps, pps);
}

void SliceHeader::loadPictureIdentity(DataIO::BitSliceReader& reader, NalUnitHeader::Data const& nal,
    SequenceParameterSet const& sps, PictureParameterSet const& pps)
{
    // The two values differ just when separate_colour_plane_flag is set for 4:4:4: the array type
    // is then 0 and the format is not.
    if (sps.chromaArrayType() != sps.chromaFormat()) // The colour planes are coded separately.
        colour_plane_id.load(reader);
    frame_num.load(reader, counterBits(sps.log2_max_frame_num_minus4, L"log2_max_frame_num_minus4"));
    // When the sequence has frames only, neither flag is read, and the calls below rely on
    // field_pic_flag being false.
    if (!sps.frame_mbs_only_flag) {
        field_pic_flag.load(reader);
        if (field_pic_flag)
            bottom_field_flag.load(reader);
    }
    if (nal.nal_unit_type == NAL_IDR_SLICE)
        loadPart(idrPicIdData, reader);
    // The parts of the sequence parameter set stand in for pic_order_cnt_type. With type 2 both
    // are null and the slice carries no order count.
    if (sps.picOrderCntType0Data)
        loadPart(picOrderCntType0Data, reader, *sps.picOrderCntType0Data, pps, field_pic_flag);
    if (sps.picOrderCntType1Data && !sps.picOrderCntType1Data->delta_pic_order_always_zero_flag)
        loadPart(picOrderCntType1Data, reader, pps, field_pic_flag);
    if (pps.redundant_pic_cnt_present_flag)
        redundant_pic_cnt.load(reader);
}

void SliceHeader::loadReferences(DataIO::BitSliceReader& reader, NalUnitHeader::Data const& nal,
    SequenceParameterSet const& sps, PictureParameterSet const& pps)
{
    if (isBiPredictive())
        direct_spatial_mv_pred_flag.load(reader);
    if (isPredictive() || isBiPredictive())
        num_ref_idx_active_override_flag.load(reader);
    // Without an override the slice has no counts of its own, and those of the picture parameter
    // set apply.
    if (num_ref_idx_active_override_flag) {
        num_ref_idx_l0_active_minus1.load(reader);
        if (isBiPredictive())
            num_ref_idx_l1_active_minus1.load(reader);
    }
    // These NAL unit types can also reorder by view index, so they need the wider element syntax.
    if (nal.nal_unit_type == NAL_SLICE_EXTENSION || nal.nal_unit_type == NAL_DEPTH_SLICE_EXTENSION)
        refPicListMVCModification.load(reader, slice_type);
    else
        refPicListModification.load(reader, slice_type);
    // P and B slices are governed by different elements. For B slices only the value 1 brings a
    // table in the slice; other values read none.
    if ((pps.weighted_pred_flag && isPredictive()) || (pps.weighted_bipred_idc == 1 && isBiPredictive())) {
        bool const overridden = num_ref_idx_active_override_flag;
        loadPart(predWeightTable, reader, sps,
            lastReferenceIndex(overridden, num_ref_idx_l0_active_minus1, pps.num_ref_idx_l0_default_active_minus1),
            lastReferenceIndex(overridden, num_ref_idx_l1_active_minus1, pps.num_ref_idx_l1_default_active_minus1),
            slice_type);
    }
    // A nal_ref_idc of 0 marks a picture that is not used for reference, so it has no marking
    // commands.
    if (nal.nal_ref_idc != 0)
        loadPart(decRefPicMarking, reader, nal.nal_unit_type == NAL_IDR_SLICE);
}

void SliceHeader::loadCodingParameters(
    DataIO::BitSliceReader& reader, SequenceParameterSet const& sps, PictureParameterSet const& pps)
{
    // Intra slices have no choice of CABAC initialisation table, so the element is absent for
    // them.
    if (pps.entropy_coding_mode_flag && !isIntra())
        cabac_init_idc.load(reader);
    slice_qp_delta.load(reader);
    if (kind() == SliceKind::SP)
        sp_for_switch_flag.load(reader);
    if (kind() == SliceKind::SP || kind() == SliceKind::SI)
        slice_qs_delta.load(reader);
    if (pps.deblocking_filter_control_present_flag) {
        disable_deblocking_filter_idc.load(reader);
        // The value 1 turns the deblocking filter off, which leaves the offsets without a use.
        if (disable_deblocking_filter_idc != 1) {
            slice_alpha_c0_offset_div2.load(reader);
            slice_beta_offset_div2.load(reader);
        }
    }
    // changingData exists for the three map types that evolve over time, so its presence replaces
    // a test of the type. The width needs both parameter sets.
    if (pps.sliceGroupData && pps.sliceGroupData->changingData)
        slice_group_change_cycle.load(reader, changeCycleBits(sps, *pps.sliceGroupData->changingData));
}

void IDRPicIdData::load(DataIO::BitSliceReader& reader)
{
    // The position must be taken before idr_pic_id is read, since reading moves it.
    bitOffset = reader.bitOffset();
    // Within a partly read byte the absolute offset is taken to be one past that byte. With a bit
    // offset of 3 and an absolute offset of 120, the element starts in byte 119.
    byteOffset = reader.absoluteOffset() - (bitOffset == 0 ? 0 : 1);
    idr_pic_id.load(reader);
}

void SliceHeader_PicOrderCntType_0_Data::load(DataIO::BitSliceReader& reader,
    SequenceParameterSet_PicOrderCntType_0_Data const& sequenceData, PictureParameterSet const& pps, bool fieldPicture)
{
    pic_order_cnt_lsb.load(
        reader, counterBits(sequenceData.log2_max_pic_order_cnt_lsb_minus4, L"log2_max_pic_order_cnt_lsb_minus4"));
    // A field picture has no second field to give a difference for, so the element is limited to
    // frames.
    if (pps.bottom_field_pic_order_in_frame_present_flag && !fieldPicture)
        delta_pic_order_cnt_bottom.load(reader);
}

void SliceHeader_PicOrderCntType_1_Data::load(
    DataIO::BitSliceReader& reader, PictureParameterSet const& pps, bool fieldPicture)
{
    // The first delta is always present in this part; the caller makes the part only when
    // delta_pic_order_always_zero_flag is clear.
    delta_pic_order_cnt[0].load(reader);
    if (pps.bottom_field_pic_order_in_frame_present_flag && !fieldPicture)
        delta_pic_order_cnt[1].load(reader);
}

} // namespace Quorvel::Essence::MPEG::AVC
