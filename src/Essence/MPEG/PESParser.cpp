/*
 * Hands out the payload of one stream as slices and counts in offset_ the bytes that were returned
 * or skipped. A PESPacketReader finds and loads the packets, and the code here takes bytes from
 * the front of its current payload. Every access goes through start(), so whichever method is
 * called first causes the stream to be chosen.
 */
#include <Quorvel/Essence/MPEG/PESParser.h>

#include "PESPacketReader.h"

#include <utility>

namespace Quorvel::Essence::MPEG {

using Outcome = PESPacketReader::Outcome;

PESParser::PESParser(
    Templates::SharedPtr<DataIO::SliceSource> input, std::uint64_t maximumToSkip, bool keepSkippedBytes)
    : packets_(std::make_unique<PESPacketReader>(std::move(input), maximumToSkip, keepSkippedBytes))
{
}

PESParser::~PESParser() = default;

std::unique_ptr<DataIO::Slice> PESParser::read(std::uint64_t)
{
    switch (packets().loadPayload()) {
    case Outcome::END_OF_INPUT:
        return nullptr;
    case Outcome::SEARCH_FAILED:
        // An empty slice reports a failed search and lets the caller read on, while null means the
        // end of input.
        return std::make_unique<DataIO::Slice>();
    case Outcome::PAYLOAD:
        break;
    }
    auto slice = packets().payload().pop_front();
    offset_ += slice->size();
    return slice;
}

std::uint64_t PESParser::skip(std::uint64_t size)
{
    PESPacketReader& stream = packets();
    std::uint64_t skipped = 0;
    // A failed search does not stop the skipping; the loop just tries again from further on.
    while (skipped < size && stream.loadPayload() != Outcome::END_OF_INPUT) {
        DataIO::Chain dropped;
        stream.payload().chopBegin(size - skipped, dropped);
        skipped += dropped.size();
        offset_ += dropped.size();
    }
    return skipped;
}

std::uint64_t PESParser::absoluteOffset() const
{
    packets_->start();
    return offset_;
}

bool PESParser::endOfStream() const { return packets().endOfStream(); }

std::uint64_t PESParser::pts() const { return packets().pts(); }

/// Returns the reader of the packets, once it has read the first.
PESPacketReader& PESParser::packets() const
{
    packets_->start();
    return *packets_;
}

} // namespace Quorvel::Essence::MPEG
