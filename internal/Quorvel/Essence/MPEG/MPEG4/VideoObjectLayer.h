/*
 * Keeps what a layer header says in public fields, which are then needed to read the pictures
 * below it. VideoObjectPlane::load takes the layer as its guide, so the layer has to be loaded
 * first. The private loaders share one reader and these fields, and a loader may depend on a flag
 * that an earlier one has read, so their order is that of the bitstream. Absent elements keep old
 * values: test the governing flag before using a field, and take a fresh object for an unrelated
 * layer.
 */
#pragma once

#include <Quorvel/DataIO/BitSliceReader.h>
#include <Quorvel/Utils/BitField.h>

#include <cstdint>

namespace Quorvel::Essence::MPEG::MPEG4 {

/// The header of a video object layer (ISO/IEC 14496-2). It loads as the headers of MPEG4Types.h do, and stops at
/// quantiser matrices, at a complexity estimation header and before scalability.
class VideoObjectLayer {
public:
    enum Shape : std::uint8_t { RECTANGULAR, BINARY, BINARY_ONLY, GRAYSCALE };
    enum Sprite : std::uint8_t { NO_SPRITE, STATIC_SPRITE, GMC_SPRITE };
    static constexpr std::uint8_t EXTENDED_PAR = 15;

    // Without is_object_layer_identifier the header carries no version, and this 1 then makes
    // isFirstVersion() true.
    VideoObjectLayer() { video_object_layer_verid.data() = 1; }

    /// Throws Assertion for the weighting matrices of fine granularity scalability.
    void load(DataIO::BitSliceReader& reader);
    /// Returns the width of fixed_vop_time_increment and of vop_time_increment.
    unsigned int timeIncrementBits() const;

    DataIO::Chain bytes;

    Utils::Flag random_accessible_vol;
    Utils::BitField<std::uint8_t, 8> video_object_type_indication;
    Utils::Flag is_object_layer_identifier;
    Utils::BitField<std::uint8_t, 4> video_object_layer_verid;
    Utils::BitField<std::uint8_t, 3> video_object_layer_priority;
    // Only the value EXTENDED_PAR is followed by par_width and par_height in the stream.
    Utils::BitField<std::uint8_t, 4> aspect_ratio_info;
    Utils::BitField<std::uint8_t, 8> par_width, par_height;

    Utils::Flag vol_control_parameters;
    Utils::BitField<std::uint8_t, 2> chroma_format;
    Utils::Flag low_delay;
    Utils::Flag vbv_parameters;
    // Each pair of halves is one number that marker bits split. The rate is first_half << 15 |
    // latter_half in units of 400 bits per second, so halves of 1 and 0 mean 32768 units.
    Utils::BitField<std::uint16_t, 15> first_half_bit_rate, latter_half_bit_rate;
    // Here the latter half has only 3 bits, so the first one is shifted by 3, not by 15.
    Utils::BitField<std::uint16_t, 15> first_half_vbv_buffer_size;
    Utils::BitField<std::uint8_t, 3> latter_half_vbv_buffer_size;
    Utils::BitField<std::uint16_t, 11> first_half_vbv_occupancy;
    Utils::BitField<std::uint16_t, 15> latter_half_vbv_occupancy;

    Utils::BitField<std::uint8_t, 2> video_object_layer_shape;
    Utils::BitField<std::uint8_t, 4> video_object_layer_shape_extension;
    // The ticks in a second. A picture's increment stays below it: 25 ticks need 5 bits for 0 to
    // 24.
    Utils::BitField<std::uint16_t, 16> vop_time_increment_resolution;
    Utils::Flag fixed_vop_rate;
    // The 16 bits are the upper limit; the width in the stream is timeIncrementBits().
    Utils::BitField<std::uint16_t, 16> fixed_vop_time_increment;
    Utils::BitField<std::uint16_t, 13> video_object_layer_width, video_object_layer_height;
    Utils::Flag interlaced;
    Utils::Flag obmc_disable;

    Utils::BitField<std::uint8_t, 2> sprite_enable;
    Utils::BitField<std::uint16_t, 13> sprite_width, sprite_height, sprite_left_coordinate, sprite_top_coordinate;
    Utils::BitField<std::uint8_t, 6> no_of_sprite_warping_points;
    Utils::BitField<std::uint8_t, 2> sprite_warping_accuracy;
    Utils::Flag sprite_brightness_change;
    Utils::Flag low_latency_sprite_enable;

    Utils::Flag sadct_disable;
    // When this is clear, the stream omits the two fields below, and the standard implies a
    // quant_precision of 5 and 8 bits per pixel. The constructor does not enter these.
    Utils::Flag not_8_bit;
    Utils::BitField<std::uint8_t, 4> quant_precision, bits_per_pixel;
    Utils::Flag no_gray_quant_update, composition_method, linear_composition;
    Utils::Flag quant_type, load_intra_quant_mat, load_nonintra_quant_mat;

    Utils::Flag quarter_sample;
    // A clear flag announces the estimation header at which loading stops, so the elements behind
    // it keep their earlier values.
    Utils::Flag complexity_estimation_disable;
    Utils::Flag resync_marker_disable;
    Utils::Flag data_partitioned, reversible_vlc;
    Utils::Flag newpred_enable;
    Utils::BitField<std::uint8_t, 2> requested_upstream_message_type;
    Utils::Flag newpred_segment_type;
    Utils::Flag reduced_resolution_vop_enable;

    Utils::BitField<std::uint8_t, 2> fgs_layer_type;
    Utils::BitField<std::uint8_t, 4> fgs_ref_layer_id;
    Utils::Flag fgs_frequency_weighting_enable, fgst_frequency_weighting_enable;

private:
    // Version 1 syntax has a sprite_enable of one bit instead of two, and lacks later tools such
    // as newpred_enable.
    bool isFirstVersion() const { return video_object_layer_verid == 1; }

    void loadFineGranularityLayer(DataIO::BitSliceReader& reader);
    void loadOrdinaryLayer(DataIO::BitSliceReader& reader);
    void loadAspectRatio(DataIO::BitSliceReader& reader);
    void loadControlParameters(DataIO::BitSliceReader& reader);
    void loadVBVParameters(DataIO::BitSliceReader& reader);
    void loadTiming(DataIO::BitSliceReader& reader);
    void loadSize(DataIO::BitSliceReader& reader);
    void loadSprite(DataIO::BitSliceReader& reader);
    void loadSampleFormat(DataIO::BitSliceReader& reader);
    bool loadQuantisation(DataIO::BitSliceReader& reader);
    void loadCodingTools(DataIO::BitSliceReader& reader);
};

} // namespace Quorvel::Essence::MPEG::MPEG4
