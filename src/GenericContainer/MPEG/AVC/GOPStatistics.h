#pragma once

#include "AVCCodedPictureData.h"

#include <cstdint>
#include <vector>

namespace Quorvel::GenericContainer::MPEG::AVC {

/// Measures the groups of pictures of a stream and its runs of B frames. A group reaches from one intra frame to the
/// next, and counts only when it has ended.
class GOPStatistics {
public:
    /// Takes the first slice of the next frame.
    void receive(AVCCodedUnitData const& frame);
    /// Ends the last group and the last run of B frames.
    void finish();

    bool closedGOP() const { return closedGOP_; }
    /// Tells whether all groups have the slice types of the first.
    bool identicalGOP() const { return identicalGOP_; }
    /// Tells whether all runs of B frames have the length of the first.
    bool constantBFrames() const { return constantBFrames_; }
    std::uint64_t longestGOP() const { return longestGOP_; }
    std::uint64_t framesInOpenGOP() const { return framesInGOP_; }
    std::uint64_t longestBRun() const { return longestBRun_; }

private:
    void endGOP();
    void endBRun();

    std::vector<std::uint8_t> firstGOP_; // This holds the slice_type of each frame.
    std::uint64_t framesInGOP_ = 0;
    std::uint64_t longestGOP_ = 0;
    bool differsFromFirstGOP_ = false;
    bool identicalGOP_ = true;
    bool closedGOP_ = true;

    std::uint64_t bRun_ = 0;
    std::uint64_t longestBRun_ = 0;
    bool constantBFrames_ = true;
};

} // namespace Quorvel::GenericContainer::MPEG::AVC
