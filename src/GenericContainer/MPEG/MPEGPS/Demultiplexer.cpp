#include <Quorvel/GenericContainer/MPEG/MPEGPS/Demultiplexer.h>

#include "PSDemultiplexer_impl.h"

#include <algorithm>
#include <limits>
#include <utility>

namespace Quorvel::GenericContainer::MPEG::MPEGPS {

Demultiplexer::Demultiplexer(Templates::SharedPtr<DataIO::SliceSource> input, std::uint64_t maximumToSkip)
    : worker_(new PSDemultiplexer_impl(std::move(input), maximumToSkip))
{
}

Demultiplexer::~Demultiplexer() { worker_->releaseOutputs(); }

std::set<std::uint8_t> Demultiplexer::initialize(std::uint64_t limit)
{
    if (streamIds_.empty())
        streamIds_ = worker_->findStreamIds(limit);
    return streamIds_;
}

Templates::SharedPtr<DataIO::SliceSource> Demultiplexer::enableSliceSource(std::uint8_t streamId)
{
    return worker_->enable(streamId, worker_);
}

void Demultiplexer::disableSliceSource(std::uint8_t streamId) { worker_->disable(streamId); }

void Demultiplexer::listener(PSListener* listener) { worker_->listener(listener); }

void Demultiplexer::readPrivateItem(unsigned int item, std::uint64_t size)
{
    constexpr std::uint64_t LARGEST_SIZE = std::numeric_limits<long long>::max();
    worker_->readPackets(item, static_cast<long long>(std::min(size, LARGEST_SIZE)));
}

} // namespace Quorvel::GenericContainer::MPEG::MPEGPS
