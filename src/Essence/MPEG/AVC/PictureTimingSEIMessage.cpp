/*
 * Reads a picture timing SEI message and checks it against the slice of its picture. The VUI
 * parameters steer the parsing: they tell whether delays and pic_struct are present and how wide
 * the delays are. One table indexed by pic_struct serves both steps, giving load the number of
 * clock timestamps and validate the coding that the picture must have. validate uses the
 * pic_struct that load stored, so load must run first.
 */
#include <Quorvel/Essence/MPEG/AVC/PictureTimingSEIMessage.h>

#include <Quorvel/DataIO/BitSliceReader.h>
#include <Quorvel/Essence/MPEG/AVC/SliceHeader.h>
#include <Quorvel/Templates/Enforcement.h>

#include <iterator>
#include <string>

namespace Quorvel::Essence::MPEG::AVC {

namespace {

enum class Coding { FRAME, TOP_FIELD, BOTTOM_FIELD };

/// What a value of pic_struct demands of its picture, with the two texts of the refusal.
struct Restriction {
    Coding coding;
    bool needsFixedFrameRate;
    char const* condition;
    // This is the start of a sentence that validate completes with the value, as in
    // "field_pic_flag should be 0 when pic_struct is 3."
    wchar_t const* demand;
};

constexpr Restriction FRAME{Coding::FRAME, false, "fieldPicFlag == false", L"field_pic_flag should be 0"};
constexpr Restriction TOP_FIELD{Coding::TOP_FIELD, false,
    "fieldPicFlag == true && sliceHeader.bottom_field_flag.data () == false",
    L"field_pic_flag should be 1 and bottom_field_flag should be 0"};
constexpr Restriction BOTTOM_FIELD{Coding::BOTTOM_FIELD, false,
    "fieldPicFlag == true && sliceHeader.bottom_field_flag.data () == true",
    L"field_pic_flag should be 1 and bottom_field_flag should be 1"};
constexpr Restriction REPEATED_FRAME{Coding::FRAME, true,
    "fieldPicFlag == false && vuiParameters.fixed_frame_rate_flag.data () == true",
    L"field_pic_flag should be 0 and fixed_frame_rate_flag should be 1"};

struct PicStructRule {
    unsigned int numClockTS;
    Restriction restriction;
};

/// This is Table D-1, indexed by pic_struct.
constexpr PicStructRule PIC_STRUCT_RULES[] = {{1, FRAME}, {1, TOP_FIELD}, {1, BOTTOM_FIELD}, {2, FRAME}, {2, FRAME},
    {3, FRAME}, {3, FRAME}, {2, REPEATED_FRAME}, {3, REPEATED_FRAME}};

PicStructRule const& ruleOf(std::uint8_t pic_struct)
{
    // The table has nine rows, so 0 to 8 pass and larger values are refused before the array is
    // indexed.
    if (pic_struct >= std::size(PIC_STRUCT_RULES))
        QUORVEL_THROW(InvalidFormat, "Unexpected/Reserved value for pic_struct.");
    return PIC_STRUCT_RULES[pic_struct];
}

Coding codingOf(SliceHeader const& slice, SequenceParameterSet const& sps)
{
    // The slice header does not read field_pic_flag when frame_mbs_only_flag is set, so that case
    // counts as a frame whatever the field holds.
    if (sps.frame_mbs_only_flag || !slice.field_pic_flag)
        return Coding::FRAME;
    return slice.bottom_field_flag ? Coding::BOTTOM_FIELD : Coding::TOP_FIELD;
}

/// Returns the HRD parameters that give the widths of the delays, or null when there are none.
HRDParameters const* hrdOf(VUIParameters const& vui)
{
    // The NAL parameters take precedence when both sets exist.
    return vui.nalHrdParameters ? vui.nalHrdParameters.get() : vui.vclHrdParameters.get();
}

} // namespace

void PictureTimingSEIMessage::load(DataIO::BitSliceReader& reader, std::uint64_t, VUIParameters* vui)
{
    // Without VUI parameters the layout of the message is unknown, so nothing is read and the
    // members keep their values.
    if (!vui)
        return;
    if (vui->nal_hrd_parameters_present_flag || vui->vcl_hrd_parameters_present_flag) {
        constexpr unsigned int DEFAULT_DELAY_LENGTH = 24;
        HRDParameters const* const hrd = hrdOf(*vui);
        // The lengths are coded minus one: a value of 23 gives a delay of 24 bits.
        cpb_removal_delay.load(reader, hrd ? hrd->cpb_removal_delay_length_minus1 + 1u : DEFAULT_DELAY_LENGTH);
        dpb_output_delay.load(reader, hrd ? hrd->dpb_output_delay_length_minus1 + 1u : DEFAULT_DELAY_LENGTH);
    }
    if (vui->pic_struct_present_flag) {
        pic_struct.load(reader);
        // A reserved pic_struct throws in ruleOf before the list is resized. A value of 5 makes
        // three entries.
        clockTimestamps.resize(ruleOf(pic_struct).numClockTS);
        for (PictureTiming_ClockTS& timestamp : clockTimestamps)
            timestamp.load(reader, *vui);
    }
}

void PictureTimingSEIMessage::validate(
    VUIParameters const* vui, SliceHeader const* sliceHeader, SequenceParameterSet const& sps) const
{
    // With nothing to compare against, the message passes. Without pic_struct_present_flag, load
    // has not read pic_struct either.
    if (!vui || !sliceHeader || !vui->pic_struct_present_flag)
        return;
    Restriction const& restriction = ruleOf(pic_struct).restriction;
    // The frame rate matters for pic_struct 7 and 8 alone; for the other rows rateSuits is true.
    bool const rateSuits = !restriction.needsFixedFrameRate || vui->fixed_frame_rate_flag;
    QUORVEL_ENFORCE(InvalidFormat, codingOf(*sliceHeader, sps) == restriction.coding && rateSuits,
        restriction.condition, restriction.demand + (L" when pic_struct is " + std::to_wstring(pic_struct) + L"."));
}

void PictureTiming_ClockTS::load(DataIO::BitSliceReader& reader, VUIParameters const& vui)
{
    clock_timestamp_flag.load(reader);
    // A cleared flag makes the entry one bit long, but it still keeps its place in
    // clockTimestamps.
    if (!clock_timestamp_flag)
        return;
    ct_type.load(reader);
    nuit_field_based_flag.load(reader);
    counting_type.load(reader);
    full_timestamp_flag.load(reader);
    discontinuity_flag.load(reader);
    cnt_dropped_flag.load(reader);
    n_frames.load(reader);
    if (full_timestamp_flag) {
        seconds_value.load(reader);
        minutes_value.load(reader);
        hours_value.load(reader);
    } else {
        loadPartialTimestamp(reader);
    }
    // Without HRD parameters no time_offset is read, although the standard infers a length of 24 bits.
    if (HRDParameters const* const hrd = hrdOf(vui))
        time_offset.load(reader, hrd->time_offset_length);
}

// Here a coarser unit can follow only when the finer one is present. With seconds_flag 1 and
// minutes_flag 0, the seconds are read and the rest is skipped. The tests stand outside the
// blocks, so they rely on a flag that was not read being zero.
void PictureTiming_ClockTS::loadPartialTimestamp(DataIO::BitSliceReader& reader)
{
    seconds_flag.load(reader);
    if (seconds_flag) {
        seconds_value.load(reader);
        minutes_flag.load(reader);
    }
    if (minutes_flag) {
        minutes_value.load(reader);
        hours_flag.load(reader);
    }
    if (hours_flag)
        hours_value.load(reader);
}

} // namespace Quorvel::Essence::MPEG::AVC
