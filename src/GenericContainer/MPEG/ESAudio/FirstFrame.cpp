#include "FirstFrame.h"

#include "AudioHeader.h"

#include <Quorvel/DataIO/SliceReader.h>

#include <algorithm>
#include <optional>

namespace Quorvel::GenericContainer::MPEG::ESAudio {

namespace {

constexpr std::uint64_t MAX_FRAME_LENGTH = 2881; // Layer II has this at 160 kbit/s and 8000 Hz.

/// Returns the header at the offset if it is whole and valid.
std::optional<AudioHeader> headerAt(DataIO::Slice const& bytes, std::uint64_t offset)
{
    if (offset + AudioHeader::SIZE > bytes.size())
        return std::nullopt;
    DataIO::MemoryBitReader bits({bytes.data() + offset, AudioHeader::SIZE});
    AudioHeader header;
    header.load(bits);
    if (header.syncword != AudioHeader::SYNCWORD || !validHeader(&header))
        return std::nullopt;
    return header;
}

bool areOfOneKind(std::optional<AudioHeader> const& other, AudioHeader const& header)
{
    return other && other->layer.data() == header.layer.data() && getSamplingRate(&*other) == getSamplingRate(&header);
}

std::uint64_t lengthOf(AudioHeader const& header) { return getFrameLength(&header, header.padding_bit); }

} // namespace

std::uint64_t distanceToFirstFrame(DataIO::SliceReader& reader, std::uint64_t limit)
{
    DataIO::Chain peeked;
    reader.read(2 * MAX_FRAME_LENGTH + AudioHeader::SIZE, peeked);
    auto const ahead = peeked.makeSlice(0, peeked.size());
    reader.unget(peeked);

    auto const first = headerAt(*ahead, 0);
    for (std::uint64_t offset = 0; offset <= std::min(limit, MAX_FRAME_LENGTH); ++offset) {
        auto const header = headerAt(*ahead, offset);
        if (!header || !areOfOneKind(headerAt(*ahead, offset + lengthOf(*header)), *header))
            continue;
        bool const firstIsTrueBeforeAGap = areOfOneKind(first, *header) && lengthOf(*first) <= offset;
        return firstIsTrueBeforeAGap ? 0 : offset;
    }
    return 0;
}

} // namespace Quorvel::GenericContainer::MPEG::ESAudio
