/*
 * Turns the order fields of slice headers into counts that go on rising where the coded fields
 * wrap around. `next` picks one of three derivations by pic_order_cnt_type, and these share the
 * state carried over from earlier pictures. It must therefore be called exactly once for each
 * unit, in decoding order, since a skipped or repeated call can hide or invent a wrap.
 */
#include "PictureOrderCounter.h"

#include <Quorvel/Templates/Enforcement.h>

#include <string>

namespace Quorvel::GenericContainer::MPEG::AVC {

std::int64_t PictureOrderCounter::next(AVCCodedUnitData const& unit, SequenceParameterSet const& sps)
{
    // The reset comes before the dispatch, so an IDR picture is counted from zeros and not from
    // the sequence before it.
    if (unit.codedUnitIsIDR())
        *this = {};
    switch (sps.pic_order_cnt_type) {
    case 0:
        return countOfType0(unit, sps);
    case 1:
        return countOfType1(unit, sps);
    case 2:
        return countOfType2(unit, sps);
    default:
        std::wstring const message = L"Unexpected pic_order_cnt_type value of '" +
                                     std::to_wstring(sps.pic_order_cnt_type) +
                                     L"' in SPS while calculating temporal reference.";
        QUORVEL_THROW(InvalidFormat, message.c_str());
    }
}

std::int64_t PictureOrderCounter::countOfType0(AVCCodedUnitData const& unit, SequenceParameterSet const& sps)
{
    std::int64_t const maxLsb = 16 << sps.picOrderCntType0Data->log2_max_pic_order_cnt_lsb_minus4;
    std::int64_t const lsb = unit.nalUnitSliceHeader->picOrderCntType0Data->pic_order_cnt_lsb;
    std::int64_t msb = prevPicOrderCntMsb_;
    // A jump of half the range or more is read as a wrap. With a range of 16, going from 14 to 2
    // adds 16 and gives 18, while going from 2 to 14 subtracts 16 and gives -2.
    if (prevPicOrderCntLsb_ - lsb >= maxLsb / 2)
        msb += maxLsb;
    else if (lsb - prevPicOrderCntLsb_ > maxLsb / 2)
        msb -= maxLsb;
    // Only reference pictures become the base for later ones; the others leave the state alone.
    if (unit.codedUnitIsReference()) {
        prevPicOrderCntMsb_ = msb;
        prevPicOrderCntLsb_ = lsb;
    }
    return msb + lsb;
}

std::int64_t PictureOrderCounter::countOfType1(AVCCodedUnitData const& unit, SequenceParameterSet const& sps)
{
    auto const& cycle = *sps.picOrderCntType1Data;
    // A non-reference picture counts from the frame before it. With a cycle, one with frame_num 1
    // gives 0 and is accepted, while a reference picture with frame_num 1 is refused.
    std::int64_t const absFrameNum = absoluteFrameNum(unit, sps) - (unit.codedUnitIsReference() ? 0 : 1);
    if (cycle.num_ref_frames_in_pic_order_cnt_cycle != 0 && absFrameNum > 0) {
        QUORVEL_THROW(NotImplemented, "Index table creation for AVC bitstreams with pic_order_cnt_type equal to 1 "
                                      "having absFrameNum greater then 0 is not supported.");
    }
    std::int64_t const expected = unit.codedUnitIsReference() ? 0 : cycle.offset_for_non_ref_pic.data();
    auto const& deltas = unit.nalUnitSliceHeader->picOrderCntType1Data;
    return expected + (deltas ? deltas->delta_pic_order_cnt[0].data() : 0);
}

std::int64_t PictureOrderCounter::countOfType2(AVCCodedUnitData const& unit, SequenceParameterSet const& sps)
{
    std::int64_t const frameNum = absoluteFrameNum(unit, sps);
    if (unit.codedUnitIsIDR())
        return 0;
    // Counts follow decoding order: a reference picture with absolute number 3 gets 6, a
    // non-reference picture with number 4 gets 7.
    return 2 * frameNum - (unit.codedUnitIsReference() ? 0 : 1);
}

/// Returns FrameNumOffset + frame_num, which goes on counting where frame_num wraps around.
std::int64_t PictureOrderCounter::absoluteFrameNum(AVCCodedUnitData const& unit, SequenceParameterSet const& sps)
{
    std::int64_t const frameNum = unit.nalUnitSliceHeader->frame_num;
    // A smaller frame_num means a wrap. With a range of 16, going from 15 to 0 raises the offset
    // by 16 and returns 16. An equal number is no wrap.
    if (prevFrameNum_ > frameNum)
        prevFrameNumOffset_ += 16 << sps.log2_max_frame_num_minus4;
    prevFrameNum_ = frameNum;
    return prevFrameNumOffset_ + frameNum;
}

} // namespace Quorvel::GenericContainer::MPEG::AVC
