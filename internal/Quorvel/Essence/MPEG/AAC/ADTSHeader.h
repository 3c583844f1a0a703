#pragma once

#include <Quorvel/Utils/BitField.h>

#include <cstdint>

namespace Quorvel::Essence::MPEG::AAC {

/// The adts_fixed_header() and adts_variable_header() of an AAC frame (ISO/IEC 14496-3). Loading checks no value.
struct ADTSHeader {
    static constexpr std::uint16_t SIZE = 7;

    Utils::BitField<std::uint16_t, 12> syncword;
    /// The flag is set for MPEG-2 AAC and clear for MPEG-4 AAC.
    Utils::Flag ID;
    Utils::BitField<std::uint8_t, 2> layer;
    Utils::Flag protection_absent;
    Utils::BitField<std::uint8_t, 2> profile_ObjectType;
    Utils::BitField<std::uint8_t, 4> sampling_frequency_index;
    Utils::Flag private_bit;
    Utils::BitField<std::uint8_t, 3> channel_configuration;
    Utils::Flag original_copy;
    Utils::Flag home;
    Utils::Flag copyright_identification_bit;
    Utils::Flag copyright_identification_start;
    /// The length is in bytes and includes the header.
    Utils::BitField<std::uint16_t, 13> aac_frame_length;
    Utils::BitField<std::uint16_t, 11> adts_buffer_fullness;
    /// The frame has one block more than this number.
    Utils::BitField<std::uint8_t, 2> number_of_raw_data_blocks_in_frame;

    void load(Utils::BitReader auto& reader)
    {
        syncword.load(reader);
        ID.load(reader);
        layer.load(reader);
        protection_absent.load(reader);
        profile_ObjectType.load(reader);
        sampling_frequency_index.load(reader);
        private_bit.load(reader);
        channel_configuration.load(reader);
        original_copy.load(reader);
        home.load(reader);
        copyright_identification_bit.load(reader);
        copyright_identification_start.load(reader);
        aac_frame_length.load(reader);
        adts_buffer_fullness.load(reader);
        number_of_raw_data_blocks_in_frame.load(reader);
    }

    int rawDataBlockCount() const { return number_of_raw_data_blocks_in_frame + 1; }
};

} // namespace Quorvel::Essence::MPEG::AAC
