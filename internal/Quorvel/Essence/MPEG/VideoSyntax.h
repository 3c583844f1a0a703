/*
 * Gives the fields of the video headers that follow a start code. A caller finds the code,
 * compares its value with VideoStartCode, and for an extension also reads the identifier to choose
 * the structure. The structures share no state, yet some values are spread over two of them:
 * SequenceExtension holds the upper bits of the picture size and bit rate from header_SEQUENCE.
 * MPEG-1 streams have no such extension.
 */
#pragma once

#include <Quorvel/DataIO/MemoryBitReader.h>
#include <Quorvel/Essence/MPEG/ColourDescription.h>
#include <Quorvel/Utils/BitField.h>

#include <cstdint>
#include <optional>

// The headers of MPEG-1 and MPEG-2 video (ISO/IEC 11172-2, ISO/IEC 13818-2), as far as wrapping needs them. Each one
// loads from the bit behind its start code, and an extension from the bit behind its extension_start_code_identifier.

namespace Quorvel::Essence::MPEG {

enum VideoStartCode : std::uint8_t {
    PICTURE_START_CODE = 0x00,
    USER_DATA_START_CODE = 0xB2,
    SEQUENCE_HEADER_CODE = 0xB3,
    EXTENSION_START_CODE = 0xB5,
    GROUP_START_CODE = 0xB8,
};

enum ExtensionStartCodeIdentifier : std::uint8_t {
    SEQUENCE_EXTENSION_ID = 1,
    SEQUENCE_DISPLAY_EXTENSION_ID = 2,
    PICTURE_CODING_EXTENSION_ID = 8,
};

enum PictureCodingType : std::uint8_t { I_PICTURE = 1, P_PICTURE = 2, B_PICTURE = 3, D_PICTURE = 4 };
enum PictureStructure : std::uint8_t { TOP_FIELD = 1, BOTTOM_FIELD = 2, FRAME_PICTURE = 3 };
enum ChromaFormat : std::uint8_t { CHROMA_420 = 1, CHROMA_422 = 2, CHROMA_444 = 3 };

/// The start of sequence_header().
struct header_SEQUENCE {
    // These are the lower 12 bits of the width. With an extension it is horizontal_size_extension
    // << 12 | this value: 1 and 3584 give 7680.
    Utils::BitField<std::uint16_t, 12> horizontal_size_value;
    Utils::BitField<std::uint16_t, 12> vertical_size_value;
    Utils::BitField<std::uint8_t, 4> aspect_ratio_information;
    Utils::BitField<std::uint8_t, 4> frame_rate_code;
    // The rate counts units of 400 bits per second, so 37500 means 15 Mbit/s. bit_rate_extension
    // goes above these 18 bits.
    Utils::BitField<std::uint32_t, 18> bit_rate_value;

    void load(DataIO::MemoryBitReader& reader);
};

struct SequenceExtension {
    Utils::BitField<std::uint8_t, 8> profile_and_level_indication;
    Utils::Flag progressive_sequence;
    Utils::BitField<std::uint8_t, 2> chroma_format;
    Utils::BitField<std::uint8_t, 2> horizontal_size_extension;
    Utils::BitField<std::uint8_t, 2> vertical_size_extension;
    Utils::BitField<std::uint16_t, 12> bit_rate_extension;
    Utils::Flag low_delay;
    // The rate of frame_rate_code is multiplied by (n + 1) / (d + 1), so zeros in both leave it
    // unchanged.
    Utils::BitField<std::uint8_t, 2> frame_rate_extension_n;
    Utils::BitField<std::uint8_t, 5> frame_rate_extension_d;

    void load(DataIO::MemoryBitReader& reader);
};

struct SequenceDisplayExtension {
    std::optional<ColourDescription> colourDescription;
    Utils::BitField<std::uint16_t, 14> display_horizontal_size;
    Utils::BitField<std::uint16_t, 14> display_vertical_size;

    void load(DataIO::MemoryBitReader& reader);
};

struct GroupOfPicturesHeader {
    Utils::Flag drop_frame_flag;
    Utils::BitField<std::uint8_t, 5> time_code_hours;
    Utils::BitField<std::uint8_t, 6> time_code_minutes;
    // This bit sits inside the 25 bits of the time code, between minutes and seconds, and must be
    // read to keep the later fields aligned.
    Utils::Flag marker_bit;
    Utils::BitField<std::uint8_t, 6> time_code_seconds;
    Utils::BitField<std::uint8_t, 6> time_code_pictures;
    Utils::Flag closed_gop;

    void load(DataIO::MemoryBitReader& reader);
};

struct PictureHeader {
    // The display position within the group, which wraps to 0 after 1023.
    Utils::BitField<std::uint16_t, 10> temporal_reference;
    Utils::BitField<std::uint8_t, 3> picture_coding_type;

    void load(DataIO::MemoryBitReader& reader);
};

struct PictureCodingExtension {
    Utils::BitField<std::uint8_t, 2> picture_structure;
    Utils::Flag top_field_first;
    // In a progressive sequence this repeats whole frames: the picture is shown twice, or three
    // times if top_field_first is also set.
    Utils::Flag repeat_first_field;
    Utils::Flag progressive_frame;

    void load(DataIO::MemoryBitReader& reader);
};

} // namespace Quorvel::Essence::MPEG
