#include "WaveHeader.h"

#include "Slices.h"

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/Essence/Wave/WaveReader.h>
#include <Quorvel/GenericContainer/Wave/WaveExtendedReader.h>

#include <algorithm>
#include <limits>
#include <string>

namespace Jobs {

using namespace Quorvel;
using namespace Quorvel::GenericContainer;

namespace {

/// Returns a reader of the headers at the start of a stream, which stays there.
Wave::WaveExtendedReader headersOf(DataIO::SliceReader& stream)
{
    constexpr std::uint64_t SEARCHED_BYTES = 65536;
    auto const start = peek(stream, SEARCHED_BYTES);
    return Wave::WaveExtendedReader(streamOf({start->data(), start->size()}));
}

/// Returns false where the headers are damaged. The analyzer says what is wrong.
bool canRead(Wave::WaveExtendedReader& headers)
{
    try {
        return headers.preload();
    } catch (Exceptions::NotEnoughData const&) {
        return false;
    }
}

} // namespace

std::optional<Seconds> timeOfWave(DataIO::SliceReader& stream)
{
    auto wave = headersOf(stream);
    if (!canRead(wave) || !wave.hasBExtInfo())
        return std::nullopt;
    std::uint64_t const samples = std::uint64_t{wave.bextTimeReferenceHigh()} << 32 | wave.bextTimeReferenceLow();
    std::uint64_t const samplesInADay = std::uint64_t{wave.samplesPerSecond()} * 86400;
    if (samples == 0 || samples >= samplesInADay)
        return std::nullopt;
    return Seconds(static_cast<long long>(samples), wave.samplesPerSecond());
}

namespace {

/// Returns how long after a timecode a time of day comes. It is negative for one before.
Seconds delayOf(Seconds const& timeOfDay, Utils::TimeCode const& start, Seconds const& rate)
{
    // Without drop frame, a day of timecode is longer than one of the clock where the rate is no whole number.
    Seconds const day = start.dropFrame() ? Seconds(86400) : Seconds(86400LL * start.frameRate()) / rate;
    Seconds const delay = timeOfDay - Seconds(start.toFrameCounter()) / rate;
    if (delay > day / 2)
        return delay - day;
    return delay < -day / 2 ? delay + day : delay;
}

} // namespace

Notes compareStart(
    std::string const& name, std::optional<Seconds> const& timeOfDay, Utils::TimeCode const& start, Rate const& rate)
{
    if (!timeOfDay)
        return {};
    Seconds const delay = delayOf(*timeOfDay, start, Seconds(rate));
    Seconds const distance = std::max(delay, -delay);
    // Drop frame strays from the clock by almost 0.1 s within a day.
    Seconds const tolerance = start.dropFrame() ? Seconds(1, 10) : 1 / Seconds(rate);
    if (distance < tolerance)
        return {};
    return {name + " was recorded " + inSeconds(distance) + (delay > 0 ? " after" : " before") +
            " the start of the file, but begins with it."};
}

WaveLength::WaveLength(DataIO::SliceReader& stream)
{
    auto wave = headersOf(stream);
    if (canRead(wave) && wave.totalDataChunkLength() == Essence::Wave::UNKNOWN_CHUNK_SIZE)
        return; // A recorder that was stopped may leave the sizes of an empty file.
    constexpr int RIFF_HEADER_SIZE = 8, SIZE_OFFSET = 4;
    if (auto const header = peek(stream, RIFF_HEADER_SIZE); header->size() == RIFF_HEADER_SIZE) {
        auto const size = ByteCoders::loadLittleEndian<std::uint32_t>(header->data() + SIZE_OFFSET);
        bytes_ = size == 0 || size == std::numeric_limits<std::uint32_t>::max() ? 0 : RIFF_HEADER_SIZE + size;
    }
}

Notes WaveLength::compare(DataIO::SliceReader& stream) const
{
    constexpr std::uint64_t TOLERANCE = 1024; // Some programs write a size that is a little wrong, or add a tag.
    if (bytes_ == 0)
        return {};
    stream.skip(std::numeric_limits<std::uint64_t>::max());
    std::uint64_t const size = stream.absoluteOffset();
    if (size + TOLERANCE < bytes_)
        return {"The WAVE file is cut short. It lacks " + std::to_string(bytes_ - size) + " bytes."};
    if (size > bytes_ + TOLERANCE)
        return {"Behind the end of the WAVE file come " + std::to_string(size - bytes_) +
                " bytes, such as another file. They were left out."};
    return {};
}

} // namespace Jobs
