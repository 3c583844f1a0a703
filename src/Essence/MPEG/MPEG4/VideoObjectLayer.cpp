/*
 * Reads the header of an MPEG-4 video object layer, whose values later decide how the header of
 * each plane is read. load() picks one of two layouts by the object type, and both share the
 * helpers for aspect ratio, control parameters, timing and size. Which elements exist depends on
 * those read before, mainly shape and version, so the order of calls is fixed. Reading stops early
 * where a part follows that is not parsed, and the elements behind it are then left as they were.
 */
#include <Quorvel/Essence/MPEG/MPEG4/VideoObjectLayer.h>

#include "Syntax.h"

#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>
#include <bit>

namespace Quorvel::Essence::MPEG::MPEG4 {

using DataIO::BitSliceReader;

namespace {

constexpr std::uint8_t FINE_GRANULARITY_SCALABLE = 0x12;
enum FGSLayerType { FGS = 1, FGST = 2, FGS_FGST = 3 };

void loadFrequencyWeighting(BitSliceReader& reader, Utils::Flag& enable)
{
    enable.load(reader);
    // The second flag is in the stream only if the first is set, and the short circuit keeps it
    // from being read otherwise. A matrix itself is not parsed, so its presence ends loading with
    // an exception.
    if (enable && Utils::readFlag(reader)) // load_fgs_frequency_weighting_matrix, or that of FGST
        QUORVEL_THROW(Assertion, "To implement");
}

} // namespace

unsigned int VideoObjectLayer::timeIncrementBits() const
{
    unsigned int const resolution = vop_time_increment_resolution;
    // Gives the bits needed for the values 0 to resolution - 1: 25 gives bit_width(24) = 5, and
    // 30000 gives 15. A resolution of 1 would give 0 bits, hence the minimum of 1. Zero is handled
    // apart, because 0 - 1 would wrap and give the full width of the type.
    return resolution == 0 ? 0 : std::max<unsigned int>(1, std::bit_width(resolution - 1));
}

void VideoObjectLayer::load(BitSliceReader& reader)
{
    start_code(reader, bytes);
    random_accessible_vol.load(reader);
    video_object_type_indication.load(reader);
    if (video_object_type_indication == FINE_GRANULARITY_SCALABLE)
        loadFineGranularityLayer(reader);
    else
        loadOrdinaryLayer(reader);
    reader.readCache(bytes);
}

void VideoObjectLayer::loadFineGranularityLayer(BitSliceReader& reader)
{
    fgs_layer_type.load(reader);
    video_object_layer_priority.load(reader);
    loadAspectRatio(reader);
    loadControlParameters(reader);
    loadTiming(reader);
    loadSize(reader);
    interlaced.load(reader);
    // Needed twice, since the elements of the temporal layer stand on both sides of the FGS
    // weighting.
    bool const isTemporal = fgs_layer_type == FGST || fgs_layer_type == FGS_FGST;
    if (isTemporal)
        fgs_ref_layer_id.load(reader);
    if (fgs_layer_type == FGS || fgs_layer_type == FGS_FGST)
        loadFrequencyWeighting(reader, fgs_frequency_weighting_enable);
    if (isTemporal)
        loadFrequencyWeighting(reader, fgst_frequency_weighting_enable);
    quarter_sample.load(reader);
    reader.skipBits(1); // fgs_resync_marker_disable
}

void VideoObjectLayer::loadOrdinaryLayer(BitSliceReader& reader)
{
    is_object_layer_identifier.load(reader);
    if (is_object_layer_identifier) {
        video_object_layer_verid.load(reader);
        video_object_layer_priority.load(reader);
    }
    loadAspectRatio(reader);
    loadControlParameters(reader);
    if (vol_control_parameters)
        loadVBVParameters(reader);
    video_object_layer_shape.load(reader);
    if (video_object_layer_shape == GRAYSCALE && !isFirstVersion())
        video_object_layer_shape_extension.load(reader);
    loadTiming(reader);
    // A layer of mere shape ends here, but only after its timing, which the planes need for the
    // width of their time increment.
    if (video_object_layer_shape == BINARY_ONLY)
        return;
    if (video_object_layer_shape == RECTANGULAR)
        loadSize(reader);
    interlaced.load(reader);
    obmc_disable.load(reader);
    loadSprite(reader);
    if (!isFirstVersion() && video_object_layer_shape != RECTANGULAR)
        sadct_disable.load(reader);
    loadSampleFormat(reader);
    // The coding tools stand behind the matrices, so they can be read only if no matrix may come
    // between.
    if (loadQuantisation(reader))
        loadCodingTools(reader);
}

void VideoObjectLayer::loadAspectRatio(BitSliceReader& reader)
{
    aspect_ratio_info.load(reader);
    if (aspect_ratio_info == EXTENDED_PAR) {
        par_width.load(reader);
        par_height.load(reader);
    }
}

void VideoObjectLayer::loadControlParameters(BitSliceReader& reader)
{
    vol_control_parameters.load(reader);
    if (vol_control_parameters) {
        chroma_format.load(reader);
        low_delay.load(reader);
    }
}

void VideoObjectLayer::loadVBVParameters(BitSliceReader& reader)
{
    vbv_parameters.load(reader);
    if (vbv_parameters) {
        loadWithMarkers(reader, first_half_bit_rate, latter_half_bit_rate, first_half_vbv_buffer_size);
        // This element has no marker bit behind it, which is why the list is split into two calls.
        latter_half_vbv_buffer_size.load(reader);
        loadWithMarkers(reader, first_half_vbv_occupancy, latter_half_vbv_occupancy);
    }
}

void VideoObjectLayer::loadTiming(BitSliceReader& reader)
{
    marker_bit(reader);
    loadWithMarkers(reader, vop_time_increment_resolution);
    fixed_vop_rate.load(reader);
    // The resolution must be loaded by now, as it sets the width of the increment: 5 bits for a
    // resolution of 25.
    if (fixed_vop_rate)
        fixed_vop_time_increment.load(reader, timeIncrementBits());
}

void VideoObjectLayer::loadSize(BitSliceReader& reader)
{
    marker_bit(reader);
    loadWithMarkers(reader, video_object_layer_width, video_object_layer_height);
}

void VideoObjectLayer::loadSprite(BitSliceReader& reader)
{
    // The width depends on the version, and a wrong one would shift everything behind it. A single
    // bit can give only 0 or 1.
    sprite_enable.load(reader, isFirstVersion() ? 1 : 2);
    if (sprite_enable != STATIC_SPRITE && sprite_enable != GMC_SPRITE)
        return;
    // Only a static sprite has a size and a position of its own; the warping elements below are
    // common to both kinds.
    if (sprite_enable == STATIC_SPRITE)
        loadWithMarkers(reader, sprite_width, sprite_height, sprite_left_coordinate, sprite_top_coordinate);
    no_of_sprite_warping_points.load(reader);
    sprite_warping_accuracy.load(reader);
    sprite_brightness_change.load(reader);
    if (sprite_enable == STATIC_SPRITE)
        low_latency_sprite_enable.load(reader);
}

void VideoObjectLayer::loadSampleFormat(BitSliceReader& reader)
{
    not_8_bit.load(reader);
    if (not_8_bit) {
        quant_precision.load(reader);
        bits_per_pixel.load(reader);
    }
    if (video_object_layer_shape == GRAYSCALE) {
        no_gray_quant_update.load(reader);
        composition_method.load(reader);
        linear_composition.load(reader);
    }
}

/// Returns false where a quantiser matrix may follow, which is not read.
bool VideoObjectLayer::loadQuantisation(BitSliceReader& reader)
{
    quant_type.load(reader);
    if (!quant_type)
        return true;
    load_intra_quant_mat.load(reader);
    if (load_intra_quant_mat)
        return false;
    load_nonintra_quant_mat.load(reader);
    // A grayscale layer gives false even if both flags are 0, because matrices for its alpha plane
    // may still follow.
    return !load_nonintra_quant_mat && video_object_layer_shape != GRAYSCALE;
}

void VideoObjectLayer::loadCodingTools(BitSliceReader& reader)
{
    if (!isFirstVersion())
        quarter_sample.load(reader);
    complexity_estimation_disable.load(reader);
    // The flag is inverted: 0 means that a complexity estimation header follows. That header is
    // not parsed, so nothing behind it can be read.
    if (!complexity_estimation_disable)
        return;
    resync_marker_disable.load(reader);
    data_partitioned.load(reader);
    if (data_partitioned)
        reversible_vlc.load(reader);
    if (isFirstVersion())
        return;
    newpred_enable.load(reader);
    if (newpred_enable) {
        requested_upstream_message_type.load(reader);
        newpred_segment_type.load(reader);
    }
    reduced_resolution_vop_enable.load(reader);
}

} // namespace Quorvel::Essence::MPEG::MPEG4
