/*
 * Parses a picture parameter set in bitstream order and makes a slice group part when there is
 * more than one slice group. In that part, slice_group_map_type picks the sub-part to make, if the
 * type has one. num_slice_groups_minus1 is handed down because several sub-parts size their lists
 * or fields from it. Readers can then test the part pointers instead of the type, as the slice
 * header does with changingData.
 */
#include <Quorvel/Essence/MPEG/AVC/PictureParameterSet.h>

#include "LoadPart.h"
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Utils/ScopedCacheReader.h>

#include <bit>

namespace Quorvel::Essence::MPEG::AVC {

namespace {

// The enumerators stand for the coded values 0 to 6, so their order must not change.
enum SliceGroupMapType { INTERLEAVED, DISPERSED, FOREGROUND_AND_LEFTOVER, BOX_OUT, RASTER_SCAN, WIPE, EXPLICIT };

} // namespace

void PictureParameterSet::load(DataIO::BitSliceReader& reader)
{
    // The guard is made before the first read and lives until load returns or throws, so it spans
    // the whole structure.
    Utils::ScopedCacheReader const rawBytes(*this, reader);
    pic_parameter_set_id.load(reader);
    seq_parameter_set_id.load(reader);
    entropy_coding_mode_flag.load(reader);
    bottom_field_pic_order_in_frame_present_flag.load(reader);
    num_slice_groups_minus1.load(reader);
    if (num_slice_groups_minus1 > 0)
        loadPart(sliceGroupData, reader, num_slice_groups_minus1);
    num_ref_idx_l0_default_active_minus1.load(reader);
    num_ref_idx_l1_default_active_minus1.load(reader);
    weighted_pred_flag.load(reader);
    weighted_bipred_idc.load(reader);
    pic_init_qp_minus26.load(reader);
    pic_init_qs_minus26.load(reader);
    chroma_qp_index_offset.load(reader);
    deblocking_filter_control_present_flag.load(reader);
    constrained_intra_pred_flag.load(reader);
    redundant_pic_cnt_present_flag.load(reader);
}

void SliceGroup_Data::load(DataIO::BitSliceReader& reader, std::uint8_t num_slice_groups_minus1)
{
    slice_group_map_type.load(reader);
    switch (slice_group_map_type) {
    case INTERLEAVED:
        return loadPart(interleavedData, reader, num_slice_groups_minus1);
    case DISPERSED:
        // This type has no further syntax elements, so no part is made.
        return;
    case FOREGROUND_AND_LEFTOVER:
        return loadPart(foregroundAndLeftoverData, reader, num_slice_groups_minus1);
    case BOX_OUT:
    case RASTER_SCAN:
    case WIPE:
        return loadPart(changingData, reader);
    case EXPLICIT:
        return loadPart(explicitAssignmentData, reader, num_slice_groups_minus1);
    default:
        QUORVEL_THROW(InvalidFormat, "Unexpected value for slice_group_map_type.");
    }
}

void SliceGroup_Interleaved_Data::load(DataIO::BitSliceReader& reader, std::uint8_t num_slice_groups_minus1)
{
    // The bound is inclusive because the count is coded minus one: a value of 2 loads three run
    // lengths.
    for (unsigned int group = 0; group <= num_slice_groups_minus1; ++group)
        run_length_minus1.emplace_back().load(reader);
}

void SliceGroup_ForegroundAndLeftover_Data::load(DataIO::BitSliceReader& reader, std::uint8_t num_slice_groups_minus1)
{
    // The bound is exclusive here, since the last group is the leftover and has no rectangle: a
    // value of 2 means three groups but two rectangles.
    for (unsigned int group = 0; group < num_slice_groups_minus1; ++group)
        groups.emplace_back().load(reader);
}

void SliceGroup_ForegroundAndLeftover_Data::SliceGroup_ForegroundAndLeftover_Group_Data::load(
    DataIO::BitSliceReader& reader)
{
    top_left.load(reader);
    bottom_right.load(reader);
}

void SliceGroup_Changing_Data::load(DataIO::BitSliceReader& reader)
{
    slice_group_change_direction_flag.load(reader);
    slice_group_change_rate_minus1.load(reader);
}

// The width of an id depends on the number of groups. With num_slice_groups_minus1 equal to 4
// there are five groups and bit_width(4) gives 3 bits; with 3 there are four groups and 2 bits are
// enough.
void SliceGroup_ExplicitAssignment_Data::load(DataIO::BitSliceReader& reader, std::uint8_t num_slice_groups_minus1)
{
    // This is Ceil(Log2(num_slice_groups_minus1 + 1)).
    auto const idBits = static_cast<unsigned int>(std::bit_width(num_slice_groups_minus1));
    pic_size_in_map_units_minus1.load(reader);
    for (unsigned int i = 0; i <= pic_size_in_map_units_minus1; ++i)
        slice_group_id.emplace_back().load(reader, idBits);
}

} // namespace Quorvel::Essence::MPEG::AVC
