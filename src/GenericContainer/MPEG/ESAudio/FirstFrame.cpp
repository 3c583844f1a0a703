#include "FirstFrame.h"

#include "AudioHeader.h"

#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/DataIO/SyncWordFinder.h>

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

/// Returns the next bytes, as many as there are, and consumes none.
std::unique_ptr<DataIO::Slice> peek(DataIO::SliceReader& reader, std::uint64_t size)
{
    DataIO::Chain peeked;
    reader.read(size, peeked);
    auto bytes = peeked.makeSlice(0, peeked.size());
    reader.unget(peeked);
    return bytes;
}

/// Tells whether a frame begins here that ends where another one of its kind begins, or with the stream.
bool standsAtFrame(DataIO::SliceReader& reader)
{
    auto const header = headerAt(*peek(reader, AudioHeader::SIZE), 0);
    if (!header)
        return false;
    auto const ahead = peek(reader, lengthOf(*header) + AudioHeader::SIZE);
    return ahead->size() == lengthOf(*header) || areOfOneKind(headerAt(*ahead, lengthOf(*header)), *header);
}

} // namespace

std::uint64_t distanceToFirstFrame(DataIO::SliceReader& reader, std::uint64_t limit)
{
    auto const ahead = peek(reader, 2 * MAX_FRAME_LENGTH + AudioHeader::SIZE);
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

bool findLaterFrame(DataIO::SliceReader& reader, DataIO::SyncWordFinder& syncword)
{
    constexpr std::uint64_t STEP = 1 << 20;
    for (; reader.hasData(); reader.skip(1)) {
        DataIO::SyncResult dropped;
        if (syncword.find(STEP, dropped) && standsAtFrame(reader))
            return true;
    }
    return false;
}

} // namespace Quorvel::GenericContainer::MPEG::ESAudio
