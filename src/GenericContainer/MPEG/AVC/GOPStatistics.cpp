/*
 * Compares each group and each run of B frames with the first of its kind while the frames stream
 * through. A length of 0 in the longest values means that none has ended yet. The results cover
 * the last group only after finish.
 */
#include "GOPStatistics.h"

#include <algorithm>

namespace Quorvel::GenericContainer::MPEG::AVC {

namespace {

/// No more frames of the first group are remembered, so a longer group is identical to no other.
constexpr std::size_t MAX_REMEMBERED_FRAMES = 0xFFFF;

} // namespace

void GOPStatistics::receive(AVCCodedUnitData const& frame)
{
    if (frame.codedUnitIsBUnit())
        ++bRun_;
    else
        endBRun();
    // The old group must end before this frame's slice type is stored or compared, as the frame
    // opens the new one.
    if (frame.codedUnitIsAnIntraUnit()) {
        endGOP();
        closedGOP_ = closedGOP_ && frame.codedUnitIsIDR();
    }

    std::uint8_t const sliceType = frame.nalUnitSliceHeader->slice_type;
    if (longestGOP_ > 0)
        differsFromFirstGOP_ |= framesInGOP_ >= firstGOP_.size() || firstGOP_[framesInGOP_] != sliceType;
    else if (firstGOP_.size() < MAX_REMEMBERED_FRAMES)
        firstGOP_.push_back(sliceType);
    ++framesInGOP_;
}

void GOPStatistics::finish()
{
    endBRun();
    endGOP();
}

void GOPStatistics::endGOP()
{
    if (framesInGOP_ == 0)
        return;
    // Until a group differs, longestGOP_ is still the length of the first.
    if (longestGOP_ > 0 && (differsFromFirstGOP_ || framesInGOP_ != longestGOP_))
        identicalGOP_ = false;
    longestGOP_ = std::max(longestGOP_, framesInGOP_);
    framesInGOP_ = 0;
}

void GOPStatistics::endBRun()
{
    if (bRun_ == 0)
        return;
    if (longestBRun_ > 0 && bRun_ != longestBRun_)
        constantBFrames_ = false;
    longestBRun_ = std::max(longestBRun_, bRun_);
    bRun_ = 0;
}

} // namespace Quorvel::GenericContainer::MPEG::AVC
