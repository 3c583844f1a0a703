#pragma once

#include <Quorvel/DataIO/BitSliceReader.h>
#include <Quorvel/Utils/BitField.h>

#include <cstdint>

namespace Quorvel::Essence::MPEG::MPEG4 {

class VideoObjectLayer;

/// The header of one coded picture (ISO/IEC 14496-2). It loads as the headers of MPEG4Types.h do, and stops at a
/// complexity estimation header and behind alternate_vertical_scan_flag.
class VideoObjectPlane {
public:
    enum CodingType : std::uint8_t { I_VOP, P_VOP, B_VOP, S_VOP };

    /// The layer decides which elements there are.
    void load(DataIO::BitSliceReader& reader, VideoObjectLayer const& layer);

    DataIO::Chain bytes;

    Utils::BitField<std::uint8_t, 2> vop_coding_type;
    /// This is the number of bits that are set, one for each second.
    std::uint16_t modulo_time_base = 0;
    Utils::BitField<std::uint16_t, 16> vop_time_increment;
    Utils::Flag vop_coded;
    Utils::BitField<std::uint16_t, 15> vop_id;
    Utils::Flag vop_id_for_prediction_indication;
    Utils::BitField<std::uint16_t, 15> vop_id_for_prediction;
    Utils::Flag vop_rounding_type;
    Utils::Flag vop_reduced_resolution;
    Utils::BitField<std::uint16_t, 13> vop_width, vop_height;
    Utils::BitField<std::uint16_t, 13> vop_horizontal_mc_spatial_ref, vop_vertical_mc_spatial_ref;
    Utils::Flag change_conv_ratio_disable;
    Utils::Flag vop_constant_alpha;
    Utils::BitField<std::uint8_t, 8> vop_constant_alpha_value;
    Utils::BitField<std::uint8_t, 3> intra_dc_vlc_thr;
    Utils::Flag top_field_first;
    Utils::Flag alternate_vertical_scan_flag;

private:
    void loadCodedPlane(DataIO::BitSliceReader& reader, VideoObjectLayer const& layer);
    void loadIdentifiers(DataIO::BitSliceReader& reader, VideoObjectLayer const& layer);
    void loadShape(DataIO::BitSliceReader& reader, VideoObjectLayer const& layer);
};

} // namespace Quorvel::Essence::MPEG::MPEG4
