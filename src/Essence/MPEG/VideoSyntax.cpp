/*
 * Loads the fields of MPEG-2 video headers from a bit reader. Each load() takes the fields in
 * their coded order and steps over those that are not kept, because a wrong width would shift
 * everything behind it. The reader must already stand behind the start code and, for extensions,
 * behind the extension identifier. Values are stored as coded, so combining a header with its
 * extension is left to the caller.
 */
#include <Quorvel/Essence/MPEG/VideoSyntax.h>

namespace Quorvel::Essence::MPEG {

void header_SEQUENCE::load(DataIO::MemoryBitReader& reader)
{
    horizontal_size_value.load(reader);
    vertical_size_value.load(reader);
    aspect_ratio_information.load(reader);
    frame_rate_code.load(reader);
    bit_rate_value.load(reader);
    reader.skipBits(1);  // marker_bit
    reader.skipBits(10); // vbv_buffer_size_value
    reader.skipBits(1);  // constrained_parameters_flag
    // Loading stops at this flag, so quantiser matrices that may follow stay unread.
    reader.skipBits(1);  // load_intra_quantiser_matrix
}

void SequenceExtension::load(DataIO::MemoryBitReader& reader)
{
    profile_and_level_indication.load(reader);
    progressive_sequence.load(reader);
    chroma_format.load(reader);
    // These are the bits above the twelve of horizontal_size_value: an extension of 1 with a value
    // of 3584 means 4096 + 3584 = 7680.
    horizontal_size_extension.load(reader);
    vertical_size_extension.load(reader);
    bit_rate_extension.load(reader);
    reader.skipBits(1); // marker_bit
    reader.skipBits(8); // vbv_buffer_size_extension
    low_delay.load(reader);
    // MPEG-2 multiplies the coded frame rate by (n + 1) / (d + 1), so zeros in both leave it
    // unchanged.
    frame_rate_extension_n.load(reader);
    frame_rate_extension_d.load(reader);
}

void SequenceDisplayExtension::load(DataIO::MemoryBitReader& reader)
{
    reader.skipBits(3);          // video_format
    // Without the flag colourDescription is not created, and the display size follows at once.
    if (Utils::readFlag(reader)) // colour_description
        colourDescription.emplace().load(reader);
    display_horizontal_size.load(reader);
    reader.skipBits(1); // marker_bit
    display_vertical_size.load(reader);
}

void GroupOfPicturesHeader::load(DataIO::MemoryBitReader& reader)
{
    drop_frame_flag.load(reader);
    time_code_hours.load(reader);
    time_code_minutes.load(reader);
    marker_bit.load(reader);
    time_code_seconds.load(reader);
    time_code_pictures.load(reader);
    closed_gop.load(reader);
    reader.skipBits(1); // broken_link
}

void PictureHeader::load(DataIO::MemoryBitReader& reader)
{
    temporal_reference.load(reader);
    picture_coding_type.load(reader);
    // The motion vector fields that follow in P and B pictures stay unread.
    reader.skipBits(16); // vbv_delay
}

void PictureCodingExtension::load(DataIO::MemoryBitReader& reader)
{
    // Four values of four bits each, for two directions and two axes.
    reader.skipBits(4 * 4); // f_code
    reader.skipBits(2);     // intra_dc_precision
    picture_structure.load(reader);
    top_field_first.load(reader);
    reader.skipBits(1); // frame_pred_frame_dct
    reader.skipBits(1); // concealment_motion_vectors
    reader.skipBits(1); // q_scale_type
    reader.skipBits(1); // intra_vlc_format
    reader.skipBits(1); // alternate_scan
    repeat_first_field.load(reader);
    reader.skipBits(1); // chroma_420_type
    progressive_frame.load(reader);
}

} // namespace Quorvel::Essence::MPEG
