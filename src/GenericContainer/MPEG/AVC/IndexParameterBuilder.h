#pragma once

#include "AVCCodedPictureData.h"
#include "DisplayOrder.h"
#include <Quorvel/GenericContainer/EditUnit.h>

#include <cstdint>

namespace Quorvel::GenericContainer::MPEG::AVC {

/// Finds the key frame of each edit unit, and puts together its index parameters. Offsets count frames, so a second
/// field repeats those of its first field.
class IndexParameterBuilder {
public:
    /// Takes the next unit in stored order. Throws InvalidFormat for a slice_type that H.264 does not know.
    IndexParameters next(AVCCodedPictureData const& picture, TemporalOffsetInformation const& display);

private:
    std::int64_t nextKeyFrameOffset(AVCCodedUnitData const& frame);

    std::int64_t keyFrameOffset_ = 0;
    std::int64_t framesSinceIntra_ = 0;
    /// This is the number of frames between the last intra frame and the one before it.
    std::int64_t lastIntraDistance_ = 0;
    /// This is true while B frames may still refer to frames that are stored before the last intra frame.
    bool gopIsOpen_ = true;
};

} // namespace Quorvel::GenericContainer::MPEG::AVC
