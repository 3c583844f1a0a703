/*
 * Reads the video usability information of H.264 and the HRD parameters within it, element by
 * element in bitstream order. Nearly all of it is optional: a flag is loaded first and decides
 * whether the elements behind it are in the stream at all. Since nothing marks where an element
 * begins, one read too many or too few shifts all that follow. Elements that are absent are not
 * touched here, so their flag has to be checked before their values are used.
 */
#include <Quorvel/Essence/MPEG/AVC/VUIParameters.h>

#include "LoadPart.h"

namespace Quorvel::Essence::MPEG::AVC {

void VUIParameters::load(DataIO::BitSliceReader& reader)
{
    aspect_ratio_info_present_flag.load(reader);
    if (aspect_ratio_info_present_flag)
        loadPart(aspectRatioInfoData, reader);
    overscan_info_present_flag.load(reader);
    if (overscan_info_present_flag)
        overscan_appropriate_flag.load(reader);
    video_signal_type_present_flag.load(reader);
    if (video_signal_type_present_flag)
        loadPart(videoSignalTypeData, reader);
    chroma_loc_info_present_flag.load(reader);
    if (chroma_loc_info_present_flag) {
        chroma_sample_loc_type_top_field.load(reader);
        chroma_sample_loc_type_bottom_field.load(reader);
    }
    timing_info_present_flag.load(reader);
    if (timing_info_present_flag) {
        num_units_in_tick.load(reader);
        time_scale.load(reader);
        fixed_frame_rate_flag.load(reader);
    }
    nal_hrd_parameters_present_flag.load(reader);
    if (nal_hrd_parameters_present_flag)
        loadPart(nalHrdParameters, reader);
    vcl_hrd_parameters_present_flag.load(reader);
    if (vcl_hrd_parameters_present_flag)
        loadPart(vclHrdParameters, reader);
    // This flag is there once for both sets of HRD parameters, so it is read if either is present
    // and not once for each.
    if (nal_hrd_parameters_present_flag || vcl_hrd_parameters_present_flag)
        low_delay_hrd_flag.load(reader);
    pic_struct_present_flag.load(reader);
    bitstream_restriction_flag.load(reader);
    if (bitstream_restriction_flag)
        loadPart(bitstreamRestrictionData, reader);
}

void VUIParameters_AspectRatioInfo_Data::load(DataIO::BitSliceReader& reader)
{
    aspect_ratio_idc.load(reader);
    // Other values of aspect_ratio_idc stand for a ratio by themselves, so only this one is
    // followed by a width and a height.
    if (aspect_ratio_idc == EXTENDED_SAR) {
        sar_width.load(reader);
        sar_height.load(reader);
    }
}

void VUIParameters_VideoSignalType_Data::load(DataIO::BitSliceReader& reader)
{
    video_format.load(reader);
    video_full_range_flag.load(reader);
    colour_description_present_flag.load(reader);
    if (colour_description_present_flag) {
        colour_primaries.load(reader);
        transfer_characteristics.load(reader);
        matrix_coefficients.load(reader);
    }
}

void VUIParameters_BitstreamRestriction_Data::load(DataIO::BitSliceReader& reader)
{
    motion_vectors_over_pic_boundaries_flag.load(reader);
    max_bytes_per_pic_denom.load(reader);
    max_bits_per_mb_denom.load(reader);
    log2_max_mv_length_horizontal.load(reader);
    log2_max_mv_length_vertical.load(reader);
    max_num_reorder_frames.load(reader);
    max_dec_frame_buffering.load(reader);
}

void HRDParameters::load(DataIO::BitSliceReader& reader)
{
    cpb_cnt_minus1.load(reader);
    bit_rate_scale.load(reader);
    cpb_size_scale.load(reader);
    // The count is stored less one, hence `<=`: 0 gives one entry and 2 gives three. Entries are
    // appended, so the list has to be empty before load(). The two scales read above are shared by
    // all entries.
    for (unsigned int schedSelIdx = 0; schedSelIdx <= cpb_cnt_minus1; ++schedSelIdx)
        schedSelIdxData.emplace_back().load(reader);
    // In H.264 these lengths set how many bits the delays in picture timing messages take, again
    // stored less one: 23 means 24 bits. Those messages therefore depend on these parameters being
    // loaded first.
    initial_cpb_removal_delay_length_minus1.load(reader);
    cpb_removal_delay_length_minus1.load(reader);
    dpb_output_delay_length_minus1.load(reader);
    time_offset_length.load(reader);
}

void HRDParameters_SchedSelIdx_Data::load(DataIO::BitSliceReader& reader)
{
    bit_rate_value_minus1.load(reader);
    cpb_size_value_minus1.load(reader);
    cbr_flag.load(reader);
}

} // namespace Quorvel::Essence::MPEG::AVC
