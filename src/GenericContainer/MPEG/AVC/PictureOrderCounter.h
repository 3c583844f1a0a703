#pragma once

#include "AVCCodedPictureData.h"

#include <cstdint>

namespace Quorvel::GenericContainer::MPEG::AVC {

/// Derives the picture order counts of a stream (H.264 clause 8.2.1). They give the order in which the pictures between
/// two IDR pictures are displayed.
class PictureOrderCounter {
public:
    /// Returns the count of the next picture in decoding order. Throws NotImplemented for pic_order_cnt_type 1 with a
    /// cycle of reference frames, and InvalidFormat for an unknown type.
    std::int64_t next(AVCCodedUnitData const& unit, SequenceParameterSet const& sps);

private:
    std::int64_t countOfType0(AVCCodedUnitData const& unit, SequenceParameterSet const& sps);
    std::int64_t countOfType1(AVCCodedUnitData const& unit, SequenceParameterSet const& sps);
    std::int64_t countOfType2(AVCCodedUnitData const& unit, SequenceParameterSet const& sps);
    std::int64_t absoluteFrameNum(AVCCodedUnitData const& unit, SequenceParameterSet const& sps);

    std::int64_t prevPicOrderCntMsb_ = 0;
    std::int64_t prevPicOrderCntLsb_ = 0;
    std::int64_t prevFrameNum_ = 0;
    std::int64_t prevFrameNumOffset_ = 0;
};

} // namespace Quorvel::GenericContainer::MPEG::AVC
