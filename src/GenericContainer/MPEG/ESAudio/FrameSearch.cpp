#include "FrameSearch.h"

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
    bool const mayBeHeader = offset + AudioHeader::SIZE <= bytes.size() && bytes.data()[offset] == 0xFF;
    if (!mayBeHeader) // Most offsets end here, which makes a search several times as fast.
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

/// Returns the header on which the reader stands if its frame ends where another one of its kind begins, or with the
/// stream.
std::optional<AudioHeader> frameHere(DataIO::SliceReader& reader)
{
    auto const header = headerAt(*peek(reader, AudioHeader::SIZE), 0);
    if (!header)
        return std::nullopt;
    auto const ahead = peek(reader, lengthOf(*header) + AudioHeader::SIZE);
    bool const isLast = ahead->size() == lengthOf(*header);
    return isLast || areOfOneKind(headerAt(*ahead, lengthOf(*header)), *header) ? header : std::nullopt;
}

/// Tells whether a frame begins at the offset that ends where another one of its kind begins, or with the bytes. One
/// that is not of the previous one's kind must be followed by its own kind alone, since samples may look like two
/// frames.
bool isFrameAt(DataIO::Slice const& bytes, std::uint64_t offset, AudioHeader const& previous)
{
    auto const header = headerAt(bytes, offset);
    if (!header)
        return false;
    std::uint64_t const endOfFrame = offset + lengthOf(*header);
    std::uint64_t end = endOfFrame;
    for (auto next = headerAt(bytes, end); areOfOneKind(next, *header); next = headerAt(bytes, end))
        end += lengthOf(*next);
    bool const isFollowed = end > endOfFrame;
    bool const othersMayFollow = areOfOneKind(header, previous);
    return end == bytes.size() || (isFollowed && (othersMayFollow || end + AudioHeader::SIZE > bytes.size()));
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

std::uint64_t distanceToNextFrame(DataIO::SliceReader& reader, std::uint64_t limit, AudioHeader const& previous)
{
    if (areOfOneKind(frameHere(reader), previous))
        return 0;
    auto const ahead = peek(reader, 2 * MAX_FRAME_LENGTH + AudioHeader::SIZE);
    auto const first = headerAt(*ahead, 0);
    bool const isOfKind = areOfOneKind(first, previous);
    if (isOfKind && lengthOf(*first) + AudioHeader::SIZE > ahead->size())
        return 0; // The stream ends here.
    std::uint64_t const end = std::min(limit, isOfKind ? lengthOf(*first) - 1 : MAX_FRAME_LENGTH);
    for (bool const ofKind : {true, false}) // The samples of a steady tone can look like frames of another kind.
        for (std::uint64_t offset = 0; offset <= end; ++offset)
            if (areOfOneKind(headerAt(*ahead, offset), previous) == ofKind && isFrameAt(*ahead, offset, previous))
                return offset;
    return isOfKind ? 0 : end;
}

bool findLaterFrame(DataIO::SliceReader& reader, DataIO::SyncWordFinder& syncword)
{
    constexpr std::uint64_t STEP = 1 << 20;
    for (; reader.hasData(); reader.skip(1)) {
        DataIO::SyncResult dropped;
        if (syncword.find(STEP, dropped) && frameHere(reader))
            return true;
    }
    return false;
}

} // namespace Quorvel::GenericContainer::MPEG::ESAudio
