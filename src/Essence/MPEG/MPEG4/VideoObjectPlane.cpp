/*
 * Reads the header of an MPEG-4 video object plane up to where its elements depend on unparsed
 * data or its coded content begins. The plane cannot be read on its own: its layer must be loaded
 * first, since it gives the width of the time increment and decides which elements are present. A
 * plane that is not coded ends right after vop_coded.
 */
#include <Quorvel/Essence/MPEG/MPEG4/VideoObjectPlane.h>

#include "Syntax.h"

#include <Quorvel/Essence/MPEG/MPEG4/VideoObjectLayer.h>

#include <algorithm>

namespace Quorvel::Essence::MPEG::MPEG4 {

using DataIO::BitSliceReader;
using Layer = VideoObjectLayer;

void VideoObjectPlane::load(BitSliceReader& reader, Layer const& layer)
{
    start_code(reader, bytes);
    vop_coding_type.load(reader);
    // Counts the 1 bits up to the first 0, which is consumed as well: 110 gives 2, and a lone 0
    // gives 0.
    for (modulo_time_base = 0; Utils::readFlag(reader);)
        ++modulo_time_base;
    marker_bit(reader);
    vop_time_increment.load(reader, layer.timeIncrementBits());
    marker_bit(reader);
    vop_coded.load(reader);
    if (vop_coded)
        loadCodedPlane(reader, layer);
    reader.readCache(bytes);
}

void VideoObjectPlane::loadCodedPlane(BitSliceReader& reader, Layer const& layer)
{
    bool const hasTexture = layer.video_object_layer_shape != Layer::BINARY_ONLY;
    bool const isRectangular = layer.video_object_layer_shape == Layer::RECTANGULAR;
    if (layer.newpred_enable)
        loadIdentifiers(reader, layer);
    if (hasTexture &&
        (vop_coding_type == P_VOP || (vop_coding_type == S_VOP && layer.sprite_enable == Layer::GMC_SPRITE)))
        vop_rounding_type.load(reader);
    // A shape that is not rectangular rules this element out, even if the layer enables reduced
    // resolution.
    if (layer.reduced_resolution_vop_enable && isRectangular && (vop_coding_type == I_VOP || vop_coding_type == P_VOP))
        vop_reduced_resolution.load(reader);
    if (!isRectangular)
        loadShape(reader, layer);
    // Without texture nothing more is read, and with complexity estimation its data would come
    // first, which is not parsed.
    if (!hasTexture || !layer.complexity_estimation_disable)
        return;
    intra_dc_vlc_thr.load(reader);
    if (layer.interlaced) {
        top_field_first.load(reader);
        alternate_vertical_scan_flag.load(reader);
    }
}

void VideoObjectPlane::loadIdentifiers(BitSliceReader& reader, Layer const& layer)
{
    // Three bits more than the time increment has, but at most 15: a resolution of 25 gives 5 + 3
    // = 8, while 30000 gives 15 + 3 = 18 and so 15. Both identifiers have this width.
    unsigned int const bits = std::min(layer.timeIncrementBits() + 3, 15u);
    vop_id.load(reader, bits);
    vop_id_for_prediction_indication.load(reader);
    if (vop_id_for_prediction_indication)
        vop_id_for_prediction.load(reader, bits);
    marker_bit(reader);
}

void VideoObjectPlane::loadShape(BitSliceReader& reader, Layer const& layer)
{
    // Size and position are missing only if both hold, a static sprite and an I-VOP. The layer
    // header has the size and position of the sprite in that case.
    if (layer.sprite_enable != Layer::STATIC_SPRITE || vop_coding_type != I_VOP)
        loadWithMarkers(reader, vop_width, vop_height, vop_horizontal_mc_spatial_ref, vop_vertical_mc_spatial_ref);
    change_conv_ratio_disable.load(reader);
    vop_constant_alpha.load(reader);
    if (vop_constant_alpha)
        vop_constant_alpha_value.load(reader);
}

} // namespace Quorvel::Essence::MPEG::MPEG4
