#pragma once

#include <Quorvel/Essence/MPEG/AVC/SupplementalEnhancementInformation.h>

#include <vector>

namespace Quorvel::Essence::MPEG::AVC {

/// These are the values of pic_struct (Table D-1), which says how a picture is to be displayed.
enum PicStruct : std::uint8_t {
    PIC_STRUCT_FRAME,
    PIC_STRUCT_TOP_FIELD,
    PIC_STRUCT_BOTTOM_FIELD,
    PIC_STRUCT_TOP_BOTTOM,
    PIC_STRUCT_BOTTOM_TOP,
    PIC_STRUCT_TOP_BOTTOM_TOP,
    PIC_STRUCT_BOTTOM_TOP_BOTTOM,
    PIC_STRUCT_FRAME_DOUBLING,
    PIC_STRUCT_FRAME_TRIPLING,
};

/// One clock timestamp of a picture timing message.
struct PictureTiming_ClockTS {
    void load(DataIO::BitSliceReader& reader, VUIParameters const& vui);

    Flag clock_timestamp_flag;
    U8<2> ct_type;
    Flag nuit_field_based_flag;
    U8<5> counting_type;
    Flag full_timestamp_flag;
    Flag discontinuity_flag;
    Flag cnt_dropped_flag;
    U8<8> n_frames;
    U8<6> seconds_value;
    U8<6> minutes_value;
    U8<5> hours_value;
    Flag seconds_flag;
    Flag minutes_flag;
    Flag hours_flag;
    /// This holds the bits as they were read, without extending their sign.
    U32 time_offset;

private:
    void loadPartialTimestamp(DataIO::BitSliceReader& reader);
};

/// The picture timing SEI message (clause D.1.3).
class PictureTimingSEIMessage : public AbstractSEIPayloadMessage {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// Reads nothing without `vui`. Throws InvalidFormat for a reserved pic_struct.
    void load(DataIO::BitSliceReader& reader, std::uint64_t payloadSize, VUIParameters* vui) override;
    SEIPayloadType messageType() const override { return PIC_TIMING; }
    /// Checks that pic_struct suits the way in which the picture is coded.
    void validate(
        VUIParameters const* vui, SliceHeader const* sliceHeader, SequenceParameterSet const& sps) const override;

    U32 cpb_removal_delay;
    U32 dpb_output_delay;
    U8<4> pic_struct;
    std::vector<PictureTiming_ClockTS> clockTimestamps;
};

} // namespace Quorvel::Essence::MPEG::AVC
