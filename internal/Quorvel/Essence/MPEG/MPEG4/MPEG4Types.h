#pragma once

#include <Quorvel/DataIO/BitSliceReader.h>
#include <Quorvel/Essence/MPEG/ColourDescription.h>
#include <Quorvel/Utils/BitField.h>

#include <cstdint>

// The short headers of MPEG-4 visual (ISO/IEC 14496-2). Each loads from its start code on, leaves the reader at the
// next byte boundary, and keeps the bytes that it has read. An element that a header lacks keeps its value. The end of
// the stream throws NotEnoughData.

namespace Quorvel::Essence::MPEG::MPEG4 {

enum StartCode : std::uint8_t {
    LAST_VIDEO_OBJECT_START_CODE = 0x1F,
    LAST_VIDEO_OBJECT_LAYER_START_CODE = 0x2F,
    VISUAL_OBJECT_SEQUENCE_START_CODE = 0xB0,
    VISUAL_OBJECT_SEQUENCE_END_CODE = 0xB1,
    USER_DATA_START_CODE = 0xB2,
    GROUP_OF_VOP_START_CODE = 0xB3,
    VISUAL_OBJECT_START_CODE = 0xB5,
    VOP_START_CODE = 0xB6,
};

struct VisualObjectSequence {
    DataIO::Chain bytes;
    Utils::BitField<std::uint8_t, 8> profile_and_level_indicator;

    void load(DataIO::BitSliceReader& reader);
};

struct VideoSignalType {
    Utils::Flag video_signal_type;
    Utils::BitField<std::uint8_t, 3> video_format;
    Utils::Flag video_range;
    Utils::Flag colour_description;
    ColourDescription colours;

    void load(DataIO::BitSliceReader& reader);
};

struct VisualObject {
    static constexpr std::uint8_t VIDEO_ID = 1;

    VisualObject() { visual_object_verid.data() = 1; }

    DataIO::Chain bytes;
    Utils::Flag is_visual_object_identifier;
    Utils::BitField<std::uint8_t, 4> visual_object_verid;
    Utils::BitField<std::uint8_t, 3> visual_object_priority;
    Utils::BitField<std::uint8_t, 4> visual_object_type;
    VideoSignalType videoSignalType;

    /// Throws InvalidFormat for an object that is no video.
    void load(DataIO::BitSliceReader& reader);
};

/// The bytes of user data reach up to the next start code.
struct UserData {
    DataIO::Chain bytes;

    void load(DataIO::BitSliceReader& reader);
};

struct GroupOfVideoObjectPlane {
    DataIO::Chain bytes;
    Utils::BitField<std::uint8_t, 5> time_code_hours;
    Utils::BitField<std::uint8_t, 6> time_code_minutes;
    Utils::BitField<std::uint8_t, 6> time_code_seconds;
    Utils::Flag closed_gov;
    Utils::Flag broken_link;

    void load(DataIO::BitSliceReader& reader);
};

} // namespace Quorvel::Essence::MPEG::MPEG4
