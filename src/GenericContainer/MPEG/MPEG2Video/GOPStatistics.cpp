#include "GOPStatistics.h"

#include "MPEGHeaders.h"
#include <Quorvel/GenericContainer/CodecHelpers.h>

#include <algorithm>

namespace Quorvel::GenericContainer::MPEG::MPEG2Video {

using namespace Essence::MPEG;

void GOPStatistics::receive(MPEGHeaders const& headers)
{
    if (headers.gop)
        startGOP(headers.gop->closed_gop);
    if (headers.picture->picture_coding_type == B_PICTURE) {
        longestBRun_ = std::max(longestBRun_, ++bRun_);
        lastBReference_ = headers.picture->temporal_reference;
    } else {
        receiveAnchor(headers);
    }
    ++picturesInGOP_;
    if (gopCount_ == 1)
        maxGOP_ = picturesInGOP_;
}

void GOPStatistics::startGOP(bool closed)
{
    // Groups of 12, 12 and 15 pictures leave a maximum of 15 and clear the flag when the third one
    // ends.
    if (gopCount_ > 0 && picturesInGOP_ != maxGOP_) {
        maxGOP_ = std::max(maxGOP_, picturesInGOP_);
        identicalGOP_ = false;
    }
    ++gopCount_;
    picturesInGOP_ = 0;
    bRun_ = 0;
    closedGOP_ = closedGOP_ && closed;
}

void GOPStatistics::receiveAnchor(MPEGHeaders const& headers)
{
    iSeen_ = iSeen_ || headers.picture->picture_coding_type == I_PICTURE;
    pSeen_ = pSeen_ || headers.picture->picture_coding_type == P_PICTURE;
    lastAnchorReference_ = headers.picture->temporal_reference;
    // With a GOP header, startGOP has just set the run to zero, so comparing it here would report
    // uneven runs.
    if (gopCount_ > 1 && !headers.gop && bRun_ != longestEarlierBRun_)
        constantBFrames_ = false;
    longestEarlierBRun_ = longestBRun_;
    bRun_ = 0;
}

GOPStatistics::Structure GOPStatistics::structure() const
{
    if (longestBRun_ == 0 && !pSeen_)
        return Structure::I_FRAMES_ONLY;
    return iSeen_ ? Structure::LONG_GOP : Structure::NO_I_FRAMES;
}

std::uint16_t GOPStatistics::maxGOP() const
{
    return gopCount_ > 0 ? saturated<std::uint16_t>(std::max(maxGOP_, picturesInGOP_)) : 0;
}

std::uint16_t GOPStatistics::bPictureCount() const { return saturated<std::uint16_t>(longestBRun_); }

} // namespace Quorvel::GenericContainer::MPEG::MPEG2Video
