/*
 * Parses a sequence parameter set, whose early elements decide which later ones exist. Optional
 * groups are made as separate parts, and a null pointer tells later code that the group was
 * absent. The slice header relies on this for the picture order count parts, and chromaFormat for
 * the high profile part. The chroma format also steers the number of scaling lists here and,
 * through chromaArrayType, the chroma weights of a slice.
 */
#include <Quorvel/Essence/MPEG/AVC/SequenceParameterSet.h>

#include "LoadPart.h"
#include <Quorvel/Utils/ScopedCacheReader.h>

#include <algorithm>
#include <span>

namespace Quorvel::Essence::MPEG::AVC {

namespace {

bool hasHighProfileData(std::uint8_t profile_idc)
{
    // A profile in this list has the extra chroma, bit depth and scaling elements: 100 is in it,
    // 77 is not. A wrong entry would shift the reading of everything after seq_parameter_set_id.
    constexpr std::uint8_t PROFILES[] = {44, 83, 86, 100, 110, 118, 122, 128, 134, 135, 138, 139, 144, 244};
    return std::ranges::find(PROFILES, profile_idc) != std::end(PROFILES);
}

// Decodes a list coded as differences between neighbouring entries, starting from 8. Deltas of 2
// and 3 give 10 and 13. Once nextScale becomes 0, no more deltas are read and the last scale fills
// the remaining entries.
void loadScalingList(SeqScalingList& list, DataIO::BitSliceReader& reader, std::span<std::uint8_t> entries)
{
    list.seq_scaling_list_present_flag.load(reader);
    if (!list.seq_scaling_list_present_flag)
        return;
    int lastScale = 8;
    int nextScale = 8;
    for (std::size_t j = 0; j < entries.size(); ++j) {
        if (nextScale != 0) {
            SE8 delta_scale;
            delta_scale.load(reader);
            // Adding 256 keeps the sum from going negative before the remainder is taken: from 8,
            // a delta of -10 gives 254 and a delta of -8 gives 0.
            nextScale = (lastScale + delta_scale + 256) % 256;
            // A zero on the very first entry selects the default matrix. The flag then stays set,
            // because later rounds skip this block; the entries are all filled with 8 in that
            // case.
            list.useDefaultScalingMatrixFlag = j == 0 && nextScale == 0;
        }
        entries[j] = static_cast<std::uint8_t>(nextScale == 0 ? lastScale : nextScale);
        lastScale = entries[j];
    }
}

} // namespace

void SequenceParameterSet::load(DataIO::BitSliceReader& reader)
{
    Utils::ScopedCacheReader const rawBytes(*this, reader);
    profile_idc.load(reader);
    constraint_set0_flag.load(reader);
    constraint_set1_flag.load(reader);
    constraint_set2_flag.load(reader);
    constraint_set3_flag.load(reader);
    constraint_set4_flag.load(reader);
    constraint_set5_flag.load(reader);
    reserved_zero_2bits.load(reader);
    level_idc.load(reader);
    seq_parameter_set_id.load(reader);
    if (hasHighProfileData(profile_idc))
        loadPart(highProfileOnlyData, reader);
    log2_max_frame_num_minus4.load(reader);
    pic_order_cnt_type.load(reader);
    // Type 2 has no elements of its own, so neither part is made for it.
    if (pic_order_cnt_type == 0)
        loadPart(picOrderCntType0Data, reader);
    else if (pic_order_cnt_type == 1)
        loadPart(picOrderCntType1Data, reader);
    max_num_ref_frames.load(reader);
    gaps_in_frame_num_value_allowed_flag.load(reader);
    pic_width_in_mbs_minus1.load(reader);
    pic_height_in_map_units_minus1.load(reader);
    frame_mbs_only_flag.load(reader);
    // Macroblock adaptive coding is possible only where field coding is allowed, so the flag is
    // absent for streams of frames alone.
    if (!frame_mbs_only_flag)
        mb_adaptive_frame_field_flag.load(reader);
    direct_8x8_inference_flag.load(reader);
    frame_cropping_flag.load(reader);
    if (frame_cropping_flag) {
        frame_crop_left_offset.load(reader);
        frame_crop_right_offset.load(reader);
        frame_crop_top_offset.load(reader);
        frame_crop_bottom_offset.load(reader);
    }
    vui_parameters_present_flag.load(reader);
    if (vui_parameters_present_flag)
        loadPart(vuiParameters, reader);
}

std::uint8_t SequenceParameterSet::chromaFormat() const
{
    // Profiles without the high profile elements do not code a chroma format, and the standard
    // infers 4:2:0 for them.
    if (!highProfileOnlyData)
        return HighProfileOnlyData::ChromaFormat_4_2_0;
    return highProfileOnlyData->chroma_format_idc;
}

std::uint8_t SequenceParameterSet::chromaArrayType() const
{
    // The pointer is safe to follow on the right of the test: without highProfileOnlyData,
    // chromaFormat gives 4:2:0 and the left side is already false.
    bool const separatePlanes =
        chromaFormat() == HighProfileOnlyData::ChromaFormat_4_4_4 && highProfileOnlyData->separate_colour_plane_flag;
    // Separately coded planes are treated like monochrome, so 4:4:4 gives 0 here while
    // chromaFormat still gives its own value. The slice header uses this difference to detect
    // separate planes.
    return separatePlanes ? 0 : chromaFormat();
}

void HighProfileOnlyData::load(DataIO::BitSliceReader& reader)
{
    chroma_format_idc.load(reader);
    if (chroma_format_idc == ChromaFormat_4_4_4)
        separate_colour_plane_flag.load(reader);
    bit_depth_luma_minus8.load(reader);
    bit_depth_chroma_minus8.load(reader);
    qpprime_y_zero_transform_bypass_flag.load(reader);
    seq_scaling_matrix_present_flag.load(reader);
    if (seq_scaling_matrix_present_flag)
        loadPart(seqScalingMatrix, reader, chroma_format_idc);
}

void SeqScalingMatrix::load(DataIO::BitSliceReader& reader, std::uint8_t chroma_format_idc)
{
    // The sizes must be set before loading, as they fix how many present flags are read: 6 + 6 =
    // 12 for 4:4:4 and 6 + 2 = 8 otherwise.
    list4x4.resize(6);
    list8x8.resize(chroma_format_idc == HighProfileOnlyData::ChromaFormat_4_4_4 ? 6 : 2);
    for (SeqScalingList_4x4& list : list4x4)
        list.load(reader);
    for (SeqScalingList_8x8& list : list8x8)
        list.load(reader);
}

void SeqScalingList_4x4::load(DataIO::BitSliceReader& reader) { loadScalingList(*this, reader, scalingList); }

void SeqScalingList_8x8::load(DataIO::BitSliceReader& reader) { loadScalingList(*this, reader, scalingList); }

void SequenceParameterSet_PicOrderCntType_0_Data::load(DataIO::BitSliceReader& reader)
{
    log2_max_pic_order_cnt_lsb_minus4.load(reader);
}

void SequenceParameterSet_PicOrderCntType_1_Data::load(DataIO::BitSliceReader& reader)
{
    delta_pic_order_always_zero_flag.load(reader);
    offset_for_non_ref_pic.load(reader);
    offset_for_top_to_bottom_field.load(reader);
    num_ref_frames_in_pic_order_cnt_cycle.load(reader);
    // The count is not coded minus one, so 0 reads no offsets.
    for (unsigned int i = 0; i < num_ref_frames_in_pic_order_cnt_cycle; ++i)
        offset_for_ref_frame.emplace_back().load(reader);
}

} // namespace Quorvel::Essence::MPEG::AVC
