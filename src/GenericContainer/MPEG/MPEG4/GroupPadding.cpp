#include "GroupPadding.h"

#include <Quorvel/DataIO/NewSlice.h>

#include <algorithm>

namespace Quorvel::GenericContainer::MPEG::MPEG4 {

namespace {

constexpr std::uint64_t STUFFING_SIZE = 102'400;
constexpr std::uint8_t STUFFING_BYTE = 0x7F;

} // namespace

void GroupPadding::pad(DataIO::Chain& lastUnit)
{
    if (groupSize_ < 2)
        return;
    if (!stuffing_) {
        stuffing_ = DataIO::newSlice(STUFFING_SIZE);
        std::fill_n(stuffing_->data(), STUFFING_SIZE, STUFFING_BYTE);
    }
    while (bytesInGroup_ < groupSize_) {
        std::uint64_t const size = std::min(groupSize_ - bytesInGroup_, STUFFING_SIZE);
        lastUnit.push_back(std::make_unique<DataIO::Slice>(stuffing_->block(), 0, size));
        count(size);
    }
    startGroup();
}

} // namespace Quorvel::GenericContainer::MPEG::MPEG4
