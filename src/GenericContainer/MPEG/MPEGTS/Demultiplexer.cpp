/*
 * Forwards the public calls to one worker, which does the reading, and keeps the streams that its
 * search of the program tables has found.
 */
#include <Quorvel/GenericContainer/MPEG/MPEGTS/Demultiplexer.h>

#include "TSDemultiplexer_impl.h"

#include <utility>

namespace Quorvel::GenericContainer::MPEG::MPEGTS {

Demultiplexer::Demultiplexer(Templates::SharedPtr<DataIO::SliceSource> input, std::uint64_t maximumToSkip)
    : worker_(new TSDemultiplexer_impl(std::move(input), maximumToSkip))
{
}

Demultiplexer::~Demultiplexer() { worker_->releaseOutputs(); }

Demultiplexer::ElementaryStreams Demultiplexer::initialize(std::uint64_t psiBudget)
{
    // Once a stream is known, later calls return the same map without reading, whatever their
    // budget. While it is empty, a call searches on.
    if (streams_.empty())
        worker_->findStreams(psiBudget, streams_);
    return streams_;
}

Templates::SharedPtr<DataIO::SliceSource> Demultiplexer::enableSliceSource(std::uint16_t pid, TSListener* listener)
{
    return worker_->enableWithListener(pid, listener, worker_);
}

void Demultiplexer::disableSliceSource(std::uint16_t pid) { worker_->disable(pid); }

} // namespace Quorvel::GenericContainer::MPEG::MPEGTS
